// What the measuring program's window has told and asked, as far as a test has read it.
#pragma once
#include <deque>
#include <optional>

#include "qt7/ipc/screen_journal.h"

namespace qt7::test {

class FollowedJournal {
 public:
  explicit FollowedJournal(std::string path) : journal_(std::move(path)) {}
  virtual ~FollowedJournal() = default;

  // Up to the next question; false when there is none yet.
  bool read_journal(JournalEntry& question) {
    for (answer_usual_questions(); !unread_.empty();) {
      const JournalEntry entry = std::move(unread_.front());
      unread_.pop_front();
      if (entry.kind == JournalEntry::kQuestion) return question = entry, true;
      if (entry.kind == JournalEntry::kRunEnded) run_result = std::stoi(entry.screen);
      written += entry.text;
    }
    return false;
  }

  // For who waits for something else than a question.
  void answer_usual_questions() {
    for (JournalEntry entry; journal_.next(entry);)
      if (entry.kind != JournalEntry::kQuestion || !answers(entry)) unread_.push_back(entry);
  }

  std::string written;  // by the part programs
  std::optional<int> run_result;

 protected:
  // Whether the operator has answered it without a thought; no test reads it then.
  virtual bool answers(const JournalEntry&) { return false; }

 private:
  JournalReader journal_;
  std::deque<JournalEntry> unread_;
};

}  // namespace qt7::test
