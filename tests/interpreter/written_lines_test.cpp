// Lines that other programs of the system write, and what the start-up runs: the language's words
// and arguments must take them as they stand.
#include <gtest/gtest.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_set.h"
#include "tests/store/stored_program.h"
#include "tests/support/vocabulary.h"

namespace qt7 {
namespace {

class WrittenLines : public test::StoredProgram {
 protected:
  WrittenLines() {
    test::copy_vocabulary(tree);
    EXPECT_EQ(OpenDb(), 0);
    InitPass1();
    open("w+");
  }
  ~WrittenLines() override {
    close_program_files(kKeepFiles);
    CloseDb();
  }
  // The parser's error, else that of the arguments.
  static int check(const std::string& line, Co& co) {
    const int result = pass1(line, kPassParse, co);
    return result != 0 ? result : CheckArguments(co, 0);
  }
};

TEST_F(WrittenLines, AreAccepted) {
  const char* lines[] = {
      // contour editor and translators: scan programs
      "S1 = SCAN/START;",
      "SCAN/SETUP; METRIC, PROFILE, OPEN",
      "SCAN/SET; ENGLISH, SURFACE",
      "SCAN/REF; , GRID, 10, 5",
      "SCAN/REFERENCE; XY_PLANE, PLANE, 0.0, 0.0, 0.0, 0, 0, 1",
      "SCAN/TOL; 0.1, -0.1",
      "SCAN/DIA; 2.0, NO",
      "SCAN/INT;",
      "LM1 = SCAN/MANUAL; 1, DISTANCE, 0.5",
      "SETU/MEA; DCC, AUTO_ON",
      "MEAS/; 1.0, 2.0, 3.0, 0, 0, 1",
      "SCAN/END;",
      // drawings as CAD models
      "LINETAB1 = CADTABLE/LINE; SOLID, 1, POINT, NO, 1.5",
      "STYLE = CADTABLE/TEXT; \"F9X15\"",
      "XX0 = CADTABLE/LAYER; LINETAB1, , WHITE",
      "LINE1 = CAD/LINE2PTS; BYLAYER, L1, LT1, LTGREEN, 0.0, 0.0, 0.0, 1.0, 2.0, 3.0",
      "ARC1 = CAD/ARCV; BYLAYER, L1, , VIOLETRED, 0, 0, 0, 10, 0, 0, 1, 0, 90, NO",
      "CONE1 = CAD/CONE2PTS; BYLAYER, L1, , RED, 0,0,0, 10, 0,0,5, 8, 0, 0, NO",
      "CYL1 = CAD/CYL2PTS; BYLAYER, L1, , NONE, 0, 0, 0, 10, 0, 0, 5, 0, 0, NO",
      "SPHERE1 = CAD/SPHERE; BYLAYER, L1, , DIMGRAY, 1, 2, 3, 4, 0, 0, NO",
      "PLNE1 = CAD/PLANEV; BYLAYER, L1, , BLACK, 1, 2, 3, 0, 0, 1",
      "TXT1 = CAD/TEXT; BYLAYER, L1, , BROWN, 1, 2, 3, \"a text\"",
      "POLY1 = CAD/POLYLINE; BYLAYER, L1, , CYAN, POINTS.001",
      "CAD/LINK; BLOCK1, LINE1",
      "CADMAN/COMMENT; \"from a drawing\"",
      // the settings of a new part
      "UNITS/MM;",
      "UNITS/ANGLE; DEGREES, DMS",
      "VERSION/; 5.02",
      "SETUP/MOTION; 50, 10, 50, 2.54, 7.62, 50, 50, 0",
      "SETUP/PROBE; TTP, NO",
      "PROBE/STATE; ON",
      "PROBE/DIAMETER; 4",
      "QUALIFY/SETUP; 25.4, 0, 0, 0",
      "SETUP/MEASUREMENT; MANUAL, AUTO_OFF",
      "SETUP/DEFAULT; YES, YES, NO, NO, BY_NAME, NO, NO, NO",
      "PRINT/SETUP; P1, A, NO, SINGLE",
      "CONTOUR/OUTPUT; BLACK, RED, GREEN, BLUE, RED, BLACK, GRAY, BLACK",
      "SETUP/DEVICE; 1, YES",
      // alignment programs and learned hits
      "MOVE/CONFIRM; ALWAYS, ALWAYS, ALWAYS, ALWAYS, ALWAYS",
      "A321CLRPT = COUNTER/READ; 1",
      "MANUAL/HITS; 6",
      "MEASURE/; 1, 2, 3",
      "REPORT/FEATURE; , XYZ, , SCREEN",
      "FILE/WRITE; SCREEN, \"%s %lf\", \"text\", 5",
      "DONE/;",
  };
  for (const char* line : lines) {
    Co co;
    EXPECT_EQ(check(line, co), 0) << line;
  }
}

// A line with a first word, a 1 or a name for each argument reaches its option and is taken as it
// is, but for features, which must exist, and text blocks, which want more lines.
TEST_F(WrittenLines, EachOptionTakesItsOwn) {
  for (int n = 0; n < option_count(); ++n) {
    const OptionRec& option = *option_at(n);
    std::string line = "L1 = " + GetCmdOptStr(option.code);
    bool wants_lines = false;
    for (int i = 0; i < option.argument_count; ++i) {
      const ArgRec* argument = GetArgRec(option.arguments[i]);
      ASSERT_TRUE(argument) << line;
      const char type = argument->type;
      const bool number = std::string_view("IRXYZ").find(type) != std::string_view::npos;
      wants_lines |= type == 'T';
      line += i ? ", " : " ";
      line += number        ? "1"
              : type == 'S' ? GetSwitch(argument->first)
              : type == 'Q' ? "\"1\""
              : type == 'T' ? "{"
                            : "NAME";
    }
    Co co;
    EXPECT_EQ(pass1(line, kPassParse, co), wants_lines ? kErrAwaitsMoreLines : 0) << line;
    EXPECT_EQ(co.comm_opt_num, option.code) << line;
    ResetContinuation();
    if (wants_lines) continue;
    (void)CheckArguments(co, 0);
    for (int i = 0; i < option.argument_count; ++i) {
      const bool feature = GetArgRec(option.arguments[i])->type == 'F';
      EXPECT_TRUE(feature || co.ar[i].ArgError == 0) << line << ", argument " << i + 1;
    }
  }
}

// What each command makes of them is fixed by the place of the word.
TEST_F(WrittenLines, WordsHaveTheirValues) {
  const struct {
    const char* line;
    int slot, value;
  } words[] = {
      {"SCAN/SETUP; ENGLISH, CURVE, CLOSED", 0, 1},
      {"SCAN/SETUP; ENGLISH, CURVE, CLOSED", 1, 2},
      {"SCAN/REF; , CYLINDER", 1, 2},
      {"SETUP/MEASUREMENT; DCC, AUTO_ON", 0, 1},
      {"UNITS/ANGLE; DMS, DEGREES", 0, 2},
      {"TOOL/RACK; EXTEND", 0, 4},
      {"MEMORY/BYTE_TEST; 1, NONE, 3, L", 1, 8},
      {"BRANCH/TEST; 1, LE, 2, L", 1, 5},
      {"SERVO/CONTROL; JOYSTICK", 0, 2},
      {"PROBE/TYPE; TTP", 0, 1},
      {"SHEET_METAL/SURFACE; , EXECUTE, Z_AXIS", 1, 2},
      {"SHEET_METAL/SURFACE; , EXECUTE, Z_AXIS", 2, 3},
      {"GEOM/PLANE; 1, 1, -Z", 2, 6},
      {"PLOT/COLOR; LTBLUE", 0, 80},
  };
  for (const auto& word : words) {
    Co co;
    check(word.line, co);
    EXPECT_EQ(co.ar[word.slot].u.i, word.value) << word.line << ", argument " << word.slot + 1;
  }
}

TEST_F(WrittenLines, ErrorsReadWellWithTheNamesPutIntoThem) {
  const auto text = [](int code) { return GetError(code); };
  EXPECT_EQ(text(SOSErrorCmdRTL(46, 9002, -135, 98)),
            "SUBROUTINE/END is missing at the program's end");
  EXPECT_EQ(text(SOSErrorCmdRTL(38, 13201, -212, 97)), "The program has a second SCAN/START");
  EXPECT_EQ(text(SOSErrorTextRTL(0x30000, -250, 98)), "scan program not found");
  EXPECT_EQ(text(SOSErrorTextRTL(0x30000, -75, 97)),
            "This command is allowed only in this kind of program: scan program");
}

}  // namespace
}  // namespace qt7
