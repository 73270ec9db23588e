// dumper shows the records of every kind of file, whatever their age, and never fails.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <filesystem>
#include <memory>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

using testing::AllOf;
using testing::HasSubstr;

class Dumper : public testing::Test {
 protected:
  std::string run(const std::string& arguments, const std::string& input = "") {
    const std::string program =
        std::filesystem::read_symlink("/proc/self/exe").parent_path() / "dumper";
    tree.write("/u/tmp/INPUT", input);
    const std::string command = program + " " + arguments + " < " + tree("/u/tmp/INPUT").string();
    std::string printed;
    FILE* output = popen(command.c_str(), "r");
    for (int byte; (byte = fgetc(output)) != EOF;) printed += static_cast<char>(byte);
    EXPECT_EQ(pclose(output), 0);
    return printed;
  }
  template <typename... Records>
  void write(const std::string& path, int32_t version, const Records&... records) {
    const FileHead head = {version, 5020, 86400};
    std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
    (bytes.append(reinterpret_cast<const char*>(&records), sizeof records), ...);
    tree.write(path, bytes);
  }

  test::PrivateTree tree;
};

FeatureRec feature(const char* name, int32_t id) {
  FeatureRec record;
  record.name = name;
  record.id = id;
  record.time = 86400;
  return record;
}

TEST_F(Dumper, Features) {
  FeatureRec circle = feature("C1", kCircle), text = feature("S", kTextVariable),
             arc = feature("pA", 0x40040000), layer = feature("lL", 0x2c020000);
  circle.xyz[0] = 25.4;
  circle.scn[2] = 3.14159265358979;
  circle.form = 0.01;
  circle.refplane = "XY";
  std::memcpy(text.xyz, "some text", 10);
  arc.comm_opt_num = 1750;
  char* bytes = reinterpret_cast<char*>(&arc);
  const int16_t direction = 2;
  const double half = 0.5, diameter = 8;
  std::memcpy(bytes + 186, &direction, sizeof direction);
  std::memcpy(bytes + 232, &half, sizeof half);
  std::memcpy(bytes + 360, &diameter, sizeof diameter);
  write("/u/qt7/part/P1/feature/features", 6, circle, text, arc, layer,
        feature("nN", kCadLineTable));

  const std::string printed = run("17", "P1\n");
  EXPECT_THAT(printed, HasSubstr(" Type = SOLID  Width"));
  EXPECT_THAT(printed, AllOf(HasSubstr("enter the part directory: File Header Info for file: "),
                             HasSubstr("  software version  = 5.020000\n"),
                             HasSubstr("\nFeature Name: C1\n  ID: 13 0xd  RefPlane: XY\n"),
                             HasSubstr(" Exyz  = 1.000000 0.000000 0.000000\n"),
                             HasSubstr(" Mscn  = 0.000000 0.000000 180.000000(deg)\n"),
                             HasSubstr(" Mform = 0.010 dmin"), HasSubstr("1970")));
  EXPECT_THAT(printed,
              AllOf(HasSubstr("  String: some text\n"),
                    HasSubstr("CMD = ARCV\n Diam = 8.000000  Ang = 0.000000 0.000000\n"),
                    HasSubstr(" IJK[1] = 0.500000 0.000000 0.000000\n"),
                    HasSubstr("Displayed = HIDDEN\n"), HasSubstr("\n\nTotal records = 5\n")));

  write("/u/qt7/part/P1/feature/OLD", 2, std::array<char, 152>{'O', 'L', 'D'});
  EXPECT_THAT(run("17 OLD P1"),
              AllOf(HasSubstr("\nFeature Name: OLD\n  ID: 0\n"), HasSubstr(" Mdmin = 0.000 dmax")));
}

TEST_F(Dumper, HitsTipsAndAlignments) {
  SetPoint hit;
  hit.xyz[1] = 50.8;
  hit.diameter_selector = 1;
  write("/u/qt7/part/P1/buffer/B", 4, hit);
  EXPECT_THAT(run("16 B P1"),
              AllOf(HasSubstr("\nPoint 1 : tipaddr = 0; whichdiam = SHAFT\n"),
                    HasSubstr(" Exyzw = 0.000000 2.000000 0.000000 0.000000\n"),
                    HasSubstr("! MEASURE/; 0.000000000000000, 50.799999999999997, ")));
  write("/u/qt7/run_data/tip/temptip", 4, std::array<char, 536>{'T', '1'});
  EXPECT_THAT(run("2"), AllOf(HasSubstr("\nName = T1 : ByteLocation = 0"),
                              HasSubstr(">> adjustit (3 LEVELS for each of the 8 POINTS)\n"),
                              HasSubstr("Points 7:   0.000000   0.000000   0.000000\n")));
  write("/u/qt7/run_data/alignment/A", 1, std::array<char, 144>{'A', '1'});
  EXPECT_THAT(run("3 A"), HasSubstr(" matrix = 0.000000 0.000000 0.000000\n"));
}

TEST_F(Dumper, FormPlotsStatisticsAndJumps) {
  struct FormPlot {
    FeatureRec part, frame;
    double extremes[6];
    char rest[4 + 360 * 64];
  };
  auto plot = std::make_unique<FormPlot>();
  std::memset(static_cast<void*>(plot.get()), 0, sizeof *plot);
  plot->part = feature("C1", kCircle);
  plot->extremes[0] = 7;
  plot->rest[0] = 2;
  const double second_x = 1.5;
  std::memcpy(plot->rest + 4 + 64, &second_x, sizeof second_x);
  std::string bytes(reinterpret_cast<const char*>(plot.get()), 23892);
  const FileHead head = {5, 5020, 0};
  tree.write("/u/qt7/part/P1/formraw/C1",
             std::string(reinterpret_cast<const char*>(&head), sizeof head) + bytes);
  EXPECT_THAT(run("19 C1 P1"),
              AllOf(HasSubstr(" Max?? =  7.000000 0.000000 0.000000 (METRIC)\n"),
                    HasSubstr("\nNumber of points = 2\n"), HasSubstr(" Mxyzw = 1.500000 ")));

  struct Axis {
    int32_t type = 2;
    char name[25] = "C1", inch = 0, axis = 'D', unused = 0;
    double values[4] = {25.4, 0, 0, 0};
  };
  write("/u/qt7/part/P1/stat/S1", 1, Axis());
  EXPECT_THAT(run("21 S1 P1"), HasSubstr(" Emeas = 1.000000 nom = 0.000000"));

  std::string jump(216, '\0');
  jump[0] = 68;
  jump[8] = 1;
  jump.replace(9, 7, "DONE/;\n");
  tree.write("/u/tmp/QT7_1J2L", jump);
  EXPECT_THAT(run("-1"), HasSubstr("Line   Byte J Text\n  0:     68 1 DONE/;\n"));
}

TEST_F(Dumper, WhatCantBeShown) {
  EXPECT_THAT(run(""), HasSubstr("Usage: dumper <FileType> <InputFile> <InputDir>\n"));
  EXPECT_THAT(run("s"), HasSubstr(" RINGBUFFER         27632    184\n"));
  EXPECT_THAT(run("x"), HasSubstr("Unable to compute FileType : x\nUsage"));
  EXPECT_EQ(run("3"), "Missing InputFile\n");
  EXPECT_EQ(run("3 NONE"), "Unable to read file header(3) from NONE (-90)\n");
  EXPECT_EQ(run("99 X"), "Unable to read file header(99) from X (-110)\n");
  EXPECT_EQ(run("-1"), "Unable to read file Jump2Line file: /u/tmp/QT7_1J2L\n");
  tree.write("/u/qt7/run_data/alignment/A", "short");
  EXPECT_THAT(run("3 A"), HasSubstr("Unable to read file header(3) from A (-91)\n"));
}

}  // namespace
}  // namespace qt7
