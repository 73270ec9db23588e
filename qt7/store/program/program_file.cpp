#include "qt7/store/program/program_file.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "qt7/foundation/alloc.h"

namespace qt7 {
namespace {

constexpr int64_t kLongestLine = 40000;

}  // namespace

std::shared_ptr<ProgramFile> ProgramFile::open(std::string_view path, const char* mode) {
  FILE* file = TKfopen("ProgramFile", std::string(path).c_str(), mode);
  return file ? std::make_shared<ProgramFile>(file) : nullptr;
}

ProgramFile::ProgramFile(FILE* file) : file_(file) {
  struct stat status;
  if (file_ && fstat(fileno(file_), &status) == 0) size_ = status.st_size;
}

const ProgramFile::Page* ProgramFile::page_at(int64_t offset) const {
  const int64_t number = offset / kPageSize;
  Page& page = pages_[number % pages_.size()];
  if (page.number == number && offset % kPageSize < std::ssize(page.bytes)) return &page;
  page.number = -1;
  page.bytes.resize(kPageSize);
  int64_t done = 0;
  while (done < kPageSize) {
    const ssize_t got =
        pread(fileno(file_), page.bytes.data() + done, kPageSize - done, number * kPageSize + done);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return nullptr;
    done += got;
    if (got == 0 || number * kPageSize + done >= size_) break;
  }
  page.bytes.resize(done);
  page.number = number;
  return &page;
}

void ProgramFile::forget_pages(int64_t from, int64_t to) {
  for (Page& page : pages_)
    if (page.number >= from / kPageSize && page.number <= to / kPageSize) page.number = -1;
}

int64_t ProgramFile::read(int64_t offset, void* bytes, std::size_t count) const {
  if (!file_ || offset < 0) return -1;
  std::size_t done = 0;
  while (done < count) {
    const Page* page = page_at(offset);
    if (!page) return -1;
    const std::size_t start = offset % kPageSize;
    if (start >= page->bytes.size()) break;
    const std::size_t got = page->bytes.copy(static_cast<char*>(bytes) + done, count - done, start);
    done += got;
    offset += static_cast<int64_t>(got);
  }
  return static_cast<int64_t>(done);
}

bool ProgramFile::write(int64_t offset, const void* bytes, std::size_t count) {
  if (!file_ || offset < 0) return false;
  forget_pages(offset, offset + static_cast<int64_t>(count));
  std::size_t done = 0;
  while (done < count) {
    const ssize_t put = pwrite(fileno(file_), static_cast<const char*>(bytes) + done, count - done,
                               offset + static_cast<int64_t>(done));
    if (put < 0 && errno == EINTR) continue;
    if (put <= 0) {
      if (offset + static_cast<int64_t>(done) > size_) truncate(size_);
      return false;
    }
    done += put;
  }
  size_ = std::max(size_, offset + static_cast<int64_t>(count));
  return true;
}

bool ProgramFile::truncate(int64_t size) {
  if (!file_ || size < 0 || ftruncate(fileno(file_), size) != 0) return false;
  forget_pages(size, INT64_MAX);
  size_ = size;
  return true;
}

bool ProgramFile::close() {
  if (!file_) return true;
  FILE* file = file_;
  file_ = nullptr;
  return TKfclose("ProgramFile", file) == 0;
}

bool read_line(const ProgramFile& file, int64_t offset, int64_t end, std::string& line) {
  line.clear();
  char piece[256];
  while (offset < end && static_cast<int64_t>(line.size()) < kLongestLine) {
    const auto wanted = std::min<int64_t>(sizeof piece, end - offset);
    const int64_t got = file.read(offset, piece, wanted);
    if (got <= 0) break;
    const void* line_end = std::memchr(piece, '\n', got);
    if (line_end) {
      line.append(piece, static_cast<const char*>(line_end) + 1 - piece);
      return true;
    }
    line.append(piece, got);
    offset += got;
  }
  return !line.empty();
}

}  // namespace qt7
