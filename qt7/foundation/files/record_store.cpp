#include "qt7/foundation/files/record_store.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstring>
#include <limits>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"

namespace qt7 {
namespace {

constexpr char kMagic[6] = "qnVOT";
constexpr int32_t kFirstOffset = sizeof kMagic;
constexpr int32_t kNoNode = 1;  // in a node's links

struct Links {
  int32_t next = kNoNode;
  int32_t prev = kNoNode;
};
static_assert(sizeof(Links) == 8);

bool is_node(int32_t offset) { return offset >= kFirstOffset; }

// What a record says its size is; 0 when that can't be.
int stated_size(const char* bytes, int room) {
  int16_t size;
  if (room < static_cast<int>(sizeof size)) return 0;
  std::memcpy(&size, bytes, sizeof size);
  return size >= static_cast<int>(sizeof size) && size <= room ? size : 0;
}

bool fits(int32_t end, int size) { return end <= std::numeric_limits<int32_t>::max() - size; }

}  // namespace

RecordFile::~RecordFile() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

int RecordFile::create(std::string_view path) {
  const std::string real = real_path(path);
  ::unlink(real.c_str());
  descriptor_ = ::open(real.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  return descriptor_ < 0 ? kErrOpen : kOk;
}

int RecordFile::read(int64_t offset, void* bytes, int size) const {
  return pread(descriptor_, bytes, size, offset) == size ? kOk : kErrRead;
}

int RecordFile::write(int64_t offset, const void* bytes, int size) const {
  return pwrite(descriptor_, bytes, size, offset) == size ? kOk : kErrWrite;
}

int RecordFile::read_record(int64_t offset, RecordRoom record) const {
  char size_field[sizeof(int16_t)];
  if (read(offset, size_field, sizeof size_field) != kOk) return kErrRead;
  int16_t size;
  std::memcpy(&size, size_field, sizeof size);
  if (size < static_cast<int>(sizeof size) || size > record.room) return kErrRead;
  return read(offset, record.bytes, size);
}

int RecordFile::read_fixed(int64_t offset, RecordRoom record) const {
  const int size = stated_size(record.bytes, record.room);
  if (size == 0) return kErrRead;
  constexpr int field = sizeof(int16_t);
  return read(offset + field, record.bytes + field, size - field);
}

int init_list(std::string_view path, std::unique_ptr<flist>& list) {
  list = std::make_unique<flist>();
  int result = list->file.create(path);
  if (result == kOk) result = list->file.write(0, kMagic, sizeof kMagic);
  if (result != kOk) list.reset();
  return result;
}

void fin_list(std::unique_ptr<flist>& list) { list.reset(); }

int reinit_list(flist& list) {
  list.first = 0;
  list.count = 0;
  list.end = kFirstOffset;
  return kOk;
}

int32_t rewind_list(const flist& list) { return list.first; }

namespace {

// Reads a node's links, and its record when there is room for one. 0 or an error.
int read_node(const flist& list, int32_t offset, Links& links, RecordRoom* record) {
  const int result = list.file.read(offset, &links, sizeof links);
  if (result != kOk || !record) return result;
  return list.file.read_record(offset + int64_t{sizeof links}, *record);
}

int32_t step(const flist& list, RecordRoom* record, int32_t offset, int32_t Links::*direction) {
  if (offset < 0) return offset;
  if (list.count == 0 || !is_node(offset)) return 0;
  Links links;
  const int result = read_node(list, offset, links, record);
  return result == kOk ? links.*direction : result;
}

int set_link(const flist& list, int32_t offset, int32_t Links::*direction, int32_t value) {
  if (!is_node(offset)) return kOk;
  const int64_t place = offset + (direction == &Links::next ? 0 : int64_t{sizeof value});
  return list.file.write(place, &value, sizeof value);
}

int32_t insert(flist& list, RecordView record, int32_t prev, int32_t next) {
  const int size = stated_size(record.bytes, record.room);
  if (size == 0 || !fits(list.end, size + static_cast<int>(sizeof(Links)))) return kErrWrite;
  const Links links = {next, prev};
  std::vector<char> node(sizeof links + size);
  std::memcpy(node.data(), &links, sizeof links);
  std::memcpy(node.data() + sizeof links, record.bytes, size);
  const int32_t offset = list.end;
  // The node is complete before anything leads to it.
  if (list.file.write(offset, node.data(), static_cast<int>(node.size())) != kOk ||
      set_link(list, prev, &Links::next, offset) != kOk ||
      set_link(list, next, &Links::prev, offset) != kOk)
    return kErrWrite;
  if (!is_node(prev)) list.first = offset;
  list.end += static_cast<int32_t>(node.size());
  ++list.count;
  return offset;
}

}  // namespace

int32_t next_list(const flist& list, RecordRoom record, int32_t offset) {
  return step(list, &record, offset, &Links::next);
}

int32_t prev_list(const flist& list, RecordRoom record, int32_t offset) {
  return step(list, &record, offset, &Links::prev);
}

int32_t next_addr_list(const flist& list, int32_t offset) {
  return step(list, nullptr, offset, &Links::next);
}

int get_fixed_list(const flist& list, RecordRoom record, int32_t offset) {
  if (!is_node(offset)) return offset;
  return list.file.read_fixed(offset + int64_t{sizeof(Links)}, record);
}

int32_t ainsert_list(flist& list, RecordView record, int32_t offset) {
  if (list.count == 0) return insert(list, record, kNoNode, kNoNode);
  if (!is_node(offset)) return offset < 0 ? offset : kErrOffset;
  Links links;
  if (const int result = read_node(list, offset, links, nullptr)) return result;
  return insert(list, record, offset, links.next);
}

int32_t binsert_list(flist& list, RecordView record, int32_t offset) {
  if (list.count == 0) return insert(list, record, kNoNode, kNoNode);
  if (!is_node(offset)) return offset < 0 ? offset : kErrOffset;
  Links links;
  if (const int result = read_node(list, offset, links, nullptr)) return result;
  return insert(list, record, links.prev, offset);
}

int update_list(flist& list, RecordView record, int32_t offset) {
  if (!is_node(offset)) return offset < 0 ? offset : kErrOffset;
  return update_data(list, record, offset + static_cast<int32_t>(sizeof(Links)));
}

int32_t delete_list(flist& list, RecordRoom* record, int32_t offset) {
  if (offset < 0) return offset;
  if (list.count == 0 || !is_node(offset)) return 0;
  Links links;
  if (const int result = read_node(list, offset, links, record)) return result;
  if (set_link(list, links.prev, &Links::next, links.next) != kOk ||
      set_link(list, links.next, &Links::prev, links.prev) != kOk)
    return kErrWrite;
  if (offset == list.first) list.first = is_node(links.next) ? links.next : 0;
  --list.count;
  return links.prev;
}

int32_t put_data(flist& list, RecordView record) {
  const int size = stated_size(record.bytes, record.room);
  if (size == 0 || !fits(list.end, size)) return kErrWrite;
  const int32_t offset = list.end;
  if (const int result = list.file.write(offset, record.bytes, size)) return result;
  list.end += size;
  return offset;
}

int get_data(const flist& list, RecordRoom record, int32_t offset) {
  return list.file.read_record(offset, record);
}

int get_fixed_data(const flist& list, RecordRoom record, int32_t offset) {
  return list.file.read_fixed(offset, record);
}

int update_data(flist& list, RecordView record, int32_t offset) {
  int16_t old_size;
  if (const int result = list.file.read(offset, &old_size, sizeof old_size)) return result;
  const int size = stated_size(record.bytes, record.room);
  if (size == 0 || size > old_size) return kErrWrite;  // it would run into the next record
  return list.file.write(offset, record.bytes, size);
}

int frec_new(std::string_view name, RecordTrace trace, std::shared_ptr<frec>& file) {
  file = std::make_shared<frec>();
  file->name = name;
  file->trace = std::move(trace);
  lprintf(trace::kLevel, "frec_new: %s\n", file->name.c_str());
  const int result = file->file.create("/temp/" + file->name);
  if (result != kOk) file.reset();
  return result;
}

int32_t frec_put(frec& file, RecordView record) {
  if (file.trace) file.trace("frec_put", record.bytes);
  const int size = stated_size(record.bytes, record.room);
  if (size == 0 || !fits(file.offset, size)) return kErrWrite;
  const int32_t offset = file.offset;
  if (const int result = file.file.write(offset, record.bytes, size)) return result;
  file.offset += size;
  return offset;
}

int frec_get(frec& file, RecordRoom record, int32_t offset) {
  const int result = file.file.read_record(offset, record);
  if (result == kOk && file.trace) file.trace("frec_get", record.bytes);
  return result;
}

void frec_reset(frec& file) { file.offset = 0; }

void frec_del(std::shared_ptr<frec>& file) { file.reset(); }

namespace {

ListNode* traced(const List& list, const char* operation, dl_node* node) {
  auto* result = static_cast<ListNode*>(node);
  if (list.attributes.trace_node) list.attributes.trace_node(operation, result);
  return result;
}

void trace_record(const List& list, const char* operation, const void* record) {
  if (list.attributes.trace_record) list.attributes.trace_record(operation, record);
}

int store_record(List& list, const char* operation, ListNode* node, RecordView record) {
  trace_record(list, operation, record.bytes);
  const int32_t offset = frec_put(*list.records, record);
  if (offset < 0) return offset;
  node->record_offset = offset;
  return kOk;
}

}  // namespace

int List_new(ListAttributes attributes, std::unique_ptr<List>& list) {
  mp(3, "%s: %s\n", "List_new", attributes.name.c_str());
  list = std::make_unique<List>();
  list->attributes = std::move(attributes);
  list->nodes = dl_init(list->attributes.name);
  const int result = frec_new(list->attributes.name, {}, list->records);
  if (result != kOk) list.reset();
  return result;
}

int List_dup(const List& original, std::unique_ptr<List>& list) {
  list = std::make_unique<List>();
  list->nodes = dl_init(original.attributes.name);
  list->records = original.records;
  list->owner = false;
  return kOk;
}

void List_del(std::unique_ptr<List>& list) {
  if (!list) return;
  mp(3, "List_del: %s\n", list->attributes.name.c_str());
  list.reset();
}

void List_reset(List& list) {
  mp(3, "List_reset: %s\n", list.attributes.name.c_str());
  dl_reinit(*list.nodes);
  if (list.owner) frec_reset(*list.records);
}

ListNode* List_rewind(const List& list) {
  return traced(list, "List_rewind", dl_rewind(*list.nodes));
}

ListNode* List_eol(const List& list) { return traced(list, "List_eol", dl_eol(*list.nodes)); }

ListNode* List_next(const List& list, const ListNode* node) {
  return traced(list, "List_next", dl_next(*list.nodes, node));
}

ListNode* List_prev(const List& list, const ListNode* node) {
  return traced(list, "List_prev", dl_prev(*list.nodes, node));
}

int List_ainsert(List& list, ListNode* node, RecordView record, ListNode* reference) {
  if (const int result = store_record(list, "    ", node, record)) return result;
  traced(list, "List_ainsert", dl_ainsert(*list.nodes, node, reference));
  return kOk;
}

int List_binsert(List& list, ListNode* node, RecordView record, ListNode* reference) {
  if (const int result = store_record(list, "    ", node, record)) return result;
  traced(list, "List_binsert", dl_binsert(*list.nodes, node, reference));
  return kOk;
}

ListNode* List_delete(List& list, ListNode* node, bool following) {
  traced(list, "List_delete", node);
  dl_node* neighbour = dl_delete(*list.nodes, node, following);
  if (node && list.attributes.release_node) list.attributes.release_node(node);
  return static_cast<ListNode*>(neighbour);
}

int List_data_get(const List& list, const ListNode* node, RecordRoom record) {
  if (list.attributes.trace_node) list.attributes.trace_node("List_data_get", node);
  const int result = frec_get(*list.records, record, node->record_offset);
  if (result == kOk) trace_record(list, "List_data_get", record.bytes);
  return result;
}

int List_data_put(List& list, ListNode* node, RecordView record) {
  traced(list, "List_data_put", node);
  return store_record(list, "List_data_put", node, record);
}

int ListData_get(const List& list, RecordRoom record, int32_t offset) {
  const int result = frec_get(*list.records, record, offset);
  if (result == kOk) trace_record(list, "ListData_get", record.bytes);
  return result;
}

int32_t ListData_put(List& list, RecordView record) {
  trace_record(list, "ListData_put", record.bytes);
  return frec_put(*list.records, record);
}

}  // namespace qt7
