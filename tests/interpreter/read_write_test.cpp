#include "qt7/interpreter/devices/read_write.h"

#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include "qt7/foundation/log.h"
#include "qt7/ipc/serial_ports.h"
#include "tests/interpreter/running_program.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;

class ReadWrite : public RunningProgram {
 protected:
  // What a format makes of the values, or the error.
  std::string written(const std::string& format, const std::string& values) {
    screen.clear();
    const int error =
        run("FILE/WRITE; SCREEN, \"" + format + "\"" + (values.empty() ? "" : ", " + values));
    return error ? "error " + std::to_string(error) : screen;
  }
  int scan(const std::string& line, const std::string& format, const std::string& variables) {
    const std::string reader = "FILE/READ; KEYBOARD, \"" + format + "\", " + variables;
    fakes().UpdateKeyboard = [line](std::string& text) { return text = line, 0; };
    return run(reader);
  }
  std::string device_word(int device) { return files().FD[device].FileDesc.str(); }
};

TEST_F(ReadWrite, FormatsValues) {
  set_text("S", "abc");
  set_number("N", 2.99999999995);
  const struct {
    const char *format, *values, *expected;
  } cases[] = {
      {"X=%8.3f\\n", "1.5", "X=   1.500\n"},
      {"%d %d %d", "N, 2.5, -2.99999999995", "3 2 -3"},
      {"%-5s|%5s|%.2s|%S", "S, S, S, S", "abc  |  abc|ab|abc"},
      {"%05d %+d %x %c", "7, 7, 255, 65", "00007 +7 ff A"},
      {"%ld %hd %lf", "7, 7, 0.5", "7 7 0.500000"},
      {"100%% done", "", "100"},
      {"a % d", "1", "a "},
      {"50%", "", "50%"},
      {"%d %s.", "", "0 ."},
      {"%d %s.", ",", "0 ."},
      {"\\65\\066\\\\ \\q \\t|", "", "AB\\ \\q \t|"},
      {"a\\0b", "", "a"},
      {"%nd", "1", "error -26"},
      {"%*d", "1, 2", "error -26"},
      {"%1$d", "1", "error -26"},
      {"%d", "NOBODY", "error -29"},
  };
  for (const auto& c : cases) EXPECT_EQ(written(c.format, c.values), c.expected) << c.format;
  EXPECT_LE(written("%5000s", "S").size(), 300u);
  EXPECT_LE(written("%.4000f", "1").size(), 300u);
}

TEST_F(ReadWrite, TakesLinesApart) {
  ASSERT_EQ(scan("12, 7.5 text\n", "%d %f %s", "A, B, C"), 0);
  EXPECT_EQ(value_of("A") + value_of("B") + text_of("C"), "127.5text");
  ASSERT_EQ(scan("12, 7.5 text\n", "%d %S", "A, C"), 0);
  EXPECT_EQ(text_of("C"), ", 7.5 text");
  set_feature("P", kPoint, 1, 2, 3);
  ASSERT_EQ(scan("+4.25\t-5", "x %lf y %d", "P.Y, N"), 0);
  EXPECT_EQ(value_of("P.X + P.Y + N"), "0.25");

  const struct {
    const char *line, *format, *variables;
    int error;
  } refused[] = {{"1 2", "%d", "A, B", -26}, {"1", "%d %d", "A, B", -391},
                 {"x", "%d", "A", -390},     {"1", "%*d", "A", -26},
                 {"1", "%d", "SIN", -45},    {"inf", "%f", "A", -390}};
  for (const auto& c : refused) EXPECT_EQ(scan(c.line, c.format, c.variables), c.error) << c.line;
}

TEST_F(ReadWrite, PagesOfAReportDevice) {
  ASSERT_EQ(run("FILE/OPEN; REP, WRITE, REPORT"), 0);
  ASSERT_EQ(run("FILE/CONFIGURE; 6,,NONE,,,REP"), 0);
  ASSERT_EQ(run("FILE/NEW_PAGE; 5, REP"), 0);
  for (int i = 1; i <= 4; ++i)
    ASSERT_EQ(run("FILE/WRITE; REP, \"line %d\\n\"," + std::to_string(i)), 0);
  ASSERT_EQ(run("FILE/WRITE; REP, \"A\\FB\\27\\f\""), 0);
  const int32_t off_line = std::exchange(XdvName, 0);
  EXPECT_EQ(run("FILE/NEW_PAGE; , REP"), 0);
  XdvName = off_line;
  ASSERT_EQ(run("FILE/CLOSE; REP"), 0);
  const auto page = [](const std::string& number) {
    return "\\\\!2FF[0-9A-Za-z/:-]{18} +P +-  " + number +
           "-\n-+ OFF LINE: the machine wasn't used, and no part was measured -+\n\n";
  };
  const std::string report = tree.read("/u/qt7/part/P/info/REPORT");
  const std::size_t last_page = report.rfind("\\!2FF");
  ASSERT_NE(last_page, report.npos);
  EXPECT_THAT(report.substr(last_page),
              testing::EndsWith("-  9-\n" + std::string(80, '-') + "\n\n"));
  EXPECT_THAT(report.substr(0, last_page),
              testing::MatchesRegex(page("5") + "line 1\nline 2\nline 3\n" + page("6") +
                                    "line 4\nA" + page("7") + "B\x1b\\\\!2FF"));
}

TEST_F(ReadWrite, DevicesWithoutPagesGetNoHeader) {
  ASSERT_EQ(run("FILE/OPEN; OUT, WRITE, PLAIN"), 0);
  ASSERT_EQ(run("FILE/CONFIGURE; 0,,,,,OUT"), 0);
  for (int i = 0; i < 100; ++i) ASSERT_EQ(run("FILE/WRITE; OUT, \"x\\n\""), 0);
  ASSERT_EQ(run("FILE/NEW_PAGE; , OUT"), 0);
  ASSERT_EQ(run("FILE/WRITE; OUT, \"1\\n2\\n3\\n\""), 0);
  ASSERT_EQ(run("FILE/SKIP; 2, OUT"), 0);
  ASSERT_EQ(run("FILE/CLOSE; OUT"), 0);
  std::string expected;
  for (int i = 0; i < 100; ++i) expected += "x\n";
  expected += "\\!2FF1\n2\n3\n\n\n";
  EXPECT_EQ(tree.read("/u/qt7/part/P/info/PLAIN"), expected);
}

TEST_F(ReadWrite, PrinterGetsPiecesThatSplitNoEscape) {
  std::vector<std::string> pieces;
  fakes().SendToPrinter = [&](int, std::string_view text) {
    pieces.emplace_back(text);
    return 0;
  };
  ASSERT_EQ(DoWrite(kPrinter, std::string(500, 'x')), 0);
  EXPECT_EQ(pieces.size(), 3u);
  pieces.clear();
  ASSERT_EQ(DoWrite(kPrinter, std::string(192, 'x') + "\\!5EJECT" + "end"), 0);
  EXPECT_THAT(pieces, ElementsAre(std::string(192, 'x'), "\\!5EJECTend"));
  fakes().SendToPrinter = [](int, std::string_view) { return -113; };
  EXPECT_EQ(DoWrite(kPrinter, "x"), -113);
}

TEST_F(ReadWrite, SerialPorts) {
  const int machine = posix_openpt(O_RDWR | O_NOCTTY);
  ASSERT_GE(machine, 0);
  grantpt(machine);
  unlockpt(machine);
  Port& port = files().PortD[0];
  port.fd = open(ptsname(machine), O_RDWR | O_NONBLOCK | O_NOCTTY);
  port.mode = kPortRead;
  ASSERT_GE(port.fd, 0);
  IOCTLrawmode(port.fd, true);
  const std::string name = port.name.str();

  EXPECT_EQ(run("PORT/WRITE; " + name + ", \"x\""), -351);
  port.mode |= kPortWrite;
  ASSERT_EQ(run("PORT/WRITE; " + name + ", \"T%d\\13\", 4"), 0);
  char sent[10] = "";
  EXPECT_EQ(read(machine, sent, sizeof sent - 1), 3);
  EXPECT_STREQ(sent, "T4\r");

  ASSERT_EQ(run("PORT/SETUP; " + name + ", 59, 1"), 0);
  ASSERT_EQ(write(machine, "41.5 \xCF\xCB;rest", 12), 12);
  ASSERT_EQ(run("PORT/READ; " + name + ", \"%f %s\", N, S"), 0);
  EXPECT_EQ(value_of("N") + text_of("S"), "41.5OK;");
  ASSERT_EQ(run("PORT/FLUSH; " + name), 0);
  EXPECT_EQ(run("PORT/READ; " + name + ", \"%f\", N"), -27);  // no label to go on at
  close(machine);
}

}  // namespace
}  // namespace qt7::test
