// Corrections of points, compared with values that were computed apart from this code.
#include <gtest/gtest.h>

#include <cmath>

#include "tc/error_model.h"
#include "tc/error_table.h"
#include "tc/temperature.h"
#include "tests/support/key_files.h"

namespace qt7 {
namespace {

class Correction : public testing::Test {
 protected:
  // value(column, sample); the rotary table's columns are 29 to 34 in every layout.
  template <typename Value>
  void write_table(int type, int samples, int rotary_samples, Value value) {
    const bool counts = type >= kExplicitCounts;
    const bool extra_x = type > kExplicitCounts && (type & 3) == 3;
    std::vector<double> file = {double(type)};
    const auto add = [&](std::initializer_list<double> values) { file.insert(file.end(), values); };
    if (counts) add({double(samples), double(rotary_samples)});
    add({0, 0, -1000});
    if (counts) add({0});
    add({100, 100, 100});
    if (counts) add({1, 7});
    add({0.1, 0.2, 0.3});
    const auto add_columns = [&](int first, int count, int length) {
      for (int c = first; c < first + count; ++c)
        for (int i = 0; i < length; ++i) file.push_back(value(c, i));
    };
    add_columns(0, extra_x ? 29 : 23, samples);
    if (counts)
      add_columns(29, 6, rotary_samples);
    else
      add({7});
    tree.write(std::string(ErrorTable::kFile),
               std::string(reinterpret_cast<const char*>(file.data()), file.size() * 8));
  }
  double corrected_x(double x, int direction = 0) {
    CorrectionRequest request;
    request.point[0] = x;
    request.direction = direction;
    volcomp(table, request);
    return request.point[0];
  }

  test::PrivateTree tree;
  test::KeyFiles keys{tree};
  ErrorTable table;
};

TEST_F(Correction, EachMachineTypeHasItsKinematics) {
  const auto value = [](int column, int) {
    const double size = (column + 1) * 1e-5 * (column % 3 == 2 ? -1 : 1);
    return column >= 18 && column < 29 ? size * 1e-3 : size;
  };
  const struct {
    int type;
    bool with_table;
    double x, y, z;
  } rows[] = {
      {131, true, 299.945636, 200.03227, -149.967076},
      {1, false, 299.962727, 200.0384, -150.059123},
      {129, false, 299.962727, 200.0384, -150.059123},
      {144, false, 299.99261, 200.0573, -149.99835},
      {136, false, 299.99261, 200.0573, -149.99835},
      {130, false, 299.970588, 200.04568, -149.956848},
      {134, false, 299.970588, 200.04568, -149.956848},
      {134, true, 299.889288, 199.96617, -150.043868},
      {135, true, 299.945636, 200.03227, -149.967076},
  };
  for (const auto& row : rows) {
    write_table(row.type, row.type < kExplicitCounts ? 50 : 12, 8, value);
    ASSERT_EQ(table.loadcomp(), 0) << row.type;
    CorrectionRequest request = {{300, 200, -150}, 90, {10, -20, -110}, {400, 350, -500},
                                 row.with_table,   0};
    volcomp(table, request);
    EXPECT_NEAR(request.point[0], row.x, 1e-9) << row.type;
    EXPECT_NEAR(request.point[1], row.y, 1e-9) << row.type;
    EXPECT_NEAR(request.point[2], row.z, 1e-9) << row.type;
    // The error of the last column turns the angle.
    const bool turns = row.with_table && (row.type & kRotary);
    EXPECT_NEAR(request.angle, turns ? 90 - 35e-5 * 180 / M_PI : 90, 1e-6) << row.type;
  }
}

TEST_F(Correction, InterpolatesBetweenSamplesAndHoldsAtTheEnds) {
  EXPECT_EQ(corrected_x(150), 150) << "without a table";
  write_table(130, 5, 0, [](int column, int i) { return column == 0 ? i * i * 0.01 : 0; });
  ASSERT_EQ(table.loadcomp(), 0);
  EXPECT_DOUBLE_EQ(corrected_x(150), 150 - 0.025);
  EXPECT_DOUBLE_EQ(corrected_x(150, 1), 150 + 0.025);
  EXPECT_EQ(corrected_x(150, 2), 150);
  EXPECT_NEAR(corrected_x(-1e6), -1e6, 1e-6);
  EXPECT_DOUBLE_EQ(corrected_x(400), 400 - 0.09) << "the sample before the last";
  EXPECT_DOUBLE_EQ(corrected_x(1e300), 1e300);
  double offset[3];
  table.compoffset(offset);
  EXPECT_EQ(offset[2], 0.3);

  const double point[3] = {150, 0, 0}, target[3] = {250, 5, 6};
  ASSERT_TRUE(VolOffset(table, point, target, offset));
  EXPECT_DOUBLE_EQ(offset[0], 100.025);
  EXPECT_EQ(offset[1], 5);
}

TEST_F(Correction, AChangedTableIsReadAgainUnlessItsShapeDiffers) {
  EXPECT_EQ(table.loadcomp(), 1);
  const auto constant = [](double dxx) {
    return [dxx](int column, int) { return column == 0 ? dxx : 0; };
  };
  write_table(130, 5, 0, constant(1));
  EXPECT_EQ(table.reloadcomp(), -2) << "nobody would be corrected by it";
  EXPECT_EQ(table.loadcomp(), 0);
  write_table(130, 5, 0, constant(2));
  EXPECT_EQ(table.reloadcomp(), 0);
  EXPECT_EQ(corrected_x(10), 8);
  write_table(130, 6, 0, constant(3));
  EXPECT_EQ(table.reloadcomp(), -2);
  const std::string whole = tree.read(std::string(ErrorTable::kFile));
  tree.write(std::string(ErrorTable::kFile), whole.substr(0, whole.size() - 8));
  EXPECT_GT(table.reloadcomp(), 0);
  EXPECT_EQ(corrected_x(10), 8) << "the old table stays";
  EXPECT_EQ(table.loadcomp(), 2) << "unusable, which isn't the same as none";
  EXPECT_EQ(corrected_x(10), 10);
}

TEST_F(Correction, TemperatureModels) {
  const struct {
    int model;
    double x, y, z;
  } rows[] = {
      {kBridge, 299.986011029137, 199.997379178724, -150.045163460549},
      {kHorizontal, 299.98024875, 199.99330001, -149.976138834211},
  };
  for (const auto& row : rows) {
    std::string file = "a title\n# a comment\nmodel " + std::to_string(row.model) + "\n\n";
    for (int i = 0; i < 14; ++i) file += "length " + std::to_string(100 + 13 * i) + "\n";
    tree.write(std::string(Temperatures::kFile), file);
    Temperatures temperatures;
    temperatures.read_parameters();
    ASSERT_EQ(temperatures.model, row.model);
    for (int i = 0; i < 32; ++i) temperatures.sensors[i] = 20 + i * 7 % 11 * 0.5 - 1.5;
    temperatures.part = 25;
    const double positive[3] = {100, 120, 0}, negative[3] = {0, 0, -140};
    std::copy_n(positive, 3, temperatures.positive_limits);
    std::copy_n(negative, 3, temperatures.negative_limits);
    const double probe[3] = {10, -20, -110}, zero[3] = {};
    double point[3] = {300, 200, -150};
    temperatures.correct(point, probe, zero, 0);
    EXPECT_EQ(point[0], 300) << "switched off";
    temperatures.on = true;
    temperatures.correct(point, probe, zero, 2);
    EXPECT_EQ(point[0], 300) << "neither to the machine nor from it";
    temperatures.correct(point, probe, zero, 0);
    EXPECT_NEAR(point[0], row.x, 1e-9) << row.model;
    EXPECT_NEAR(point[1], row.y, 1e-9) << row.model;
    EXPECT_NEAR(point[2], row.z, 1e-9) << row.model;
  }
}

TEST(PartTemperature, ComesFromTheChosenSensorsWhileBothWork) {
  Temperatures temperatures;
  double values[32] = {0, 21, 25};
  int16_t states[32] = {1, 1, 1};
  const double expected[] = {21, 25, 23};
  for (int choice = 1; choice <= 3; ++choice) {
    temperatures.part_sensor = choice;
    temperatures.update(values, states);
    EXPECT_EQ(temperatures.part, expected[choice - 1]);
  }
  states[2] = 0;
  values[1] = 99;
  temperatures.update(values, states);
  EXPECT_EQ(temperatures.part, 23);
}

}  // namespace
}  // namespace qt7
