// Program text into the stored program and back: every line that the language allows survives, and
// damaged texts lose nothing.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_number.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/program/view_blocks.h"
#include "tests/support/vocabulary.h"

namespace qt7 {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

constexpr int32_t kPartType = 0x10100, kSubroutineType = 0x20100, kScanType = 0x30100,
                  kAlignmentType = 0x50100;

class ProgramText : public testing::Test {
 protected:
  ProgramText() {
    test::copy_vocabulary(tree_);
    InitConfigure();
    EXPECT_EQ(OpenDb(), 0);
    InitRTL();
    InitPass1();
    ResetContinuation();
  }
  ~ProgramText() override {
    close_program_files(kKeepFiles);
    CloseSysconfed();
  }

  void open(int32_t type, const char* mode) {
    LookUp lookup;
    ASSERT_EQ(MakeStdAloneRTL(0, type, "/u/tmp/", "SUB1", "SUB1", mode, lookup), 0);
  }
  int compile(const std::string& text, int32_t type = kPartType) {
    tree_.write("/u/tmp/TEXT", text);
    open(type, "w+");
    const int result = BuildRand("SUB1", "/u/tmp/TEXT", type, false);
    if (result == 0) open(type, "r+");
    return result;
  }
  std::string written_back() {
    EXPECT_EQ(BuildAscii("/u/tmp/BACK"), 0);
    return tree_.read("/u/tmp/BACK");
  }
  std::string there_and_back(const std::string& text, int32_t type = kPartType) {
    EXPECT_EQ(compile(text, type), 0) << text;
    return written_back();
  }

  test::PrivateTree tree_;
};

struct ParsedLine {
  std::string line;
  int result;
  int32_t code;
  std::string label, command;
  std::vector<std::string> arguments;  // texts of plain arguments
};

TEST_F(ProgramText, LinesBecomeCommands) {
  open(kPartType, "w+");
  const std::string label24 = "ABCDEFGHIJKLMNOPQRSTUVWX";
  const ParsedLine cases[] = {
      {"   ", 0, op::kComment, "", "", {}},
      {"---", 0, op::kComment, "", "", {}},
      {"  ! note; a/b = 5", 0, op::kComment, "", "", {}},
      {"?x", 0, op::kKeptLine, "", "", {}},
      {"p1=meas/;1 2.5,2,3,0,0,1", 0, 36002, "P1", "MEAS", {"12.5", "2", "3", "0", "0", "1"}},
      {"MEAS CIRCLE/;1", 0, 36002, "", "MEAS", {"1"}},
      {"\tloop\t/ start ;5,", 0, 9101, "", "LOOP", {"5", ""}},
      {"loopstart/end;", 0, 9102, "", "LOOPSTART", {}},
      {"LO/START;5", -189, 0, "", "LO", {}},
      {"LOOP/NOTHING;5", -8, 0, "", "LOOP", {}},
      {"LOOP/;5", -8, 0, "", "LOOP", {}},
      {"ZZZZ/START;5", -7, 0, "", "ZZZZ", {}},
      {"/START;5", -3, 0, "", "", {}},
      {"A = B;C", -3, 0, "", "", {}},
      {"A B", -3, 0, "", "", {}},
      {"A = 4/2", 0, op::kNumberAssignment, "A", "", {}},
      {"A[ I ] = 5", 0, op::kNumberAssignment, "A[I]", "", {}},
      {"A = \"x; /y\"", 0, op::kTextAssignment, "A", "", {}},
      {"A = \"open", -26, 0, "", "", {}},
      {"P[I/2] = MEAS/;A=B", 0, 36002, "P[I/2]", "MEAS", {"A=B"}},
      {label24 + " = 5", 0, op::kNumberAssignment, label24, "", {}},
      {label24 + "Y = 5", -170, op::kNumberAssignment, label24, "", {}},
      {"1A = MEAS/;1", -6, 36002, "1A", "MEAS", {"1"}},
      {"A] = 5", -6, op::kNumberAssignment, "", "", {}},
      {"A[1 = 5", -6, op::kNumberAssignment, "A[1", "", {}},
      {"A B = 5", -6, op::kNumberAssignment, "A", "", {}},
      {" = MEAS/;1", -32, 36002, "", "MEAS", {"1"}},
      {"SIN = 5", -45, op::kNumberAssignment, "SIN", "", {}},
      {"MEAS/;" + label24, 0, 36002, "", "MEAS", {label24}},
      {"MEAS/;1," + label24 + "Y", -170, 36002, "", "MEAS", {"1", ""}},
      {"MEAS/;\"open", -26, 36002, "", "MEAS", {""}},
      {"MEAS/;\"ABC\" X,5", 0, 36002, "", "MEAS", {"", "", "5"}},
      {"MEAS/;A{", -3, 36002, "", "MEAS", {""}},
  };
  for (const ParsedLine& wanted : cases) {
    Co co;
    ASSERT_EQ(pass1(wanted.line, kPassParse, co), wanted.result) << wanted.line;
    EXPECT_EQ(co.comm_opt_num, wanted.code) << wanted.line;
    EXPECT_EQ(co.Label, wanted.label) << wanted.line;
    EXPECT_EQ(co.Command, wanted.command) << wanted.line;
    std::vector<std::string> arguments;
    for (int i = 0; i < co.num_args_act; ++i) arguments.push_back(co.ar[i].arg.str());
    EXPECT_EQ(arguments, wanted.arguments) << wanted.line;
  }
  Co co;
  pass1("1A = 5", kPassParse, co);
  EXPECT_EQ(error_details().label_letter, '1');
}

TEST_F(ProgramText, WrittenLinesHaveTheProgramsForm) {
  EXPECT_EQ(there_and_back("p1=meas/;1 2.5,2,3,0,0,1\n"
                           "loop/start;5\n"
                           "a=5\n"
                           "long_label_1 = 1 + 2\n"
                           "T1=\"Say \\\"hello\\\", a/b; \"  rest\n"
                           "  ! Note\r\n"
                           "\n"
                           "? kept line\n"
                           "loop/end;"),
            "P1         = MEAS/; 12.5, 2, 3, 0, 0, 1\n"
            "             LOOP/START; 5\n"
            "A          =5\n"
            "LONG_LABEL_1 = 1 + 2\n"
            "T1         = \"Say \\\"hello\\\", a/b; \"\n"
            "! Note\n"
            "\n"
            "? kept line\n"
            "             LOOP/END;\n");
}

// A first rewriting may tidy a text up; none after it may change it.
TEST_F(ProgramText, TenRoundsChangeNothing) {
  std::string dense = "P1=MEAS/;";
  for (char digit = '1'; digit <= '7'; ++digit) dense += std::string(24, digit) + ",";
  const std::string blanks(13, ' '), columns = blanks + "TEXT/PROMPT; {\n";
  const struct {
    std::string text, written;
  } cases[] = {
      // With its columns the line would be too long to be read again.
      {dense + std::string(12, '8') + "\n", dense + std::string(12, '8') + "\n"},
      {dense + " " + std::string(14, '8') + "\n", dense + std::string(14, '8') + "\n"},
      {"!" + std::string(198, 'x') + "\n", "!" + std::string(197, 'x') + "\n!x\n"},
      {"! " + std::string(150, 'y') + " " + std::string(50, 'z') + "\n",
       "! " + std::string(150, 'y') + " \n!" + std::string(50, 'z') + "\n"},
      {"TEXT/PROMPT;{\nfirst\n\n  {braces} and\ttabs\n! no comment\n}\n",
       columns + "first\n\n  [braces] and\ttabs\n! no comment\n}\n"},
      {"TEXT/PROMPT;{\r\nDOS\r\n}  \r\n", columns + "DOS\n}\n"},
      {"TEXT/PROMPT;{\nlast words } here\n", columns + "last words  here}\n"},
      {"TEXT/PROMPT;{}\n", blanks + "TEXT/PROMPT; {}\n"},
      {"TEXT/PROMPT;{\n" + std::string(200, 'z') + "\n}\n",
       columns + std::string(198, 'z') + "\nzz\n}\n"},
      {"TEXT/PROMPT;{\n" + std::string(190, 'z') + " } the end\n",
       columns + std::string(190, 'z') + "  the \nend}\n"},
      // Surplus arguments are an error when the command runs; they must stay in the text.
      {"MEAS/;1,2,3,4,5,6,7,8,9\n", blanks + "MEAS/; 1, 2, 3, 4, 5, 6, 7, 8, 9\n"},
      {"LOOP/START;,,\n", blanks + "LOOP/START; , , \n"},
      {"EXEC/EXTERNAL;LS,SHELL,\"a, b\",\"\",\"\\\"\", @v, x[i+1]\n",
       blanks + "EXEC/EXTERNAL; LS, SHELL, \"a, b\", \"\", \"\\\"\", @V, X[I+1]\n"},
      {"EXEC/EXTERNAL;LS,SHELL,\"ends in \\\",X\n",
       blanks + "EXEC/EXTERNAL; LS, SHELL, \"ends in \\\",X\"\n"},
      {"EXEC/EXTERNAL;LS,SHELL,\"ends in \\\" \n",
       blanks + "EXEC/EXTERNAL; LS, SHELL, \"ends in \\\"\n"},
      {"T2=\"ends in \\\"\n", "T2         = \"ends in \\\"\n"},
      {"ENDOF/PROGRAM;\n", blanks + "ENDOF/PROGRAM;\n"},
      {std::string("! zero \0 byte\r!\r\n", 17), "! zero   byte !\n"},
  };
  std::string text, written;
  for (const auto& one : cases) {
    text += one.text;
    written += one.written;
  }
  for (int round = 0; round < 10; ++round) {
    text = there_and_back(text);
    ASSERT_EQ(text, written) << round;
  }
}

// Whatever stands in a text: once written back, it is understood and stays as it is.
TEST_F(ProgramText, RandomTextsSettleAtOnce) {
  std::mt19937 random(3);
  const auto any = [&](const std::vector<std::string>& words) {
    return words[random() % words.size()];
  };
  const auto take_in = [&](const std::string& text) {  // faulty lines are kept with a mark
    tree_.write("/u/tmp/TEXT", text);
    open(kPartType, "w+");
    TextReader reader;
    EXPECT_EQ(reader.open("/u/tmp/TEXT"), 0);
    int faulty = 0;
    Co co;
    for (std::string line; reader.next(line);) {
      const int result = pass1(line, kPassParse | kPassWrite, co);
      if (result == 0 || (result == kErrAwaitsMoreLines && reader.block_ends())) continue;
      ResetContinuation();
      ++faulty;
      EXPECT_EQ(pass1("? " + line, kPassParse | kPassWrite, co), 0);
    }
    return faulty;
  };
  for (int i = 0; i < 40; ++i) {
    std::string text;
    for (int line = 0; line < 20; ++line) {
      text += any({"", "A = ", "P[ I/2 ]=", " LONG_LABEL.XYZ = "});
      text += any({"meas/;", "MEASURE / ;", "TEXT/PROMPT;", "exec/external;a,", "\"", "", "5+"});
      for (int n = random() % 9; n > 0; --n)
        text += any({"1", "a b", "\"a, b\"", "\"", "\"q\\\"q\"", "\"x\" y", "{\ntext\n}", "{", "}",
                     "{\na {b}\n\n c } d", "{}", "\t", "a\"b", "\\", std::string(40, ' '), "x=y"}) +
                any({",", ",", ""});
      text += any({"\n", "\r\n", "\r"});
    }
    take_in(text);
    const std::string written = written_back();
    ASSERT_EQ(take_in(written), 0) << text;
    ASSERT_EQ(written_back(), written) << text;
  }
}

// A line for every command of the vocabulary, with arguments of all sorts.
TEST_F(ProgramText, EveryCommandComesBack) {
  std::mt19937 random(7);
  const std::vector<std::string> values = {"",   "1.5", "-X",     "A.X",
                                           "@V", "$1",  "P[I+1]", "\"a, b\""};
  std::string text;
  int lines = 0;
  for (int i = 0; i < command_count(); ++i) {
    const CommandRec& command = *command_at(i);
    for (int j = 0; j < command.option_count; ++j) {
      const OptionRec& option = *option_at(command.first_option + j);
      std::string line = random() % 2 ? "L" + std::to_string(lines) + " = " : "";
      line += command.name.str() + "/";
      if (!option.name.view().starts_with('*')) line += option.name.str();
      line += ";";
      for (int n = 0; n < option.argument_count; ++n)
        line += (n ? "," : "") + values[random() % values.size()];
      Co co;
      if (line.size() > 198) continue;
      text += line + "\n";
      ++lines;
    }
  }
  ASSERT_GT(lines, 100);

  open(kPartType, "w+");
  std::vector<int32_t> codes;
  for (std::size_t at = 0; at < text.size(); at = text.find('\n', at) + 1) {
    Co co;
    const std::string line = text.substr(at, text.find('\n', at) - at);
    ASSERT_EQ(pass1(line, kPassParse | kPassWrite, co), 0) << line;
    codes.push_back(co.comm_opt_num);
  }
  const std::string once = written_back();
  open(kPartType, "w+");
  std::size_t n = 0;
  for (std::size_t at = 0; at < once.size(); at = once.find('\n', at) + 1) {
    Co co;
    const std::string line = once.substr(at, once.find('\n', at) - at);
    ASSERT_EQ(pass1(line, kPassParse | kPassWrite, co), 0) << line;
    ASSERT_EQ(co.comm_opt_num, codes[n++]) << line;
  }
  EXPECT_EQ(written_back(), once);
}

TEST_F(ProgramText, TextBlocksAndLabelsAreStored) {
  open(kPartType, "w+");
  Co co;
  EXPECT_EQ(pass1("TEXT/PROMPT;{", 17, co), kErrAwaitsMoreLines);
  EXPECT_EQ(pass1("one", 17, co), kErrAwaitsMoreLines);
  EXPECT_EQ(pass1("two", 17, co), kErrAwaitsMoreLines);
  EXPECT_EQ(pass1("}", 17, co), 0);
  EXPECT_EQ(co.NumLines, 3);
  std::string text;
  EXPECT_EQ(ReadTextBufferRTL(co, text), 0);
  EXPECT_EQ(text, "one\ntwo\n \n");

  const int64_t first = co.CommOffset;
  EXPECT_EQ(pass1("L1.X = 5", 17, co), 0);
  EXPECT_EQ(co.Lineno, 2);
  int64_t place = 0;
  EXPECT_EQ(FindLabelRTL("L1", place), 0);
  EXPECT_EQ(place, co.CommOffset);
  EXPECT_GT(place, first);
  EXPECT_EQ(pass1("SUBROUTINE/END;", 17, co), 0);
  EXPECT_EQ(FindLabelRTL(kEndLabel, place), 0);
}

TEST_F(ProgramText, LongCommandsAreRefusedAsAWhole) {
  testing::internal::CaptureStdout();
  std::string line = "EXEC/EXTERNAL;LS,SHELL";
  while (line.size() < 230) line += ",\"word of it\"";
  EXPECT_EQ(compile("A=1\n" + line + "\n"), kErrTooLong);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "/u/tmp/TEXT(1): " + line + "\n");
  EXPECT_EQ(compiler_place().BuildRandLineNo, 2);

  open(kPartType, "w+");
  Co co;
  ASSERT_EQ(pass1("LOOP/START;1,1,1,1", kPassParse, co), 0);
  EXPECT_EQ(CheckArguments(co, 0), kErrTooManyArguments);
  const std::string twenty_one =
      "EXEC/SUBROUTINE;S,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,";
  EXPECT_EQ(compile(twenty_one + "\n"), 0);
  EXPECT_EQ(compile(twenty_one + "20\n"), kErrTooManyArguments);
}

TEST_F(ProgramText, EachKindOfProgramHasItsFrame) {
  const std::string start = "SUB1 = SUBROUTINE/START;\n", end = "SUBROUTINE/END;\n";
  const std::string scan = "S = SCAN/START;\n", scan_end = "SCAN/END;\n";
  const struct {
    int32_t type;
    std::string text;
    int result;
    std::string printed;  // of the line message
  } cases[] = {
      {kPartType, "A=1\n", 0, ""},
      {kPartType, "A=1\nENDOF/PROGRAM;\n!\n", 0, ""},
      {kPartType, start, -212, "(1): " + start},
      {kSubroutineType, "! first\n" + start + "A=1\n" + end, 0, ""},
      {kSubroutineType, "A=1\n" + start + end, -136, "(1): A=1"},
      {kSubroutineType, "SUB2 = SUBROUTINE/START;\n" + end, -80, "(1): SUB2"},
      {kSubroutineType, "SUBROUTINE/START;\n" + end, -256, "(1): SUBR"},
      {kSubroutineType, start + start, -212, "(2): "},
      {kSubroutineType, start + "A=1\n", -135, ""},
      {kSubroutineType, "! nothing\n", -136, ""},
      {kSubroutineType, start + end + "\n \t\r\n\x1a", 0, ""},  // as editors leave them
      {kSubroutineType, start + end + "!\n", -134, "(3): !"},
      {kSubroutineType, start + end + end, -211, "(3): "},
      {kSubroutineType, start + "ENDOF/PROGRAM;\n", -215, "(2): "},
      {kScanType, scan + scan_end, 0, ""},
      {kScanType, scan, -135, ""},
      {kAlignmentType, "A=1\n", -136, "(1): A=1"},
      {kScanType, scan + "SCAN/INTERRUPT;\n" + scan_end, 0, ""},
      {kPartType, "SCAN/INTERRUPT;\n", -75, "(1): SCAN/INTERRUPT"},
      {kSubroutineType, start + "M = SCAN/MANUAL; 1, DISTANCE, 0.5\n" + end, -75, "(2): M"},
      {kScanType, scan + "A = SCAN/SURFACE; B\n" + scan_end, -49, "(2): A"},
      {kPartType, "A = SCAN/SURFACE; B\n", 0, ""},
      {kPartType, "A321/ALIGN;\n", -75, "(1): A321/ALIGN"},
      {kAlignmentType, "A = A321/START; MANUAL,,N,F\nA321/EXECUTE; A\n", -49, "(2): A321/EXEC"},
  };
  for (const auto& wanted : cases) {
    testing::internal::CaptureStdout();
    EXPECT_EQ(compile(wanted.text, wanted.type), wanted.result) << wanted.text;
    const std::string printed = testing::internal::GetCapturedStdout();
    if (wanted.printed.empty())
      EXPECT_EQ(printed, "") << wanted.text;
    else
      EXPECT_THAT(printed, StartsWith("/u/tmp/TEXT" + wanted.printed));
    EXPECT_EQ(tree_.exists("/u/tmp/SUB1.R"), wanted.result == 0) << wanted.text;
    close_program_files(kKeepFiles);
  }
}

TEST_F(ProgramText, ManualHitsAreAddedUp) {
  EXPECT_EQ(there_and_back("MANUAL/HITS;2\nMANUAL/HITS;3\nMANUAL/HITS;1\nA=1\nMANUAL/HITS;0\n"
                           "L = MANUAL/HITS;4\nMANUAL/HITS;N\n"),
            "             MANUAL/HITS; 6\n"
            "A          =1\n"
            "L          = MANUAL/HITS; 4\n"
            "             MANUAL/HITS; N\n");
}

TEST_F(ProgramText, ATextIsNeverLostToAnUnsoundSet) {
  const std::string text = "A=1\nLOOP/START;5\nLOOP/END;\n";
  tree_.write("/u/tmp/SUB1", text);

  open(kPartType, "w+");  // nothing stored yet
  EXPECT_EQ(BuildAscii(), 0);
  EXPECT_EQ(tree_.read("/u/tmp/SUB1"), text);

  ASSERT_EQ(compile(text), 0);
  ASSERT_EQ(mark_half_built(true), 0);  // a build that never came to its end
  EXPECT_EQ(BuildAscii(), kErrRead);
  ASSERT_EQ(mark_half_built(false), 0);
  EXPECT_EQ(BuildAscii(), 0);
  const std::string written = tree_.read("/u/tmp/SUB1");
  EXPECT_THAT(written, HasSubstr("LOOP/END;"));

  close_program_files(kKeepFiles);
  std::string records = tree_.read("/u/tmp/SUB1.R");
  records.resize(records.size() - 10);
  tree_.write("/u/tmp/SUB1.R", records);
  open(kPartType, "r+");
  EXPECT_EQ(BuildAscii(), kErrRead);
  EXPECT_EQ(tree_.read("/u/tmp/SUB1"), written);

  close_program_files(kKeepFiles);
  std::fill(records.begin() + offsetof(FileHeadRTL, time), records.end(), '\0');
  tree_.write("/u/tmp/SUB1.R", records);
  open(kPartType, "r+");
  EXPECT_FALSE(is_half_built()) << "its text may be another";

  close_program_files(kKeepFiles);
  ASSERT_EQ(compile(text), 0);
  tree_.write("/u/tmp/SUB1.T", "");
  EXPECT_EQ(BuildAscii(), kErrTextNumber);
  EXPECT_EQ(tree_.read("/u/tmp/SUB1"), written);
}

// After a power cut a file may be too short, or have its size but zeros at its end.
TEST_F(ProgramText, ADamagedSetGivesBackWholeLinesOnly) {
  for (const char* last : {"MOVE/PROBE; 110.123, 120.123, 130.123", "ENDOF/PROGRAM;", "! a note",
                           "SETUP/MOTION; 40, 30, 2, 5, 5", "A = 110.5", "B = \"text\"",
                           "MACRO/START; A.ICN, A, \"title\"", "TEXT/PROMPT;{\none\ntwo\n}"}) {
    const std::string whole = there_and_back("A = 17.25\n! note\n" + std::string(last) + "\n");
    close_program_files(kKeepFiles);
    for (const char* section : {"/u/tmp/SUB1.R", "/u/tmp/SUB1.T"}) {
      const std::string bytes = tree_.read(section);
      const std::size_t room = section[11] == 'R' ? bytes.size() - kFirstCommand : bytes.size();
      for (std::size_t lost = 1; lost <= room; ++lost) {
        const std::string rest = bytes.substr(0, bytes.size() - lost);
        for (const std::string& damaged : {rest, rest + std::string(lost, '\0')}) {
          tree_.write(section, damaged);
          open(kPartType, "r+");
          std::string text;
          const int error = program_as_text(text);
          ASSERT_TRUE(whole.starts_with(text)) << lost << " of " << section << ":\n" << text;
          ASSERT_TRUE(text == whole || error || blocks_outlast_commands()) << lost << "\n" << text;
          close_program_files(kKeepFiles);
        }
      }
      tree_.write(section, bytes);
    }
  }
}

TEST_F(ProgramText, RecordsOfOlderProgramsHaveNoSeal) {
  const std::string text = "! note\nA = 1\nDONE/;\nMOVE/PROBE; 1, 2, 3\n";
  const std::string whole = there_and_back(text);
  close_program_files(kKeepFiles);
  std::string records = tree_.read("/u/tmp/SUB1.R");
  for (std::size_t at = kFirstCommand; at < records.size();) {
    records.replace(at + 4 + offsetof(Co, ComFunc), 4, 4, '\0');
    at += 4 + value_at<int32_t>(&records[at]);
  }
  tree_.write("/u/tmp/SUB1.R", records);
  open(kPartType, "r+");
  EXPECT_EQ(written_back(), whole);
}

TEST_F(ProgramText, AMissingBraceCostsOneLine) {
  EXPECT_EQ(compile("TEXT/PROMPT;{\nA=1\n"), kErrSyntax);
  EXPECT_EQ(compile("TEXT/PROMPT;{\nA=1\n}\nTEXT/PROMPT;{\nB=2\n"), kErrSyntax);
  EXPECT_EQ(compiler_place().BuildRandLineNo, 4);
  EXPECT_EQ(compile("C=3\n"), 0);  // is no line of the open block
}

TEST_F(ProgramText, MissingEndsAreWritten) {
  ASSERT_EQ(compile("A=1\n"), 0);
  EXPECT_EQ(BuildAscii(".writeend."), 0);
  EXPECT_EQ(tree_.read("/u/tmp/SUB1"), "A          =1\n             ENDOF/PROGRAM;\n");
  ASSERT_EQ(compile("A=1\nENDOF/PROGRAM;\n"), 0);
  EXPECT_EQ(BuildAscii(".writeend."), 0);
  EXPECT_EQ(tree_.read("/u/tmp/SUB1"), "A          =1\n             ENDOF/PROGRAM;\n");

  tree_.write("/u/tmp/MORE", "B=2\n");
  EXPECT_EQ(AppendAscii("", "/u/tmp/MORE"), 0);
  EXPECT_THAT(tree_.read("/u/tmp/SUB1"), testing::EndsWith("PROGRAM;\nB=2\n"));
  EXPECT_EQ(AppendAscii("", "/u/tmp/NONE"), kErrFileMissing);
}

TEST_F(ProgramText, ScanCommandsCarryTheirValues) {
  ASSERT_EQ(compile("S = SCAN/START;\nSCAN/DIAM; 2.5\nMEASURE/;1\nSCAN/END;\n", kScanType), 0);
  Co co;
  int64_t ignored = 0;
  ASSERT_EQ(RewindCoRTL(ignored), 0);
  while (ReadCoRTL(co) && co.comm_opt_num != 13208) {
  }
  EXPECT_EQ(co.ar[0].u.d, 2.5);
  EXPECT_EQ(written_back(), "S = SCAN/START;\n SCAN/DIAM; 2.5\n MEAS/; 1\n SCAN/END;\n");
}

TEST_F(ProgramText, NumbersOfProgramText) {
  std::string settings(64 * 55, '\0');
  settings[64 * 53] = 3;  // decimals
  settings[64 * 54] = 1;  // leave out zeros at the end
  tree_.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  ASSERT_EQ(InitConfigure(), 0);
  const struct {
    int32_t type;
    int decimals;
    double value;
    int room;
    std::string text;
    int result;
  } cases[] = {
      {kPartType, 3, 2.5, 20, "2.5", 0},     {kPartType, 3, 2.0, 20, "2", 0},
      {kPartType, 0, 100, 20, "100", 0},     {kPartType, -1, 1.23456, 20, "1.235", 0},
      {kPartType, -1, -0.0004, 20, "0", 0},  {kPartType, 3, 12.5, 2, "12", -170},
      {kPartType, 3, 12.5, 4, "12.5", -170}, {kScanType, 1, 1.2345678, 20, "1.234568", 0},
  };
  for (const auto& wanted : cases) {
    open(wanted.type, "w+");
    std::string text;
    EXPECT_EQ(StripTrail0s(text, wanted.decimals, wanted.value, wanted.room), wanted.result);
    EXPECT_EQ(text, wanted.text);
  }

  settings[64 * 53] = 0;
  tree_.write("/u/qt7/sys_data/files/sysconfed.bin", settings);
  ASSERT_EQ(InitConfigure(), 0);
  open(kPartType, "w+");
  std::string move;
  cv()->inch = 1;
  EXPECT_EQ(StripTrail0s(move, -1, 30 / 25.4, 20), 0);
  EXPECT_EQ(move, "1.181") << "not 5 mm away";
  cv()->inch = 0;
}

}  // namespace
}  // namespace qt7
