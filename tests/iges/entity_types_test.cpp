// Every type and form is read to its last parameter, copied with its pointers and written.
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "iges/library/layouts.h"
#include "iges/library/names.h"
#include "iges/library/writer.h"
#include "tests/iges/translator.h"

namespace qt7::iges {
namespace {

using namespace test;

// One sign a parameter: a digit is itself, i an integer that could pass for a pointer, @ a pointer,
// - a negated one, r a coordinate, f another real, t a text. Blanks are for the eye.
const struct Shape {
  int type;
  std::vector<int> forms;
  std::string signs;
} kShapes[] = {
    {100, {0}, "r rr rr rr"},
    {102, {0}, "2 @@"},
    {104, {1}, "ffffff r rr rr"},
    {106, {1}, "1 2 r rr rr"},
    {106, {2}, "2 2 rrr rrr"},
    {106, {3}, "3 2 rrr fff rrr fff"},
    {106, {0}, "4 2"},
    {108, {1}, "ffff @ rrr r"},
    {110, {0}, "rrr rrr"},
    {112, {0}, "iii 1 ff" + std::string(2 * 12, 'f')},
    {114, {0}, "ii 1 2 ff fff" + std::string(6 * 48, 'f')},
    {116, {0}, "rrr @"},
    {118, {0}, "@@ ii"},
    {120, {0}, "@@ ff"},
    {122, {0}, "@ rrr"},
    {123, {0}, "fff"},
    {124, {0}, "fffr fffr fffr"},
    {125, {0}, "rr rr f @"},
    {126, {0}, "2 1 iiii fffff fff fff fff fff ff fff"},
    {128, {0}, "1 2 1 2 iiiii ffff ffffff" + std::string(6 + 18 + 4, 'f')},
    {130, {0}, "@i@ii ffff fff ff"},
    {132, {0}, "rrr @ii t@ t@ iii @"},
    {134, {0}, "rrr @"},
    {136, {0}, "i 2 @@ t"},
    {140, {0}, "rrr r @"},
    {141, {0}, "ii@ 2 @i0 @i2@@"},
    {142, {0}, "i@@@i"},
    {143, {0}, "i@ 2 @@"},
    {144, {0}, "@i 2 @ @@"},
    {150, {0}, "fff rrr fff fff"},
    {152, {0}, "fff f rrr fff fff"},
    {154, {0}, "rr rrr fff"},
    {156, {0}, "fff rrr fff"},
    {158, {0}, "f rrr"},
    {160, {0}, "ff rrr fff"},
    {162, {0}, "@f rrr fff"},
    {164, {0}, "@f fff"},
    {168, {0}, "fff rrr fff fff"},
    {180, {0}, "3 --i"},
    {182, {0}, "@ rrr"},
    {184, {0}, "2 @@ @0"},
    {186, {0}, "@i 2 @i @i"},
    {190, {0}, "@@"},
    {190, {1}, "@@@"},
    {192, {1}, "@@r@"},
    {194, {1}, "@@rf@"},
    {196, {0}, "@r"},
    {196, {1}, "@r@@"},
    {198, {1}, "@@rr@"},
    {202, {0}, "@@@ rr f @@"},
    {204, {0}, "@@@@@@@"},
    {206, {0}, "@@@ rr"},
    {208, {0}, "rrr r @ 2 @@"},
    {210, {0}, "@ 1 @"},
    {212, {0}, "2 irr-ffiirrrt irriffiirrrt"},
    {213, {0}, "rri rrr f rrr r 1 irrrrift irr-ffiirrrt"},
    {214, {1}, "2 rrr rr rr rr"},
    {216, {0}, "@@@@@"},
    {218, {0}, "@@"},
    {218, {1}, "@@@"},
    {220, {0}, "@@@"},
    {222, {1}, "@@ rr @"},
    {228, {0}, "@ 2@@ 1@"},
    {230, {0}, "@i rrr ff 1@"},
    {302, {5001}, "2 ii1i ii2ii"},
    {304, {1}, "i@ff"},
    {304, {2}, "2 ff t"},
    {308, {0}, "it 2@@"},
    {312, {0}, "rr-ffii rrr"},
    {314, {0}, "ffft"},
    {316, {0}, "2 ttr ttr"},
    {320, {0}, "it 2@@ it@ 1@"},
    {322, {0}, "ti 2 i12 i21"},
    {322, {1}, "ti 4 i12ii i21f i31t i41@"},
    {322, {2}, "ti 2 i22f@f@ i61i@"},
    {402, {1, 7, 14, 15}, "2 @@"},
    {402, {2, 12}, "2 t@ t@"},
    {402, {3}, "2 1 @@ @"},
    {402, {4}, "2 1 @i@-i @i@ii @"},
    {402, {5}, "1 @rrr@i@"},
    {402, {9, 13, 16}, "i 2 @ @@"},
    {402, {18}, "i 1 2 0 3 1 2 ii @ @@ ttt @ @@"},
    {402, {19}, "1 @fi--i"},
    {402, {20}, "i 0 1 2 1 2 0 i @ @@ t @@"},
    {402, {21}, "i 2 @if @irrr @irrr"},
    {402, {6, 5100}, "3 ift"},
    {404, {0}, "2 @rr @rr 1@"},
    {404, {1}, "1 @rrf 2@@"},
    {406, {1, 9212}, "2 ii"},
    {406, {2, 5558}, "i iii"},
    {406, {3, 17, 23, 33, 9211}, "2 it"},
    {406, {4, 36, 9203}, "2 ii"},
    {406, {5}, "i fiiif"},
    {406, {6}, "i ffiii"},
    {406, {7, 8, 15, 5555, 9216}, "i t"},
    {406, {9}, "i tttt"},
    {406, {10}, "i iiiiii"},
    {406, {11}, "i i 2 1 i i ff ff"},
    {406, {12, 14}, "2 tt"},
    {406, {13}, "i ftt"},
    {406, {16}, "i rr"},
    {406, {18, 5556}, "i f"},
    {406, {19, 20, 21, 36}, "1 i"},
    {406, {22}, "i iii rrrr ii"},
    {406, {24}, "i 2 itit itit"},
    {406, {25}, "i t 2 ii"},
    {406, {26}, "i ffi"},
    {406, {27}, "i t 5 1i 2f 3t 4@ 6i"},
    {406, {28}, "i iii t ii"},
    {406, {29}, "i iii ff iii"},
    {406, {30}, "i iii tif iiii f 2 iii iii"},
    {406, {31}, "i rr rr rr rr"},
    {406, {32}, "i ttt"},
    {406, {34, 35}, "i 2 iii iii"},
    {406, {5557}, "i rr rr"},
    {406, {5559}, "i i" + std::string(15, 'f')},
    {406, {7901}, "i tt"},
    {406, {9201}, "i @ii"},
    {406, {9202}, "i rrr"},
    {406, {9204}, "i ti rrr i r tt"},
    {406, {9208, 9213}, "i"},
    {406, {9209}, "i tttt rrr rrr rrrr iiiii"},
    {406, {9210}, "i tii"},
    {406, {0, 9200, 9205}, "3 tfi"},
    {408, {0}, "@ rrr f"},
    {410, {0}, "if @@@@@@"},
    {410, {1}, "if fff rrr rrr fff rrrrr i ff"},
    {412, {0}, "@r rrr ii rrr 2 i ii"},
    {414, {0}, "@i rrr rrr 1 i i"},
    {416, {0, 2, 4}, "tt"},
    {416, {1, 3}, "t"},
    {418, {0}, "2 i@ @@"},
    {420, {0}, "@ rrr fff it@ 2@@"},
    {422, {0}, "ff @"},
    {422, {1}, "2 ff@ ff@"},
    {430, {0}, "@"},
    {502, {1}, "2 rrr rrr"},
    {504, {1}, "2 @@i@i @@i@i"},
    {508, {1}, "2 i@ii0 i@ii2i@i@"},
    {510, {1}, "@ 2 i @@"},
    {514, {1}, "2 @i @i"},
};

// The list of properties behind the parameters is found only when all of them were read.
std::string spelt(const Shape& shape, const std::string& pointer, const char* r, const char* f) {
  const std::map<char, std::string> words = {{'i', "3"}, {'@', pointer}, {'-', "-" + pointer},
                                             {'r', r},   {'f', f},       {'t', "3HA,B"}};
  std::string text = std::to_string(shape.type);
  for (const char sign : shape.signs + "01@")
    if (sign != ' ') text += "," + (words.contains(sign) ? words.at(sign) : std::string(1, sign));
  return text + ";";
}

TEST(EntityTypes, EachIsCopiedWithItsPointersAndReadsEqual) {
  const PrivateTree tree;
  std::set<int> types = {0, 138, 146, 148, 306, 310};  // these have no parameters for us
  for (const Shape& shape : kShapes) {
    for (const int form : shape.forms) {
      SCOPED_TRACE(format_text("type %d, form %d", shape.type, form));
      types.insert(shape.type);
      // What is pointed to moves from entry 3 to entry 1. The file has 2 and 4 decimals.
      tree.write("/u/tmp/in", iges_file({{"116,9.,9.,9.;"},
                                         {"322,1HT,0,3,1,2,2,1,3,0,1,4,1;"},
                                         {.parameters = spelt(shape, "3", "1.23456", "6.54321"),
                                          .form = std::to_string(form),
                                          .structure = "-3"}}));
      IgesReader source, copy;
      ASSERT_EQ(source.openiges("/u/tmp/in"), 5);
      IgesWriter writer(source.global());
      ASSERT_EQ(writer.addent(source, 5), 3) << writer.problem();
      ASSERT_EQ(writer.outfclose("/u/tmp/out"), 0);
      EXPECT_EQ(parameter_lists(tree.read("/u/tmp/out")).back(),
                spelt(shape, "1", "1.23", "6.5432"));

      IgesEntity before, after;
      ASSERT_EQ(copy.openiges("/u/tmp/out"), 3);
      ASSERT_EQ(source.getent(5, before) + copy.getent(3, after), 0);
      EXPECT_EQ(after.params.size(), before.params.size());
      EXPECT_EQ(after.form, before.form);
      EXPECT_EQ(after.structure.value, -1);
      EXPECT_EQ(after.prop, std::vector<IgesInt>{1});
    }
  }
  for (int type = 0; type < 700; ++type) {
    EXPECT_EQ(is_known_type(type), types.contains(type)) << type;
    EXPECT_EQ(enum2nam(type).starts_with('<'), !types.contains(type)) << type;
  }
}

TEST(EntityTypes, ACopyOfARealFileHoldsTheSameShape) {
  const PrivateTree tree;
  IgesReader source;
  ASSERT_EQ(source.openiges(kBearing), 5863);
  IgesWriter writer(source.global());
  writer.set_sysres(1e-9);
  for (int de = 1; de <= source.last_de(); de += 2) ASSERT_GT(writer.addent(source, de), 0);
  ASSERT_EQ(writer.outfclose("/u/tmp/copy"), 0);
  const std::string seen = seen_independently(tree("/u/tmp/copy"));
  EXPECT_THAT(seen, testing::StartsWith("2932 entities, 0 faulty\nbox"));
  EXPECT_TRUE(seen == seen_independently(kBearing));
}

}  // namespace
}  // namespace qt7::iges
