// Feature files: what is written comes back, also from files of older versions, and a damaged or
// full disk costs nobody the features that a file already holds.
#include <sys/resource.h>

#include <csignal>
#include <cstring>

#include "qt7/foundation/files/record_file.h"
#include "qt7/store/features/feature_files.h"
#include "tests/store/store_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class FeatureFiles : public test::StoreTest {
 protected:
  std::string path(const char* name) const { return kFeatures + std::string(name); }
  std::string names_in(const char* file) {
    const std::string bytes = tree.read(path(file));
    std::string names;
    for (std::size_t at = 12; at + 400 <= bytes.size(); at += 400)
      names += std::string(bytes.c_str() + at) + " ";
    return names;
  }
  void write_records(const char* file, int32_t version, const std::string& records) {
    const int32_t head[] = {version, 5020, 0};
    tree.write(path(file), std::string(reinterpret_cast<const char*>(head), 12) + records);
  }
};

// A record of an older version, with fields at the places they had there.
struct OldRecord {
  std::string bytes;
  explicit OldRecord(std::size_t size) : bytes(size, '\0') {}
  template <typename T>
  OldRecord& put(std::size_t offset, T value) {
    std::memcpy(bytes.data() + offset, &value, sizeof value);
    return *this;
  }
  OldRecord& put(std::size_t offset, const char* text) {
    std::memcpy(bytes.data() + offset, text, std::strlen(text));
    return *this;
  }
};

TEST_F(FeatureFiles, SavedAndReadBack) {
  for (const auto& [name, value] : {std::pair{"M", 1}, {"C", 2}, {"X", 3}, {"A", 4}, {"D", 5}})
    ASSERT_EQ(store(name, kNumericVariable, value), 0);
  ASSERT_EQ(store("LOOP", 0x5000000), 0);  // belongs to a running loop
  ASSERT_EQ(WriteFeatureData("F", false), 0);
  EXPECT_EQ(tree.read(path("F")).size(), 2012u);
  EXPECT_EQ(names_in("F"), "A D C X M ");

  InitTnode();
  ASSERT_EQ(store("KEPT", kPoint), 0);
  EXPECT_EQ(ReadFeatureDataOne("F", "C"), 0);
  EXPECT_EQ(find("C").scn[0], 2);
  find("X", kErrNoFeature);
  FeatureRec peeked;
  EXPECT_EQ(ReadFeatureDataOnePeek("F", "X", peeked), 0);
  EXPECT_EQ(peeked.scn[0], 3);
  find("X", kErrNoFeature);
  EXPECT_EQ(ReadFeatureDataOnePeek("F", "Y", peeked), kErrNoFeature);
  EXPECT_EQ(ReadFeatureData("F"), 0);
  EXPECT_EQ(GetIdCnt(kNumericVariable), 5);
  find("KEPT");
  EXPECT_EQ(ReadFeatureData("NONE"), kErrFileMissing);

  ASSERT_EQ(store("C", kNumericVariable, 7), 0);
  ASSERT_EQ(WriteFeatureDataWA("F", kAppendAllFeatures, nullptr), 0);
  ASSERT_EQ(store("C", kNumericVariable, 0), 0);
  EXPECT_EQ(ReadFeatureDataOne("F", "C"), 0);
  EXPECT_EQ(find("C").scn[0], 7);
}

TEST_F(FeatureFiles, WrittenInSteps) {
  ASSERT_EQ(store("A", 1), 0);
  ASSERT_EQ(store("B", 1), 0);
  EXPECT_EQ(WriteFeatureDataWA("F", kOpenFeatureFile, nullptr), 0);
  EXPECT_EQ(WriteFeatureDataWA("F", kWriteOneFeature, "B"), 0);
  EXPECT_EQ(WriteFeatureDataWA("F", kWriteOneFeature, "NO"), kErrNoFeature);
  EXPECT_EQ(WriteFeatureDataWA("F", kCloseFeatureFile, nullptr), 0);
  EXPECT_EQ(names_in("F"), "B ");
  EXPECT_EQ(WriteFeatureDataWA("F", kAppendAllFeatures, nullptr), 0);
  EXPECT_EQ(WriteFeatureDataWA("NEW", kAppendAllFeatures, nullptr), 0);
  EXPECT_EQ(names_in("F") + "|" + names_in("NEW"), "B B A |B A ");
  EXPECT_EQ(WriteFeatureDataWA("F", 6, nullptr), kErrBadRequest);
  EXPECT_EQ(WriteFeatureDataWA("F", kWriteOneFeature, "A"), kErrOpen);

  write_records("OLD", 4, std::string(616, 'x'));
  EXPECT_EQ(WriteFeatureDataWA("OLD", kAppendAllFeatures, nullptr), kErrFileVersion);
  EXPECT_EQ(tree.read("/u/tmp/QT7_OLDFEAT"), tree.read(path("OLD")));

  fakes().DoFileConfirm = [](int question, std::string_view, std::string_view) {
    return question == 99 ? kErrRefused : 0;
  };
  EXPECT_EQ(WriteFeatureData("F", true), kErrRefused);
  EXPECT_EQ(WriteFeatureDataWA("F", kOpenFeatureFile, ""), kErrRefused);
  EXPECT_EQ(names_in("F"), "B B A ");
}

TEST_F(FeatureFiles, OlderVersions) {
  const std::string long_text =
      "A text that goes on for more than seventy-two characters, so that "
      "it reaches over all the numbers";
  OldRecord text2(152), circle2(152), point2(152);
  text2.put(0, "T1").put(28, 0x20001).put(32, long_text.c_str());
  circle2.put(0, "C1").put(28, 13).put(32, 1.5).put(80, 4.0).put(112, -0.01).put(120, 0.02);
  circle2.put(136, 77);
  point2.put(0, "P1").put(28, 1).put(80, -1.0);
  write_records("V2", 2, text2.bytes + circle2.bytes + point2.bytes);
  ASSERT_EQ(ReadFeatureData("V2"), 0);
  const FeatureRec text = find("T1"), circle = find("C1");
  EXPECT_EQ(text.id, kTextVariable);
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(text.xyz)), long_text);
  EXPECT_EQ(circle.xyz[0] + circle.scn[0], 5.5);
  EXPECT_NEAR(circle.form, 0.03, 1e-15);
  EXPECT_EQ(circle.refplane, "XYPLANE");
  EXPECT_EQ(circle.probecomp + find("P1").probecomp, 2);

  for (const auto& [version, size] : {std::pair{3, 288}, {4, 616}}) {
    OldRecord plane(size);
    plane.put(0, "PL").put(28, 14).put(72, 1.0).put(88, 2.5).put(148, "REF").put(184, 9);
    plane.put(188, 38104).put(192, 0.25).put(202, int16_t{1}).put(212, 3);
    write_records("OLD", version, plane.bytes);
    FeatureRec read;
    ASSERT_EQ(ReadFeatureDataOnePeek("OLD", "PL", read), 0) << version;
    EXPECT_EQ(read.ijk[2] + read.scn[1] + read.form, 3.75);
    EXPECT_EQ(read.refplane, "REF");
    EXPECT_EQ(read.maxpt + read.comm_opt_num + read.probecomp + read.word212, 9 + 38104 + 1 + 3);
    EXPECT_EQ(read.FeatOffset, -1);
  }
}

TEST_F(FeatureFiles, Lists) {
  OldRecord records(3 * 400);
  records.put(0, "HOLE1").put(28, 13).put(32, 5).put(400, "hole2").put(428, 13);
  records.put(800, "P1").put(828, 1).put(832, 123456);
  write_records("F", 6, records.bytes);
  EXPECT_EQ(ReadFeatureDataList("F", "/u/tmp/LIST", 0), 2);
  EXPECT_EQ(tree.read("/u/tmp/LIST"), "   5 HOLE1\n123456 P1\n");
  EXPECT_EQ(ReadFeatureDataList("F", "/u/tmp/LIST", 13), 1);
  EXPECT_EQ(ReadFeatureDataList("NONE", "/u/tmp/LIST", 0), kErrFileMissing);
}

TEST_F(FeatureFiles, DamagedFiles) {
  OldRecord record(400);
  record.put(0, std::string(25, 'N').c_str()).put(28, 1);  // a name without its end
  write_records("SHORT", 6, record.bytes + "half a record");
  EXPECT_EQ(ReadFeatureData("SHORT"), kErrRead);
  EXPECT_EQ(find("NNNNNNNNNNNNNNNNNNNNNNNN").id, 1);
  write_records("EMPTY", 6, "");
  EXPECT_LT(ReadFeatureData("EMPTY"), 0);
  tree.write(path("HEADLESS"), "abc");
  EXPECT_LT(ReadFeatureData("HEADLESS"), 0);
}

TEST_F(FeatureFiles, AFullDiskLeavesWhatWasThere) {
  for (int i = 0; i < 50; ++i) ASSERT_EQ(store(format_text("P%d", i).c_str(), 1, i), 0);
  ASSERT_EQ(WriteFeatureData("F", false), 0);
  const std::string before = tree.read(path("F"));
  ASSERT_EQ(store("P50", 1), 0);

  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  const auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
  const auto limit = [&](rlim_t size) {
    const rlimit small = {size, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  };
  limit(10000);
  EXPECT_EQ(WriteFeatureData("F", false), kErrWrite);
  limit(before.size() + 1000);
  EXPECT_EQ(WriteFeatureDataWA("F", kAppendAllFeatures, nullptr), kErrWrite);
  // The working file has room for half a record: neither it nor the names keep any of it.
  limit(12 + 51 * 400 + 200);
  EXPECT_EQ(store("NEW", 1), -33);
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, old_handler);

  EXPECT_EQ(tree.read(path("F")), before);
  find("NEW", kErrNoFeature);
  ASSERT_EQ(store("NEXT", 1, 7), 0);
  EXPECT_EQ(find("NEXT").FeatOffset, 12 + 51 * 400);
  EXPECT_EQ(find("NEXT").scn[0], 7);
}

}  // namespace
}  // namespace qt7
