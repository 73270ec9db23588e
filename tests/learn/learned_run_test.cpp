// Learned commands are run by the interpreter, kept in the command buffer, and written into the
// program with the block of work that they belong to.
#include <gmock/gmock.h>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/tips_while_learning.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/program_set.h"
#include "tests/interpreter/requests.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::Not;

class LearnedRun : public Requests {
 protected:
  LearnedRun() {
    EXPECT_EQ(compile("! learned\n", kLearnMode), 0);
    EXPECT_EQ(buf_init(), 0);
    EE = {};
    IP = ShownPoints::kNone;
  }
  ~LearnedRun() override { buf_fin(); }

  static pcd command(int number, int32_t code, std::vector<std::string> arguments = {}) {
    pcd p;
    EXPECT_EQ(pcd_new(p, number, code, 0, 0), 0);
    for (std::size_t i = 0; i < arguments.size(); ++i)
      set_slot_text(p, static_cast<int>(i), arguments[i]);
    return p;
  }
  // Runs a command and keeps it, as the learn screens do.
  static int learn(pcd p, Interpret mode = Interpret::kRun) {
    return do_pcd(p, {ValuesFrom::kRecord, InBuffer::kInsert}, mode, 0, 0);
  }
  std::string program() {
    EXPECT_EQ(BuildAscii(), 0);
    return tree.read(kText);
  }
};

// It would take the recalled one's place without a word.
TEST_F(LearnedRun, ANewTipIsNotNamedLikeARecalledOne) {
  const auto proposed = [](int32_t code) {
    std::string name;
    EXPECT_GE(new_label(code, name), 0);
    return name;
  };
  EXPECT_EQ(proposed(op::kQualifyNewTip), "TIP1");
  for (const char* recalled : {"TIP1", "TIP2"}) ASSERT_EQ(tip_write(kTempTip, recalled), 0);
  cv()->tip.file_name = "STAR";
  EXPECT_EQ(proposed(op::kQualifyNewTip), "TIP3");
}

TEST_F(LearnedRun, RunFirstAndWrittenWithTheBlock) {
  EXPECT_EQ(learn(command('=', op::kNumberAssignment, {"A", "2+3"})), 0);
  double value = 0;
  EXPECT_EQ(expr("A", value), 0);
  EXPECT_EQ(value, 5);
  EXPECT_THAT(program(), Not(HasSubstr("2+3")));
  EXPECT_EQ(do_buffer(0), 0);
  EXPECT_THAT(program(), HasSubstr("\nA          = 2+3\n"));
  EXPECT_EQ(buf_first(), nullptr);
}

TEST_F(LearnedRun, ManualHitsBecomeOneLine) {
  for (int i = 0; i < 12; ++i) EXPECT_EQ(learn(command(22, 36001, {"1"}), Interpret::kNothing), 0);
  EXPECT_EQ(learn(command('=', op::kNumberAssignment, {"A", "1"}), Interpret::kNothing), 0);
  EXPECT_EQ(do_buffer(0), 0);
  EXPECT_THAT(program(), HasSubstr("/HITS; 12\nA          = 1\n"));
}

TEST_F(LearnedRun, EachReportIsPrintedOnceAndInItsTurn) {
  static std::string printed;
  const auto print = [](Co& co, int) { return printed += co.ar[0].arg.str(), 0; };
  const HandlerRow rows[] = {{op::kReportFeature, print}};
  add_handlers(rows);
  const auto report = [](const char* name) {
    return command(cmd::kReport, op::kReportFeature, {name});
  };
  ASSERT_EQ(line(7, "A = DEFINE/POINT; 1, 2, 3"), 0);
  ASSERT_EQ(line(7, "B = DEFINE/POINT; 1, 2, 3"), 0);
  printed.clear();
  EXPECT_EQ(learn(report("A")), 0);
  EXPECT_EQ(printed, "A");
  EXPECT_EQ(learn(report("B"), Interpret::kNothing), 0);  // the results screen
  EXPECT_EQ(learn(report("A")), 0);
  EXPECT_EQ(printed, "A");
  EXPECT_EQ(do_buffer(0), 0);
  EXPECT_EQ(printed, "ABA");
  EXPECT_THAT(program(), testing::ContainsRegex("; A\n.*; B\n.*; A\n"));
}

TEST_F(LearnedRun, TextBlocksKeepTheirLines) {
  pcd text = command(48, 20009, {"SCREEN"});
  ASSERT_EQ(buf_save_text(text, text.argtext, "first line\nsecond line\n"), 0);
  EXPECT_EQ(learn(text, Interpret::kNothing), 0);
  EXPECT_EQ(do_buffer(0), 0);
  EXPECT_THAT(program(), HasSubstr("first line\nsecond line\n"));
}

TEST_F(LearnedRun, PlotCommandsAreWrittenWhenWanted) {
  EXPECT_EQ(learn(command(56, 15000, {"MM", "1"}), Interpret::kNothing), 0);
  program_settings().WritePLOTtoLLF = 0;
  EXPECT_EQ(do_buffer(0), 0);
  program_settings().WritePLOTtoLLF = 1;
  EXPECT_EQ(program(), "! learned\n");
}

TEST_F(LearnedRun, AModelWhoseStatementsAreInTheProgramIsNotReadAgain) {
  for (const char* name : {"YES", "NO"})
    EXPECT_EQ(
        learn(command(67, op::kCadRead, {name, name, "METRIC", "DEGREES"}), Interpret::kNothing),
        0);
  EXPECT_EQ(do_buffer(0), 0);
  EXPECT_THAT(program(), AllOf(HasSubstr("; NO, NO, METRIC"), Not(HasSubstr("YES"))));
}

TEST_F(LearnedRun, StatusesComeBack) {
  pcd report = command(36, 2004);
  EXPECT_EQ(do_pcd(report, {}, Interpret::kCheck, 0, 0), kErrArgumentNotGiven);
  EXPECT_EQ(report.ArgError[0], kErrArgumentNotGiven);

  pcd wrong = command('=', op::kNumberAssignment, {"1A", "5"});
  EXPECT_EQ(do_pcd(wrong, {ValuesFrom::kRecord, InBuffer::kInsert}, Interpret::kRun, 0, 0), -6);
  EXPECT_EQ(wrong.error, -6);
  EXPECT_EQ(buf_first(), nullptr);

  fakes().pcd_fdget = [](pcd&) { return 1; };  // the screen had done it all
  EXPECT_EQ(do_pcd(wrong, {ValuesFrom::kFields, InBuffer::kInsert, OnScreen::kUpdate},
                   Interpret::kRun, 0, 0),
            0);
  EXPECT_EQ(wrong.error, 0);
}

TEST_F(LearnedRun, ScreenValuesFollow) {
  int warned = 0;
  fakes().MsgeWarningPCD = [&](const char*, const pcd&, int code) { warned = code; };
  PointsRequested = 360;
  pcd hit = command(23, 36002, {"1", "2", "3"});
  EXPECT_EQ(do_pcd(hit, {ValuesFrom::kRecord, InBuffer::kNothing, OnScreen::kUpdate},
                   Interpret::kNothing, 0, 0),
            -1103);
  EXPECT_EQ(warned, -103);
  EXPECT_EQ(PointsRequested, 360);
  PointsRequested = 3;
  EXPECT_EQ(do_pcd(hit, {ValuesFrom::kRecord, InBuffer::kNothing, OnScreen::kUpdate},
                   Interpret::kNothing, 0, 0),
            0);
  EXPECT_EQ(PointsRequested, 4);

  IP = ShownPoints::kGeometry;
  fakes().show_points = [](ShownPoints) { return -5; };
  EXPECT_EQ(do_pcd(hit, {ValuesFrom::kRecord, InBuffer::kNothing, OnScreen::kUpdate},
                   Interpret::kNothing, 0, 0),
            -5);
  EXPECT_EQ(hit.error, -5);

  pcd title = command(21, 50002, {"\"Bore\""});
  EXPECT_EQ(do_pcd(title, {ValuesFrom::kRecord, InBuffer::kNothing, OnScreen::kUpdate},
                   Interpret::kNothing, 0, 0),
            0);
  EXPECT_EQ(EE.title, "Bore");
}

TEST_F(LearnedRun, MeasuredValuesBecomeArguments) {
  pcd hit;
  EXPECT_EQ(do_pcd(hit, {ValuesFrom::kMeasured}, Interpret::kNothing, 23, 36002,
                   {{}, {1, 2.5, 3, 0, 0, 1}, 0}),
            0);
  EXPECT_THAT(gm->line, HasSubstr(";1,2.5,3,0,0,1"));
}

TEST_F(LearnedRun, GeneratedCommandsAreNominal) {
  EXPECT_EQ(learn(command('=', op::kNumberAssignment, {"A", "1"}), Interpret::kNothing), 0);
  Co move;
  move.comm_opt_num = 36201;
  move.num_args_act = 3;
  for (int i = 0; i < 3; ++i) move.ar[i].arg = "7";
  EXPECT_EQ(InsertNomCo(move, 26), 0);
  ASSERT_NE(buf_current(), nullptr);
  EXPECT_TRUE(buf_current()->attributes & kBufNominal);
  EXPECT_EQ(do_buffer(0), 0);
  EXPECT_THAT(program(), Not(HasSubstr("7")));
}

TEST_F(LearnedRun, CommandsOfAModelKeepLongTextsAndAllValues) {
  const std::string lines[] = {
      "T          = CAD/TEXT; , , , , 1, 2, 3, \"" + std::string(100, 'n') + "\"\n",
      "V          = CAD/TEXT; , , , , 1, 2, 3, \"%.2f %s\", 5, A\n",
      "! " + std::string(196, 'c') + "\n"};
  ASSERT_EQ(OpenAppendBuffer("MODEL"), 0);
  for (const std::string& line : lines) {
    Co co;
    ASSERT_EQ(pass1(line, kPassParse, co), 0);
    ASSERT_EQ(WriteAppendBuffer("test", co), 0);
  }
  void* first = nullptr;
  fakes().macro_first_command = [&] { return &first; };
  EXPECT_EQ(learn(command('=', op::kNumberAssignment, {"A", "1"}), Interpret::kNothing), 0);
  EXPECT_EQ(buf_realize(0), 0);
  EXPECT_EQ(do_buffer(0), 0);
  EXPECT_THAT(program(), HasSubstr(lines[0] + lines[1] + lines[2]));
}

}  // namespace
}  // namespace qt7::test
