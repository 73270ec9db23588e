// Record files: the head is checked before any record is read or written.
#include "qt7/foundation/files/record_file.h"

#include <sys/stat.h>

#include <cstring>
#include <ctime>
#include <filesystem>
#include <vector>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {
namespace {

constexpr const char* kOwner = "record_file";
constexpr int64_t kHeadSize = sizeof(FileHead);

// The one file that is open in a direction.
struct OpenFile {
  FILE* file = nullptr;
  int record_size = 0;

  int close() {
    const int result = file && TKfclose(kOwner, file) != 0 ? kErrWrite : kOk;
    *this = {};
    return result;
  }
  int64_t size() const {
    struct stat status;
    return fstat(fileno(file), &status) == 0 ? status.st_size : -1;
  }
  int seek(int64_t offset) const {
    if (offset <= 0) return kErrOffset;
    return file && fseeko(file, offset, SEEK_SET) == 0 ? kOk : kErrSeek;
  }
};
OpenFile reading, writing;

int record_size(int kind) {
  const FileKindRow* row = file_kind(kind);
  return row ? row->record_size : 0;
}

int check_head(FILE* file, int kind, FileHead& head) {
  FileHead found;
  if (std::fread(&found, sizeof found, 1, file) != 1) return kErrHeadUnreadable;
  head = found;
  return head.version == file_kind(kind)->version ? kOk : kErrFileVersion;
}

bool same_file(const std::string& a, const std::string& b) {
  std::error_code missing;
  return std::filesystem::equivalent(real_path(a), real_path(b), missing) && !missing;
}

bool is_device(const std::string& path) {
  std::error_code missing;
  const auto status = std::filesystem::status(real_path(path), missing);
  return std::filesystem::exists(status) && !std::filesystem::is_regular_file(status);
}

void prepare_record(std::string_view name, int64_t offset, int size, void* record) {
  std::memset(record, 0, size);
  NamedRecord start = {};
  start.name = name;
  start.offset = static_cast<int32_t>(offset);
  start.time = time_now();
  std::memcpy(record, &start, sizeof start);
}

int confirm_loss(int question, std::string_view name, const std::string& path) {
  if (question == 0 || file_size(path) <= 0) return kOk;
  return the_operator().DoFileConfirm(question, "", name) == 0 ? kOk : kErrRefused;
}

int read_blind(std::string_view input, std::string& bytes) {
  if (file_size(input) <= 0) return error_about(kErrFileMissing, input);
  const int result = read_file(input, bytes);
  return result == kErrFileMissing ? kErrOpen : result;
}

// Adds to the end of a file, or leaves it as it was.
int append_bytes(std::string_view output, std::string_view bytes) {
  const std::string path(output);
  const int64_t size = file_size(path);
  FILE* file = TKfopen(kOwner, path.c_str(), "a");
  if (!file) return kErrOpen;
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  if (TKfclose(kOwner, file) == 0 && written) return kOk;
  std::error_code ignored;
  if (!is_device(path)) std::filesystem::resize_file(real_path(path), size, ignored);
  return kErrWrite;
}

int append_blind(const char* caller, std::string_view input, std::string_view output,
                 std::size_t skipped) {
  dbgprintf(trace::kFiles, 0, "%s: in = %s; out = %s\n", caller, std::string(input).c_str(),
            std::string(output).c_str());
  std::string bytes;
  int result = read_blind(input, bytes);
  if (result == kOk && file_size(output) <= 0) result = kErrFileMissing;
  if (result == kOk && bytes.size() > skipped)
    result = append_bytes(output, std::string_view(bytes).substr(skipped));
  dbgprintf(trace::kFiles, 0, "%s: RetVal = %d\n", caller, result);
  return result;
}

}  // namespace

int32_t time_now() { return static_cast<int32_t>(static_cast<uint32_t>(std::time(nullptr))); }

void f_SetFileHead(int kind, FileHead& head) {
  const FileKindRow* row = file_kind(kind);
  head = {row ? row->version : 0, 5020, time_now()};
}

int f_WriteFileHead(std::string_view name, int kind, std::string& path, FileHead& head,
                    FILE*& file) {
  file = nullptr;
  if (!name.empty())
    if (const int bad = f_MakeName(name, kind, path)) return bad;
  file = TKfopen(kOwner, path.c_str(), "w+");
  if (!file) return kErrCreate;
  f_SetFileHead(kind, head);
  if (std::fwrite(&head, sizeof head, 1, file) == 1 && std::fflush(file) == 0) return kOk;
  TKfclose(kOwner, file);
  file = nullptr;
  return kErrWriteHead;
}

int f_WriteOpen(std::string_view name, int kind, const FileHead& head, std::string& path) {
  writing.close();
  if (const int bad = f_MakeName(name, kind, path)) return bad;
  FILE* file = TKfopen(kOwner, path.c_str(), "r+");
  if (!file) file = TKfopen(kOwner, path.c_str(), "w+");
  if (!file) return kErrCreate;
  writing = {file, record_size(kind)};
  int result = kOk;
  if (writing.size() > 0) {
    // Records of this layout among those of another would make the file unreadable for both.
    FileHead found;
    result = check_head(file, kind, found);
  } else if (std::fwrite(&head, sizeof head, 1, file) != 1 || std::fflush(file) != 0) {
    result = kErrWriteHead;
  }
  if (result == kOk) result = f_WriteSeek(kHeadSize);
  if (result != kOk) writing.close();
  return result;
}

int f_WriteSeek(int64_t offset) { return writing.seek(offset); }

int f_WriteNext(const void* record) {
  if (!writing.file || writing.record_size <= 0) return kErrWrite;
  return std::fwrite(record, writing.record_size, 1, writing.file) == 1 ? kOk : kErrWrite;
}

int f_WriteRec(std::string_view name, int kind, const FileHead& head, const void* named_record) {
  NamedRecord start;
  std::memcpy(&start, named_record, sizeof start);
  std::string path, bytes;
  if (const int bad = f_MakeName(name, kind, path)) return bad;
  if (read_file(path, bytes) == kErrRead) return kErrRead;
  if (bytes.empty())
    bytes.assign(reinterpret_cast<const char*>(&head), sizeof head);
  else if (std::ssize(bytes) < kHeadSize)
    return kErrHeadUnreadable;
  else if (value_at<FileHead>(bytes.data()).version != file_kind(kind)->version)
    return kErrFileVersion;
  const int size = record_size(kind);
  if (size <= 0) return kErrWrite;
  // A damaged offset would leave a hole or cut through the neighbours.
  if (start.offset < kHeadSize || (start.offset - kHeadSize) % size != 0 ||
      start.offset > std::ssize(bytes))
    return kErrOffset;
  bytes.replace(start.offset, size, static_cast<const char*>(named_record), size);
  return replace_file(path, bytes);
}

int f_WriteClose() { return writing.close(); }

int f_ReadOpen(std::string_view name, int kind, FileHead& head) {
  f_ReadClose();
  std::string path;
  if (const int bad = f_MakeName(name, kind, path)) return bad;
  FILE* file = TKfopen(kOwner, path.c_str(), "r");
  if (!file) return error_about(kErrFileMissing, path);
  reading = {file, record_size(kind)};
  int result = check_head(file, kind, head);
  if (result == kOk && std::fgetc(file) == EOF) result = kErrOnlyHead;
  if (result == kOk) return f_ReadSeek(kHeadSize);
  if (result == kErrHeadUnreadable) lprintf(0, "%s: damaged, it has no head\n", path.c_str());
  f_ReadClose();
  return result;
}

int f_ReadSeek(int64_t offset) { return reading.seek(offset); }

int f_ReadNext(void* record) {
  if (!reading.file || reading.record_size <= 0) return kErrEndOfFile;
  return std::fread(record, reading.record_size, 1, reading.file) == 1 ? kOk : kErrEndOfFile;
}

int f_ReadRecByte(std::string_view name, int64_t offset, int kind, FileHead& head, void* record) {
  int result = f_ReadOpen(name, kind, head);
  if (result == kOk) result = f_ReadSeek(offset);
  if (result == kOk) result = f_ReadNext(record);
  f_ReadClose();
  return result;
}

int f_ReadRecName(std::string_view file, std::string_view record_name, int kind, FileHead& head,
                  void* record) {
  const int size = record_size(kind);
  if (size < static_cast<int>(sizeof(NamedRecord))) return kErrBadRequest;
  if (const int bad = f_ReadOpen(file, kind, head)) {
    f_SetFileHead(kind, head);
    prepare_record(record_name, kHeadSize, size, record);
    return bad;
  }
  const FixedText<25> wanted(record_name);
  int index = 0;
  bool found = false;
  while (f_ReadNext(record) == kOk) {
    FixedText<25> name;
    std::memcpy(name.data(), record, sizeof name);
    if ((found = name == wanted)) break;
    ++index;
  }
  f_ReadClose();
  if (found) return index;
  prepare_record(record_name, kHeadSize + int64_t{index} * size, size, record);
  return error_about(kErrNoRecord, record_name);
}

void f_ReadClose() { reading.close(); }

int f_DeleteFile(std::string_view name, int question, int kind) {
  std::string path;
  if (const int bad = f_MakeName(name, kind, path)) return bad;
  const int64_t size = file_size(path);
  dbgprintf(trace::kFiles, 0, "f_Delete %s; conform = %d; buf.st_size = %d\n", path.c_str(),
            question, static_cast<int>(size));
  if (const int refused = confirm_loss(question, name, path)) return refused;
  return size >= 0 ? remove_file(path) : kErrRemove;
}

int f_TruncFile(std::string_view name, int kind) {
  std::string path;
  if (const int bad = f_MakeName(name, kind, path)) return bad;
  FILE* file = TKfopen(kOwner, path.c_str(), "w");
  return file && TKfclose(kOwner, file) == 0 ? kOk : kErrCreate;
}

int f_Copy(std::string_view source, std::string_view target, int question, int kind) {
  std::string from, to;
  if (const int bad = f_MakeName(source, kind, from)) return bad;
  if (const int bad = f_MakeName(target, kind, to)) return bad;
  FileHead head;
  if (const int bad = f_ReadOpen(source, kind, head)) return bad;
  int result = kOk;
  if (!same_file(from, to) && (result = confirm_loss(question, target, to)) == kOk) {
    SafeFile copy;
    result = copy.open(to);
    if (result == kOk && copy.write(&head, sizeof head) != kOk) result = kErrWriteHead;
    std::vector<char> record(reading.record_size);
    while (result == kOk && f_ReadNext(record.data()) == kOk)
      result = copy.write(record.data(), record.size());
    if (result == kOk && std::ferror(reading.file)) result = kErrRead;
    if (result == kOk) result = copy.commit();
  }
  f_ReadClose();
  return result;
}

int f_AppendBlind(std::string_view input, std::string_view output) {
  return append_blind("f_AppendBlind", input, output, kHeadSize);
}

int f_AppendBlindNoHead(std::string_view input, std::string_view output) {
  return append_blind("f_AppendBlindNoHead", input, output, 0);
}

int f_CopyBlind(std::string_view input, std::string_view output) {
  const std::string from(input), to(output);
  dbgprintf(trace::kFiles, 0, "%s: in = %s; out = %s\n", "f_CopyBlind", from.c_str(), to.c_str());
  std::string bytes;
  int result = read_blind(input, bytes);
  if (result == kOk && !same_file(from, to)) {
    result = is_device(to) ? append_bytes(to, bytes) : replace_file(to, bytes);
    if (result == kErrCreate) result = kErrOpen;
  }
  dbgprintf(trace::kFiles, 0, "%s: RetVal = %d\n", "f_CopyBlind", result);
  return result;
}

}  // namespace qt7
