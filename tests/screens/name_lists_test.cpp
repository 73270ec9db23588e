// What selection lists offer, and default names from them.
#include "qt7/screens/lists/name_lists.h"

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/store/features/cad_records.h"
#include "qt7/store/features/feature_db.h"
#include "tests/interpreter/requests.h"

namespace qt7::test {
namespace {

class Lists : public Requests {
 protected:
  Lists() { start(kExecuteMode); }

  static void store(const char* name, int32_t id) {
    FeatureRec feature;
    BuildFeature(name, feature);
    feature.id = id;
    ASSERT_EQ(UpdateFeatureFile(feature), 0);
  }
  static std::string names(const NameList& list) {
    std::string text;
    for (const NameRecord& item : list.items) text += item.name.str() + " ";
    return text;
  }
  std::string of_kind(int list_kind, int maximum = 100) {
    NameList list;
    const int count = ListItemIndex(list_kind, maximum, list);
    return count < 0 ? std::to_string(count) : names(list);
  }
};

TEST_F(Lists, OfferFeaturesByWhatAnArgumentTakes) {
  store("PNT1", kPoint);
  store("CIR2", kCircle | 0x80);
  store("CIR1", kCircle);
  store("TOP", kPlane);
  store("DIST", kDistance);
  store("V1", kNumericVariable);
  const struct {
    int selector;
    const char* names;
  } cases[] = {{kCircle, "CIR1 CIR2 "},
               {-2, "TOP "},
               {-4, "PNT1 TOP "},
               {4, "TOP CIR1 CIR2 "},
               {-1, "PNT1 TOP CIR1 CIR2 DIST "},
               {-9, "PNT1 TOP CIR1 CIR2 DIST V1 "},
               {-10, "DIST V1 "},
               {0x20000, ""}};
  for (const auto& c : cases) {
    NameList list;
    ListFeatureId(c.selector, false, 100, list);
    EXPECT_EQ(names(list), c.names) << c.selector;
  }
  NameList list;
  EXPECT_EQ(ListFeatureId(kPlane, true, 100, list), 4);  // and those of the part alignment
  EXPECT_EQ(SortListStdFeature(kPlane, 100, list), 3);
  EXPECT_EQ(SortListStdFeature(kCircle, 100, list), -110);
  EXPECT_EQ(ListFeatureId(-18, false, 100, list), -110);
  EXPECT_EQ(ListFeatureId(-1, false, 3, list), -237);
  EXPECT_EQ(ListFeatureId(-1, false, 100, list), 5);
  EXPECT_EQ(list.group_starts[0], 0);
  EXPECT_EQ(list.group_starts[1], -1);
  EXPECT_EQ(list.group_starts[8], 4);
  EXPECT_EQ(ListFeatureArg(GetOptId(36301)->arguments[0], 100, list) > 0, true);
}

TEST_F(Lists, ShowATextTableInItsOwnFont) {
  CadTableRec table;
  table.name = "tTITLE";
  table.id = kCadTextTable;
  table.font = "-*-times-*-24-*";
  auto stored = std::bit_cast<FeatureRec>(table);
  ASSERT_EQ(store_feature(stored), 0);
  NameList list;
  ASSERT_EQ(ListFeatureId(kCadTextTable, false, 100, list), 1);
  EXPECT_EQ(RecallListFont(list.items[0].name), "-*-times-*-24-*");
  EXPECT_EQ(RecallListFont(GetSwitch(584)), GetSwitch(584));
  EXPECT_EQ(RecallListFont("NONE"), "F6X10");
}

TEST_F(Lists, OfferFilesOfTheirKindOnly) {
  for (const char* name : {"A", "sub/B", "C.001", "M.QT7.C12"})
    tree.write(std::string("/u/qt7/part/P/cad/") + name, "x");
  for (const char* name : {"LONG.DXF", "M.QT7"})
    tree.write(std::string("/u/qt7/part/P/cad/") + name, "x");
  EXPECT_EQ(of_kind(43), "C.001 LONG.DXF M.QT7 M.QT7.C12 sub/B ");
  EXPECT_EQ(of_kind(47), "C.001 M.QT7.C12 ");
  EXPECT_EQ(of_kind(48), "A M.QT7 sub/B ");  // models, whatever they are called
  EXPECT_EQ(of_kind(49), "LONG.DXF ");
  EXPECT_EQ(of_kind(43, 2), "-234");
  EXPECT_EQ(of_kind(89), "-110");
  tree.write("/u/qt7/part/P/cad/" + std::string(30, 'N'), "x");  // no argument could take it
  EXPECT_EQ(of_kind(43), "C.001 LONG.DXF M.QT7 M.QT7.C12 sub/B ");
}

TEST_F(Lists, AreEmptyWhereNothingHasBeenStored) {
  std::filesystem::remove_all(tree("/u/qt7/run_data/tip"));
  for (const int kind : {1, 9}) EXPECT_EQ(of_kind(kind), "") << kind;  // tip files, tips
  for (const char* name : {"temptip", "STAR"})
    tree.write(std::string("/u/qt7/run_data/tip/") + name, "");
  EXPECT_EQ(of_kind(1), "STAR ");  // the other is the program's own
  EXPECT_EQ(of_kind(9), "");
}

TEST_F(Lists, OfferTheShippedReportFormatsWithTheUsersOwn) {
  tree.write("/u/qt7/def_data/format/ONE_LINE", "x");
  EXPECT_EQ(of_kind(20), "ONE_LINE ");
  for (const char* name : {"MINE", "ONE_LINE"})
    tree.write(std::string("/u/qt7/usr_data/format/") + name, "x");
  EXPECT_EQ(of_kind(20), "MINE ONE_LINE ");
}

TEST_F(Lists, OfferDevicesWordsAndLabels) {
  EXPECT_THAT(of_kind(13), testing::StartsWith("SCREEN "));
  EXPECT_EQ(of_kind(72), "NO YES ");
  EXPECT_THAT(of_kind(71, 2000), HasSubstr("RED "));
  NameList list;
  EXPECT_EQ(ListItemArg(GetOptId(2005)->arguments[0], 100, list), 3);
  EXPECT_EQ(names(list), "XY_PLANE YZ_PLANE ZX_PLANE ");
  ASSERT_EQ(compile("BEGIN = FILE/WRITE; SCREEN, \"a\"\n"), 0);
  EXPECT_THAT(of_kind(24), HasSubstr("BEGIN "));
  EXPECT_EQ(ListItems(std::string{72, 24}, 100, list) > 2, true);
}

TEST_F(Lists, ANewNameGetsTheFirstFreeNumber) {
  for (const char* name : {"CIR1", "CIR2", "CIR4", "CIR12A", "PIN3"}) store(name, kCircle);
  std::string next = "CIR";
  EXPECT_EQ(GetDefNameItem(next, 33, next), 0);
  EXPECT_EQ(next, "CIR3");
  EXPECT_EQ(GetDefNameItem("PIN", 33, next), 0);
  EXPECT_EQ(next, "PIN1");
  tree.write("/u/qt7/part/P/contour/C1.NOM", "x");
  EXPECT_EQ(GetDefNameItem("C", 23, next), 0);
  EXPECT_EQ(next, "C2");
  EXPECT_EQ(GetDefNameItem("C", 90, next), -110);
}

}  // namespace
}  // namespace qt7::test
