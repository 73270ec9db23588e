// Reserved variables show the live state in the operator's units; user constants come from a file.
#include "tests/store/store_fixture.h"

#include "tests/support/fakes.h"

namespace qt7 {
namespace {

// The fixture's names: group n is G(19 - n), extension n is E(n).
class ReservedVars : public test::StoreTest {
 protected:
  static RsvValue read(const char* name, const char* extension) {
    RsvValue value;
    EXPECT_EQ(GetRsvInfo(name, extension, value), 0) << name << "." << extension;
    return value;
  }
};

TEST_F(ReservedVars, ReadAndUpdated) {
  UpdateRsvLONG(kRsvLoop, 5, 8);
  EXPECT_EQ(GetRsvLONG(kRsvLoop, 6), 8);  // another name for it
  EXPECT_EQ(read("G18", "E028").integer, 8);
  UpdateRsvLONG(kRsvLoop, 6, 9);
  EXPECT_EQ(GetRsvLONG(kRsvLoop, 5), 8);
  EXPECT_EQ(GetRsvLONG(kRsvStatus, 4), -1);
  UpdateRsvDOUBLE(kRsvSetup, 0, 0.5);
  EXPECT_EQ(read("G09", "E046").number, 50);  // a percentage
  EXPECT_NEAR(GetRsvTIME(kRsvSystem, 0), time(nullptr), 2);

  cv()->tip.data.rname = "T1";
  cv()->tip.data.probetype = 4;
  EXPECT_EQ(read("G17", "E029").text, "T1");
  EXPECT_EQ(read("G17", "E060").integer, 4);
  EXPECT_EQ(read("G08", "E029").text, "P1");  // the part

  RsvValue value;
  EXPECT_EQ(GetRsvInfo("G17", "NO", value), kErrExtension);
  EXPECT_EQ(GetRsvInfo("NO", "X", value), kErrNotReserved);
  EXPECT_FALSE(IsItRsvName("g17"));
}

TEST_F(ReservedVars, DirectionsInPartCoordinates) {
  double* shaft = cv()->tip.data.shaftvec;
  shaft[0] = 1;
  shaft[1] = 2;
  AlignRec& part = cv()->part_alignment;
  part.state = 1;
  part.matrix[1][0] = part.matrix[2][1] = part.matrix[0][2] = 1;  // part x is machine y
  part.origin[1] = 100;                                           // no matter for a direction
  EXPECT_EQ(read("G17", "E006").number, 2);
  EXPECT_EQ(read("G17", "E007").number, 0);
  EXPECT_EQ(read("G17", "E008").number, 1);
}

TEST_F(ReservedVars, ValuesAsText) {
  fakes().GetExtValue = [](double& value, const FeatureRec& feature, std::string_view extension) {
    value = feature.scn[0];
    return extension == "R" ? 0 : -30;
  };
  ASSERT_EQ(store("C1", kCircle, 2.5), 0);
  std::string text;
  EXPECT_EQ(GetLLFReserved("C1.R", text), 0);
  EXPECT_EQ(text, "2.5000");  // as many decimals as configured
  EXPECT_EQ(GetLLFReserved("C1", text), kErrNotReserved);
  EXPECT_EQ(GetLLFReserved("C2.R", text), kErrNotReserved);
  EXPECT_EQ(GetLLFReserved("G19.E023", text), 0);
  EXPECT_EQ(text, "-1");
  EXPECT_EQ(GetLLFReserved("G19.NO", text), kErrExtension);
}

TEST_F(ReservedVars, UserConstants) {
  tree.write("/u/qt7/def_data/misc/econstants",
             "! INCH = 1\r\nInch = 25.4\r\nNAME=5\nMAKER = \"Metal \\ works\" rest\nOPEN = \"x\n"
             "BAD = ?\nplain line\nNEAR = 2.99999999999999\nTWICE = 1\nTWICE = 2\nG17 = 3\n");
  ASSERT_EQ(InitCrsvData(), 0);
  EXPECT_EQ(read("INCH", "").number, 25.4);
  EXPECT_EQ(read("NAME", "").number, 5);
  EXPECT_EQ(read("MAKER", "").text, "Metal \\ works");
  EXPECT_EQ(read("NEAR", "").number, 3);
  EXPECT_EQ(read("TWICE", "").number, 2);
  EXPECT_EQ(read("G17", "E060").integer, 0);  // the group comes first
  for (const char* name : {"OPEN", "BAD", "PLAIN", "NAME=5"}) EXPECT_FALSE(IsItRsvName(name));
  FreeCrsvData();
  EXPECT_FALSE(IsItRsvName("INCH"));
}

TEST_F(ReservedVars, Listing) {
  ASSERT_EQ(DumpRsvNames("/u/tmp/RSV"), 0);
  const std::string listing = tree.read("/u/tmp/RSV");
  EXPECT_TRUE(listing.starts_with("G00: id = 19; start = 227; cnt =  34\n"));
  EXPECT_NE(listing.find(" E023       ctype =   0; extmap =  23; utype = 3; value = -1\n"),
            std::string::npos);
  EXPECT_EQ(std::count(listing.begin(), listing.end(), '\n'), 20 + 261);
}

}  // namespace
}  // namespace qt7
