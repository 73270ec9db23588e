// An entry is its kind, the screen, a line end, the text and a NUL.
#include "qt7/ipc/screen_journal.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

#include "qt7/foundation/log.h"

namespace qt7 {
namespace {

void write_entry(JournalEntry::Kind kind, std::string_view screen, std::string_view text) {
  static const char* const path = std::getenv(kJournalVariable);
  if (!path) return;
  static const int file = open(path, O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
  std::string entry = static_cast<char>(kind) + std::string(screen) + '\n';
  entry += text.substr(0, text.find('\0'));
  entry += '\0';
  if (write(file, entry.data(), entry.size()) != static_cast<ssize_t>(entry.size()))
    mp(5, "%s can't be written\n", path);
}

}  // namespace

void journal_text(std::string_view text) {
  if (!text.empty()) write_entry(JournalEntry::kText, "", text);
}

void journal_question(std::string_view screen, std::string_view text) {
  write_entry(JournalEntry::kQuestion, screen, text);
}

void journal_run_ended(int result) {
  write_entry(JournalEntry::kRunEnded, std::to_string(result), "");
}

bool JournalReader::next(JournalEntry& entry) {
  if (unread_.find('\0') == std::string::npos) {
    std::ifstream file(path_, std::ios::binary);
    file.seekg(end_);
    char bytes[8192];
    while (file.read(bytes, sizeof bytes), file.gcount() > 0) {
      unread_.append(bytes, static_cast<std::size_t>(file.gcount()));
      end_ += file.gcount();
    }
  }
  const std::size_t end = unread_.find('\0'), line_end = unread_.find('\n');
  if (end == std::string::npos || line_end > end) return false;
  entry = {static_cast<JournalEntry::Kind>(unread_[0]), unread_.substr(1, line_end - 1),
           unread_.substr(line_end + 1, end - line_end - 1)};
  unread_.erase(0, end + 1);
  return true;
}

}  // namespace qt7
