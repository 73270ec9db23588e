// What the editors do to their files, without a window.
#include "ctlparmed/model.h"
#include "nomalign/model.h"
#include "pwadmin/model.h"
#include "qyd/station/port_table.h"
#include "sysconfed/model.h"
#include "tests/editors/installed.h"
#include "tests/support/full_disk.h"

namespace qt7::test {
namespace {

using namespace editor;
using testing::HasSubstr;
using testing::Not;

class Settings : public Installed {
 protected:
  Settings() { EXPECT_EQ(model.InitSysconfed(1), ""); }
  int row(int item) const {
    int n = 0;
    while (model.definition(n).item != item) ++n;
    return n;
  }
  SettingsModel model;
};

TEST_F(Settings, OnlyWhatWasEditedChanges) {
  constexpr int kSphere = 27, kTip = 23;
  std::string expected = tree.read(kSettingsPath);
  model.text(row(kTip)) = "6";  // still in millimetres
  EXPECT_EQ(model.unit_warning(), "");
  EXPECT_EQ(model.range(row(kSphere)), "[0.00000, 500.00000] mm");
  model.choose(row(setting::kInch), 1);
  EXPECT_THAT(model.unit_warning(), HasSubstr("UNITS"));
  EXPECT_EQ(model.text(row(kSphere)), "0.98425");
  EXPECT_EQ(model.range(row(kSphere)), "[0.00000, 19.68504] inch");
  const std::vector<std::string> languages = model.choices(row(setting::kLanguage));
  EXPECT_EQ(languages.front(), "ENGLISH");
  EXPECT_EQ(std::ranges::count(languages, ""), std::ssize(languages) - 1);
  model.choose(row(setting::kLanguage), 6);  // whose texts aren't installed
  ASSERT_EQ(model.GetWidgetValues(), "");
  EXPECT_THAT(model.printout(),
              HasSubstr("Reference sphere: diameter                    =   0.984252 inch\n"));
  ASSERT_TRUE(model.save());
  const double six = 6;
  expected.replace(64 * kTip, 8, reinterpret_cast<const char*>(&six), 8);
  expected[64] = 1;
  EXPECT_EQ(tree.read(kSettingsPath), expected);
}

TEST_F(Settings, WhatIsNoValueIsRefusedUntilItIsCorrected) {
  model.choose(row(setting::kInch), 1);
  const struct {
    int item;
    const char *bad, *good;
  } cases[] = {{20, "1,5", "7"},
               {20, "abc", "1"},
               {20, "101", "100"},
               {20, "", "3"},
               {13, "nan", "0.5"},
               {23, "3.9371", "3.937"},
               {6, "../x", "OK.ICN"},
               {6, "NONE", "ESC.ICN"},
               {13, "0", "1"},
               {16, "0", "0.1"},
               {setting::kColourFile, "nosuch", "colors.QT7"},
               {setting::kScreenType, "15", "24"},
               {setting::kPaper, "A9", "A3"}};
  const std::string logo = "/u/qt7/def_data/icon/LOGO.ICN", before = tree.read(logo);
  for (const auto& [item, bad, good] : cases) {
    model.text(row(item)) = bad;
    EXPECT_NE(model.GetWidgetValues(), "") << bad;
    model.text(row(item)) = good;
    EXPECT_EQ(model.GetWidgetValues(), "") << good;
  }
  EXPECT_EQ(tree.read(logo), before);
  model.text(row(setting::kScreenType)) = "15";
  EXPECT_THAT(model.GetWidgetValues(), HasSubstr("Type of screen"));
  model.text(row(setting::kScreenType)) = "24";
  ASSERT_TRUE(model.save());
  EXPECT_EQ(tree.read(logo), tree.read("/u/qt7/def_data/icon/ESC.ICN"));
}

TEST_F(Settings, AFaultyDefinitionIsNamed) {
  std::string definitions = tree.read("/u/qt7/database/sysconfed.data");
  definitions[3 * sizeof(SysConfDef) + offsetof(SysConfDef, item) + 1] = 9;
  tree.write("/u/qt7/database/sysconfed.data", definitions);
  EXPECT_THAT(SettingsModel().InitSysconfed(1), HasSubstr("4: Company name"));
}

TEST_F(Installed, ACutFileCountsAsUnreadable) {
  const std::string settings = tree.read(kSettingsPath), words(4 * kFirstTableWord, '\1');
  for (const std::size_t size : {std::size_t{0}, std::size_t{100}, std::string::npos}) {
    tree.write(kSettingsPath, settings.substr(0, size));
    tree.write(kParameterWords, words.substr(0, size));
    SettingsModel model;
    ParametersModel parameters;
    ASSERT_EQ(model.InitSysconfed(1) + parameters.InitCtlparmed(1, 0), "");
    EXPECT_EQ(model.unreadable(), size != settings.npos) << size;
    EXPECT_EQ(parameters.unreadable(), size != words.npos) << size;
  }
}

TEST_F(Installed, ParametersAreWholeNumbersAndForeignConstantsAreNotSaved) {
  ParametersModel own;
  ASSERT_EQ(own.InitCtlparmed(1, 0), "");
  for (const char* bad : {"1,5", "abc", "4294967296"}) {
    own.text(4) = bad;
    EXPECT_THAT(own.collect(), HasSubstr("Register 3, X"));
  }
  own.text(4) = "255";
  ASSERT_EQ(own.collect(), "");
  EXPECT_THAT(own.printout(), HasSubstr("  5.  Register 3, X" + std::string(27, ' ') +
                                        " =        255                FF\n"));
  ASSERT_TRUE(own.save());
  EXPECT_EQ(word_at("syspar.bin", 16), 255);

  const std::string fitting = tree.read(kFiles + "syspar.asc");
  for (const std::string& text : {fitting + "1\n", "2.5E+00\n" + fitting.substr(2), fitting}) {
    tree.write(kBrandConstants, text);
    ParametersModel brand;
    ASSERT_EQ(brand.InitCtlparmed(kBrandController, 0), "");
    EXPECT_EQ(brand.save(), text == fitting);
    EXPECT_EQ(tree.read(kBrandConstants), text);
  }
}

TEST_F(Installed, TheServiceLevelStaysAndNobodyIsLockedOut) {
  PWbin table;
  ReadPWfile(table);
  table.levels[right::kDeleteFiles] = 8;
  table.levels[right::kLearn] = 6;
  ASSERT_EQ(WritePWfile(table), 0);
  AccessModel model;
  ASSERT_EQ(model.InitPwadmin(0), "");
  std::string& manager = model.rows[kManagerLevel].password.typed;
  manager = "ab-cd";
  EXPECT_THAT(model.collect(), HasSubstr("Manager"));
  manager = "abCd7";
  ASSERT_EQ(model.collect(), "");
  ASSERT_TRUE(model.save());
  ReadPWfile(table);
  EXPECT_EQ(table.password[kManagerLevel].str() + table.password[kOperatorLevel].str(), "abCd7JQ9");
  EXPECT_EQ(table.levels[right::kDeleteFiles], 8);
  EXPECT_EQ(table.levels[right::kLearn], 4);

  tree.write("/u/qt7/database/pw.txt", "1,0,0,70,S\r\n");
  EXPECT_THAT(AccessModel().InitPwadmin(0), HasSubstr("1,0,0,70,S"));
}

TEST_F(Installed, NominalsGoToTheNameShownAndNeverOverAnUnreadFile) {
  tree.write(kNominals + "GOOD", kSevenPoints);
  tree.write(kNominals + "BAD", "1\nMETRIC\n");
  tree.write(kNominals + "small", kSevenPoints);
  EXPECT_THAT(NominalModel::files(), testing::ElementsAre("BAD", "GOOD"));
  NominalModel model;
  ASSERT_EQ(model.load_texts(0), "");
  model.name = "good";
  ASSERT_EQ(model.load(), "");
  const NominalModel filled = model;
  for (const char* name : {"BAD", "../GOOD"}) {
    model.name = name;
    EXPECT_NE(model.load(), "");
    EXPECT_NE(model.save(), "");
  }
  EXPECT_EQ(tree.read(kNominals + "BAD"), "1\nMETRIC\n");

  model.name = "GOOD";
  model.next_unit();
  {
    const FullDisk full(10);
    EXPECT_NE(model.save(), "");
  }
  EXPECT_FALSE(model.load_loses_values());
  model.name = "bad";
  EXPECT_TRUE(model.load_loses_values());
  model.take_name_back();
  EXPECT_EQ(tree.read(kNominals + "GOOD"), kSevenPoints);
  ASSERT_EQ(model.save(), "");
  EXPECT_THAT(tree.read(kNominals + "GOOD"), AllOf(HasSubstr("\nENGLISH\n"), HasSubstr("\tL4\t")));

  model.name = "NEW";
  model.items = filled.items;
  std::copy_n(filled.rows[0], 3, model.rows[0]), std::copy_n(filled.rows[1], 2, model.rows[1]);
  model.rows[2][0] = filled.rows[2][0];
  ASSERT_EQ(model.save(), "");
  EXPECT_THAT(tree.read(kNominals + "NEW"), AllOf(HasSubstr("\tL3\t"), Not(HasSubstr("L4"))));
}

TEST_F(Installed, PortsThatWereNotTouchedStay) {
  const auto entry = [](const char* role, char type, int32_t line, const char* device,
                        const char* driver) {
    return PortEntry{.name = {role},
                     .connection = type,
                     .line = line,
                     .device = {device},
                     .driver = {driver},
                     .text = {}};
  };
  const PortEntry stored[kPortEntries] = {entry("GAUGE", 'S', 0x8bf, "/dev/ttyS7", ""),
                                          entry("OIT", 'S', 0x8be, "/dev/ttyS1", "VT100"),
                                          entry("SERVO", 'S', 0x8ac, "tty1", "VAREL"),
                                          entry("PRINTER", 'N', 5, "/temp/out", "dotprint"),
                                          entry("PLOTTER", 'S', 0x8bd, "/dev/ttyS2", "vecplot")};
  ASSERT_EQ(PORTwritecodes(stored), 0);
  qyd::PortTable table;
  ASSERT_EQ(table.ReadUartFile(), "");
  EXPECT_FALSE(table.is_cut());
  PortEntry& servo = table.rows[0].entry;
  EXPECT_EQ(servo.device, "/dev/null");
  servo.device = "ttyS0";
  EXPECT_EQ(table.first_misfit(), 0);
  servo.device = "/dev/serial/by-id/usb-converter-port0";
  servo.line = qyd::with_next_baud(qyd::with_next_size(servo.line));
  table.rows[5].entry.device = "";
  EXPECT_EQ(table.first_misfit(), -1);
  ASSERT_TRUE(table.SaveUart());

  const std::string saved = tree.read(kFiles + "uart.bin");
  ASSERT_EQ(saved.size(), 1680u);
  EXPECT_EQ(saved.substr(0, 2 * 168), std::string(reinterpret_cast<const char*>(stored), 2 * 168));
  const auto ports = whole_records<PortEntry>(saved);
  EXPECT_EQ(ports[2].line, 2237);
  EXPECT_EQ(ports[2].device, servo.device);
  EXPECT_EQ(std::pair(ports[3].connection, ports[3].line), std::pair('P', 0));
  EXPECT_EQ(ports[4].driver.str() + ports[4].connection, std::string(1, '\0'));

  tree.write(kFiles + "uart.bin", saved.substr(0, 400));
  qyd::PortTable cut;
  ASSERT_EQ(cut.ReadUartFile(), "");
  EXPECT_TRUE(cut.is_cut());

  std::filesystem::remove(tree(kFiles + "uart.bin"));
  qyd::PortTable first;
  ASSERT_EQ(first.ReadUartFile(), "");
  EXPECT_FALSE(first.is_cut());
  first.rows[0].entry.device = "/dev/ttyS0";
  ASSERT_TRUE(first.SaveUart());
  PortEntry made;
  EXPECT_GE(PORTgetcodes(first.rows[0].entry.name, made), 0);
  EXPECT_EQ(made.device, "/dev/ttyS0");
  EXPECT_EQ(made.line, 0x8bd);
}

}  // namespace
}  // namespace qt7::test
