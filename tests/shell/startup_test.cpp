// Power, parameters and homing, with the simulated controllers at the other end of a line.
#include <termios.h>

#include "qt7/foundation/settings/settings.h"
#include "qyd/startup/brand_startup.h"
#include "qyd/startup/counter_board.h"
#include "qyd/startup/machine.h"
#include "qyd/startup/own_startup.h"
#include "qyd/startup/servo_test.h"
#include "qyd/startup/tool_changer.h"
#include "sim/machine/controllers/brand.h"
#include "sim/machine/controllers/own.h"
#include "sim/machine/devices/pty.h"
#include "tests/shell/at_the_shell.h"

namespace qt7::qyd {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr const char* kHomedAt = "/u/qt7/run_data/toolchange/LastTimeHomed";
constexpr const char* kWords = "/u/qt7/sys_data/files/syspar.bin";
constexpr const char* kConstants = "/u/qt7/sys_data/files/constant.asc";
constexpr int kMayStillMove = 356;

class AtTheController : public AtTheShell {
 protected:
  void connect(const char* driver, const char* role = "SERVO") {
    set(setting::kMachineUse, 0);
    PortEntry ports[kPortEntries] = {{.name = {role},
                                      .line = B9600 | CS8 | CREAD | CLOCAL,
                                      .device = {"/dev/ttyTEST"},
                                      .driver = {driver},
                                      .text = {}}};
    ASSERT_EQ(PORTwritecodes(ports), 0);
    tree.write(kWords, std::string(640, '\0'));
    std::filesystem::create_directories(tree("/dev"));
    ASSERT_TRUE(line.open(tree("/dev/ttyTEST")));
    own = driver == std::string("T&K");
    if (own)
      controller = std::make_unique<sim::OwnController>(machine);
    else
      controller = std::make_unique<sim::BrandController>(machine);
    window.each_turn.push_back([this] {
      const std::string bytes = line.read();
      heard += bytes;
      if (stand_in) return line.write(stand_in(bytes));
      controller->receive(bytes, window.now);
      controller->advance(window.now);
      line.write(controller->take_output(window.now));
    });
  }
  void play(const char* event) { ASSERT_EQ(controller->play(event, window.now), ""); }

  void after_homing_began(double delay_s, std::function<void()> action) {
    window.each_turn.push_back([=, this, due = 0.0]() mutable {
      if (due == 0 && machine.moving()) due = window.now + delay_s;
      if (due > 0 && window.now >= due) due = -1, action();
    });
  }
  void expect_not_homed() {
    EXPECT_FALSE(state().SERVO.homed);
    EXPECT_FALSE(state().panel.usable[kLoadButton]);
    EXPECT_FALSE(tree.exists(kHomedAt));
  }

  sim::Machine machine{{.real_speed = true, .homed = false}};
  std::unique_ptr<sim::Controller> controller;
  sim::Terminal line;
  bool own = false;
  std::string heard;
  std::function<std::string(const std::string&)> stand_in;  // answers in the controller's place
};

class SerialHoming : public AtTheController, public testing::WithParamInterface<const char*> {
  void SetUp() override { connect(GetParam()); }
};
INSTANTIATE_TEST_SUITE_P(Both, SerialHoming, testing::Values("T&K", "VAREL"),
                         [](const auto& kind) { return kind.index ? "Brand" : "Own"; });

TEST_P(SerialHoming, SendsTheParametersAndHomesOnlyWithConsent) {
  set(setting::kReverseJoystickX, 1);
  set(setting::kReverseJoystickZ, 1);
  window.answers = {false};
  initialise_machine();
  EXPECT_TRUE(state().SERVO.power);
  EXPECT_THAT(heard, HasSubstr(own ? "NF8S1DXFFYZFF\r\n" : "SET_PAR JSTK_SGN,-1,1,-1\r\n"));
  EXPECT_THAT(heard, Not(HasSubstr(own ? "G5" : "\nAUTZER")));
  EXPECT_TRUE(machine.drives_on());
  expect_not_homed();

  initialise_machine();
  EXPECT_TRUE(machine.homed() && state().SERVO.homed && state().panel.lamp[kInitButton]);
  EXPECT_NEAR(std::stod(tree.read(kHomedAt)), std::time(nullptr), 300);
  MachineState();
  EXPECT_TRUE(state().SERVO.homed);
}

TEST_P(SerialHoming, CancelStopsTheMachineAtOnceEvenBehindAStrayXoff) {
  after_homing_began(0.1, [this] { line.write("\x13"); });
  double cancelled_at = 0;
  after_homing_began(0.2, [&] { window.cancelled = true, cancelled_at = window.now; });
  initialise_machine();
  EXPECT_FALSE(machine.moving());
  EXPECT_NEAR(window.now, cancelled_at, 0.1);
  EXPECT_THAT(window.shown, Not(has_text(kMayStillMove)));
  MachineState();
  EXPECT_TRUE(state().SERVO.power);
  expect_not_homed();
}

TEST_P(SerialHoming, SilenceGetsTheCancelCommandAndAWarning) {
  after_homing_began(0.2, [this] { play("silence"); });
  initialise_machine();
  EXPECT_THAT(heard, HasSubstr(own ? "NFFm40\r\nNF6m42\r\n" : "\x19"));
  EXPECT_THAT(window.shown, has_text(kMayStillMove));
  expect_not_homed();
}

TEST_P(SerialHoming, AnErrorIsShownAndHomingCanBeTriedAgain) {
  after_homing_began(1, [this] { play("bump"); });
  initialise_machine();
  EXPECT_THAT(window.shown, has_text(kControllerError));
  EXPECT_THAT(window.shown, testing::ContainsRegex("answer. \n[^\n]*(probe|Probe|touch)"));
  EXPECT_TRUE(machine.homed() && state().SERVO.homed);
}

TEST_P(SerialHoming, EndlessInputAndAHangUpEndInTheTimeOut) {
  stand_in = [](const std::string&) { return std::string(500, 'N'); };
  check_power();
  EXPECT_FALSE(state().SERVO.power);
  EXPECT_NEAR(window.now, own ? 15 : 14, 0.5);
  window.each_turn = {[this] { line.close(); }};
  check_power();
  EXPECT_FALSE(state().SERVO.power);
  EXPECT_THAT(window.shown, has_text(101));
}

TEST_F(AtTheController, TheOwnControllersHomedReplyMustBeWhole) {
  connect("T&K");
  const std::pair<std::string, int> cases[] = {
      {"NF2H200000\r\n", kNotHomed},
      {"NF2H\r\n", kHomed},
      {"NF2H01000000\r\n", kGivenUp},
      {"NF2\r\n", kFellSilent},
      {"NF2H2?0000\r\n", kFellSilent},
      {"NF2HNF2H200000\r\n", kFellSilent},
      {"NF2H" + std::string(500, '0') + "\r\n", kFellSilent},
      {"n0H100\r\n", kErrorReported},
      {"n0H1800\r\nNF2H\r\n", kHomed},
      {"NF2H", kFellSilent}};
  OwnStartup startup;
  ASSERT_TRUE(startup.OpenServo());
  for (const auto& [reply, status] : cases) {
    stand_in = [&](const std::string& bytes) { return bytes.ends_with("NF2m85\r\n") ? reply : ""; };
    EXPECT_EQ(startup.ServoHomed(true), status) << reply;
  }
}

TEST_F(AtTheController, TheOwnControllerGetsItsParametersOrIsNotHomed) {
  connect("T&K");
  ServoParameters p = {};
  p[9] = 1000, p[10] = -1, p[98] = 255;
  const auto lines = parameter_lines(p);
  EXPECT_EQ(lines.size(), 29u);
  EXPECT_EQ(lines.front(), "NF8S1X3E8YFFFFFFFFZW");
  EXPECT_EQ(lines.back(), "NFFS60ZFF");
  p[29] = 1, p[31] = 2, p[35] = 10, p[58] = 7, p[59] = 3, p[75] = 2, p[76] = 1;
  EXPECT_THAT(parameter_lines(p), testing::IsSupersetOf({"NF8S9X1Y2ZWA", "NF8S25XYZWU",
                                                         "NF8S1AX3YZW", "NF8S30", "NF8S33"}));
  tree.write(kWords, std::string(120, '\1'));  // cut off in the limits
  EXPECT_FALSE(read_servo_parameters());
  std::filesystem::remove(tree(kWords));
  initialise_machine();
  EXPECT_THAT(window.shown, HasSubstr(kWords));
  EXPECT_THAT(heard, Not(HasSubstr("NF8")));
  expect_not_homed();
}

TEST_F(AtTheController, AnErrorInPlaceOfTheBrandsHomedAnswerIsShown) {
  connect("VAREL");
  after_homing_began(0.1, [this] { play("fail Scale dirty"); });
  window.answers = {true, false};
  initialise_machine();
  EXPECT_THAT(window.shown, HasSubstr(" \nScale dirty\n"));
  expect_not_homed();
}

TEST_F(AtTheController, AnUploadReplacesTheConstantsWholeOrNotAtAll) {
  connect("VAREL");
  EXPECT_EQ(BrandStartup().GetCONSTANT_ASC(), BrandStartup::kStopped);  // not known to be on line
  EXPECT_EQ(heard, "");
  MachineState();
  tree.write(kConstants, "old");

  std::filesystem::create_directory(tree("/u/tmp/constant.upload"));
  EXPECT_EQ(BrandStartup().GetCONSTANT_ASC(), BrandStartup::kNothingCame);
  EXPECT_TRUE(machine.drives_on());
  std::filesystem::remove(tree("/u/tmp/constant.upload"));

  stand_in = [](const std::string& bytes) {
    std::string reply = bytes == "\x02" ? "READY\r\n" : "";
    for (int n = 0; n < 249 && bytes.starts_with("SHOW"); ++n) reply += "A 1\r\n%\r\n\r\n";
    return reply;
  };
  EXPECT_EQ(BrandStartup().GetCONSTANT_ASC(), BrandStartup::kNothingCame);
  EXPECT_EQ(tree.read(kConstants), "old");

  stand_in = nullptr;
  EXPECT_EQ(BrandStartup().GetCONSTANT_ASC(), BrandStartup::kCopied);
  EXPECT_EQ(std::ranges::count(tree.read(kConstants), '\n'), 260);
  EXPECT_TRUE(machine.drives_on());

  std::filesystem::remove(tree(kConstants));
  std::filesystem::create_directory(tree(kConstants));
  EXPECT_EQ(BrandStartup().GetCONSTANT_ASC(), BrandStartup::kStopped);
  EXPECT_THAT(window.shown, has_text(kCannotWrite));
}

TEST_F(AtTheController, TheBoardIsHomedByANewPressAndOnlyWhenItsCountersWereZeroed) {
  connect("MORLIX");
  double begun = 0;
  window.each_turn = {[&] {
    const bool released = window.now - begun > 1 && window.now - begun < 2;
    board.card.buttons = released ? 0 : board.card.kHitButton;
  }};
  board.card.buttons = board.card.kHitButton;
  initialise_machine();
  EXPECT_GT(window.now, 2);
  EXPECT_THAT(board.card.counters, ElementsAre(0, 0, 0));
  EXPECT_EQ(board.card.beeps, 1);
  MachineState();
  EXPECT_TRUE(state().SERVO.homed);
  EXPECT_EQ(board.card.read(board.card.kBase), 0xB2);

  begun = window.now;
  board.broken = board.card.kBase + 0x1E;
  initialise_machine();
  EXPECT_THAT(window.shown, HasSubstr("read error"));
  EXPECT_EQ(board.card.read(board.card.kBase), 0xBA);
  expect_not_homed();

  board.broken = board.card.kBase;
  MachineState();
  EXPECT_FALSE(state().SERVO.power);
}

TEST_F(AtTheShell, TheBoardsProbeCountsOnceEnabledAndOnceForEachTouch) {
  sim::CounterCard& card = board.card;
  CounterBoard counters;
  ASSERT_EQ(counters.OpenMX(), 0);
  const auto look = [&] { counters.probe(), counters.probe(); };
  card.errors = {0, 0xA1, 0};
  card.touch();
  look();
  EXPECT_THAT(counters.axis_errors, ElementsAre(0, 0x20, 0));
  for (const uint8_t held : {uint8_t{0}, card.kEnableButton}) {
    card.buttons = held;
    EXPECT_FALSE(counters.MXDown());
  }
  card.seated = true;
  look();
  EXPECT_EQ(card.beeps, 0);  // the touch from before it was enabled

  card.counters = {0x01020304, 0xFFFFFFFE, 7};
  card.touch();
  card.counters = {};
  look();
  EXPECT_THAT(counters.latch1, ElementsAre(0x01020304, 0xFFFFFFFE, 7));
  EXPECT_EQ(card.beeps, 1);
}

TEST_F(AtTheController, TheRackIsToldWhatTheHeadHolds) {
  connect("", "PCHANGER");
  const struct {
    int rack;
    const char *file, *inventory;
    bool before;
    const char* sent;
  } cases[] = {{4, "TIL.ACR1", " EMPTY1 x", true, "D\rI\r"},
               {1, "ToolInvList", "NOTOOL", false, "D\rJ\r"},
               {2, "ToolInvList", "TP2", true, "K\rJ\r"},
               {3, "ToolInvList", "TP2", true, ""}};
  for (const auto& row : cases) {
    set(setting::kToolRack, row.rack);
    tree.write(std::string("/u/qt7/run_data/toolchange/") + row.file, row.inventory);
    FixToolChanger(row.before);
    EXPECT_EQ(std::exchange(heard, ""), row.sent);
  }
}

TEST_F(AtTheController, TheServoTestPutsTheStatusIntoWordsAndLeavesTheDebugger) {
  connect("T&K");
  ServoTest test;
  ASSERT_TRUE(test.open());
  test.check_mode();
  EXPECT_FALSE(test.debugging());
  play("estop");
  test.inecho();
  test.ask_status();
  for (int turn = 0; turn < 4; ++turn) test.inecho();
  EXPECT_THAT(heard, testing::ContainsRegex("NAD80m80.*NAD81m81.*NAD85m85"));
  EXPECT_THAT(test.output(), ElementsAre(HasSubstr("n0H"), "Errors of class 1:",
                                         HasSubstr("mergency"), "Errors of class 4:", testing::_));
  for (int n = 1; n <= 9; ++n) test.type("N" + std::to_string(n) + "m41"), test.inecho();
  EXPECT_THAT(test.output(), testing::AllOf(testing::SizeIs(9), testing::Contains("N1")));

  test.type("~DEBUG");
  test.check_mode();
  EXPECT_TRUE(test.debugging());
  test.close();
  EXPECT_THAT(heard, HasSubstr("EXIT\r\n"));
}

TEST_F(AtTheController, TheServoTestTellsOfALostLineOnce) {
  connect("T&K");
  ServoTest test;
  ASSERT_TRUE(test.open());
  line.close();
  test.inecho(), test.inecho();
  EXPECT_THAT(test.output(), ElementsAre("inecho: Input/output error"));
}

}  // namespace
}  // namespace qt7::qyd
