#include "sim/runners/console.h"

#include <unistd.h>

#include <cstdio>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/latin1.h"
#include "qt7/foundation/text/printer_escapes.h"
#include "qt7/interpreter/devices/part_header.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {

void write_on_console(std::string_view text) {
  const std::string bytes = utf8_of(text);
  std::fwrite(bytes.data(), 1, bytes.size(), stdout);
}

void tell_on_console(std::string_view text) {
  write_on_console(text.substr(0, text.find_last_not_of(" \n") + 1));
  write_on_console("\n");
}

int print_content(std::string_view path) {
  std::string content;
  if (const int error = read_file(path, content)) return error;
  write_on_console(content);
  return 0;
}

void print_on_console() {
  use_print_service([](const char*, int32_t request, std::string_view text, int) {
    std::string content(text);
    if (const int error = request == kPrintText ? 0 : read_file(text, content)) return error;
    content = without_escapes(content);  // a console has no codes for them
    write_on_console(content);
    return request == kPrintAndRemoveFile ? remove_file(text) : 0;
  });
}

int read_answer(std::string& answer) {
  std::fflush(stdout);
  answer.clear();
  int c;
  while ((c = std::getchar()) != '\n' && c != EOF) answer += static_cast<char>(c);
  answer = latin1_if_utf8(answer);
  return c == EOF && answer.empty() ? kErrEndOfFile : 0;
}

bool ask_on_console(std::string_view question) {
  tell_on_console(question);
  tell_on_console("(yes for OK, or no)");
  std::string answer;
  if (read_answer(answer)) return false;
  return answer == "y" || answer == "Y" || answer == "yes" || answer == "YES" || answer == "Yes";
}

int prompt_on_console(const Co& co, std::string& answer) {
  std::string question;
  if (const int error = ReadTextBufferRTL(co, question)) return error;
  tell_on_console(question);
  return read_answer(answer);
}

int header_on_console(std::string_view path, int device) {
  const auto ask = [](std::span<HeaderLine> lines) {
    for (HeaderLine& line : lines) {
      if (line.length == 0) continue;
      tell_on_console(line.prompt);
      if (const int error = read_answer(line.value)) return error;
    }
    return 0;
  };
  std::string header;
  if (const int error = fill_header(path, ask, header)) return error;
  return write_header(device, header);
}

int pause_on_console(std::string_view text) {
  if (!isatty(STDIN_FILENO)) return kOk;
  tell_on_console(text);
  tell_on_console("(Return goes on)");
  std::string answer;
  return read_answer(answer) ? kErrAborted : kOk;
}

int have_table_turned(double degrees) {
  constexpr int kTurnTheTable = 149;
  const std::string request = GetTextPtr(kText20, kTurnTheTable);
  return ask_on_console(request + format_text(" %.3f DEGREES. Done?", degrees)) ? kOk : kErrAborted;
}

int ConsoleAlignment::choose(std::string_view text, std::string_view title,
                             std::span<const std::string> choices) {
  write_on_console(text);
  tell_on_console(title);
  for (int number = 1; const std::string& choice : choices)
    tell_on_console(format_text(" %2d  ", number++) + choice);
  for (std::string answer; read_answer(answer) == kOk;)
    if (const auto number = parse_integer(answer); number >= 1 && number <= std::ssize(choices))
      return static_cast<int>(*number) - 1;
  return kErrAborted;
}

}  // namespace qt7
