// The terminal beside the machine. A pipe with a name stands for its line.
#include "ctl/operator_display.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/serial_ports.h"
#include "tests/support/private_tree.h"

namespace qt7::ctl {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class Terminal : public testing::Test {
 protected:
  Terminal() {
    use_status_segment(nullptr);
    cv()->display_wanted = cv()->tip.data.probetype = 1;
    cv()->report_rate = 100;
    cv()->decimals = cv()->table_decimals = 4;
    cv()->wrist_decimals = 1;
    tree.write("/u/qt7/sys_data/files/uart.bin", "");
    mkfifo(tree("/oit").c_str(), 0600);
    line = open(tree("/oit").c_str(), O_RDONLY | O_NONBLOCK);
  }
  ~Terminal() override {
    display.OITClose();
    close(line);
  }

  bool open_as(const char* driver, bool table, const char* device = "/oit") {
    std::filesystem::create_directories(tree("/dev"));
    std::filesystem::remove(tree("/dev/OIT"));
    std::filesystem::create_symlink(tree(device), tree("/dev/OIT"));
    PortEntry ports[kPortEntries];
    ports[0].name = "OIT", ports[0].device = "/dev/OIT", ports[0].driver = driver;
    EXPECT_EQ(PORTwritecodes(ports), 0);
    display.OITClose();
    shown();
    display.configure(table, 1);
    return display.OITOpen();
  }
  std::string shown() {
    std::string all;
    char bytes[4096];
    for (ssize_t count; (count = read(line, bytes, sizeof bytes)) > 0;) all.append(bytes, count);
    return all;
  }
  std::string show() {
    display.OITDisplay(position);
    return shown();
  }

  test::PrivateTree tree;
  OperatorDisplay display;
  PositionRecord position = {{25.4, -1e-7, 3}, {}, 30.5, {7.5, -90}};
  int line;
};

TEST_F(Terminal, EachKindHasItsOwnPlaces) {
  cv()->inch = 1;
  cv()->second_angle_format = 2;
  const std::pair<const char*, std::vector<const char*>> kKinds[] = {
      {"KELTA",
       {"\033[16m", "\033[4;69HIN", "\033[24;45HB=", "\033[4;9H       1.0000",
        "\033[9;9H       0.0000", "\033[19;69HDMS", "\033[19;9H      30.3000",
        "\033[24;53H -90.0"}},
      {"JOGBOX", {"\033[1;17HIN", "\033[4;1HW", "\033[4;3H      30.3000"}},
      {"R7300", {"\001S0;0:\f\r", "\001S0;0:\0331;18CIN\r", "\001S0;0:\0331;3C       1.0000\r"}},
      {"VT100", {"\033[1m", "\033[2;31HX=", "\033[12;48HDMS", "\033[16;39H   7.5"}}};
  for (const auto& [driver, parts] : kKinds) {
    ASSERT_TRUE(open_as(driver, true));
    const std::string text = show();
    for (const char* part : parts) EXPECT_THAT(text, HasSubstr(part)) << driver;
  }
  ASSERT_TRUE(open_as("JOGBOX", true));
  EXPECT_THAT(show(), Not(HasSubstr("-90"))) << "the table has the wrist's row";
  ASSERT_TRUE(open_as("JOGBOX", false));
  EXPECT_THAT(show(), HasSubstr("\033[4;13H -90.0"));
  EXPECT_FALSE(open_as("VT100", false, "/nothing"));
  EXPECT_EQ(cv()->display_wanted, 0);
}

TEST_F(Terminal, OnlyChangesAreWrittenUntilARefreshWhichBeginsWithTheFrame) {
  ASSERT_TRUE(open_as("VT100", false));
  show();
  position.xyz[2] = 4;
  EXPECT_EQ(show(), "\033[8;34H       4.0000");
  cv()->display_refresh = 1;
  EXPECT_THAT(show(), AllOf(StartsWith("\033[2J"), HasSubstr("25.4000"), EndsWith(" -90.0")));
  EXPECT_EQ(show(), "");
}

TEST_F(Terminal, OneThatTakesNothingHoldsNothingUpAndIsDrawnAgainLater) {
  ASSERT_TRUE(open_as("VT100", false));
  for (int i = 0; i < 5000; ++i, ++position.xyz[0]) display.OITDisplay(position);
  shown();
  EXPECT_THAT(show(), AllOf(StartsWith("\033[2J"), HasSubstr("5025.4000")));
}

}  // namespace
}  // namespace qt7::ctl
