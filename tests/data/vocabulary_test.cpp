// The tables of the part-program language: what the tool refuses, and what it writes.
#include <gmock/gmock.h>

#include <cstring>
#include <vector>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/settings/config.h"
#include "tests/support/vocabulary.h"
#include "tools/vocabulary/databases.h"

namespace qt7 {
namespace {

using test::PrivateTree;
using testing::ElementsAre;
using testing::HasSubstr;

// A small language of its own, in the private tree under /data.
class VocabularyTest : public testing::Test {
 protected:
  VocabularyTest() {
    tree.write("/data/texts/switches.txt", "250 NO YES\n");
    for (const char* name : {"labels20", "labels80", "reference", "errors", "titles", "servo"})
      tree.write("/data/texts/" + std::string(name) + ".txt", "");
    tree.write("/data/texts/reserved.txt", "group 0 STATUS\n");
  }
  std::vector<std::string> build(const std::string& commands) {
    tree.write("/data/commands/some.txt", commands);
    vocabulary::Problems problems;
    vocabulary::write_databases(tree("/data"), tree("/"), problems);
    std::vector<std::string> lines;
    for (const auto& line : problems.lines())
      lines.push_back(line.substr(line.rfind("/", line.find(".txt")) + 1));
    return lines;
  }
  template <typename Record>
  std::vector<Record> records(const std::string& name) {
    const auto bytes = tree.read("/u/qt7/database/" + name + ".data");
    std::vector<Record> records(bytes.size() / sizeof(Record));
    EXPECT_EQ(bytes.size() % sizeof(Record), 0u);
    std::memcpy(static_cast<void*>(records.data()), bytes.data(), bytes.size());
    return records;
  }
  PrivateTree tree;
};

TEST_F(VocabularyTest, NamesFileAndLineOfEachBadRow) {
  const std::string head = "command 0 LOOP | Loop | Repeats\n9101 START | Start | Starts\n";
  const struct {
    std::string rows, problem;
  } cases[] = {
      {"  R : Diameter\n  R 0..7777 : Length\n", "some.txt:4: no entry in the table of limits"},
      {"  S : Words\n", "some.txt:3: a switch argument needs its words"},
      {"  S {@250 OFF ON} : Words\n", "some.txt:3: word 250 is NO already, not OFF"},
      {"  S {A B C D E F G H I J K} field=S : Words\n", "some.txt:3: a box shows at most 10 words"},
      {"  R =48 : Length\n", "some.txt:3: nothing is proposed as =48"},
      {"  A list=13 : Device\n", "some.txt:3: there is no list 13"},
      {"  A list= : Device\n", "some.txt:3: unknown word: list="},
      {"  Q x4 : Text\n", "some.txt:2: more than 3 quoted fields"},
      {"  A x21 learn=Y : Name\n", "some.txt:2: more than 20 arguments"},
      {"  T : Text\n  A x19 : Name\n", "some.txt:2: offered values take 555 bytes, 524 fit"},
      {"9101 END | End | Ends\n", "some.txt:3: code 9101 exists already"},
      {"9002 END | End | Ends\n", "some.txt:3: the end of a called program: class 11"},
      {"command 0 EXEC | Run | Runs\n", "some.txt:3: command number 0 exists already"},
      {"command 1 TIP | Tip | Tips\n", "some.txt:3: a command word has at least 4 letters"},
      {"command 1 LOOPS | Loop | Loops\n1 START | Start | Starts\n",
       "some.txt:4: LOOPS/START can't be told from LOOP/START"},
  };
  for (const auto& [rows, problem] : cases)
    EXPECT_THAT(build(head + rows), testing::Contains(HasSubstr(problem))) << rows;
  EXPECT_THAT(build(head), ElementsAre());
}

TEST_F(VocabularyTest, WritesRecordsThatProgramsRead) {
  ASSERT_THAT(build("command 2 LOOP | Loop | Repeats\n"
                    "9101 START L waits | Start | Starts\n"
                    "  label A? name=LOOP : Name\n"
                    "  I 1..360 =1 : Count\n"
                    "  S? {NO YES} : Again\n"
                    "  R len record=9 : Length\n"
                    "9102 * | End | Ends\n"
                    "  I 1..360 =1 : Count\n"),
              ElementsAre());
  const auto commands = records<CommandRec>("DBcom");
  ASSERT_EQ(commands.size(), 3u);  // numbers 0 and 1 are fillers
  EXPECT_EQ(commands[1].name, "*");
  EXPECT_EQ(commands[2].name, "LOOP");
  EXPECT_EQ(commands[2].option_count, 2);

  const auto options = records<OptionRec>("DBopt");
  ASSERT_EQ(options.size(), 2u);
  EXPECT_EQ(options[0].code, 9101);
  EXPECT_EQ(options[0].kind_letter, 'L');
  EXPECT_EQ(options[0].controller, 2);
  EXPECT_EQ(options[0].argument_count, 3);
  EXPECT_EQ(options[0].arguments[2], 9);
  EXPECT_EQ(options[0].default_name, 1);
  EXPECT_EQ(options[0].arguments[0], options[1].arguments[0]);  // equal arguments share a record

  const auto arguments = records<ArgRec>("DBargs");
  const ArgRec& words = arguments.at(options[0].arguments[1] - 1);
  EXPECT_EQ(words.type, 'S');
  EXPECT_EQ(words.empty_class, 'H');
  EXPECT_EQ(words.first, 250);
  EXPECT_EQ(words.last, 251);
  EXPECT_EQ(arguments[8].range_kind, 'C');
  EXPECT_EQ(tree.read("/u/qt7/def_data/misc/edefnames"), "?\nLOOP\n");
}

// Every file of a language stands beside the English one; what has no translation stays English.
TEST_F(VocabularyTest, AnotherLanguageHasItsOwnWords) {
  tree.write("/data/texts/labels20.txt", "2 Measure\n4 Stop\n");
  tree.write("/data/languages/german.txt",
             "language g\n[commands]\nLOOP = SCHLEIFE\n[options]\nSTART = ANFANG\n"
             "[switches]\nNO = NEIN\nYES = JA\n[arguments]\nAgain = Noch einmal\n"
             "[texts]\nMeasure = Messen\n");
  ASSERT_THAT(build("command 0 LOOP | Loop | Repeats\n"
                    "9101 START | Start | Starts\n"
                    "  S {NO YES} : Again\n"),
              ElementsAre());
  // The loaders find the language through item 0 of the settings.
  std::string settings(64, '\0');
  settings[0] = 2;
  tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  ASSERT_EQ(InitConfigure(), 0);
  ASSERT_EQ(OpenDb(), 0);
  const OptionRec* option = GetOptId(9101);
  ASSERT_NE(option, nullptr);
  EXPECT_EQ(option->name, "ANFANG");
  EXPECT_EQ(GetComId("SCHLEIFE"), 0);
  EXPECT_EQ(GetComId("LOOP"), -1);
  EXPECT_EQ(argument_text(*GetArgRec(option->arguments[0])), "Noch einmal");
  EXPECT_EQ(GetSwitch(251), "JA");
  EXPECT_EQ(GetSwitchENG(251), "YES");
  EXPECT_EQ(GetTextPtr(kText20, 2), "Messen");
  EXPECT_EQ(GetTextPtr(kText20, 4), "Stop");
  CloseDb();
  CloseSysconfed();
}

TEST_F(VocabularyTest, ServoErrorsHaveTheirTexts) {
  tree.write("/data/texts/servo.txt", "text 32 Lags behind\nerror 32 1 2 1 32\nerror 33 1 2 0 7\n");
  EXPECT_THAT(build("command 0 LOOP | Loop | Repeats\n"), testing::SizeIs(1));  // no text 7
  tree.write("/data/texts/servo.txt", "text 32 Lags behind\nerror 32 1 2 1 32\n");
  ASSERT_THAT(build("command 0 LOOP | Loop | Repeats\n"), ElementsAre());
  ASSERT_EQ(InitServoErrorDb(), 0);
  int process, display;
  std::string text;
  EXPECT_EQ(GetServoError(32, false, process, display, text), 0);
  EXPECT_EQ(process, 2);
  EXPECT_EQ(text, "X Lags behind");
  EXPECT_EQ(GetServoError(43, false, process, display, text), 0);
  EXPECT_EQ(process, 2);  // what nobody described stops the run, and needs no restart
  EXPECT_EQ(text, "TF05 B3");
  FreeServoErrorDb();
}

}  // namespace
}  // namespace qt7
