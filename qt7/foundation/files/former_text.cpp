#include "qt7/foundation/files/former_text.h"

#include <sstream>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/text.h"

namespace qt7 {
namespace {

struct {
  std::string path, text;
} watched;

// The commands without their layout.
std::string commands_of(const std::string& text) {
  constexpr std::string_view kLayout = " \t\r\n;?", kEnd = "ENDOF/PROGRAM";
  std::string commands;
  for (bool quoted = false; const char c : text) {
    quoted = c == '"' ? !quoted : quoted && c != '\n';
    if (quoted)
      commands += c;
    else if (kLayout.find(c) == kLayout.npos)
      commands += upper(std::string_view(&c, 1));
  }
  while (commands.ends_with(kEnd)) commands.resize(commands.size() - kEnd.size());
  return commands;
}

}  // namespace

bool has_same_commands(const std::string& text, const std::string& other) {
  return commands_of(text) == commands_of(other);
}

int keep_former_text(const std::string& path, const std::string& former, const std::string& next) {
  const std::string commands = commands_of(former);
  if (commands.empty() || commands == commands_of(next)) return kOk;
  return replace_file(path + ".000", former);
}

std::string former_text(const std::string& path) {
  std::string former;
  return path.empty() || read_file(path + ".000", former) ? std::string() : former;
}

bool is_changed_line(const std::string& path, const std::string& line) {
  const std::string former = former_text(path);
  if (former.empty()) return false;
  std::istringstream lines(former);
  for (std::string one; std::getline(lines, one);)
    if (commands_of(one) == commands_of(line)) return false;
  return true;
}

void watch_program_text(const std::string& path) {
  watched = {path, {}};
  if (path.empty() || read_file(path, watched.text)) watched = {};
}

int keep_watched_text(const std::string& path, const std::string& next) {
  if (path != watched.path || commands_of(watched.text) == commands_of(next)) return kOk;
  const int error = keep_former_text(path, watched.text, next);
  if (!error) watched = {};
  return error;
}

}  // namespace qt7
