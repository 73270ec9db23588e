// Features and variables of a running program: where they are kept, and what their names may be.
#include <sys/wait.h>
#include <unistd.h>

#include <random>

#include "tests/store/store_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class Features : public test::StoreTest {};

TEST_F(Features, OneRecordPerName) {
  ASSERT_EQ(store("C1", kCircle, 5), 0);
  ASSERT_EQ(store("C2", kCircle, 6), 0);
  ASSERT_EQ(store("V", kNumericVariable, 1.5), 0);
  ASSERT_EQ(store("C1", kCircle, 7), 0);
  EXPECT_EQ(std::filesystem::file_size(tree(kFeatures + std::string("features"))), 12u + 2 * 400);
  EXPECT_EQ(find("C1").scn[0], 7);
  EXPECT_EQ(find("C1").FeatOffset, 12);
  EXPECT_EQ(find("C2.X").scn[0], 6);
  EXPECT_EQ(find("V").scn[0], 1.5);
  EXPECT_EQ(store("V", kPoint), kErrIsVariable);
  find("C3", kErrNoFeature);

  ASSERT_EQ(DelNode("C1"), 0);
  find("C1", kErrNoFeature);
  ASSERT_EQ(store("C1", kPoint), 0);
  EXPECT_EQ(find("C1").id, kPoint);
}

TEST_F(Features, AnotherRunOfThePartHasItsOwn) {
  ASSERT_EQ(store("P", kPoint, 3), 0);
  if (const pid_t other = fork(); other == 0)
    _exit(open_working_features() || store("P", kPoint, 4) || store("Q", kPoint, 5));
  int status = -1;
  ASSERT_TRUE(wait(&status) > 0 && status == 0);
  FeatureRec feature;
  ASSERT_EQ(FindFeature("P", feature), 0);
  EXPECT_EQ(feature.scn[0], 3);
}

TEST_F(Features, StandardFeaturesAnswerForTheirNames) {
  StandList[0].ijk[2] = 1;
  Misc.refpl.scn[1] = 9;
  EXPECT_EQ(find("XYPLANE", kErrStandardFeature).ijk[2], 1);
  EXPECT_EQ(find("LASTPLANE", kErrStandardFeature).scn[1], 9);
  FeatureRec plane;
  EXPECT_EQ(GetFeatData("XYPLANE", 1, 0, plane), 0);
  EXPECT_EQ(GetFeatData("XYPLANE", 2, 0, plane), kErrStandardFeature);
}

TEST_F(Features, IndexesInNames) {
  UpdateRsvLONG(kRsvLoop, kRsvLoopCounter, 7);
  const std::string long_index(200, '1');
  const struct {
    std::string name;
    int result;
    const char* fixed;
  } cases[] = {{"HOLE[I+1]", 0, "HOLE[3]"},
               {"HOLE[]", 0, "HOLE[7]"},
               {"A[2.00000000000001]", 0, "A[2]"},
               {"A[1][2]", 0, "A[1][2]"},
               {"A[1", -315, nullptr},
               {"A]1", -315, nullptr},
               {"[[[[[1]]]]]", -315, nullptr},
               {"A[" + long_index + "]", -315, nullptr},
               {"A[3e9]", -313, nullptr},
               {"A[?]", -44, nullptr},
               {"ABCDEFGHIJKLMNOPQRSTUVWXY", -44, nullptr}};
  for (const auto& c : cases) {
    std::string name = c.name;
    EXPECT_EQ(FixArrayFeatureName(name, 25), c.result) << c.name;
    EXPECT_EQ(name, c.fixed ? c.fixed : c.name);
  }
  // The inner index first: its value makes the name that the outer one evaluates.
  fakes().expr = [](std::string_view text, double& value) {
    value = text == "B[1]" ? 4 : 1;
    return 0;
  };
  std::string nested = "A[B[1]]";
  EXPECT_EQ(FixArrayFeatureName(nested, 25), 0);
  EXPECT_EQ(nested, "A[4]");
}

TEST_F(Features, ArgumentsTakeFeaturesOfTheirKind) {
  FeatureRec plane;
  BuildFeature("PL1", plane);
  plane.id = kPlane;
  plane.ijk[2] = 1;
  plane.scn[1] = 5;
  ASSERT_EQ(UpdateFeatureFile(plane), 0);
  ASSERT_EQ(store("V", kNumericVariable), 0);
  FeatureRec found;
  EXPECT_EQ(GetFeatData("-PL1", 0, 14, found), 0);
  EXPECT_EQ(found.ijk[2], -1);
  EXPECT_EQ(found.scn[1], -5);
  EXPECT_EQ(GetFeatData("PL1", 0, 16, found), kErrFeatureKind);
  EXPECT_EQ(GetFeatData("PL1", 0, 3, found), 0);  // an odd mask takes bit 1 for bit 0
  EXPECT_EQ(GetFeatData("V", 0, 0, found), kErrFeatureKind);
  EXPECT_EQ(GetFeatData("PL1", 3, 0, found), kErrBadRequest);
  EXPECT_EQ(GetFeatData("PL9", 0, 0, found), kErrNoFeature);
}

TEST_F(Features, AMeasuringCommandStartsItsFeature) {
  Co circle;
  circle.comm_opt_num = 38103;
  circle.CommOffset = 68;
  EXPECT_EQ(StartCurFeat(circle, true, 3), -32);
  EXPECT_EQ(circle.LabelStatus, -32);

  ASSERT_EQ(store("V", kNumericVariable), 0);
  circle.Label = "V";
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(StartCurFeat(circle, true, 3), kErrIsVariable);
  CurFeatAssign = true;
  EXPECT_EQ(StartCurFeat(circle, true, 3), 0);
  EXPECT_EQ(StartCurFeat(circle, true, 3), kErrIsVariable);  // allowed once

  PointsRequested = 4;
  EXPECT_EQ(PutPoint({}), 0);
  circle.Label = "C[I+1]";
  ASSERT_EQ(StartCurFeat(circle, true, 3), 0);
  EXPECT_EQ(CurFeat.name, "C[3]");
  EXPECT_EQ(CurFeat.CommAddr, 68);
  EXPECT_EQ(CurFeat.comm_opt_num, 38103);
  EXPECT_EQ(CurLabel, "C[3]");
  EXPECT_EQ(Misc.minpts, 3);
  EXPECT_EQ(PointsRequested + NumberToBeReadPB(), 0);
}

TEST_F(Features, AConstructingCommandFindsOrStartsItsFeature) {
  Co assignment;
  FeatureRec feature;
  std::string name, element, extension;
  const auto start = [&](const char* label, bool replace) {
    assignment.Label = label;
    return StartNewFeature(assignment, replace, feature, name, element, extension);
  };
  ASSERT_EQ(store("V", kNumericVariable, 2), 0);
  EXPECT_EQ(start("NEW.X", false), 1);
  EXPECT_EQ(element + "|" + extension, "NEW|X");
  EXPECT_EQ(start("V", false), 0);
  EXPECT_EQ(feature.scn[0], 2);
  EXPECT_EQ(start("V", true), 1);
  find("V", kErrNoFeature);
  EXPECT_EQ(start("XYPLANE", false), kErrStandardFeature);
  EXPECT_EQ(start("G01", false), kErrStandardFeature);
}

TEST_F(Features, WhatIsStoredMeanwhileIsDeletedTogether) {
  ASSERT_EQ(store("OLD", kPoint), 0);
  InitFeatToDelete(true);
  ASSERT_EQ(store("P1", kPoint), 0);
  ASSERT_EQ(store("V", kNumericVariable), 0);
  ExecFeatToDelete();
  ASSERT_EQ(store("P2", kPoint), 0);
  EXPECT_EQ(GetIdCnt(kPoint), 2);
  find("V", kErrNoFeature);
}

TEST_F(Features, StoredFeaturesAreShownAndReportedOnce) {
  words.option("MEASURE", 17, "CIRCLE", 38103).controller = 8;
  CloseDb();
  words.write(tree);
  ASSERT_EQ(OpenDb(), 0);
  std::string shown, reported;
  fakes().QT7FeatToCad = [&](const FeatureRec& f) { return shown += f.name.view(), 0; };
  fakes().AutoReport = [&](const FeatureRec& f) {
    reported += f.name.view();
    return store("D", kDistance);  // a report that stores a feature of its own
  };
  FeatureRec circle;
  BuildFeature("C", circle);
  circle.id = kCircle;
  circle.comm_opt_num = 38103;
  EXPECT_EQ(UpdateFeatureFile(circle), 0);
  EXPECT_EQ(store("V", kNumericVariable), 0);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(UpdateFeatureFile(circle), 0);
  EXPECT_EQ(shown, "CC");
  EXPECT_EQ(reported, "C");
}

TEST_F(Features, Renaming) {
  ASSERT_EQ(store("C1", kCircle, 1), 0);
  ASSERT_EQ(store("C2", kCircle, 2), 0);
  ASSERT_EQ(store("V", kNumericVariable), 0);
  EXPECT_EQ(ChangeNodeName("C1", "V"), kErrIsVariable);
  EXPECT_EQ(ChangeNodeName("C1", "XYPLANE"), kErrStandardFeature);
  EXPECT_EQ(ChangeNodeName("C1", "1C"), -6);
  EXPECT_EQ(ChangeNodeName("C9", "C3"), kErrNoFeature);
  EXPECT_EQ(ChangeNodeName("C1", "C2"), 0);
  EXPECT_EQ(find("C2").scn[0], 1);
  EXPECT_EQ(ChangeNodeName("C2", "HOLE"), 0);
  find("C1", kErrNoFeature);
  find("C2", kErrNoFeature);
  EXPECT_EQ(find("HOLE").FeatOffset, 12);
  EXPECT_EQ(find("HOLE").name, "HOLE");
  EXPECT_EQ(std::filesystem::file_size(tree(kFeatures + std::string("features"))), 812u);
}

TEST_F(Features, DefaultNames) {
  for (const char* name : {"P1", "P2", "P10", "Q1", "Q12345", "PX7"}) ASSERT_EQ(store(name, 1), 0);
  for (const auto& [prefix, expected] :
       {std::pair{"P", "P11"}, {"Q", "Q2"}, {"NEW", "NEW1"}, {"", ""}}) {
    std::string name = prefix;
    EXPECT_EQ(GetNewName(0, name), 0);
    EXPECT_EQ(name, expected);
  }
}

TEST_F(Features, CountsAndLists) {
  for (const auto& [name, id] : {std::pair{"M", 1},
                                 {"C", 13},
                                 {"X", 0x100d},
                                 {"V", 0x100},
                                 {"S", 0x10000},
                                 {"pCAD", 0x48040000},
                                 {"nLT", 0x28020000}})
    ASSERT_EQ(store(name, id), 0);
  EXPECT_EQ(GetIdCnt(13), 2);  // sheet-metal circles too
  EXPECT_EQ(GetIdCnt(0), 3);
  EXPECT_EQ(GetIdCntBit(kCadFeature), 0);  // only a comment
  SaveGetIdCntNames = 2;
  EXPECT_EQ(GetIdCnt(0), 7);
  EXPECT_EQ(SaveGetIdCntNames, 0);
  int count = 7;
  ListItem items[7];
  EXPECT_EQ(FindTimeNames(0, count, items), 0);
  EXPECT_EQ(count, 7);
  EXPECT_EQ(items[0].name, "C");  // stored in one second: by name
  EXPECT_EQ(names_of_kind(0x28020000).at(0).name, "LT");
  FeatureRec cad;
  EXPECT_EQ(FindNode("'CAD", cad), 0);
}

// The order of lists and files is that of a plain search tree, walked left, right, node.
TEST_F(Features, OrderIsThatOfAPlainSearchTree) {
  struct Plain {
    std::string name;
    std::unique_ptr<Plain> left, right;
    static void add(std::unique_ptr<Plain>& at, const std::string& name) {
      if (!at)
        at.reset(new Plain{name, nullptr, nullptr});
      else if (name != at->name)
        add(name < at->name ? at->left : at->right, name);
    }
    static void list(const std::unique_ptr<Plain>& at, std::string& names) {
      if (!at) return;
      list(at->left, names);
      list(at->right, names);
      names += at->name + " ";
    }
  };
  std::mt19937 random(7);
  std::unique_ptr<Plain> root;
  for (int i = 0; i < 500; ++i) {
    const std::string name = "F" + std::to_string(random() % 1000);
    Plain::add(root, name);
    ASSERT_EQ(store(name.c_str(), 1), 0);
  }
  std::string expected, names;
  Plain::list(root, expected);
  for_each_feature([&](const NamedFeature& f) { names += std::string(f.name) + " "; });
  EXPECT_EQ(names, expected);
}

TEST_F(Features, ThousandsWithRisingNames) {
  for (int i = 0; i < 20000; ++i)
    ASSERT_EQ(store(format_text("N%06d", i).c_str(), kNumericVariable, i), 0);
  EXPECT_EQ(find("N012345").scn[0], 12345);
  EXPECT_EQ(GetIdCnt(kNumericVariable), 20000);
}

}  // namespace
}  // namespace qt7
