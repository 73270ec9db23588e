// Files of fixed-size records behind a 12-byte head that names the records' version.
#pragma once
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct FileHead {
  int32_t version = 0;
  int32_t program = 5020;
  int32_t time = 0;  // read unsigned: good until 2106
};
static_assert(sizeof(FileHead) == 12);

// How records that are found by name begin.
struct NamedRecord {
  FixedText<25> name;
  char unused[3];
  int32_t offset;  // of the record in its file
  int32_t time;
};
static_assert(sizeof(NamedRecord) == 36 && offsetof(NamedRecord, offset) == 28);

int32_t time_now();  // seconds since 1970 as records keep them

void f_SetFileHead(int kind, FileHead& head);
// The caller writes the records and closes the file. An empty name: path is used as it is.
int f_WriteFileHead(std::string_view name, int kind, std::string& path, FileHead& head,
                    FILE*& file);

// One file is open for writing and one for reading at a time.
int f_WriteOpen(std::string_view name, int kind, const FileHead& head, std::string& path);
int f_WriteSeek(int64_t offset);
int f_WriteNext(const void* record);
int f_WriteRec(std::string_view name, int kind, const FileHead& head, const void* named_record);
int f_WriteClose();

int f_ReadOpen(std::string_view name, int kind, FileHead& head);
int f_ReadSeek(int64_t offset);
int f_ReadNext(void* record);
int f_ReadRecByte(std::string_view name, int64_t offset, int kind, FileHead& head, void* record);
// Index of the record, or an error with the record prepared for appending.
int f_ReadRecName(std::string_view file, std::string_view record_name, int kind, FileHead& head,
                  void* record);
void f_ReadClose();

// question: text number of the question that the operator is asked first, 0 for none.
int f_DeleteFile(std::string_view name, int question, int kind);
int f_TruncFile(std::string_view name, int kind);
int f_Copy(std::string_view source, std::string_view target, int question, int kind);
int f_AppendBlind(std::string_view input, std::string_view output);  // without the input's head
int f_AppendBlindNoHead(std::string_view input, std::string_view output);
int f_CopyBlind(std::string_view input, std::string_view output);

}  // namespace qt7
