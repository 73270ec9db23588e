// The run protocol with its buttons and lamps, and the parts.
#include "qt7/foundation/settings/settings.h"
#include "qyd/station/launching.h"
#include "qyd/station/measuring_slot.h"
#include "qyd/station/next_step.h"
#include "qyd/station/parts.h"
#include "tests/shell/at_the_shell.h"

namespace qt7::qyd {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr const char* kPartName = "/u/qt7/sys_data/files/partname";
constexpr int kPid = 4711;

class WithAPart : public AtTheShell {
 protected:
  WithAPart() {
    EXPECT_TRUE(make_part("PLATE"));
    state().SERVO = {.power = true, .homed = true, .kind = kVarel};
    FixButtons();
  }

  // S started, F failed, E ended; i idle, x executing, p paused, o another program is idle.
  void hear(std::string_view reports) {
    for (const char letter : reports) {
      ServerMessage message = {.other_pid = letter == 'o' ? 1 : kPid, .code = kProgramStatus};
      if (std::isupper(letter)) message.code = kStartMeasuring;
      message.status = letter == 'F' ? kNotStarted : letter == 'E' ? kProgramEnded : kDone;
      message.set(StatusData{{},
                             letter == 'x'   ? kIsExecuting
                             : letter == 'p' ? kHasPaused
                                             : kIsIdle});
      slot.take(message);
    }
  }
  std::vector<int32_t> requests() const {
    std::vector<int32_t> bits;
    for (const ServerMessage& message : sent)
      if (message.code == kPassThrough) bits.push_back(message.get<PassThroughData>().request);
    return bits;
  }
  template <std::size_t N>
  static std::string digits(const std::array<bool, N>& flags) {
    std::string text;
    for (const bool on : flags) text += '0' + on;
    return text;
  }
  static std::string panel() {
    return digits(state().panel.usable) + " " + digits(state().panel.lamp);
  }

  std::vector<ServerMessage> sent;
  MeasuringSlot slot{[this](ServerMessage& message) { return sent.push_back(message), true; }};
};

TEST_F(WithAPart, ARunIsStartedAndThenPassedThroughOnce) {
  set(setting::kMachineUse, 2);
  slot.StartDalvo(Run::kContinuous);
  EXPECT_EQ(panel(), "0000111110 11100");
  hear("Si");
  EXPECT_EQ(panel(), "0000111111 11111");
  hear("i");
  EXPECT_EQ(panel(), "0111111111 11100");
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[0].code, 14);
  EXPECT_EQ(sent[0].tag, 4);
  EXPECT_EQ(sent[0].get<StartData>().option_word, 8194);
  EXPECT_EQ(sent[0].get<StartData>().program_kind, 3);
  const auto data = sent[1].get<PassThroughData>();
  EXPECT_EQ(sent[1].other_pid, kPid);
  EXPECT_EQ(std::tuple(data.request, data.part.str(), data.file_kind.str(), data.process_part),
            std::tuple(0x10000, "PLATE", "llf", 3));

  slot.StartDalvo(Run::kInspect);  // of a program that is loaded: with the reply
  hear("S");
  EXPECT_EQ(sent.back().get<PassThroughData>().file_kind.view(), "INSPECT");
  EXPECT_EQ(sent.back().get<PassThroughData>().process_part, 0x1003);
  EXPECT_EQ(panel(), "0000111111 11101");
  EXPECT_TRUE(slot.pause());
  EXPECT_FALSE(slot.pause());
}

TEST_F(WithAPart, EveryOrderOfReportsLeavesTheRightButtons) {
  const struct {
    const char *reports, *panel;
    std::size_t requests;
    bool loaded, fails;
  } cases[] = {
      {"iS", "0000111111 11111", 1, true, false},    {"oS", "0000111110 11100", 0, true, false},
      {"Sixpo", "0000111111 11110", 1, true, false}, {"SixE", "0111111111 11100", 1, false, false},
      {"SE", "0111111111 11100", 0, false, true},    {"F", "0000100000 11100", 0, false, true},
      {"ESi", "0000111111 11111", 1, true, false},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.reports);
    slot.StartDalvo(Run::kInSteps);
    hear(row.reports);
    EXPECT_EQ(panel(), row.panel);
    EXPECT_EQ(requests().size(), row.requests);
    EXPECT_EQ(slot.QT7Loaded(), row.loaded);
    EXPECT_EQ(std::ranges::count(slot.notices, GetLabText(kStartFailed)), row.fails);
    hear("E");
    sent.clear();
    slot.notices.clear();
  }
}

TEST_F(WithAPart, AProgramThatIsStillStartingHoldsTheLineAndIsEndedWithoutARun) {
  slot.StartDalvo(Run::kContinuous);
  slot.ask_to_end(4);
  EXPECT_TRUE(slot.QT7Loaded());
  hear("Si");
  EXPECT_THAT(requests(), ElementsAre(kGentleKill));
  EXPECT_TRUE(slot.QT7Loaded());
  hear("E");
  EXPECT_FALSE(slot.QT7Loaded());
  EXPECT_TRUE(slot.notices.empty());
}

TEST_F(WithAPart, OnlyAnEndInTheMiddleOfARunThatNobodyAskedForIsToldOf) {
  const struct {
    const char* reports;
    bool asked;
    std::size_t notices;
  } cases[] = {{"Six", false, 1}, {"Sixp", false, 1}, {"Sixi", false, 0}, {"Six", true, 0}};
  for (const auto& row : cases) {
    slot.StartDalvo(Run::kContinuous);
    hear(row.reports);
    if (row.asked) slot.ask_to_end(4);
    hear("E");
    EXPECT_EQ(std::exchange(slot.notices, {}).size(), row.notices) << row.reports;
  }
}

TEST_F(WithAPart, NamesAreRefusedWithTheirReason) {
  const std::pair<const char*, int> cases[] = {{"a/b_far_too_long_name", 70},
                                               {"A23456789012345", 204},
                                               {"a$b", 200},
                                               {".x", 200},
                                               {"PLATE", 71}};
  for (const auto& [name, text] : cases) {
    EXPECT_FALSE(make_part(name));
    EXPECT_EQ(std::exchange(window.shown, ""), about(name, text) + "\n");
  }
  EXPECT_TRUE(make_part("A2345678901234"));
  EXPECT_TRUE(tree.exists("/u/qt7/part/A2345678901234/formraw"));
  for (const auto& [content, part] :
       {std::pair{"PLATE\r\n", "PLATE"}, {"", ""}, {"..", ""}, {"GONE", ""}}) {
    tree.write(kPartName, content);
    FixButtons();
    EXPECT_EQ(state().Selection, part);
    EXPECT_EQ(state().panel.usable[kExecuteButton], *part != '\0');
  }
}

TEST_F(WithAPart, APartWhoseNameCantBeNotedDoesNotBecomeCurrent) {
  tree.write("/u/qt7/part/OTHER/x", "");
  std::filesystem::remove(tree(kPartName));
  std::filesystem::create_directory(tree(kPartName));
  EXPECT_FALSE(load_part("OTHER"));
  EXPECT_THAT(window.shown, has_text(kCannotWrite));
  EXPECT_NE(state().Selection, "OTHER");
}

TEST_F(WithAPart, WhatAPowerCutLeavesOfALearnedProgramCanBeRun) {
  const std::string text = "/u/qt7/part/PLATE/program/llf";
  EXPECT_LT(program_size(), 0);
  tree.write(text + ".R", std::string(68, '\0'));
  EXPECT_LT(program_size(), 0) << "nothing was learned";
  tree.write(text + ".sitting", text + ".001");
  EXPECT_GT(program_size(), 0) << "the former text will come back";
  tree.write(text + ".R", std::string(400, '\0'));
  EXPECT_GT(program_size(), 0);
  tree.write(text, "");
  EXPECT_EQ(program_size(), 0);
}

TEST_F(WithAPart, TheListIsSortedRestrictedAndPaged) {
  window.each_turn = {[] { usleep(5000); }};  // the listing script takes real time
  for (const char* name : {"b", "A", "C"}) EXPECT_TRUE(make_part(name));
  EXPECT_THAT(loadable_parts(), ElementsAre("A", "b", "C", "PLATE"));

  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
  settings.conf[setting::kAllowedParts].set(std::string("ALLOWED"));
  ASSERT_TRUE(settings.WriteSysConfigFile(kVarel));
  tree.write("/u/qt7/usr_data/misc/ALLOWED", "PLATE\r\n\nGONE\nb\n");
  EXPECT_THAT(loadable_parts(), ElementsAre("b", "PLATE"));
  EXPECT_TRUE(CheckPart("b"));
  EXPECT_FALSE(CheckPart("A"));
  EXPECT_THAT(window.shown, has_text(306));

  ListPages pages = {12, 0};
  pages.step(-1);
  EXPECT_EQ(pages.top(), 11);
  pages.turn(1);
  EXPECT_EQ(pages.selected, 0);
  pages = {11, 5};
  pages.turn(1);
  EXPECT_EQ(pages.selected, 5);
}

TEST_F(AtTheShell, ScriptsGetTheirArgumentsLiterallyAndAMissingOneIsNamed) {
  window.each_turn = {[] { usleep(5000); }};
  const std::string odd = "a b'\"$HOME;`id`";
  tree.write("/u/qt7/shell/SYS.BACKUP", "printf %s \"$1\" > \"$QT7_ROOT/got\"\n");
  EXPECT_TRUE(FORKEXEC(Launch::kByShell, "SYS.BACKUP", {odd}));
  EXPECT_EQ(tree.read("/got"), odd);
  EXPECT_EQ(SYSTEM("test " + literal(odd) + " = \"$(cat \"$QT7_ROOT/got\")\" && exit 3"), 3);
  EXPECT_FALSE(FORKEXEC(Launch::kByStarter, "SYS.RESTORE", {}));
  EXPECT_THAT(window.shown, HasSubstr("/u/qt7/shell/SYS.RESTORE"));
}

TEST_F(AtTheShell, AScriptInATerminalIsAwaited) {
  window.each_turn = {[] { usleep(5000); }};
  const auto put = [this](const std::string& path, const std::string& text) {
    tree.write(path, text);
    std::filesystem::permissions(tree(path), std::filesystem::perms::owner_all);
  };
  std::filesystem::create_directories(tree("/u/qt7/xeq"));
  for (const std::string name : {"sh.exe", "start.exe"})
    std::filesystem::copy(test::source_path("data/xeq/" + name), tree("/u/qt7/xeq/" + name));
  put("/bin/xterm", "#!/bin/sh\nuntil [ \"$1\" = -e ]; do shift; done; shift; exec \"$@\"\n");
  put("/u/qt7/shell/a $b", "#!/bin/sh\nsleep 0.1; printf %s \"$1\" > \"$QT7_ROOT/got\"\n");
  const std::string path = std::getenv("PATH");
  setenv("PATH", (tree("/bin").string() + ":" + path).c_str(), 1);
  for (const Launch mode : {Launch::kInTerminal, Launch::kByStarter}) {
    const std::string odd = "a b'\"$HOME;" + std::to_string(static_cast<int>(mode));
    EXPECT_TRUE(FORKEXEC(mode, "a $b", {odd}));
    EXPECT_EQ(tree.read("/got"), odd);
  }
  setenv("PATH", path.c_str(), 1);
}

TEST_F(AtTheShell, AnEditorThatCouldNotSaveIsToldOf) {
  window.each_turn = {[] { usleep(5000); }};
  tree.write("/u/qt7/shell/dovi", "#!/bin/sh\ntest -e \"$1\"\n");
  EXPECT_TRUE(Wordpad("/u/qt7/database/dirfile"));
  EXPECT_EQ(window.shown, "");
  EXPECT_FALSE(Wordpad("/u/tmp/text"));
  EXPECT_THAT(window.shown, HasSubstr(about("/u/tmp/text", 390)));
}

TEST_F(AtTheShell, MissingSettingsAndLabelsHaveStandIns) {
  const std::string english = GetLabText(kPressOk);
  InitQyd(3);
  EXPECT_EQ(GetLabText(kPressOk), english);
  EXPECT_EQ(GetLabText(0) + GetLabText(9999), "");
  std::filesystem::remove(tree("/u/qt7/sys_data/files/sysconfed.bin"));
  EXPECT_TRUE(InitOpMode());
  EXPECT_FALSE(InitOpMode());
}

// Power and homing are lit off line too.
TEST_F(WithAPart, TheHintSaysThatTheMachineIsNotUsed) {
  for (const std::string part : {"", "PLATE"}) {
    state().Selection = part;
    for (const bool on_line : {false, true}) {
      state().SERVO.on_line = on_line;
      const std::string hint = GetLabText(next_step(slot).hint);
      EXPECT_EQ(hint.starts_with("Off line: the machine isn't used"), !on_line) << hint;
      EXPECT_THAT(hint, HasSubstr(part.empty() ? "\"Load a part\"" : "\"Execute\""));
    }
  }
}

}  // namespace
}  // namespace qt7::qyd
