// The language's databases: look-ups, other languages, and files that are missing or damaged.
#include <gtest/gtest.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/settings/config.h"
#include "tests/support/small_vocabulary.h"

namespace qt7 {
namespace {

using test::SmallVocabulary;

struct Databases : testing::Test {
  Databases() {
    words.option("CIRCLE", 2, "WIDE", 101, {{'I'}, {'F'}});
    words.option("CIRCLE", 2, "FAST", 102).default_name = 1;
    words.option("CIRCLEMEAS", 3, "*C", 103).measured_kind = 1;
    words.option("CAD", 5, "READ", 104);
  }
  ~Databases() {
    CloseDb();
    CloseSysconfed();
    ResetError();
  }
  void use_language(int number) {
    std::string settings(64 * 10, '\0');
    settings[0] = static_cast<char>(number);
    tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
    ASSERT_EQ(InitConfigure(), 0);
  }
  const test::PrivateTree tree;
  SmallVocabulary words;
};

TEST_F(Databases, CommandsByName) {
  words.write(tree);
  ASSERT_EQ(OpenDb(), 0);
  const struct {
    const char* word;
    int n, number, status;
  } cases[] = {{"CIRC", 0, 2, 0},
               {"CIRC", 1, 3, 0},
               {"CIRC", 2, -1, kErrNoCommand},
               {"CIRCX", 1, 3, 0},
               {"CIRCLEM", 0, 3, 0},
               {"CIR", 0, -1, kErrWordTooShort},
               {"CAD", 0, 5, 0},
               {"VDA", 0, -1, kErrNoCommand},
               {"PLANE", 0, -1, kErrNoCommand}};
  for (const auto& c : cases) {
    const CommandRec* found = GetComNameCount(c.word, c.n);
    EXPECT_EQ(found ? found->number : -1, c.number) << c.word;
    EXPECT_EQ(dberr, c.status) << c.word;
  }
  EXPECT_EQ(GetComRec(6), nullptr);
  EXPECT_EQ(dberr, kErrCommandNumber);
  EXPECT_EQ(GetComRec(4)->name.view(), "*4");
}

TEST_F(Databases, OptionsArgumentsAndSwitches) {
  OptionRec& named = words.option("CIRCLE", 2, "NAMED", 105, {{'I'}});
  named.default_name = 1;
  named.label_argument = named.arguments[0];
  words.write(tree);
  tree.write("/u/qt7/def_data/misc/edefnames", "NONE\r\nABCDEFGHIJKLMNOPQRS\nTWO WORDS\n");
  ASSERT_EQ(OpenDb(), 0);
  EXPECT_EQ(GetOptRec(2, "")->code, 102);  // in the order of the names
  EXPECT_EQ(GetOptRec(2, "WI")->code, 101);
  EXPECT_EQ(GetOptRec(2, "X"), nullptr);
  EXPECT_EQ(GetOptId(104)->name.view(), "READ");
  EXPECT_EQ(GetOptId(9999), nullptr);
  EXPECT_EQ(dberr, kErrOptionNumber);
  const struct {
    int32_t code;
    const char* text;
  } names[] = {{101, "CIRCLE/WIDE;"},       {103, "CIRCLEMEAS/;"},
               {38199, "DONE/;"},           {5, "?;"},
               {7098, "STRING ASSIGNMENT"}, {20000, ""}};
  for (const auto& n : names) EXPECT_EQ(GetCmdOptStr(n.code), n.text);

  int kind = 0;
  int32_t code = 103;
  EXPECT_TRUE(IsMacroAMeasuredFeature(kind, code));
  EXPECT_EQ(kind, 17);
  EXPECT_EQ(code, 103 - 3000);

  std::string name;
  EXPECT_EQ(GetDefName(102, name), kErrArgumentNumber);  // its label has no argument record
  EXPECT_EQ(GetDefName(105, name), 0);
  EXPECT_EQ(name, "ABCDEFGHIJKLMNOP");
  EXPECT_EQ(GetDefName(101, name), 0);
  EXPECT_EQ(name, "");

  const OptionRec& option = *GetOptId(101);
  EXPECT_EQ(GetArgRec(option.arguments[1])->type, 'F');
  EXPECT_EQ(SetArgDef(option.arguments[1], 9), 0);
  EXPECT_EQ(GetArgRec(option.arguments[1])->default_setting, 9);
  EXPECT_EQ(GetArgRec(0), nullptr);
  EXPECT_EQ(dberr, kErrArgumentNumber);
  EXPECT_EQ(GetRange(87), 65536);
  EXPECT_EQ(GetRange(88), 0);
  EXPECT_EQ(dberr, kErrRangeNumber);
}

TEST_F(Databases, ColorsAndPapersAreSwitches) {
  words.switches[318] = "NONE";
  words.switches[319] = "WHITE";
  words.write(tree);
  ASSERT_EQ(OpenDb(), 0);
  EXPECT_EQ(GetSwitch(2), "ON");
  EXPECT_EQ(GetSwitch(5001), "WHITE");
  EXPECT_EQ(plot_color_count(), 9);
  EXPECT_EQ(GetSwitch(6000), "A");
  EXPECT_EQ(GetSwitch(6001), "");
  EXPECT_EQ(dberr, kErrSwitchNumber);

  CloseDb();
  tree.write("/u/qt7/def_data/misc/eplotcolors",
             "! number name X11 other\n1 RED red red3\nnonsense\n2 BLUE blue *\n");
  tree.write("/u/qt7/usr_data/printers/PAPER", "!\nA4 297 210\n\nLETTER 279 216\n");
  ASSERT_EQ(OpenDb(), 0);
  EXPECT_EQ(GetSwitch(5000), "NONE");
  EXPECT_EQ(GetSwitch(5002), "BLUE");
  EXPECT_EQ(GetSwitch(5003), "");
  EXPECT_EQ(GetSwitch(6001), "LETTER");
  EXPECT_EQ(PlotColorSwitchOffset("BLUE"), 2);
  EXPECT_EQ(PlotColorSwitchOffset("PINK"), 16);
  std::string name;
  EXPECT_EQ(DBGetColor(1, name), 0);
  EXPECT_EQ(name, "RED");
  EXPECT_EQ(DBGetColor(3, name), -1);
  EXPECT_EQ(read_plot_colors('e')[0].alternate, "red3");
}

TEST_F(Databases, AnotherLanguage) {
  words.switches[3] = "INCH";
  words.texts20[1] = "English";
  words.write(tree);
  words.letter = 'g';
  words.switches = {{1, "AUS"}, {2, "EIN"}, {3, "."}};
  words.texts20[1] = "Deutsch";
  words.command_names[2] = "KREIS";
  words.write(tree);
  use_language(2);
  ASSERT_EQ(OpenDb(), 0);
  EXPECT_EQ(GetComId("KREIS"), 2);
  EXPECT_EQ(GetCmdOptStr(101), "KREIS/WIDE;");
  EXPECT_EQ(GetSwitch(2), "EIN");
  EXPECT_EQ(GetSwitchENG(2), "ON");
  EXPECT_EQ(GetSwitchANY(3), "INCH");
  EXPECT_EQ(GetTextPtr(kText20, 1), "Deutsch");
  EXPECT_EQ(GetTextPtr(kText20English, 1), "English");
  EXPECT_EQ(GetLangDir(), "german");

  CloseDb();
  use_language(3);  // not installed
  ASSERT_EQ(OpenDb(), 0);
  EXPECT_EQ(GetSwitch(2), "ON");
}

TEST_F(Databases, MissingAndDamagedFiles) {
  words.texts20[3] = "three";
  words.write(tree);
  const std::string folder = "/u/qt7/database/";
  for (const char* file :
       {"DBcom.data", "DBargs.data", "eswitch.data", "eservo.data", "e20.data"}) {
    const std::string path = folder + file, bytes = tree.read(path);
    std::filesystem::remove(tree(path));
    EXPECT_EQ(OpenDb(), kErrFileMissing) << file;
    EXPECT_EQ(dberr, kErrFileMissing);
    EXPECT_EQ(GetComRec(0), nullptr);  // nothing stays half loaded
    int code;
    EXPECT_NE(LastError(code).find(path), std::string::npos) << file;
    tree.write(path, bytes);
  }
  const std::string options = tree.read(folder + "DBopt.data");
  tree.write(folder + "DBopt.data", options.substr(0, options.size() - 1));
  tree.write(folder + "e20.data", std::string("\x05\0\0\0one\r\ntwo\nthree", 18));
  ASSERT_EQ(OpenDb(), 0);
  EXPECT_EQ(GetOptId(104), nullptr);
  EXPECT_EQ(GetFirstOpt(5), nullptr);
  std::string text;
  const struct {
    int n, result;
    const char* text;
  } cases[] = {{0, 0, ""}, {1, 0, "one"}, {3, 0, "three"}, {4, kErrTextNumber, ""}};
  for (const auto& c : cases) {
    EXPECT_EQ(GetTextStr(kText20, c.n, text), c.result);
    EXPECT_EQ(text, c.text);
  }
  CloseDb();
  tree.write(folder + "e20.data", "\xff\xff");
  EXPECT_EQ(OpenDb(), kErrFileMissing);
  EXPECT_NE(tree.read("/u/qt7/xeq/XX").find("e20.data"), std::string::npos);
}

TEST_F(Databases, ErrorTexts) {
  words.errors = {{6, "Bad label"},      {45, "No value"},       {90, "File missing"},
                  {113, "Server ended"}, {139, "Machine error"}, {322, "Contour"}};
  words.servo_errors = {
      {1, 2, 3, 4, 5, 6, 0, 0}, {1, 2, 3, 4, 0, 0, 2, 1}, {1, 2, 3, 4, 0, 0, -3, 1}};
  words.servo_texts[1] = "over-travel";
  words.write(tree);
  ASSERT_EQ(OpenDb(), 0);
  error_details() = {};
  error_details().contour_number = 4;
  error_details().system_error = ENOENT;
  const struct {
    int code;
    const char* text;
  } cases[] = {{-45, "No value"},       {-1045, "No value"},
               {45, "No value"},        {-6, "Bad label"},
               {-322, "Contour (4)"},   {-113, "No such file or directory"},
               {-139, "Machine error"}, {-999, ""}};
  for (const auto& c : cases) EXPECT_EQ(GetError(c.code), c.text) << c.code;
  error_details().system_error = 0;
  EXPECT_EQ(GetError(kErrSystem), "Server ended");
  error_details().label_letter = 'B';
  EXPECT_EQ(GetError(-6), "Bad label (B)");
  const std::string long_place(100, 'p');
  SetErrorDb(long_place, -90, 0);
  EXPECT_EQ(GetError(-90), "File missing " + long_place);
  SetErrorDb("TIPS", -90, 98);
  EXPECT_EQ(GetError(-90), "TIPS File missing");
  SetErrorDb("TIPS", -90, 0);
  EXPECT_EQ(GetError(-90), "File missing TIPS");

  int process, display;
  std::string text;
  const char* servo_texts[] = {"TF05 B6", "Y over-travel", "over-travel 3"};
  for (int n = 0; n < 3; ++n) {
    EXPECT_EQ(GetServoError(n, n == 0, process, display, text), 0);
    EXPECT_EQ(text, servo_texts[n]);
    EXPECT_EQ(process, n == 0 ? 3 : 4);
    EXPECT_EQ(display, n == 0 ? 1 : 2);
  }
  EXPECT_EQ(GetError(kErrServo), "over-travel 3");
  EXPECT_EQ(GetServoError(3, true, process, display, text), -1);

  ResetError();
  for (const int code : {-45, -6, -90, -45}) BuildErrorStr(code);
  BuildErrorStr(-90, std::string(100, 'x'));
  BuildErrorStr(-200, "not recorded");
  int code;
  EXPECT_EQ(LastError(code).size(), 79u);
  EXPECT_EQ(code, -90);
  EXPECT_EQ(GetError(kErrFatal), LastError(code));
  const std::string all = PopAllErrors();
  EXPECT_EQ(std::count(all.begin(), all.end(), '\n'), 4);
  EXPECT_TRUE(all.ends_with("\nNo value\nFile missing TIPS\nBad label (B)\n")) << all;
  EXPECT_EQ(PopAllErrors(), "");
}

TEST_F(Databases, AboutAndTitle) {
  words.texts20 = {{70, "Version"}, {71, "Copyright"}, {72, "All rights reserved"}};
  words.texts80 = {{9, "Print"}, {16, "(ESC ends)"}};
  words.write(tree);
  use_language(0);
  ASSERT_EQ(OpenDb(), 0);
  tree.write("/u/qt7/database/VERSION", "5.02\n2026\r\n");
  const std::string about = GetSID(1);
  EXPECT_NE(about.find("QT7, Version 5.02\n\nCopyright 2026\n"), std::string::npos) << about;
  EXPECT_EQ(GetSID(0x1000 + 70), "Version");
  EXPECT_EQ(GetSID(0x2000 + 9), "Print\n(ESC ends)");

  tree.write("/u/qt7/database/etitle.data", std::string("\2\0\0\0!\nMeasure #\n\n", 17));
  EXPECT_EQ(GetTitleDesc(0), "Measure 5.02");
  EXPECT_TRUE(GetTitleDesc(1).ends_with("etitle.data: RECORD NOT FOUND(2)"));
  std::string settings(64 * 81, '\0');
  settings[64 * 80] = 1;
  tree.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  setenv("NETNAME", "cmm3", 1);
  EXPECT_EQ(GetTitleDesc(0), "Measure 5.02 (cmm3)");
  unsetenv("NETNAME");
}

}  // namespace
}  // namespace qt7
