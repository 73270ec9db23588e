// The words of the installed language: what other programs write must stay what it is.
#include <gtest/gtest.h>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "tests/support/vocabulary.h"

namespace qt7 {
namespace {

class LanguageTest : public testing::Test {
 protected:
  LanguageTest() {
    test::copy_vocabulary(tree);
    EXPECT_EQ(OpenDb(), 0);
  }
  ~LanguageTest() override { CloseDb(); }

  // As a program line finds its command: the first one of that name that has the option.
  static int32_t code_of(std::string_view command, std::string_view option) {
    for (int n = 0; const CommandRec* record = GetComNameCount(command, n); ++n)
      if (const OptionRec* found = GetOptRec(record->number, option)) return found->code;
    return dberr;
  }
  test::PrivateTree tree;
};

TEST_F(LanguageTest, WordsThatProgramsWriteHaveTheirCodes) {
  const struct {
    const char *command, *option;
    int32_t code;
  } lines[] = {
      {"PROBE", "STATE", 1001},
      {"SETUP", "DEFAULT", 1201},
      {"SETUP", "COMPENSATE", 1202},
      {"SETUP", "DEVICE", 1204},
      {"SETU", "MEA", 1205},
      {"SERVO", "CONTROL", 1500},
      {"STEP", "STATE", 1600},
      {"CADTABLE", "LINE", 1700},
      {"CADTABLE", "TEXT", 1701},
      {"CADTABLE", "LAYER", 1704},
      {"CADTABLE", "BLOCK", 1705},
      {"CAD", "POLYLINE", 1730},
      {"CAD", "POINT", 1731},
      {"CAD", "TEXT", 1732},
      {"CAD", "LINK", 1735},
      {"CAD", "POINTV", 1736},
      {"CAD", "LINEV", 1740},
      {"CAD", "LINE2PTS", 1742},
      {"CAD", "ARCV", 1750},
      {"CAD", "CONEV", 1760},
      {"CAD", "CONE2PTS", 1761},
      {"CAD", "CYL2PTS", 1771},
      {"CAD", "PLANEV", 1780},
      {"CAD", "PLANE4PTS", 1782},
      {"CAD", "SPHERE", 1790},
      {"CADCH", "RESETALL", 1866},
      {"CADMAN", "COMMENT", 1890},
      {"CAD", "READ", 1900},
      {"CADMAN", "LAYER", 1901},
      {"CADMAN", "FEATURE", 1902},
      {"CADMAN", "REDRAW", 1904},
      {"CADMAN", "CADTOFEAT", 1906},
      {"CADMAN", "PRINT", 1909},
      {"CADMAN", "SETUP", 1912},
      {"CADMAN", "WRITE", 1913},
      {"CADMAN", "DELETE", 1914},
      {"CADMAN", "PAN", 1950},
      {"CADVIEW", "ZOOM", 1951},
      {"CADVIEW", "ROTATE", 1953},
      {"CADVIEW", "ORTH", 1954},
      {"CADNAME", "LAYER", 1960},
      {"CADNAME", "FEATURE", 1961},
      {"CADNAME", "SPECIFIC", 1962},
      {"REPORT", "NOMINAL", 2001},
      {"REPO", "NOM", 2007},
      {"REPORTING", "FEATURE", 2004},
      {"REPORT", "STD_PLANE", 2005},
      {"REPORT", "GLOBAL", 2008},
      {"REPORT", "AUTO", 2009},
      {"ENDOF", "PROGRAM", 3301},
      {"ON_ERR", "KEY", 3405},
      {"STATISTICS", "CHART", 3503},
      {"BRANCH", "TEST", 6001},
      {"PROGRAM", "DELAY", 6102},
      {"MEMORY", "BIT_SET", 6110},
      {"MEMORY", "BIT_TEST", 6111},
      {"MEMORY", "BIT_WAIT", 6112},
      {"MEMORY", "BYTE_SET", 6120},
      {"FEATURE", "READ", 7003},
      {"TOOL", "CHANGE", 8101},
      {"TOOL", "RACK", 8103},
      {"TOOL", "SELECTRACK", 8104},
      {"SUBROUTINE", "START", 9001},
      {"SUBROUTINE", "END", 9002},
      {"LOOP", "START", 9101},
      {"EXEC", "EXTERNAL", 9202},
      {"FILE", "CONFIGURE", 10080},
      {"FILE", "NEW_PAGE", 10082},
      {"FILE", "SUMMARY", 10084},
      {"FILE", "PART_HEADER", 10086},
      {"FILE", "PATHS", 10087},
      {"FILE", "PRINT", 10088},
      {"FILE", "DELETE", 10089},
      {"FILE", "COPY", 10091},
      {"FILE", "READ", 10096},
      {"FILE", "WRITE", 10097},
      {"PRINT", "SETUP", 10200},
      {"PRINTER", "REDIRECT", 10201},
      {"SCAN", "STA", 13201},
      {"SCAN", "END", 13202},
      {"SCAN", "SET", 13203},
      {"SCAN", "INT", 13204},
      {"SCAN", "TOL", 13205},
      {"SCAN", "REF", 13207},
      {"SCAN", "DIA", 13208},
      {"SCAN", "DIAMETER", 13208},
      {"SCAN", "MANUAL", 13301},
      {"SCAN", "LINE", 13302},
      {"SCAN", "GRID", 13303},
      {"SCAN", "LINE2", 13304},
      {"CONTOUR", "NUM_OUTPUT", 13406},
      {"CONTOUR", "ASCIITO", 13423},
      {"MERGE", "GET_ALIGNMENT", 14001},
      {"MERGE", "GET_FEATURE", 14002},
      {"MERGE", "GET_PARTFILE", 14003},
      {"MERGE", "SYNC", 14006},
      {"MERGE", "TIP", 14013},
      {"PLOT", "OPEN", 15000},
      {"PLOT", "SETUP", 15026},
      {"TEXT", "PROMPT", 20004},
      {"TEXT", "REMARK", 20008},
      {"TEXT", "WRITE", 20009},
      {"A321", "END", 30004},
      {"SORT", "NUMERIC", 35100},
      {"MEAS", "", 36002},
      {"RECALL", "CONTOUR", 36009},
      {"RECALL", "FEATURE", 36010},
      {"RECALL", "BUFFER", 36011},
      {"MOVE", "TABLE", 36205},
      {"ALIGN", "PART", 36301},
      {"GEOM", "POINT", 38101},
      {"GEOM", "2D_LINE", 38102},
      {"GEOM", "3D_LINE", 38109},
      {"DONE", "", 38199},
      {"SHEET_METAL", "SURFACE", 38801},
      {"SHEET_METAL", "EDGE", 38802},
      {"SHEET_METAL", "SETUP", 38803},
      {"SHEET_METAL", "SHAFT", 38805},
      {"SHEET_METAL", "HOLE", 38807},
      {"SHEET_METAL", "STUD", 38808},
      {"SHEET_METAL", "SLOT", 38809},
      {"NOMINAL", "SLOT", 80418},
      {"NOMINAL", "CIRCLE", 80419},
      {"REP", "FEATURE", -189},
      {"REPORT", "FEATURES", -7},
  };
  for (const auto& line : lines)
    EXPECT_EQ(code_of(line.command, line.option), line.code) << line.command << '/' << line.option;
}

TEST_F(LanguageTest, CommandsAndWordsKeepTheirNumbers) {
  const struct {
    int number;
    const char* word;
  } commands[] = {{0, "A321"},     {1, "ALIGN"},     {11, "DONE"},    {13, "EXEC"},
                  {17, "GEOM"},    {20, "LOOP"},     {23, "MEASURE"}, {26, "MOVE"},
                  {31, "PROBE"},   {32, "PROGRAM"},  {36, "REPORT"},  {38, "SCAN"},
                  {40, "SETUP"},   {48, "TEXT"},     {49, "TOOL"},    {56, "PLOT"},
                  {58, "CONTOUR"}, {66, "CADTABLE"}, {67, "CAD"},     {73, "CADNAME"}};
  for (const auto& command : commands)
    EXPECT_EQ(GetComRec(command.number)->name, command.word) << command.number;
  const struct {
    int number;
    const char* word;
  } words[] = {{15, "OPEN"},      {22, "ENGLISH"},   {47, "MEASURED"}, {96, "BY_AXIS"},
               {110, "SURFACE"},  {230, "KEYBOARD"}, {250, "NO"},      {264, "MANUAL"},
               {269, "AUTO_OFF"}, {317, "DASHED"},   {443, "GRID"},    {565, "F9X15"},
               {739, "BYLAYER"},  {5001, "BLACK"},   {5016, "LTGRAY"}, {6000, "A"}};
  for (const auto& word : words) EXPECT_EQ(GetSwitch(word.number), word.word) << word.number;
}

TEST_F(LanguageTest, EveryArgumentHasATextAndItsWords) {
  for (int i = 0; i < option_count(); ++i) {
    const OptionRec* option = option_at(i);
    for (int n = 0; n < option->argument_count; ++n) {
      const ArgRec* argument = GetArgRec(option->arguments[n]);
      ASSERT_NE(argument, nullptr) << option->code << " argument " << n + 1;
      EXPECT_NE(argument_text(*argument), "") << option->code << " argument " << n + 1;
      if (argument->type == 'S') {
        EXPECT_NE(GetSwitch(argument->first), "") << option->code << " argument " << n + 1;
      }
    }
  }
}

}  // namespace
}  // namespace qt7
