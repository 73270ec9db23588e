// What the measuring program's window has told and asked, as far as a test has read it.
#pragma once
#include <optional>

#include "qt7/ipc/screen_journal.h"

namespace qt7::test {

class FollowedJournal {
 public:
  explicit FollowedJournal(std::string path) : journal_(std::move(path)) {}

  // Up to the next question; false when there is none yet.
  bool read_journal(JournalEntry& question) {
    for (JournalEntry entry; journal_.next(entry);) {
      if (entry.kind == JournalEntry::kQuestion) return question = entry, true;
      if (entry.kind == JournalEntry::kRunEnded) run_result = std::stoi(entry.screen);
      written += entry.text;
    }
    return false;
  }

  std::string written;  // by the part programs
  std::optional<int> run_result;

 private:
  JournalReader journal_;
};

}  // namespace qt7::test
