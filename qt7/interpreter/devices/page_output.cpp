// The output side of READ and WRITE: escapes, pages and the devices themselves.
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <ctime>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/program_options.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/store/roles/output.h"

namespace qt7 {
namespace {

constexpr std::string_view kFormFeed = "\\!2FF";
constexpr int kHeaderLines = 3;
constexpr std::size_t kPageWidth = 80;
constexpr std::size_t kPieceLength = 1990;        // of a text with escapes
constexpr std::size_t kPrinterPieceLength = 195;  // a print request has no more room
constexpr std::size_t kLongestEscape = 12;        // "\!" with a digit and a name
constexpr int kPrintPiece = 33;
constexpr unsigned kFlushTime_s = 10;

int write_port(int port, std::string_view text) {
  files().PortDLastWrite = port;
  const int fd = files().PortD[port].fd;
  while (!text.empty()) {
    const ssize_t written = write(fd, text.data(), text.size());
    if (written > 0) {
      text.remove_prefix(static_cast<std::size_t>(written));
    } else if (written < 0 && errno == EAGAIN) {
      if (const int action = the_station().CheckForAction("PortWrite")) return action;
      usleep(10000);
    } else if (written == 0 || errno != EINTR) {
      return kErrWrite;
    }
  }
  return 0;
}

int write_device(int device, std::string_view text) {
  if (device != kTextArea) return DoWrite(device, text);
  the_run_display().UpdateText(text);
  return 0;
}

// The line below a page's head. Values that no machine measured look like measured ones, so it says
// which they are.
std::string head_rule() {
  constexpr int kNotMeasured = 24;
  std::string rule(kPageWidth, '-');
  if (!(program_options() & kNoController)) return rule;
  const std::string notice =
      ' ' + GetTextPtr(kText80, kNotMeasured).substr(0, kPageWidth - 2) + ' ';
  return rule.replace((kPageWidth - notice.size()) / 2, notice.size(), notice);
}

std::string page_header(int page) {
  constexpr std::size_t kPageAt = 74;
  std::string line(kPageWidth, ' ');
  char now[40] = "";
  const std::time_t seconds = std::time(nullptr);
  std::tm parts;
  if (localtime_r(&seconds, &parts)) strftime(now, sizeof now, "%d-%b-%y/%H:%M:%S", &parts);
  line.replace(0, std::string_view(now).size(), now);
  const std::string part = current_part().substr(0, 40);
  std::size_t part_at = (kPageWidth - part.size()) / 2;
  if (part_at < 30) part_at = 31;
  line.replace(part_at, part.size(), part);
  line.replace(kPageAt, std::string::npos, format_text("-%3d-\n", page));
  return line + head_rule() + "\n\n";
}

int start_page(int number, int mode) {
  Device& device = files().FD[number];
  ++device.CurrentPage;
  device.CurrentLine = 0;
  const bool has_pages = device.PageLength >= 1;
  int error = 0;
  if (number == kTextArea) the_run_display().UpdateTextControl();
  const bool first_printer_page = number == kPrinter && device.CurrentPage < 2;
  const bool feeds = mode == kFeedOnly || mode == kFeedWithHeader || !first_printer_page;
  if (number != kTextArea && feeds) error = write_device(number, kFormFeed);
  if (error == 0 && has_pages && mode != kFeedOnly) {
    error = write_device(number, page_header(device.CurrentPage));
    device.CurrentLine = kHeaderLines;
  }
  if (error == 0) error = Fflush(number);
  if (device.BannerMode == 1) device.NeedBanner = true;
  return error ? error : 1;
}

void note_alarm(int) {}

// A device that takes nothing must not hold up the program: the write is interrupted.
class FlushAlarm {
 public:
  FlushAlarm() {
    struct sigaction action = {};
    action.sa_handler = note_alarm;  // without restart
    sigaction(SIGALRM, &action, &before_);
    alarm(kFlushTime_s);
  }
  ~FlushAlarm() {
    alarm(0);
    sigaction(SIGALRM, &before_, nullptr);
  }
  FlushAlarm(const FlushAlarm&) = delete;

 private:
  struct sigaction before_ = {};
};

bool may_hang(FILE* stream) {
  struct stat info;
  return fstat(fileno(stream), &info) == 0 && !S_ISREG(info.st_mode);
}

}  // namespace

int CheckFormFeed(int device, int form_feed_mode, std::string_view text) {
  std::string buffer;
  int lines = 0;
  const auto write_out = [&] {
    const int error = buffer.empty() ? 0 : WriteNLine(buffer, lines, device);
    buffer.clear();
    lines = 0;
    return error;
  };
  const auto add = [&](char c) {
    buffer += c;
    lines += c == '\n';
  };

  for (std::size_t i = 0; i < text.size(); ++i) {
    if (buffer.size() >= kPieceLength)
      if (const int error = write_out()) return error;
    if (text[i] == '\0') break;
    if (text[i] != '\\' || i + 1 == text.size()) {
      add(text[i]);
      continue;
    }
    const char escape = text[++i];
    switch (escape) {
      case 'F':
      case 'f': {
        if (const int error = write_out()) return error;
        const int mode = escape == 'F' ? static_cast<int>(kFeedWithHeader) : form_feed_mode;
        if (const int result = CheckNewPage(mode, device, 0); result < 0) return result;
        break;
      }
      case '\\':
        add('\\');
        break;
      case 'a':
        add('\a');
        break;
      case 'b':
        add('\b');
        break;
      case 'e':
        add('\x1b');
        break;
      case 'n':
        add('\n');
        break;
      case 't':
        add('\t');
        break;
      default:
        if (escape < '0' || escape > '9') {
          add('\\');
          add(escape);
          break;
        }
        int code = 0;
        for (int digits = 0; digits < 3 && i < text.size() && text[i] >= '0' && text[i] <= '9';
             ++digits)
          code = 10 * code + (text[i++] - '0');
        --i;
        if (code % 256 == 0) return write_out();
        add(static_cast<char>(code));
    }
  }
  return write_out();
}

int CheckNewPage(int lines, int number, int blank) {
  if (number >= kDevices) return 0;
  files().LastWriteFD = number;
  Device& device = files().FD[number];
  const bool fits = device.PageLength < 1 ||
                    (device.CurrentPage > 0 && device.PageLength >= lines + device.CurrentLine);
  if (lines < 0 || !fits) return start_page(number, lines);
  if (device.PageLength >= 1 && device.CurrentLine == kHeaderLines) return 1;
  if (blank <= 0) return 0;
  device.CurrentLine += blank;
  return write_device(number, std::string(static_cast<std::size_t>(blank), '\n'));
}

int WriteNLine(std::string_view text, int line_count, int number) {
  if (number >= kDevices) return write_port(number - kDevices, text);
  files().LastWriteFD = number;
  if (line_count > 0) {
    if (const int result = CheckNewPage(line_count, number, 0); result < 0) return result;
    files().FD[number].CurrentLine += line_count;
  }
  return write_device(number, text);
}

int WriteLine(std::string_view text, int device) {
  const auto lines =
      std::count_if(text.begin(), text.end(), [](char c) { return c == '\n' || c == '\r'; });
  return WriteNLine(text, static_cast<int>(lines), device);
}

int DoWrite(int number, std::string_view text) {
  if (text.empty()) return 0;
  if (number == kPrinter) {
    while (!text.empty()) {
      std::string_view piece = text.substr(0, kPrinterPieceLength);
      if (piece.size() < text.size()) {  // an escape is not split
        const std::size_t escape = piece.rfind('\\');
        if (escape != piece.npos && escape > kPrinterPieceLength - kLongestEscape)
          piece = piece.substr(0, escape);
      }
      if (const int error = the_output().SendToPrinter(kPrintPiece, piece)) return error;
      text.remove_prefix(piece.size());
    }
    return 0;
  }
  FILE* stream = files().FD[number].fd;
  if (!stream || fwrite(text.data(), 1, text.size(), stream) != text.size()) return kErrWrite;
  return learning() && fflush(stream) ? kErrWrite : 0;
}

int Fflush(int number) {
  FILE* stream = number == kPrinter ? nullptr : files().FD[number].fd;
  if (!stream) return 0;
  if (!may_hang(stream)) return fflush(stream) ? kErrWrite : 0;
  const FlushAlarm alarm_set;
  if (fflush(stream) == 0) return 0;
  if (errno != EINTR) return kErrWrite;
  static const std::string question = GetTextPtr(kText80, 17) + GetTextPtr(kText80, 18);
  the_operator().PrteAskOk("", question);
  return -1;
}

}  // namespace qt7
