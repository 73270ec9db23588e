// What the operator is shown and asked while a program runs, without the screens themselves.
#include <sys/ipc.h>
#include <sys/msg.h>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/link/move_consent.h"
#include "qt7/link/server/attach.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/typed_point.h"
#include "qt7/measure/learning/instructions.h"
#include "qt7/screens/arguments/defaults.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/display/feature_text.h"
#include "qt7/screens/display/hit_count.h"
#include "qt7/screens/display/position_text.h"
#include "qt7/screens/run/recovery.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/roles/measure_display.h"
#include "tests/interpreter/requests.h"
#include "tests/screens/fake_screens.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

constexpr int kAnyFeatureList = 29, kFileList = 18, kTipList = 9, kDeviceList = 13;

class Display : public Requests {
 protected:
  Display() {
    fakes().UpdateText = {};  // the real display takes the texts
    FakeScreens& screens = fake_screens();
    screens = {};
    screens.TextScreen = [this](std::string_view text) { return shown = text, 0; };
    screens.append_text = [this](std::string_view text) { return shown += text, 0; };
    screens.PauseScreen = [this](std::string_view text) { return questions.emplace_back(text), 0; };
    screens.MeasureScreen = [this](MEASSCREEN& screen) { return measured = screen, 0; };
    screens.MeasureScreenClear = [this] { ++cleared; };
    start(kExecuteMode);
    for (auto& row : cv()->resolution)
      for (double& decimals : row) decimals = 3;
    cv()->tip.data.probetype = 1;
    XdvName = 0;
    attachment().controller.queue = msgget(IPC_PRIVATE, 0600);  // the link is told what was agreed
  }
  ~Display() override {
    msgctl(attachment().controller.queue, IPC_RMID, nullptr);
    attachment().controller.queue = -1;
    XdvName = 0x800;
    fake_screens() = {};
  }

  static void store(FeatureRec feature) { EXPECT_EQ(UpdateFeatureFile(feature), 0); }
  static FeatureRec feature(const char* name, int32_t id) {
    FeatureRec f;
    BuildFeature(name, f);
    f.id = id;
    f.xyz[0] = 25.4, f.xyz[1] = 50.8, f.xyz[2] = -1;
    f.ijk[2] = 1;
    f.scn[0] = 5, f.scn[1] = 10;
    f.form = 0.0254;
    return f;
  }

  std::string shown;
  std::vector<std::string> questions;
  MEASSCREEN measured;
  int cleared = 0;
};

// Feature texts

TEST_F(Display, DescribesFeaturesByTheirValues) {
  store(feature("HOLE", kCircle | 0x80));
  const std::string wide = ExpandFeatureInfo("RECALL", kAnyFeatureList, "HOLE");
  EXPECT_THAT(wide, testing::StartsWith("HOLE   " + GetSwitchANY(441) + " CIRCLE\n"));
  EXPECT_THAT(wide, HasSubstr("\nXYZ:     25.400     50.800     -1.000\n"
                              "IJK:      0.000      0.000      1.000\n"
                              "RD :      5.000     10.000\n"
                              "F  :      0.025"));
  EXPECT_THAT(ExpandFeatureInfo("INPUT", kAnyFeatureList, "HOLE"),
              HasSubstr("\nX :     25.400\nY :     50.800\nZ :     -1.000\nI :"));
  cv()->inch = 1;
  EXPECT_THAT(ExpandFeatureInfo("RECALL", kAnyFeatureList, "HOLE"),
              HasSubstr("XYZ:      1.000      2.000     -0.039\n"
                        "IJK:      0.000      0.000      1.000\n"));

  store(feature("TOP", kPlane));
  EXPECT_THAT(ExpandFeatureInfo("RECALL", kAnyFeatureList, "TOP"), Not(HasSubstr("RD")));
  EXPECT_EQ(ExpandFeatureInfo("RECALL", kAnyFeatureList, ""), "");
  EXPECT_EQ(ExpandFeatureInfo("RECALL", kAnyFeatureList, "NOBODY"), "");
  EXPECT_EQ(ExpandFeatureInfo("RECALL", 10, "TOP"), "");
}

TEST_F(Display, ARecognisedFeatureAlwaysHasTenLineEnds) {
  for (const int32_t kind : {kPoint, kLine, kPlane, kCircle, kSphere, kCone, kDistance})
    EXPECT_EQ(std::ranges::count(recognised_feature_text(feature("AFR", kind)), '\n'), 10) << kind;
  EXPECT_EQ(recognised_feature_text(feature("AFR", 0x7777)), "");
}

TEST_F(Display, DescribesItemsThatAreNoGeometry) {
  FeatureRec loop = feature("L1", kLoopRecord);
  loop.scn[0] = 3.9, loop.ijk[0] = 1, loop.ijk[1] = 10, loop.ijk[2] = 2;
  store(loop);
  EXPECT_THAT(ExpandFeatureInfo("RECALL", kAnyFeatureList, "L1"),
              testing::EndsWith("      :     3\nSTART :     1\nSTOP  :    10\nINC   :     2"));
  FeatureRec result = feature("S1", kStatExceptionRecord);
  result.scn[0] = 7;
  result.refplane = "V7";
  store(result);
  EXPECT_THAT(ExpandFeatureInfo("RECALL", kAnyFeatureList, "S1"),
              testing::EndsWith("     : 7 \nVAR  : V7"));

  Co co;
  EXPECT_EQ(AddStringFeature("T1", co, kTextVariable, "hello"), 0);
  EXPECT_EQ(ExpandFeatureInfo("RECALL", 26, "T1"), "hello");

  files().FD[4].OpenFlag = 1;
  files().FD[4].FileDesc = "OUT";
  files().FD[4].FileName = "/u/qt7/part/P/info/OUT";
  tree.write("/u/qt7/part/P/info/OUT", "x");
  const std::string device = ExpandFeatureInfo("RECALL", kDeviceList, "OUT");
  EXPECT_THAT(device, testing::StartsWith("P/info/OUT\nTime of last WRITE:\n "));
  EXPECT_THAT(device, testing::EndsWith("\nMinutes since last WRITE: 0"));
  files().FD[4].OpenFlag = 0;

  EXPECT_EQ(ExpandFeatureInfo("RECALL", kFileList, "NOFILE"), "");
  EXPECT_EQ(ExpandFeatureInfo("RECALL", kTipList, "NOTIP"), "");
}

// Moves

Co move_to(double x, double y, double z) {
  Co co;
  co.ar[0].u.d = x, co.ar[1].u.d = y, co.ar[2].u.d = z;
  return co;
}

TEST_F(Display, AsksOnceBeforeTheFirstMoveAfterHitsTakenByHand) {
  const Co co = move_to(1, 2, 3);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_TRUE(questions.empty());
  EXPECT_EQ(the_measure_display().UpdateManual(4), 0);
  EXPECT_EQ(measured.Required, 4);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  ASSERT_EQ(questions.size(), 1u);
  EXPECT_THAT(questions[0], testing::HasSubstr("\n1.000 2.000 3.000?"));
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 1u);
}

TEST_F(Display, ARunThatFindsTheHeadTurnedAsksBeforeItsFirstMove) {
  vtalk.wrist = 1;
  SETservotypemodel(1, 0);  // moves by itself
  cv()->counter_a = 90, cv()->counter_b = -45;
  const Co co = move_to(1, 2, 3);
  EXPECT_THAT(recovery_question(kRecoveryRestart), testing::HasSubstr("A 90.0  B -45.0"));
  for (int i = 0; i < 2; ++i) EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  ASSERT_EQ(questions.size(), 1u);
  EXPECT_THAT(questions[0], testing::HasSubstr("A 90.0  B -45.0"));

  EXPECT_EQ(InitExecDisplay(), 0);
  EXPECT_EQ(OkayToDoDCC(kWristMoveQuestion, move_to(90, -45, 0), 0, 0), 0);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 1u) << "this one says itself how the head stands";

  EXPECT_EQ(InitExecDisplay(), 0);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 1u) << "the next part of a batch isn't asked about again";
  cv()->counter_a = 45;
  EXPECT_EQ(InitExecDisplay(), 0);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 2u) << "the head stands otherwise";

  SubLevel = 1;  // as if the first program's move had stood in this subroutine, too
  program_level(1).base_path = std::exchange(program_level(0).base_path, "another program");
  EXPECT_EQ(InitExecDisplay(), 0);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 3u) << "another program, though its subroutine moves first";
  SubLevel = 0;
  vtalk.wrist = 0;
}

TEST_F(Display, ARunThatFindsTheTableTurnedAsksBeforeItsFirstMove) {
  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
  settings.conf[setting::kRotaryTable].set(1);
  ASSERT_EQ(settings.WriteSysConfigFile(kVarel), 1);
  ASSERT_EQ(InitConfigure(), 0);
  cv()->table_angle = 180;
  const Co co = move_to(1, 2, 3);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  ASSERT_EQ(questions.size(), 1u);
  EXPECT_THAT(questions[0], testing::ContainsRegex("The table is turned: 180.*\nThe program itself "
                                                   "doesn't turn it .*\nDoes the part stand as"));
}

TEST_F(Display, InAStepTheTitleIsTheProgramsOrFollowsTheFeature) {
  const auto title_of = [this](int32_t feature) {
    Co co;
    co.Command = "GEOM";
    co.comm_opt_num = feature;
    the_measure_display().UpdateMeasure(co);
    EXPECT_EQ(the_measure_display().UpdateManual(1), 0);
    return measured.Title;
  };
  the_measure_display().UpdateMacro(true);
  EXPECT_EQ(title_of(op::kGeomPlane), "GEOM/PLANE;");
  EXPECT_EQ(title_of(op::kGeomCircle), "GEOM/CIRCLE;");
  the_measure_display().UpdateTitle("The face that is Z 0");
  EXPECT_EQ(title_of(op::kGeomPlane), "The face that is Z 0");
  EXPECT_THAT(measured.Instruct, testing::MatchesRegex("The face that is Z 0: .* PLANE"));
  EXPECT_EQ(title_of(op::kGeomCircle), "The face that is Z 0");
  the_measure_display().UpdateMacro(false);
  EXPECT_EQ(title_of(op::kGeomCircle), "GEOM/CIRCLE;");

  title_of(op::kQualifyNewTip);
  for (const std::string& asked : {measured.Instruct, GetAutoInstructions(op::kQualifyNewTip)})
    EXPECT_THAT(asked, testing::EndsWith("touch the reference sphere"));
}

TEST_F(Display, AProgramChoosesBeforeWhichMovesItAsks) {
  const Co co = move_to(1, 2, 3);
  the_move_consent().SetPromptForDCC(0, 1);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 2u);

  the_move_consent().SetPromptForDCC(0, 0);
  EXPECT_EQ(the_measure_display().UpdateManual(1), 0);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 2u);
  EXPECT_EQ(cleared, 1);

  the_move_consent().SetPromptForDCC(0, 1);
  IgnoreOkayToDoDCC(true);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  IgnoreOkayToDoDCC(false);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
  EXPECT_EQ(questions.size(), 2u);
}

TEST_F(Display, SkipsOrRefusesMovesThatTheMachineCantMake) {
  const Co co = move_to(1, 2, 3);
  cv()->tip.data.probetype = 0;
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), -25);
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 1), 1);
  XdvName = 2;  // without a controller every probe will do
  EXPECT_EQ(OkayToDoDCC(142, co, 0, 0), 0);
}

// Texts

TEST_F(Display, AFullTextScreenBeginsAnew) {
  the_run_display().UpdateText(std::string(39990, 'a'));
  the_run_display().UpdateText(std::string(20, 'b'));
  EXPECT_EQ(shown, std::string(20, 'b'));
  the_run_display().UpdateTextControl();
  EXPECT_EQ(shown, "");
  EXPECT_EQ(the_run_display().UpdateSummary(0, "a\n"), 0);
  EXPECT_EQ(the_run_display().UpdateSummary(2, "b\n"), 0);
  EXPECT_EQ(shown, "");
  EXPECT_EQ(the_run_display().UpdateSummary(1, "c\n"), 0);
  EXPECT_EQ(shown, "a\nb\nc\n");
  the_run_display().UpdateText(std::string(50000, 'x'));
  EXPECT_EQ(shown.size(), 50000u);
}

TEST_F(Display, AsksBeforeAFileIsReplaced) {
  std::string question;
  bool answer = true;
  fakes().PrteAskOk = [&](std::string_view, std::string_view text) {
    question = text;
    return answer;
  };
  EXPECT_EQ(the_operator().DoFileConfirm(100, "", "/u/qt7/part/P/info/OUT"), 0);
  EXPECT_THAT(question, HasSubstr(" /OUT "));
  EXPECT_THAT(question, Not(HasSubstr("info")));
  answer = false;
  EXPECT_EQ(the_operator().DoFileConfirm(100, "", "OUT"), -297);
  EXPECT_EQ(the_operator().DoFileConfirm(0, "", "OUT"), 0);
  EXPECT_EQ(DoPrompt(105, "a", 106, "b", true), -197);
}

TEST_F(Display, AProgramGetsTheOperatorsAnswer) {
  fake_screens().PromptScreenReply = [this](int code, const PromptSetup& setup,
                                            std::string_view text, std::string& reply) {
    questions.emplace_back(text);
    EXPECT_TRUE(setup.take_down);
    EXPECT_TRUE(accept_reply(setup, code, -1, "12.5", reply));
    return 0;
  };
  ASSERT_EQ(compile("V1=TEXT/PROMPT;{\nHow long?\n}\nFILE/WRITE; SCREEN, \"%g\", V1+1\n"), 0);
  ASSERT_EQ(execute(), 0);
  ASSERT_EQ(questions.size(), 1u);
  EXPECT_THAT(questions[0], HasSubstr("How long?"));
  EXPECT_EQ(shown, "13.5");
}

TEST_F(Display, AcceptsOnlyRepliesOfTheWantedKind) {
  PromptSetup menu;
  menu.choices = {{"Again", true, "A"}, {"Skip", false, "S"}, {"Stop", true, "X"}};
  menu.enter_choice = 0;
  menu.done_choice = 0;
  menu.title = "WHAT NOW";
  constexpr int kAsksNumber = 20004;
  const struct {
    int code, key_choice;
    const char *typed, *reply;  // null: refused
  } cases[] = {
      {op::kTextString, -1, "abc", "\"abc\""},
      {op::kTextString, -1, "\"abc\"", "\"abc\""},
      {op::kTextString, -1, "\"", "\"\""},
      {op::kTextString, -1, "", nullptr},
      {kAsksNumber, -1, "+5", "+5"},
      {kAsksNumber, -1, " -2.5 ", " -2.5 "},
      {kAsksNumber, -1, "1.2.3", nullptr},
      {kAsksNumber, -1, "+-5", nullptr},
      {kAsksNumber, -1, "-", nullptr},
      {kAsksNumber, -1, ".", nullptr},
      {kAsksNumber, -1, "5-", nullptr},
      {kAsksNumber, -1, "", nullptr},
      {kAsksChoice, 0, "", "A"},
      {kAsksChoice, -1, "", nullptr},
      {kAsksChoice, 1, "", nullptr},
      {kAsksChoice, 0, "2+1", "X"},
      {kAsksChoice, 0, "2", nullptr},
      {kAsksChoice, 0, "0.9", nullptr},
      {kAsksChoice, 0, "4", nullptr},
      {kAsksChoice, 0, "1e99", nullptr},
  };
  for (const auto& c : cases) {
    std::string reply;
    EXPECT_EQ(accept_reply(menu, c.code, c.key_choice, c.typed, reply), c.reply != nullptr)
        << c.code << " " << c.typed;
    EXPECT_EQ(reply, c.reply ? c.reply : "");
  }
  EXPECT_EQ(prompt_text(menu, "Missed."),
            "Missed.\n\n" + std::string(36, ' ') +
                " WHAT NOW\n\n"
                "  1  Again  (Enter Key, Screen DONE, Escape Key, Jogbox DONE)\n"
                " --  Skip\n"
                "  3  Stop \n");
}

TEST_F(Display, PreviewsAReportWithTheWordsOfItsCommands) {
  PreviewRecord record;
  record.name = "HOLE";
  record.axes = "XYD";
  record.form_error = 0.0123;
  record.standard_plane = 1;
  const PreviewLines lines = preview_lines(record);
  EXPECT_EQ(lines.title, "REPORT/FEATURE; HOLE");
  EXPECT_THAT(lines.axes, testing::EndsWith("   XYD"));
  EXPECT_THAT(lines.standard_plane, testing::EndsWith("   YZ_PLANE"));
  EXPECT_THAT(lines.form_error, testing::EndsWith("     0.0123"));
  EXPECT_FALSE(report_format_names().empty());
  EXPECT_FALSE(tolerance_mode_names().empty());
}

// Hits

TEST_F(Display, CountsHitsUntilThereAreEnough) {
  HitCount count{.required = 2};
  HitView view;
  EXPECT_EQ(show_taken(count, 1, view), 0);
  EXPECT_TRUE(view.clear && !view.ok && !view.complete);
  EXPECT_EQ(show_taken(count, 2, view), 0);
  EXPECT_TRUE(view.complete);
  EXPECT_FALSE(takes_hit(count));
  count.more = true;  // the operator may go on, and ends the screen himself
  EXPECT_EQ(show_taken(count, 2, view), 0);
  EXPECT_TRUE(view.ok && !view.complete && takes_hit(count));
  count.taken = kMaxHits;
  EXPECT_FALSE(takes_hit(count));
  count.taken = 0;
  EXPECT_FALSE(drop_hit(count));
}

TEST_F(Display, ManyHitsMoveToTheirFileWithoutLosingCount) {
  ASSERT_EQ(OpenSetPoint("HITS", 0, kSetPointFile), 0);
  HitCount count{.required = 30, .in_batches = true};
  HitView view;
  ResetPB();
  PointsRequested = 0;
  for (int i = 0; i < 30; ++i) {
    SetPoint hit;
    hit.xyz[0] = i;
    ASSERT_EQ(PutPoint(hit), 0);
    ++PointsRequested;
    ASSERT_EQ(show_taken(count, count.taken + 1, view), 0);
    EXPECT_EQ(view.shown, i + 1);
    EXPECT_EQ(view.ok, i == 29);
  }
  EXPECT_EQ(count.base, 15);
  EXPECT_EQ(PointsRequested, 15);
  EXPECT_TRUE(drop_hit(count));
  EXPECT_EQ(PointsRequested, 14);
  EXPECT_EQ(CloseSetPoint(), 0);
}

TEST_F(Display, APositionBecomesAHit) {
  cv()->inch = 1;
  cv()->part_alignment = {
      .state = 1, .origin = {10, 0, 0}, .matrix = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  ResetPB();
  PointsRequested = 0;
  const std::string texts[] = {"1", "1+1", "0", "0", "0", "-5", "0", "0", "0"};
  ASSERT_EQ(PutUserPoint(texts), 0);
  EXPECT_EQ(PointsRequested, 1);
  SetPoint hit;
  EXPECT_EQ(GetPoint(hit), 0);
  EXPECT_NEAR(hit.xyz[0], 35.4, 1e-9);
  EXPECT_NEAR(hit.xyz[1], 50.8, 1e-9);
  EXPECT_EQ(hit.ijk[2], -1);
  const std::string unknown[] = {"NOBODY.X", "0", "0", "0", "0", "0"};
  EXPECT_LT(PutUserPoint(unknown), 0);
  EXPECT_EQ(PointsRequested, 1);
}

TEST_F(Display, PositionsAreWrittenOnlyWhenTheyChange) {
  cv()->decimals = 3, cv()->wrist_decimals = 1, cv()->table_decimals = 4;
  cv()->second_angle_format = 0;
  const double latest[9] = {1.5, 0, 0, 0, 0, 1, 7.5, 15, 90};
  double shown[9];
  std::fill(std::begin(shown), std::end(shown), -1.1);
  std::string text;
  EXPECT_TRUE(position_text(kShowX, latest, shown, {}, text));
  EXPECT_EQ(text, "X:      1.500");
  EXPECT_FALSE(position_text(kShowX, latest, shown, {}, text));
  EXPECT_TRUE(position_text(kShowA, latest, shown, {}, text));
  EXPECT_EQ(text, "");
  EXPECT_FALSE(position_text(kShowA, latest, shown, {}, text));
  EXPECT_TRUE(position_text(kShowA, latest, shown, {.wrist = true}, text));
  EXPECT_EQ(text, "A:      7.5");
  EXPECT_TRUE(position_text(kShowW, latest, shown, {.table = true}, text));
  EXPECT_EQ(text, "W:   1.5708");
  cv()->second_angle_format = 2;
  const double nearly_45[9] = {0, 0, 0, 0, 0, 0, 0, 0, 44.99999};
  EXPECT_TRUE(position_text(kShowW, nearly_45, shown, {.table = true}, text));
  EXPECT_EQ(text, "W:  45.0000");
}

// Defaults of arguments

int argument_of(int code, int slot) { return GetOptId(code)->arguments[slot]; }

TEST_F(Display, ProposesWhatEarlierCommandsLeftBehind) {
  std::string text;
  const int spacing = argument_of(1000, 0);  // the probe's diameter
  SaveArgDefD(" -4", 4, 'R', kLength, 9);
  EXPECT_EQ(ArgDefault(spacing, text), 0);
  EXPECT_EQ(text, "4");
  cv()->inch = 1;
  SaveArgDefD("*", 25.4 * 1.5, 'R', kLength, 9);
  EXPECT_EQ(ArgDefault(spacing, text), 0);
  EXPECT_EQ(text, "1.5");
  Co diameter;
  diameter.comm_opt_num = op::kProbeDiameter;
  diameter.num_args_act = 1;
  diameter.ar[0].arg = "DIA+1";
  EXPECT_EQ(ArgDefUpdateDb(diameter), 0);
  EXPECT_EQ(ArgDefault(spacing, text), 0);
  EXPECT_EQ(text, "DIA+1");
  SaveArgDefD(" -", 7, 'R', kLength, 9);
  EXPECT_EQ(ArgDefault(spacing, text), 0);
  EXPECT_EQ(text, "DIA+1");

  Tolerance.stdplane = 2;
  EXPECT_EQ(ArgDefault(argument_of(2005, 0), text), 0);
  EXPECT_EQ(text, "ZX_PLANE");
  EXPECT_EQ(ArgDefault(1'000'000 % 32768, text), -178);
  EXPECT_EQ(text, "");
}

TEST_F(Display, ProposesTheSwitchWordThatWasUsedLast) {
  for (int n = 1; n <= argument_record_count(); ++n) {
    std::string text;
    const int error = ArgDefault(n, text);
    EXPECT_TRUE(error == 0 || error == -110) << n << ": " << error;
  }
  const int reset = argument_of(10084, 0);
  std::string before, after;
  ASSERT_EQ(ArgDefault(reset, before), 0);
  ASSERT_EQ(compile("FILE/SUMMARY; NO\n"), 0);
  ASSERT_EQ(execute(), 0);
  ASSERT_EQ(ArgDefault(reset, after), 0);
  EXPECT_EQ(before, "YES");
  EXPECT_EQ(after, "NO");
  start(kExecuteMode);
  ASSERT_EQ(ArgDefault(reset, after), 0);
  EXPECT_EQ(after, "YES");
}

}  // namespace
}  // namespace qt7::test
