// Records of different sizes in scratch files instead of memory. A record begins with its size in
// 16 bits, that field included. Offsets stay valid until the file is reset.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

#include "qt7/foundation/containers/node_list.h"

namespace qt7 {

struct RecordView;
struct RecordRoom;
template <typename T>
concept StoredRecord = !std::is_same_v<T, RecordView> && !std::is_same_v<T, RecordRoom> &&
                       std::is_class_v<T> && std::is_trivially_copyable_v<T>;

// A record to be written, and room for one to be read: a struct whose first field is its int16
// size, or plain bytes.
struct RecordView {
  RecordView(const void* record, int room) : bytes(static_cast<const char*>(record)), room(room) {}
  template <StoredRecord T>
  RecordView(const T& record) : RecordView(&record, static_cast<int>(sizeof(T))) {}
  const char* bytes;
  int room;
};
struct RecordRoom {
  RecordRoom(void* record, int room) : bytes(static_cast<char*>(record)), room(room) {}
  template <StoredRecord T>
  RecordRoom(T& record) : RecordRoom(&record, static_cast<int>(sizeof(T))) {}
  char* bytes;
  int room;
};

class RecordFile {  // an open scratch file; reads and writes whole stretches
 public:
  RecordFile() = default;
  ~RecordFile();
  RecordFile(const RecordFile&) = delete;
  RecordFile& operator=(const RecordFile&) = delete;
  int create(std::string_view path);                             // 0 or kErrOpen
  int read(int64_t offset, void* bytes, int size) const;         // 0 or kErrRead
  int write(int64_t offset, const void* bytes, int size) const;  // 0 or kErrWrite
  int read_record(int64_t offset, RecordRoom record) const;
  int read_fixed(int64_t offset, RecordRoom record) const;  // the size is what record says

 private:
  int descriptor_ = -1;
};

// A list file: either linked nodes or plain records, each addressed by its offset.
struct flist {
  RecordFile file;
  int32_t first = 0;  // 0 when the list is empty
  int32_t end = 6;    // where the next node or record goes
  int32_t count = 0;
};
int init_list(std::string_view path, std::unique_ptr<flist>& list);  // 0 or kErrOpen
void fin_list(std::unique_ptr<flist>& list);
int reinit_list(flist& list);

// Linked nodes. An offset below 6 is no node and gives 0; an error code comes back unchanged, so a
// loop may go on for as long as the offset is 6 or more.
int32_t rewind_list(const flist& list);
int32_t next_list(const flist& list, RecordRoom record, int32_t offset);  // offset of the next node
int32_t prev_list(const flist& list, RecordRoom record, int32_t offset);
int32_t next_addr_list(const flist& list, int32_t offset);
int get_fixed_list(const flist& list, RecordRoom record, int32_t offset);
int32_t ainsert_list(flist& list, RecordView record, int32_t offset);  // offset of the new node
int32_t binsert_list(flist& list, RecordView record, int32_t offset);
int update_list(flist& list, RecordView record, int32_t offset);  // not longer than the old record
int32_t delete_list(flist& list, RecordRoom* record, int32_t offset);  // offset of the node before

// Plain records.
int32_t put_data(flist& list, RecordView record);  // offset, or an error
int get_data(const flist& list, RecordRoom record, int32_t offset);
int get_fixed_data(const flist& list, RecordRoom record, int32_t offset);
int update_data(flist& list, RecordView record, int32_t offset);

// An append-only file under "/temp".
using RecordTrace = std::function<void(const char* operation, const void* record)>;
struct frec {
  RecordFile file;
  std::string name;
  RecordTrace trace;
  int32_t offset = 0;  // where the next record goes
};
int frec_new(std::string_view name, RecordTrace trace, std::shared_ptr<frec>& file);
int32_t frec_put(frec& file, RecordView record);  // offset, or an error
int frec_get(frec& file, RecordRoom record, int32_t offset);
void frec_reset(frec& file);
void frec_del(std::shared_ptr<frec>& file);

// Nodes in memory, which belong to the caller, each with its record in a frec file.
struct ListNode : dl_node {
  int32_t record_offset = 0;
};
struct ListAttributes {
  std::string name;
  std::function<void(ListNode*)> release_node;
  std::function<void(const char* operation, const ListNode* node)> trace_node;
  RecordTrace trace_record;
};
struct List {
  ListAttributes attributes;
  std::unique_ptr<dl> nodes;
  std::shared_ptr<frec> records;
  bool owner = true;  // false for a list that shares another one's records
};
int List_new(ListAttributes attributes, std::unique_ptr<List>& list);
int List_dup(const List& original, std::unique_ptr<List>& list);
void List_del(std::unique_ptr<List>& list);  // the nodes are left to the caller
void List_reset(List& list);

ListNode* List_rewind(const List& list);
ListNode* List_eol(const List& list);
ListNode* List_next(const List& list, const ListNode* node);
ListNode* List_prev(const List& list, const ListNode* node);
// 0 with the node linked after or before reference, else the error of writing its record.
int List_ainsert(List& list, ListNode* node, RecordView record, ListNode* reference);
int List_binsert(List& list, ListNode* node, RecordView record, ListNode* reference);
ListNode* List_delete(List& list, ListNode* node, bool following);  // a neighbour, as dl_delete

int List_data_get(const List& list, const ListNode* node, RecordRoom record);
int List_data_put(List& list, ListNode* node, RecordView record);  // the old copy stays in the file
int ListData_get(const List& list, RecordRoom record, int32_t offset);
int32_t ListData_put(List& list, RecordView record);

}  // namespace qt7
