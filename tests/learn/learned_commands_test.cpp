// Learned commands: their records, their program text, and the buffer that keeps them.
#include <map>

#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/measuring_context.h"
#include "tests/store/store_fixture.h"
#include "tests/support/fakes.h"
#include "tests/support/full_disk.h"

namespace qt7 {
namespace {

class LearnedCommands : public test::StoreTest {
 protected:
  static constexpr int kMeasure = 17, kScanCommand = 38;

  LearnedCommands() {
    using Argument = test::SmallVocabulary::Argument;
    const auto field = [](char letter) {
      Argument argument;
      argument.field_letter = letter;
      return argument;
    };
    OptionRec& circle =
        words.option("MEASURE", kMeasure, "CIRCLE", 38103, {field('L'), field('W'), field('I')});
    circle.kind = kMeasuredFeature;
    take_label(circle);
    take_label(words.option("SCAN", kScanCommand, "START", 13201,
                            {field('L'), field('I'), field('I'), field('I')}));
    words.option("SCAN", kScanCommand, "END", 13202);
    words.option("QUALIFY", cmd::kQualify, "TIP", op::kQualifyTip, {field('I')}).controller =
        option_bit::kUpdatesProbe;
    words.option("TEXT", 48, "BLOCK", 20009, {field('I'), field('Q'), field('A'), field('T')});
  }
  void SetUp() override {
    StoreTest::SetUp();
    EE = {};
    IP = ShownPoints::kNone;
    ASSERT_EQ(buf_init(), 0);
    fakes().vartab_get = [this](std::string_view word, std::string& value) {
      const auto found = variables.find(std::string(word));
      value = found == variables.end() ? word : found->second;
      return found == variables.end() ? -267 : 0;
    };
  }
  void TearDown() override {
    buf_fin();
    StoreTest::TearDown();
  }

  pcd command(int number, int32_t code, std::vector<std::string> arguments = {}) const {
    pcd p;
    EXPECT_EQ(pcd_new(p, number, code, 0, 0), 0);
    for (std::size_t i = 0; i < arguments.size(); ++i)
      set_slot_text(p, static_cast<int>(i), arguments[i]);
    return p;
  }
  void insert(const pcd& p) { ASSERT_EQ(buf_insert(p, st_put()), 0); }
  static std::string labels() {
    std::string names;
    pcd p;
    for (const MbNode* node = buf_first(); node; node = node->next) {
      EXPECT_EQ(buf_get_data(p, node->record), 0);
      names += std::string(slot_text(p, 0)) + " ";
    }
    return names;
  }

  std::map<std::string, std::string> variables;

 private:
  // The first argument describes the label.
  static void take_label(OptionRec& option) {
    option.kind_letter = 'F';
    option.label_argument = option.arguments[0];
    for (int i = 1; i < option.argument_count; ++i) option.arguments[i - 1] = option.arguments[i];
    --option.argument_count;
  }
};

TEST_F(LearnedCommands, Records) {
  pcd p = command(48, 20009);
  EXPECT_EQ(p.argoff[0] + 1000 * p.argoff[1] + 1000000 * p.argoff[2], 105025000);
  EXPECT_EQ(p.size, 172 + 25 + 80 + 160 + 80);
  EXPECT_EQ(p.argtext, 3);
  EXPECT_EQ(p.attr, kBufOther);

  fakes().ArgState = [](int, int) { return false; };
  p = command(kMeasure, 38103, {"C1"});  // only the label is left
  EXPECT_EQ(p.size, 172 + 25);
  EXPECT_EQ(p.attr, kBufFeature);
  EXPECT_EQ(p.type, kFeatureRecord | kGeometric | kMeasureIcon);
  EXPECT_EQ(pcd_new(p, kMeasure, 38103, kResetRecord | kPower, 0), 0);
  EXPECT_EQ(slot_text(p, 0), "C1");
  EXPECT_EQ(pcd_new(p, kMeasure, 1, 0, 0), kErrOptionNumber);

  Misc.autostate = Misc.manordcc = 1;
  EXPECT_EQ(pcd_new(p, 21, 41110, 0, 0), 0);  // "point or circle", as macros say
  EXPECT_EQ(p.minor, 38103);
  EXPECT_TRUE(p.type & kMeasuresInWorkPlane);
  EXPECT_EQ(pcd_new(p, '=', op::kNumberAssignment, 0, 0), 0);
  EXPECT_TRUE(in_use(p, 0) && in_use(p, 1));
}

TEST_F(LearnedCommands, DefaultLabelsInMacros) {
  void* first = nullptr;
  fakes().macro_first_command = [&] { return &first; };
  fakes().vartab_putlabel = [&](std::string& name, std::string_view value) {
    return variables[name] = value, 0;
  };
  for (const char* label : {"%___101", "%___102"}) {
    pcd p;
    ASSERT_EQ(pcd_new(p, kMeasure, 38103, kPower, 0), 0);
    EXPECT_EQ(slot_text(p, 0), label);
  }
}

TEST_F(LearnedCommands, TextLines) {
  variables = {{"%D1", "4.5"}, {"%N", "HOLE"}};
  fakes().FindStringFeature = [](std::string_view name, std::string_view, std::string&) {
    return name == "S" ? 0 : -29;
  };
  const struct {
    pcd record;
    const char* line;
  } cases[] = {
      {command(kScanCommand, 13201, {"S1", "3", "", "X"}), "S1         = SCAN/START;3,,X"},
      {command(kScanCommand, 13201, {"S1", "3"}), "S1         = SCAN/START;3"},
      {command(kScanCommand, 13201, {"ABCDEFGHIJKL"}), "ABCDEFGHIJKL = SCAN/START;"},
      {command(kScanCommand, 13201, {"%N", "%D1*2+x"}), "HOLE       = SCAN/START;4.5*2+x"},
      {command(kScanCommand, 13201, {"", "ATAN2(%d1,%D1)"}),
       "             SCAN/START;ATAN2(4.5,4.5)"},
      {command(48, 20009, {"1", "Hello", "2"}), "             TEXT/BLOCK;1,\"Hello\",2,{}"},
      {command(48, 20009, {"1", "\"Hello", "2"}), "             TEXT/BLOCK;1,\"Hello\",2,{}"},
      {command(48, 20009, {"1", "S"}), "             TEXT/BLOCK;1,S,,{}"},
      {command('=', op::kNumberAssignment, {"A", "%D1 + 1"}), "A          = 4.5 + 1"}};
  for (const auto& c : cases) {
    std::string line;
    EXPECT_EQ(pcd_llf(c.record, line), 0) << c.line;
    EXPECT_EQ(line, std::string(c.line) + '\n');
  }
  EXPECT_EQ(pcd_title(cases[8].record), " 4.5 + 1");

  // A cut line would be another command.
  variables["%D1"] = std::string(150, '1');
  std::string line;
  EXPECT_EQ(pcd_llf(command(kScanCommand, 13201, {"S1", "%D1", "%D1"}), line), kErrTooLong);
  EXPECT_EQ(line, "");
  pcd p = command(kScanCommand, 13201, {"S1", "%D1"});
  EXPECT_EQ(bind_args(p), kErrTooLong);
  EXPECT_EQ(slot_text(p, 1), "%D1");
}

TEST_F(LearnedCommands, TheBufferStepsBack) {
  ASSERT_EQ(store("C2", kCircle), 0);
  insert(command(kScanCommand, 13201, {"S1"}));
  insert(command(kMeasure, 38103, {"C1"}));
  insert(command(kMeasure, 38103, {"C2"}));
  insert(command(kScanCommand, 13202));

  EXPECT_EQ(buf_update(command(kMeasure, 38103, {"C3"})), 0);  // measured once more
  EXPECT_EQ(labels(), "S1 C1 C3  ");
  EXPECT_EQ(buf_mark(kBufPoint), nullptr);
  EXPECT_EQ(buf_del(kBufPoint), 0);
  ASSERT_NE(buf_mark(kBufScanStart), nullptr);
  EXPECT_EQ(buf_insert_at_mark(command(kMeasure, 38103, {"C0"}), false), 0);
  EXPECT_EQ(labels(), "S1 C0 C1 C3  ");

  EXPECT_EQ(buf_update(command(kMeasure, 38103, {"C2"})), 0);
  EXPECT_EQ(buf_del(kBufFeature), 0);
  EXPECT_EQ(labels(), "S1 C0 C1 ");
  find("C2", kErrNoFeature);  // its feature went with it
  EXPECT_EQ(buf_del(kMarkFirst), 0);
  EXPECT_EQ(buf_first(), nullptr);
  EXPECT_EQ(buf_update(command(kMeasure, 38103)), -1);
}

TEST_F(LearnedCommands, ScansAreWalkedByThemselves) {
  insert(command(kMeasure, 38103, {"C1"}));
  insert(command(kScanCommand, 13201, {"S1"}));
  insert(command(kMeasure, 38103, {"C2"}));
  insert(command(kScanCommand, 13202));
  insert(command(kMeasure, 38103, {"C3"}));
  std::string visited;
  const auto visit = [&](pcd& p, int step, uint32_t) {
    visited += std::to_string(step) + (step == 3 ? std::string(slot_text(p, 0)) : "") + " ";
    return 0;
  };
  pcd p;
  EXPECT_EQ(buf_traverse(p, visit, 0xfff0), 0);
  EXPECT_EQ(visited, "1 3C1 3S1 3C2 3 3C3 2 ");
  fakes().IsAcqOk = [] { return true; };
  visited.clear();
  EXPECT_EQ(buf_traverse(p, visit, 0xfff0), 0);
  EXPECT_EQ(visited, "1 3S1 3C2 3 2 ");
  EXPECT_EQ(buf_Mbdel(kBufScanStart, kBufScanEnd), 0);
  EXPECT_EQ(labels(), "C1 C3 ");
}

TEST_F(LearnedCommands, AMacrosCommandsGetTheirValues) {
  void* first = nullptr;
  fakes().macro_first_command = [&] { return &first; };
  insert(command(kMeasure, 38103, {"%N"}));
  ASSERT_NE(first, nullptr);
  variables["%N"] = "C7";
  EXPECT_EQ(buf_realize(0), 0);
  variables["%N"] = "C8";
  EXPECT_EQ(buf_realize(0), 0);  // once only
  EXPECT_EQ(labels(), "C7 ");
  EXPECT_EQ(buf_del(kMarkMacro), 0);
  EXPECT_EQ(first, nullptr);
}

TEST_F(LearnedCommands, MachineStatesAreSharedUntilTheyChange) {
  cv()->tip.data.rname = "a";
  for (int i = 0; i < 3; ++i) {
    if (i == 2) cv()->tip.data.rname = "b";
    insert(command(kMeasure, 38103));
  }
  const MbNode* node = buf_first();
  EXPECT_EQ(node->state, node->next->state);
  EXPECT_NE(node->state, node->next->next->state);
  std::string differences;
  EXPECT_TRUE(buf_checkstate(kMarkFirst, differences) & kTipChange);
  EXPECT_NE(differences, "");
  // One that a full disk has refused is stored later.
  cv()->tip.data.rname = "c";
  {
    const test::FullDisk full(1);
    EXPECT_LT(st_put(), 0);
  }
  insert(command(kMeasure, 38103));
  EXPECT_EQ(buf_checkstate(kBufFeature, differences), 0);
  // The state is stored again after the buffer's file was emptied, although nothing changed.
  ASSERT_EQ(buf_reset(0), 0);
  insert(command(kMeasure, 38103));
  EXPECT_EQ(buf_checkstate(kMarkFirst, differences), 0);
  EXPECT_EQ(differences, "");
}

TEST_F(LearnedCommands, ATipThatStaysInForceStaysLearned) {
  void* first = nullptr;
  fakes().macro_first_command = [&] { return &first; };
  const auto choose = [this](const char* tip) {
    insert(command(cmd::kQualify, op::kQualifyTip, {tip}));
    cv()->tip.data.rname = tip;
  };
  const auto learn = [&] {
    cv()->tip.data.rname = "T1";
    insert(command(kMeasure, 38103, {"C1"}));
    choose("T2");
    insert(command(kMeasure, 38103, {"C2"}));
  };
  learn();
  EXPECT_EQ(buf_del(kBufFeature), 0);
  EXPECT_EQ(buf_del(kBufFeature), 0);
  EXPECT_EQ(labels(), "T2 ");
  EXPECT_EQ(first, buf_first()) << "the macro still has a command";
  insert(command(kMeasure, 38103, {"C3"}));
  EXPECT_EQ(labels(), "T2 C3 ");
  EXPECT_TRUE(buf_keep_in_force());
  EXPECT_EQ(labels(), "T2 ");
  cv()->tip.data.rname = "T1";  // it was changed back
  EXPECT_FALSE(buf_keep_in_force());

  learn();
  EXPECT_EQ(buf_mark(kMarkFirst), buf_first());
  EXPECT_EQ(buf_Mbdel(kMarkFirst, 0), 0);
  EXPECT_EQ(labels(), "T2 ");
  ASSERT_EQ(buf_reset(0), 0);
  cv()->tip.data.rname = "T1";
  insert(command(kMeasure, 38103, {"T2"}));
  choose("T2");
  EXPECT_EQ(buf_del(kMarkFirst), 0);
  EXPECT_EQ(labels(), "") << "nothing qualifies it any more";
}

TEST_F(LearnedCommands, LongTexts) {
  pcd p = command(48, 20009);
  const std::string longest(32755, 'x');
  std::string text;
  ASSERT_EQ(buf_save_text(p, p.argtext, longest), 0);
  EXPECT_EQ(buf_get_text(p, p.argtext, text), 0);
  EXPECT_EQ(text, longest);
  EXPECT_EQ(buf_save_text(p, p.argtext, longest + "x"), kErrTextTooLong);
  set_slot_text(p, p.argtext, "short");
  EXPECT_EQ(buf_get_text(p, p.argtext, text), 0);
  EXPECT_EQ(text, "short");
}

}  // namespace
}  // namespace qt7
