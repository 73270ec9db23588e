#include "xeq/translate/reply.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ctime>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"

namespace qt7 {

int failure(std::string message) {
  error_details().error_text = std::move(message);
  return kErrWithOwnText;
}

std::string system_reason() {
  return errno == 0 ? "" : std::string(" (") + std::strerror(errno) + ")";
}

int failure_in_line(std::string_view path, int line, std::string_view what) {
  return failure(std::string(path) + ", line " + std::to_string(line) + ": " + std::string(what));
}

int failure_at(int status, std::string_view path, int line) {
  constexpr int kAfterItsText = 97;
  const std::string in_line = line > 0 ? ", line " + std::to_string(line) : "";
  const std::string place = "(" + std::string(path) + in_line + ")";
  SetErrorDb(place, status, kAfterItsText);
  // A text that shows a letter or a number of its own can't be replaced.
  const std::string text = GetError(status);
  return text.ends_with(place) ? status : failure(text + " " + place);
}

void print_failure(int status, std::string_view message) {
  // A message may quote a foreign file, and a line of its own there could pass for the status.
  std::string line(message);
  std::replace_if(
      line.begin(), line.end(), [](unsigned char c) { return c < ' '; }, ' ');
  std::printf("%d\n%s\n", status, line.c_str());
  std::fflush(stdout);
}

std::string BuildTimeString() {
  const std::time_t now = std::time(nullptr);
  std::tm local = {};
  localtime_r(&now, &local);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%d-%b-%y/%H:%M:%S", &local)};
}

}  // namespace qt7
