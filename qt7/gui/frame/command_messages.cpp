#include "qt7/gui/frame/command_messages.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/errors.h"
#include "qt7/gui/frame/macro_error.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/store/program/line_writer.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestLine = 45;

// The command's line as a message shows it.
std::string short_line(const Co& co) {
  std::string line;
  BuildFullCmdNoPad(co, line);
  line.resize(std::min(line.find_first_of("\r\n"), line.size()));
  std::string packed;
  for (const char c : line)
    if (c != ' ' || (!packed.empty() && packed.back() != ' ')) packed += c;
  return packed.substr(0, kLongestLine);
}

}  // namespace

void MsgePCD(std::string_view help, const Co& co, std::string_view title, int code) {
  msge_ok(help,
          ">> " + std::string(title) + " <<\n" + GetError(code) + "\n\n" + short_line(co) + "\n");
}

void MsgeWarningPCD(std::string_view help, const Co& co, int code) {
  MsgePCD(help, co, "WARNING", code);
}

int show_error(int code) { return merr_set_errno(code), MsgeError(code); }
int MsgeError(int code) { return merr_display(code), code; }

}  // namespace qt7
