// The file library: records, parameters, damaged files, what the writer changes, and listings.
#include <gmock/gmock.h>

#include <numbers>
#include <regex>

#include "iges/library/listing.h"
#include "iges/library/parameter_text.h"
#include "iges/library/writer.h"
#include "tests/iges/sample_files.h"
#include "tests/support/private_tree.h"

namespace qt7::iges {
namespace {

using namespace test;
using namespace std::string_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

std::string with(std::string text, const std::string& old_part, const std::string& new_part) {
  return text.replace(text.find(old_part), old_part.size(), new_part);
}

class Library : public testing::Test {
 protected:
  int open(const std::string& bytes) {
    tree.write("/u/tmp/in.igs", bytes);
    return file.openiges("/u/tmp/in");
  }
  IgesEntity entity(int de = 1) {
    IgesEntity read;
    EXPECT_EQ(file.getent(de, read), 0) << file.problem();
    return read;
  }
  // What was written becomes the open file.
  std::string reopen(IgesWriter& writer) {
    EXPECT_EQ(writer.outfclose("/u/tmp/out"), 0);
    EXPECT_GT(file.openiges("/u/tmp/out"), 0);
    return tree.read("/u/tmp/out");
  }

  PrivateTree tree;
  IgesReader file;
};

TEST_F(Library, OpensFilesWithAnyLineEnd) {
  const std::string good = iges_file({{"116,1.,2.,3.;"}});
  const std::pair<std::string, int> cases[] = {
      {good, 1},
      {std::regex_replace(good, std::regex("\n"), "\r\n") + "\x1a", 1},
      {std::regex_replace(good, std::regex("\n"), ""), 1},
      {with(good, "116,1", "116,\xb1"), 1},
      {good.substr(0, good.size() - 1), kNoTerminateSection},
      {good.substr(0, 81), kNoTerminateSection},
      {good.substr(81), kNoStartSection},
      {"", kNoStartSection},
      {iges_file({}), kCannotOpen},
      {with(good, "P      1   ", "P      2   "), kDamaged},
      {with(good, "G      2D      2", "G     -2D      6"), kDamaged},
      {iges_file({{"116,1.,2.,3.;"}}, ",,99HP;"), kDamaged},
  };
  for (const auto& [bytes, result] : cases) {
    ASSERT_EQ(open(bytes), result) << bytes;
    if (result == kDamaged) {
      EXPECT_THAT(file.problem(), testing::StartsWith("Line "));
    } else if (result > 0) {
      EXPECT_EQ(entity().real(0), 1);
    }
  }
  EXPECT_EQ(file.iges_ifn(), "/u/tmp/in.igs");
  EXPECT_EQ(file.openiges("/u/tmp/none"), kCannotOpen);
}

TEST_F(Library, TakesTheDelimitersOfTheFileAndTextsOfAnyLength) {
  const std::string name(3000, ',');
  for (const std::string head : {"1H!!1H:!", "1H!,1H:!", "1H;;1H:;"}) {
    const char d = head[2];
    ASSERT_EQ(open(iges_file({{"314"s + d + "1.0D-3" + d + d + "3" + d + "3000H" + name + " :"}},
                             head + "3000H" + name + ":")),
              1)
        << head;
    EXPECT_EQ(file.global().glbl03.value, name);
    EXPECT_EQ(file.global().glbl04.flag, kEnded);
    EXPECT_THAT(entity().params,
                ElementsAre(IgesReal(0.001), IgesReal(), IgesReal(3), IgesText(name)));

    IgesWriter writer(file.global());
    ASSERT_EQ(writer.addent(file, 1), 1);
    EXPECT_THAT(reopen(writer), HasSubstr("314"s + d + "0.001" + d + d + "3."));
    EXPECT_EQ(entity().at<IgesText>(3).value, name);
  }
}

TEST_F(Library, ReadsEntriesDefaultsAndListsThatEndEarly) {
  ASSERT_EQ(open(iges_file({{.parameters = "102,3.7,1,;", .status = "01010000", .label = "AB"},
                            {"212,2,1,1.,1.,,,0.,0,0,0.,0.,0.,1HA,1,1.,1.,0,0.;"},
                            {"410,1,-2.;"},
                            {"601,x;"},
                            {"138,5,1,1,1;"},
                            {"406,3,12,1E2,2h;"}})),
            11);
  const IgesEntity curve = entity(), note = entity(2);
  EXPECT_EQ(curve.params.size(), 4u);
  EXPECT_EQ(curve.at<IgesInt>(2).flag, kEnded);
  EXPECT_EQ(curve.label, "AB      ");
  EXPECT_THAT((std::vector{curve.blank, curve.subord, curve.use, note.use}),
              ElementsAre(1, 1, 0, IgesDeField()));
  EXPECT_EQ(note.at<IgesInt>(1 + kNoteFont).flag, kEmpty);
  EXPECT_EQ(note.integer(1 + kNoteFont), 1);
  EXPECT_EQ(note.real(1 + kNoteSlant), std::numbers::pi / 2);
  EXPECT_EQ(note.integer(1 + kNoteFields + kNoteFont), 0);
  EXPECT_EQ(entity(5).real(1), 1);
  for (const int de : {7, 9}) EXPECT_TRUE(entity(de).params.empty() && entity(de).assoc.empty());
  EXPECT_THAT(entity(11).params, ElementsAre(IgesInt(3), IgesInt(12), IgesReal(100), IgesInt(2)));
}

TEST_F(Library, RefusesDamagedEntities) {
  const std::pair<const char*, const char*> cases[] = {
      {"116,1.,2.x,3.;", "\"2.x\" is not a number"},
      {"116,1.,1E999,3.;", "\"1E999\" is not a number"},
      {"116,nan;", "\"nan\" is not a number"},
      {"116,1H5;", "\"5\" is not a number"},
      {"116,1.,2.,3.,0,", "the record delimiter is missing"},
      {"116,1.,2.,3.,99;", "there is no directory entry 99"},
      {"116,1.,2.,3.,0,1,9999;", "there is no directory entry 9999"},
      {"116,1.,2.,3.,0,2000000000;", "a count is negative or too large"},
      {"102,-1;", "a count is negative or too large"},
      {"102,4294967297,3;", "\"4294967297\" is too large"},
      {"114,1,1,900,900;", "a count is negative or too large"},
      {"128,2147483647,2147483647,1,1;", "a count is negative or too large"},
      {"314,0.,0.,0.,999HRED;", "a string of \"999\" characters doesn't fit"},
      {"422,1;", "the attribute table has no definition"},
  };
  IgesEntity read;
  for (const auto& [parameters, problem] : cases) {
    ASSERT_EQ(open(iges_file({{parameters}, {"116,0,0,0;"}})), 3);
    EXPECT_EQ(file.getent(1, read), kDamaged) << parameters;
    EXPECT_EQ(file.problem(), "DE 1: "s + problem);
  }
  for (const int de : {0, 4, 5}) EXPECT_EQ(file.getent(de, read), kDamaged);
  ASSERT_EQ(open(with(iges_file({{"116;"}}), "116       1", "116       2")), 1);
  EXPECT_EQ(file.getent(1, read), kDamaged);
}

TEST(ParameterText, NumbersAndRecords) {
  EXPECT_THAT((std::vector{fmtreal(3, 6), fmtreal(-0.5, 6), fmtreal(-1e-9, 6), fmtreal(100, 1),
                           fmtcoef(120, 6), fmtcoef(0.00001, 6), fmtcoef(2.00001, 6)}),
              ElementsAre("3.", "-0.5", "0.", "100.", "120.", "1.000000E-05", "2.000010E+00"));
  PackedList list(4, {});
  for (const char* parameter : {"1", "abc", "", "12", "abcd"}) list.add(parameter);
  EXPECT_THAT(list.close(), ElementsAre("1,  ", "abc,", ",12,", "abcd", ";   "));
}

TEST_F(Library, WritesTheColumnsOfTheStandard) {
  IgesWriter writer(initglobal("a.igs"));
  writer.global().glbl18 = writer.global().glbl25 = "991231.235959"s;
  IgesEntity point = dflt_de(kPoint);
  point.params = {IgesReal(1.5), IgesReal(), IgesReal(-700), IgesInt(0)};
  point.label = "AB  ";
  point.subord = 2;
  point.structure = 5;
  point.view = {};
  ASSERT_EQ(writer.AddEnt(77, point), 1);
  EXPECT_EQ(writer.AddEnt(77, point), 1);
  point.matrix = 78;
  EXPECT_EQ(writer.AddEnt(79, point), kDamaged);
  point.params.pop_back();
  EXPECT_EQ(writer.putent(point), kDamaged);
  EXPECT_EQ(reopen(writer),
            "                                                                        S      1\n"
            "1H,,1H;,1Ha,5Ha.igs,19H<PREPROCESSOR NAME>,22H<PREPROCESSOR VERSION>,32,G      1\n"
            "38,6,38,15,1Ha,1.,1,2HIN,8,0.01333,13H991231.235959,0.0001,700.,        G      2\n"
            "8H<AUTHOR>,14H<ORGANIZATION>,10,0,13H991231.235959;                     G      3\n"
            "     116       1       0       1       0               0       000020000D      1\n"
            "     116       1       1       1       0                      AB       0D      2\n"
            "116,1.5,,-700.,0;                                                      1P      1\n"
            "S      1G      3D      2P      1                                        T      1\n");
  EXPECT_EQ(GetUnits(file.global()).system, "ENGLISH");
  EXPECT_EQ(writer.outfclose("/u/tmp/none/out"), kCannotWrite);
}

TEST_F(Library, TidiesAndMendsOnTheWayOut) {
  ASSERT_EQ(open(iges_file({
                {.parameters = "110,0.,0.,0.,1.,0.,0.;", .font = "9", .color = "-3"},
                {"314,50.,100.,49.;"},
                {"212,1,3,1.,1.,1,1.57075,0.,0,0,0.,0.,0.,3H\36A\177;"},
                {"410,1,1.,0,0,0,0,0,0,1,1;"},
                {.parameters = "600,1,2;", .level = "4"},
                {"126,0,0,0,0,0,0,0.,1.,1.,900.,0.,0.;"},
                {"112,3,0,3,0,0.,800.,990.;"},
            })),
            13);
  setenv("IGESDE12", "7", 1);
  setenv("IGESGL21", "Me", 1);
  IgesWriter writer(file.global());
  writer.set_tidy();
  for (int de = 1; de <= 13; de += 2) ASSERT_GT(writer.addent(file, de), 0);
  EXPECT_THAT(parameter_lists(reopen(writer)),
              testing::IsSupersetOf({"212,1,3,1.,1.,1003,1.5708,0.,0,0,0.,0.,0.,3H`A\177;",
                                     "410,1,1.,0,0,0,0,0,0;", "0;"}));
  unsetenv("IGESDE12");
  unsetenv("IGESGL21");
  constexpr int kYellow = 5;
  EXPECT_THAT((std::vector{entity(1).color, entity(3).color, entity(3).font, entity(3).weight,
                           entity(7).subord, entity(9).level}),
              ElementsAre(kYellow, kYellow, 2, 7, 2, 0));
  EXPECT_EQ(file.global().glbl21.value, "Me");
  EXPECT_EQ(file.global().glbl20.value, 800);
}

TEST_F(Library, CopiesRingsAndLongChainsAndCanLeaveOutAnnotation) {
  std::vector<Sample> samples = {{"102,3,3,5,7;"}, {"102,1,1;"}, {"212,0;"}};
  for (int de = 7; de < 20000; de += 2) samples.push_back({format_text("430,%d;", de + 2)});
  samples.push_back({"430,0;"});
  ASSERT_GT(open(iges_file(samples)), 0);
  IgesWriter writer;
  writer.set_nodims();
  EXPECT_EQ(writer.addent(file, 1), 19999);
  EXPECT_EQ(writer.addent(file, 5), 0);
  const auto lists = parameter_lists(reopen(writer));
  EXPECT_EQ(lists.front(), "102,1,0;");
  EXPECT_EQ(lists.back(), "102,3,1,0,19997;");
}

TEST_F(Library, ListsWhatItRead) {
  ASSERT_EQ(open(iges_file({{"406,0;", "9207", "", "00010600", "-3", "9", "", "2", "", "A"}},
                           ",,4HAB\tC,,,,32,8,23,,,,,12,,,,,1.D-4,,,,3;")),
            1);
  const std::vector<std::string> global = PRTglobal(file.global());
  EXPECT_EQ(global.size(), 22u);
  EXPECT_THAT(global, testing::IsSupersetOf({
                          "! Product ID from Sender           = \"AB{09}C\"",
                          "! # Bits in Sngl.Prec. Mantissa    = 23",
                          "! Unit Flag                        = 12 - ?? UNDEFINED ??",
                          "! Minimum User-intended Resolution = 0.000100000",
                          "! Name of Author                   = ",
                      }));
  EXPECT_THAT(PRTglobal(initglobal("a")),
              Contains("! IGES Version Number              = 10 - US PRO/IPO-100 (IGES 5.2)"));
  EXPECT_EQ(lst_de(entity()),
            "\n\t*******************  DE = 1  *******************\n\n"
            "Entity Type Number       = 406 - Property\n"
            "Parameter Data (Count)   = 1 (1)\n"
            "Structure                = <default>\n"
            "Line Font Pattern        = 9 - ?? UNDEFINED ??\n"
            "Level                    = -3 - < DE Pointer >\n"
            "View                     = <default>\n"
            "Transformation Matrix    = <default>\n"
            "Label Display            = <default>\n"
            "Blank Status             = 0 - Visible\n"
            "Subord. Entity Switch    = 1 - Physically Dependent\n"
            "Entity Use Flag          = 6 - Reference Geometry\n"
            "Hierarchy                = 0 - Global top down\n"
            "Line Weight Number       = <default>\n"
            "Color Number             = 2 - Red\n"
            "Form Number              = 9207 - <implementor defined>\n"
            "Entity Label (Subscript) = \"A       \" (<default>)\n");
  EXPECT_EQ(std::ranges::count(LST_de(entity()).file, '\n'), 3);
  EXPECT_THAT(lsttermin(file.sizes()),
              HasSubstr("\n      2 records in Directory Entry Section (1 entities)\n"));
}

}  // namespace
}  // namespace qt7::iges
