#include "qt7/foundation/language/text_db.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "qt7/foundation/build_traits.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestLine = 198;
constexpr int32_t kMostRecords = 32767;
constexpr uint32_t kCountSize = 4;

// Reads the file and cuts it into at most as many lines as its count announces.
int load(TextDb& db, std::string_view file, std::string_view line_ends) {
  if (db.loaded) return kOk;
  const std::string path = GetLangDb(file);
  int32_t count = -1;
  int result = read_file(path, db.bytes);
  if (result == kOk && db.bytes.size() >= kCountSize)
    std::memcpy(&count, db.bytes.data(), sizeof count);
  if (count < 0 || count > kMostRecords) {
    if (result == kOk) lprintf(0, "%s: damaged, it has no count of its texts\n", path.c_str());
    db = {};
    BuildErrorStr(kErrFileMissing, path);
    return kErrFileMissing;
  }
  const std::string_view bytes = db.bytes;
  for (std::size_t start = kCountSize;
       start < bytes.size() && db.lines.size() < static_cast<std::size_t>(count);) {
    const std::size_t end = std::min(bytes.find_first_of(line_ends, start), bytes.size());
    std::size_t length = end - start;
    if (length > 0 && bytes[end - 1] == '\r' && !build_traits.keeps_carriage_return) --length;
    db.lines.push_back(
        {static_cast<uint32_t>(start), static_cast<uint32_t>(std::min(length, kLongestLine))});
    start = end + 1;
  }
  if (db.lines.size() < static_cast<std::size_t>(count))
    lprintf(0, "%s: holds %zu of %d texts\n", path.c_str(), db.lines.size(), count);
  db.loaded = true;
  return kOk;
}

}  // namespace

int OpenTextDb(TextDb& db, std::string_view file) { return load(db, file, "\n"); }

void CloseTextDb(TextDb& db) { db = {}; }

int GetTextDb(const TextDb& db, int n, std::string& text) {
  text.clear();
  if (n <= 0) return kOk;
  if (static_cast<std::size_t>(n) > db.lines.size()) return kErrTextNumber;
  text = db.line(n - 1);
  return kOk;
}

int OpenRamDb(TextDb& db, std::string_view file) { return load(db, file, "\r\n"); }

void CloseRamDb(TextDb& db) { db = {}; }

std::string GetRamDb(const TextDb& db, int index) {
  const std::size_t line = std::abs(static_cast<int16_t>(index));
  return line < db.lines.size() ? std::string(db.line(line)) : std::string();
}

void DumpRamDb(const TextDb& db) {
  std::printf("\n>> Dumping Error Text: ramnumber/byteoffset/message <<\n");
  for (std::size_t i = 0; i < db.lines.size(); ++i)
    std::printf("%5d %7ld: %s\n", static_cast<int>(i),
                static_cast<long>(db.lines[i].start - kCountSize), std::string(db.line(i)).c_str());
  std::printf("\n");
}

std::vector<std::string_view> split_lines(std::string_view bytes) {
  std::vector<std::string_view> lines;
  while (!bytes.empty()) {
    const std::size_t end = std::min(bytes.find('\n'), bytes.size());
    std::string_view line = bytes.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    lines.push_back(line);
    bytes.remove_prefix(std::min(end + 1, bytes.size()));
  }
  return lines;
}

std::vector<std::string_view> split_words(std::string_view line) {
  constexpr std::string_view blanks = " \t\r\n\v\f";
  std::vector<std::string_view> words;
  for (;;) {
    const std::size_t start = line.find_first_not_of(blanks);
    if (start == line.npos) return words;
    const std::size_t end = std::min(line.find_first_of(blanks, start), line.size());
    words.push_back(line.substr(start, end - start));
    line.remove_prefix(end);
  }
}

}  // namespace qt7
