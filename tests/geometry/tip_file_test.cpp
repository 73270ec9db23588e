// Tips by name: all versions of their files, and what choosing one checks and changes.
#include <cstring>

#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/store/records.h"
#include "tests/geometry/tip_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

using test::expect_near;
constexpr const char* kTipDirectory = "/u/qt7/run_data/tip/";

class TipFiles : public test::TipTest {
 protected:
  // Every byte that the version knows is 1, apart from name and place.
  void write_old_file(const std::string& name, int32_t version, int size) {
    const FileHead head = {version, 5020, 77};
    std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
    for (const char* tip_name : {"A", "B"}) {
      std::string record(size, '\1');
      std::memset(record.data(), 0, 28);
      record[0] = tip_name[0];
      const auto offset = static_cast<int32_t>(bytes.size());
      std::memcpy(record.data() + 28, &offset, sizeof offset);
      bytes += record;
    }
    tree.write(kTipDirectory + name, bytes);
  }
};

TEST_F(TipFiles, OlderVersionsAreConverted) {
  const struct {
    int32_t version;
    int size, known;
  } cases[] = {{1, 400, 400}, {2, 400, 400}, {3, 536, 504},
               {4, 536, 520}, {5, 584, 560}, {6, 584, 584}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.version);
    write_old_file("old", c.version, c.size);
    ASSERT_EQ(tip_recall("old"), 0);
    EXPECT_EQ(cv()->tip.file_name, "old");
    EXPECT_EQ(cv()->tip.header.version, 6);
    EXPECT_EQ(cv()->tip.header.time, 77);
    const std::string bytes = tree.read(kTipDirectory + std::string(kTempTip));
    ASSERT_EQ(bytes.size(), 12u + 2 * 584);
    TipRecord second;
    std::memcpy(static_cast<void*>(&second), bytes.data() + 12 + 584, sizeof second);
    EXPECT_EQ(second.rname, "B");
    EXPECT_EQ(second.rbyteoffset, 12 + 584);
    EXPECT_EQ(second.probetype, c.version == 1 ? 1 : 0x0101);
    const char* record = bytes.data() + 12 + 584;
    EXPECT_EQ(record[c.known - 1], 1);
    EXPECT_EQ(std::string(record + c.known, record + 584), std::string(584 - c.known, '\0'));
  }
}

TEST_F(TipFiles, WritingIntoAnOlderFileConvertsIt) {
  write_old_file("old", 3, 536);
  ASSERT_EQ(tip_write("old", "C"), 0);
  EXPECT_EQ(tip().rbyteoffset, 12 + 2 * 584);
  EXPECT_EQ(tree.read(kTipDirectory + std::string("old")).size(), 12u + 3 * 584);

  write_old_file("newer", 7, 584);
  const std::string before = tree.read(kTipDirectory + std::string("newer"));
  EXPECT_EQ(tip_write("newer", "C"), kErrFileVersion);
  EXPECT_EQ(tree.read(kTipDirectory + std::string("newer")), before);
  EXPECT_EQ(tip_recall("newer"), kErrFileVersion);
  EXPECT_EQ(tip_recall("missing"), kErrFileMissing);
}

TEST_F(TipFiles, ReadingChecksTheMachine) {
  EXPECT_EQ(tip_read(kTempTip, "A", 0, false), kErrNoTip);
  store("A", [](TipRecord& tip) { tip.prbdia = 3, tip.wrist[1] = 45; });
  store("1A", [](TipRecord&) {});
  store("PROBE2", [](TipRecord& tip) { tip.probetype = 2; });
  store("WRIST1", [](TipRecord& tip) { tip.wristtype = 1; });
  EXPECT_EQ(tip_read(kTempTip, "B", 0, false), kErrNoRecord);
  EXPECT_EQ(tip_read(kTempTip, "PROBE2", 0, false), kErrOtherProbe);
  EXPECT_EQ(tip_read(kTempTip, "WRIST1", 0, false), kErrOtherWrist);
  EXPECT_EQ(tip().prbdia, 4);

  fakes().CheckSM_Overhang = [](double) { return kErrAborted; };
  EXPECT_EQ(tip_read(kTempTip, "A", 0, false), kErrAborted);
  EXPECT_EQ(tip_read(kTempTip, "1A", 0, false), 0);
  fakes().CheckSM_Overhang = [](double) { return 0; };

  int answer = kErrAborted, requests = 0;
  fakes().CanDoDCC = [](char) { return 0; };
  fakes().consent = [&answer](const MoveQuestion& move, const Co& wrist, int first, int) {
    EXPECT_EQ(move.text, 145);
    EXPECT_EQ(wrist.ar[first + 1].u.d, 45);
    return answer;
  };
  fakes().fpxvaltalk = [&requests](int request) { return ++requests, request == 14 ? 0 : -1; };
  EXPECT_EQ(tip_read(kTempTip, "A", 0, true), kErrAborted);
  EXPECT_EQ(requests, 0);
  answer = 1;  // no such wrist
  const double none[3] = {};
  tip_offsets(none);
  EXPECT_EQ(cv()->tip.comp, 0);
  EXPECT_EQ(tip_read(kTempTip, "A", 0, true), 0);
  EXPECT_EQ(requests, 1);
  EXPECT_EQ(tip().prbdia, 3);
  EXPECT_EQ(tip().rbyteoffset, 12);
  EXPECT_EQ(cv()->tip.comp, 1);
}

TEST_F(TipFiles, ChoiceByDirection) {
  const struct {
    const char* name;
    Vec3 axis;
    double a;
    uint8_t table;
  } tips[] = {{"DOWN2", {0, 0, -1}, 0, 1},
              {"DOWN1", {0, 0, -1}, 0, 1},
              {"SIDE", {1, 0, 0}, 90, 1},
              {"PLAIN", {0, 1, 0}, 90, 0}};
  for (const auto& t : tips)
    store(t.name, [&t](TipRecord& tip) {
      tip.vectcomp = t.table;
      tip.wrist[0] = t.a;
      for (int i = 0; i < 3; ++i) tip.spmat[i][2] = t.axis[i];
    });
  const struct {
    Vec3 direction;
    double degrees, a;
    int result;
    const char* chosen;
  } cases[] = {
      {{0, 0, -9}, 1, -1, 0, "DOWN1"},         {{2, 0, -1}, 30, -1, 0, "SIDE"},
      {{2, 0, -1}, 70, 0, 0, "DOWN1"},         {{2, 0, -1}, 20, -1, kErrNoTip, nullptr},
      {{0, 1, 0}, 30, -1, kErrNoTip, nullptr}, {{0, 0, 0}, 30, -1, kErrDegenerate, nullptr}};
  for (const auto& c : cases) {
    const double wrist[2] = {c.a, -1};
    EXPECT_EQ(tip_smart(kTempTip, c.direction.v, c.degrees * CCDEGTORAD, wrist), c.result);
    if (c.chosen) {
      EXPECT_EQ(tip().rname, c.chosen);
    }
  }

  AlignRec& part = cv()->part_alignment;
  part.matrix[0][0] = part.matrix[1][1] = part.matrix[2][2] = 1;
  ASSERT_EQ(tip_mirror(kTempTip, "SIDE", "PLAIN"), 0);
  EXPECT_EQ(tip().rname, "SIDE");
  part.matrix[0][0] = -1;
  ASSERT_EQ(tip_mirror(kTempTip, "SIDE", "PLAIN"), 0);
  EXPECT_EQ(tip().rname, "PLAIN");
}

TEST_F(TipFiles, SavedTipsBringTheirReferenceSphereBack) {
  EXPECT_EQ(tip_save("set", 0), kErrNoTip);
  store("REF", [](TipRecord& tip) {
    for (int i = 0; i < 3; ++i) tip.xyz[i] = 10, tip.ram[i] = i;
    tip.qualrefdia = 20;
  });
  ASSERT_EQ(tip_save("set", 0), 0);
  EXPECT_EQ(cv()->tip.file_name, "set");

  ASSERT_EQ(tip_assoc("set"), 0);
  EXPECT_EQ(cv()->tip.firstqual, 1);
  EXPECT_EQ(cv()->tip.refsphdia, 20);
  expect_near(cv()->tip.refsph, {10, 11, 12});
  EXPECT_EQ(tip_read(kTempTip, "REF", 0, false), kErrNoTip);

  tip_init();
  ASSERT_EQ(tip_recall("set"), 0);
  EXPECT_EQ(tip_qualsetup(kCheckReference), kOk) << "one that is worn can be qualified again";
  EXPECT_EQ(cv()->tip.firstqual, 1);
  expect_near(cv()->tip.refsph, {10, 11, 12});
  EXPECT_FALSE(reference_is_settled()) << "another sphere may be entered";
  EXPECT_EQ(tip_qualsetup(kCheckReference), kErrNoReference);

  tip_init();
  store("NOREF", [](TipRecord&) {});
  ASSERT_EQ(tip_save("other", 0), 0);
  EXPECT_EQ(tip_assoc("other"), kErrNoTip);
  EXPECT_EQ(cv()->tip.firstqual, 0);
}

TEST_F(TipFiles, ChangesOfTheCurrentTip) {
  tip_compensate(false);
  EXPECT_EQ(tip().rbyteoffset, kNotCompensated);
  tip_diameter(6);
  EXPECT_EQ(tip().rbyteoffset, kNotFromFile);

  store("SIDE", [](TipRecord& tip) { tip.xyz[0] = 50, tip.npts = 25; });
  ASSERT_EQ(tip_change(kTempTip, "A", 5), 0);
  ASSERT_EQ(tip_change(kTempTip, "SIDE", 3), 0);
  EXPECT_EQ(tip().rname, "A");
  EXPECT_EQ(tip().prbdia, 5);
  const TipShaft shaft = {{0, 0, 1}, 1.5, 30};
  ASSERT_EQ(tip_shaft("A", shaft), 0);
  EXPECT_EQ(tip_shaft("B", shaft), kErrNoRecord);
  tip() = {};
  tip().probetype = 1;
  ASSERT_EQ(tip_read(kTempTip, "A", 0, false), 0);
  EXPECT_EQ(tip().prbdia, 5);
  EXPECT_EQ(tip().shaftdiam, 1.5);
  EXPECT_EQ(tip().shaftoverhang, 30);
  ASSERT_EQ(tip_read(kTempTip, "SIDE", 0, false), 0);
  EXPECT_EQ(tip().prbdia, 3);
  EXPECT_EQ(tip().xyz[0], 50);
}

}  // namespace
}  // namespace qt7
