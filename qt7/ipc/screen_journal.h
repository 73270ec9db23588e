// A copy of what the measuring program's window tells and asks, for whoever follows a run without
// looking at it. It is written only when QT7_JOURNAL names a file.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace qt7 {

inline constexpr const char* kJournalVariable = "QT7_JOURNAL";

struct JournalEntry {
  enum Kind : char { kText = 'T', kQuestion = 'Q', kRunEnded = 'E' };
  Kind kind = kText;
  std::string screen;  // that asks; for the end of a run its result
  std::string text;
};

void journal_text(std::string_view text);
// From now on the screen's buttons act.
void journal_question(std::string_view screen, std::string_view text);
void journal_run_ended(int result);

class JournalReader {
 public:
  explicit JournalReader(std::string path) : path_(std::move(path)) {}
  bool next(JournalEntry& entry);  // false: there is no further one yet

 private:
  std::string path_, unread_;
  int64_t end_ = 0;  // of what has been read from the file
};

}  // namespace qt7
