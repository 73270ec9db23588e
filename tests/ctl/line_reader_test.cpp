#include "ctl/line_reader.h"

#include <gtest/gtest.h>

#include <vector>

namespace qt7::ctl {
namespace {

TEST(LineReader, CutsWhatTheControllerSends) {
  struct Case {
    const char* what;
    bool brand;
    std::string sent;
    std::vector<std::string> lines;
  };
  const std::string text(250, 'x');
  const Case cases[] = {
      {"a plain line keeps its end", true, "ABC\r\n", {"ABC\r\n"}},
      {"a long one is dropped whole, the next one comes", true, text + "\nOK\n", {"OK\n"}},
      {"200 with the line feed still fit", true, text.substr(51) + "\n", {text.substr(51) + "\n"}},
      {"parity is cut off, flow control vanishes", true, "\xc1\x11\x13\x06\n", {"A\n"}},
      {"a button has no line end", true, "\x8fP12", {"\x8fP12"}},
      {"a done button between replies",
       true,
       "%\r\n\x8fP\x8fM%\r\n",
       {"%\r\n", "\x8fP\x8fM", "%\r\n"}},
      {"an unasked error runs to its line feed",
       true,
       "\x8fP\x8fU"
       "ERROR 01\r\n",
       {"\x8fP\x8fU"
        "ERROR 01\r\n"}},
      {"the own protocol has no escapes", false, "\x8fP12\n", {"\x0fP12\n"}},
  };
  for (const Case& c : cases) {
    LineReader reader(c.brand);
    std::vector<std::string> lines;
    for (const char byte : c.sent)
      if (reader.take(static_cast<uint8_t>(byte))) lines.push_back(reader.line());
    EXPECT_EQ(lines, c.lines) << c.what;
  }
}

}  // namespace
}  // namespace qt7::ctl
