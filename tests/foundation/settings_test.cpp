// Numbered settings, and values in the operator's units.
#include <gtest/gtest.h>

#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/units.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

constexpr const char* kFile = "/u/qt7/sys_data/files/sysconfed.bin";

struct Items {
  explicit Items(int count) : bytes(64 * count, '\0') {}
  template <typename Value>
  void set(int item, Value value) {
    std::memcpy(&bytes[64 * item], &value, sizeof value);
  }
  void text(int item, const std::string& text) { bytes.replace(64 * item, text.size(), text); }
  std::string bytes;
};

TEST(Settings, FileThenDefaults) {
  const test::PrivateTree tree;
  CloseSysconfed();
  EXPECT_EQ(InitConfigure(), kErrNoConfiguration);
  Items items(10);
  items.set(0, 3);  // a language that is not installed
  items.text(5, "ACME Works" + std::string(53, ' '));
  items.text(6, " ");
  items.set(8, 12.75);
  items.set(9, -7);
  tree.write(kFile, items.bytes + "rest");
  ASSERT_EQ(InitConfigure(), 0);

  const struct {
    int item, value, status;
  } numbers[] = {{0, 0, 0},  {9, -7, 0}, {10, 0, 2}, {52, 0, 2}, {53, 4, 0},
                 {59, 1, 0}, {85, 2, 0}, {86, 0, 0}, {95, 1, 0}, {-1, 0, 2}};
  for (const auto& n : numbers) {
    EXPECT_EQ(IntConf(n.item), n.value) << n.item;
    EXPECT_EQ(ConfErr, n.status) << n.item;
  }
  EXPECT_EQ(RealConf(8), 12.75);
  EXPECT_EQ(RealConf(10), 0.0);
  EXPECT_EQ(ConfErr, 2);
  EXPECT_STREQ(TextConf(5), "ACME Works");
  EXPECT_STREQ(TextConf(6), " ");
  EXPECT_STREQ(TextConf(90), "RED");
  EXPECT_EQ(TextConf(95), nullptr);

  tree.write("/u/qt7/database/hswitch.data", "x");
  ASSERT_EQ(InitConfigure(), 0);
  EXPECT_EQ(IntConf(0), 3);
  CloseSysconfed();
  EXPECT_EQ(IntConf(9), 0);
}

// Definitions of whole numbers from 0 to 4 with the item number as default.
std::string definitions(int count) {
  std::string bytes;
  for (int16_t item = 0; item < count; ++item) {
    SysConfDef definition = {};
    definition.item = item;
    definition.type = 'i';
    const int32_t most = 4, initial = item;
    std::memcpy(definition.maximum, &most, sizeof most);
    std::memcpy(definition.initial, &initial, sizeof initial);
    bytes.append(reinterpret_cast<const char*>(&definition), sizeof definition);
  }
  return bytes;
}

TEST(SettingsFile, DefaultsFillWhatIsNotStored) {
  const test::PrivateTree tree;
  SettingsFile settings;
  EXPECT_EQ(settings.InitSysconfed(1), -1);
  tree.write("/u/qt7/database/sysconfed.data", definitions(10) + "rest");
  ASSERT_EQ(settings.InitSysconfed(1), 0);
  EXPECT_EQ(settings.conf[9].whole(), 9);

  Items stored(6);
  stored.set(5, -1);
  tree.write(kFile, stored.bytes);
  ASSERT_EQ(settings.InitSysconfed(1), 0);
  EXPECT_EQ(settings.conf[5].whole(), -1);
  EXPECT_EQ(settings.conf[6].whole(), 6);
  EXPECT_EQ(settings.CheckIntRange(4), 0);
  EXPECT_EQ(settings.CheckIntRange(5), 1);
  EXPECT_EQ(settings.CheckIntRange(6), 1);
  EXPECT_EQ(settings.WriteSysConfigFile(1), 1);
  EXPECT_EQ(tree.read(kFile).size(), 640u);

  tree.write(kFile, Items(12).bytes);
  ASSERT_EQ(settings.InitSysconfed(1), 0);
  EXPECT_EQ(settings.WriteSysConfigFile(1), 1);
  EXPECT_EQ(tree.read(kFile).size(), 640u);
}

TEST(SettingsFile, LimitsOfEachType) {
  SettingsFile settings;
  settings.sysconfed.resize(3);
  settings.conf.resize(3);
  for (int16_t i = 0; i < 3; ++i) settings.sysconfed[i].item = i;
  SysConfDef &length = settings.sysconfed[0], &choice = settings.sysconfed[1];
  const double most = 100;
  const int32_t choices = 3;
  length.type = 'r';
  std::memcpy(length.maximum, &most, sizeof most);
  choice.type = 's';
  std::memcpy(choice.maximum, &choices, sizeof choices);
  settings.sysconfed[2].type = 't';
  const struct {
    double length;
    int choice;
    std::size_t text_size;
    int result;
  } cases[] = {{3.937 * 25.4, 0, 0, 0},
               {100.00005, 2, 30, 0},
               {3.9371 * 25.4, 3, 31, 1},
               {-0.001, -1, 63, 1}};
  for (const auto& c : cases) {
    settings.conf[0].set(c.length);
    settings.conf[1].set(c.choice);
    settings.conf[2].set(std::string(c.text_size, 'x'));
    for (int i = 0; i < 3; ++i)
      EXPECT_EQ(settings.check_value(i), c.result) << i << " " << c.length;
  }
  settings.sysconfed[0].item = 3;  // no such item
  settings.FillConf();
  EXPECT_EQ(settings.check_value(0), 1);
}

TEST(Units, DegreesMinutesSeconds) {
  const struct {
    double dms, degrees;
  } cases[] = {{45.3, 45.5},   {30.1545, 30.2625}, {10.3, 10.5},
               {-10.3, -10.5}, {10.06, 10.1},      {0, 0}};
  for (const auto& c : cases) {
    EXPECT_NEAR(getdeg(c.dms), c.degrees, 1e-12);
    EXPECT_NEAR(getdms(c.degrees), c.dms, 1e-12);
  }
  EXPECT_NEAR(getdeg(10.59999999999), 11.0, 1e-9);
  EXPECT_NEAR(getdeg(10.5999999999), 11.0111111, 1e-6);
  EXPECT_NEAR(getdms(10.9999999999999), 11.0, 1e-12);
}

TEST(Units, ShownAnglesCarryFullSecondsAndMinutes) {
  static UnitModes modes;
  modes.angle_format = 2;
  set_unit_source([] { return modes; });
  const struct {
    double degrees;
    int decimals;
    const char* shown;
  } cases[] = {{44.99999, 2, "45.00"},       {44.99999, 4, "45.0000"},
               {44.99999, 6, "44.595996"},   {-44.99999, 3, "-45.000"},
               {10.516, 2, "10.31"},         {10.516, 4, "10.3058"},
               {29.99, 1, "30.0"},           {44.6, 0, "45"},
               {30.2625, 4, "30.1545"},      {359.999, 4, "359.5956"},
               {44.9999999, 6, "45.000000"}, {-0.00001, 4, "0.0000"}};
  for (const auto& c : cases)
    EXPECT_EQ(user_value_text(kAngle, getdms(c.degrees), 0, c.decimals), c.shown);
  modes.angle_format = 1;
  EXPECT_EQ(user_value_text(kAngle, 44.5996, 0, 2), "44.60");
  set_unit_source(nullptr);
}

TEST(Units, BetweenSystemAndOperator) {
  static UnitModes modes;
  set_unit_source([] { return modes; });
  const struct {
    UnitModes modes;
    int kind;
    double system, user;
  } both_ways[] = {{{1, 1, 1, 0}, kLength, 25.4, 1},
                   {{0, 1, 1, 0}, kLength, 25.4, 25.4},
                   {{0, 1, 1, 0}, kAngle, CCDEGTORAD * 90, 90},
                   {{0, 2, 1, 0}, kAngle, CCDEGTORAD * 45.5, 45.3},
                   {{0, 0, 1, 0}, kAngle, 1.5, 1.5},
                   {{0, 1, 1, 1}, kTemperature, 20, 68},
                   {{1, 1, 1, 0}, kPercent, 0.5, 0.5}};
  for (const auto& c : both_ways) {
    modes = c.modes;
    double value = c.system;
    UserAxis(c.kind, value);
    EXPECT_NEAR(value, c.user, 1e-12) << c.kind;
    SystemAxis(c.kind, value);
    EXPECT_NEAR(value, c.system, 1e-12) << c.kind;
  }
  // Angles that commands want in degrees, whatever the operator types.
  const struct {
    UnitModes modes;
    int kind;
    double typed, degrees;
  } typed[] = {{{0, 1, 2, 0}, kAngleFirst, 30, 30},
               {{0, 1, 2, 0}, kAngleSecond, 30.3, 30.5},
               {{0, 0, 2, 0}, kAngleFirst, CCDEGTORAD * 30, 30}};
  for (const auto& c : typed) {
    modes = c.modes;
    double value = c.typed;
    ArgumentUnits(c.kind, value);
    EXPECT_NEAR(value, c.degrees, 1e-12);
  }
  double share = 0.25;
  EXPECT_EQ(GetUserUnits(kPercent, share), 0);
  EXPECT_EQ(share, 25);
  ArgumentUnits(kPercent, share);
  EXPECT_EQ(share, 0.25);
  EXPECT_EQ(GetUserUnits(7, share), kErrBadRequest);
  EXPECT_EQ(share, 0.25);
  set_unit_source(nullptr);
}

}  // namespace
}  // namespace qt7
