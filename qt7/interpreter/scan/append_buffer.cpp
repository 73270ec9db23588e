#include "qt7/interpreter/scan/append_buffer.h"

#include <cstdio>
#include <utility>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/write_text.h"

namespace qt7 {
namespace {

struct AppendBuffer {
  std::string AppendName;  // empty: there is none
  FILE* AppendFile = nullptr;
  bool reading = false;
  std::string SavedCoStr;  // text of the replaced command
} buffer;

int close_file() {
  buffer.reading = false;
  FILE* file = std::exchange(buffer.AppendFile, nullptr);
  return file && TKfclose("AppendBuffer", file) ? kErrWrite : 0;
}

bool read_line(std::string& line) {
  line.clear();
  for (int c; (c = std::getc(buffer.AppendFile)) != EOF;) {
    line += static_cast<char>(c);
    if (c == '\n') return true;
  }
  return !line.empty();
}

// next gives the lines of a text block that follows the command. The line loses its line end.
template <typename Next>
int parse(std::string& line, Co& co, Next next) {
  int result = pass1(line, kPassParse, co);
  for (std::string more; result == kErrAwaitsMoreLines && next(more);)
    result = pass1(more, kPassParse, co);
  if (result == kErrAwaitsMoreLines) ResetContinuation();
  if (line.ends_with('\n')) line.pop_back();
  return result;
}

// From the first command on, also when the buffer was never closed after writing.
bool start_reading() {
  if (buffer.reading) return true;
  if (close_file()) lprintf(0, "Not all generated commands could be written\n");
  buffer.AppendFile = open_scratch(buffer.AppendName, "r");
  return buffer.reading = buffer.AppendFile != nullptr;
}

}  // namespace

int OpenAppendBuffer(std::string_view name) {
  close_file();
  buffer.AppendName = QT7MakeTempName(name, "SC");
  buffer.AppendFile = open_scratch(buffer.AppendName, "w+");
  return buffer.AppendFile ? 0 : kErrOpen;
}

int WriteAppendBuffer(std::string_view caller, const Co& co) {
  if (!buffer.AppendFile || buffer.reading) return 0;
  std::string text;
  if (const int error = command_text(co, text)) return error;
  lprintf(trace::kLearn, "WriteAppendBuffer(%s): %s", std::string(caller).c_str(), text.c_str());
  const bool written = std::fwrite(text.data(), 1, text.size(), buffer.AppendFile) == text.size();
  return written && std::fflush(buffer.AppendFile) == 0 ? 0 : kErrWrite;
}

int CloseAppendBuffer() {
  const int result = close_file();
  return ScanSyncErr ? DeleteAppendBuffer() : result;
}

int DeleteAppendBuffer() {
  close_file();
  const std::string name = std::exchange(buffer.AppendName, {});
  return name.empty() ? 0 : remove_file(name);
}

int GetAdditionalCo(Co& co, std::string& line, int& command_number) {
  if (buffer.AppendName.empty()) return 0;
  while (start_reading() && read_line(line)) {
    const int error = parse(line, co, read_line);
    command_number = COMM_ID;
    if (error == 0) return 1;
    lprintf(0, "A generated command can't be read (%d): %s\n", error, line.c_str());
  }
  DeleteAppendBuffer();
  return 0;
}

void InitReplacedCo() { buffer.SavedCoStr.clear(); }

void SaveReplacedCo(const Co& co) {
  if (command_text(co, buffer.SavedCoStr)) buffer.SavedCoStr.clear();
}

int GetReplacedCo(Co& co, std::string& line) {
  if (buffer.SavedCoStr.empty()) return 0;
  std::string rest = std::exchange(buffer.SavedCoStr, {});
  const auto next = [&](std::string& text) {
    const std::size_t end = rest.find('\n');
    text = rest.substr(0, end == rest.npos ? end : end + 1);
    rest.erase(0, text.size());
    return !text.empty();
  };
  next(line);
  const int error = parse(line, co, next);
  if (error) lprintf(0, "A replaced command can't be read (%d): %s\n", error, line.c_str());
  return error ? 0 : 1;
}

}  // namespace qt7
