// The password table and the controller's parameter files.
#include "qt7/foundation/settings/access_table.h"
#include "qt7/foundation/settings/controller_parameters.h"
#include "tests/shell/at_the_shell.h"

namespace qt7::qyd {
namespace {

constexpr const char* kTable = "/u/qt7/sys_data/files/password.bin";

using Passwords = AtTheShell;

TEST_F(Passwords, EachLevelAcceptsItsOwnAndTheManagers) {
  PWbin table;
  ASSERT_EQ(ReadPWfile(table), TableState::kSound);
  EXPECT_FALSE(AccessRights().level_to_ask_for(right::kEditText));
  EXPECT_TRUE(AccessRights().accept(right::kPasswords, "JQ9"));
  const char* typed[] = {"op", "Prog", "boss456789", "KOLMARTEX"};
  for (int level = 0; level < kServiceLevel; ++level) table.password[level] = typed[level];
  table.password[kServiceLevel] = "changed";
  for (int n = 1; n <= 3; ++n) table.levels[n] = 1 << (n - 1), table.ask_mode[n] = 7;
  table.levels[right::kServoTest] = 0;
  table.levels[51] = 3, table.ask_mode[51] = kAskOnce;
  ASSERT_EQ(WritePWfile(table), 0);
  EXPECT_THAT(tree.read(kTable), testing::Not(testing::HasSubstr("Prog")));

  AccessRights rights;
  for (const auto& [function, accepted] :
       {std::pair{1, "1110"}, {2, "0110"}, {3, "0010"}, {21, "0011"}, {4, "1111"}, {70, "1111"}})
    for (int level = 0; level < kAccessLevels; ++level)
      EXPECT_EQ(rights.accept(function, typed[level]), accepted[level] == '1') << function << level;
  EXPECT_FALSE(rights.accept(2, "prog"));

  password_init();
  EXPECT_FALSE(access_rights().accept(51, "op"));
  EXPECT_TRUE(access_rights().accept(51, "Prog"));
  EXPECT_FALSE(access_rights().level_to_ask_for(51));
  password_init();
  EXPECT_EQ(access_rights().level_to_ask_for(51), kProgrammerLevel);
}

TEST_F(Passwords, ADamagedTableAsksForTheServicePasswordAndAMissingOneForNone) {
  tree.write(kTable, tree.read(kTable).substr(0, 671));
  AccessRights rights;
  for (const char* wrong : {"", "?", "JQ9"}) EXPECT_FALSE(rights.accept(right::kPasswords, wrong));
  EXPECT_TRUE(rights.accept(right::kPasswords, "KOLMARTEX"));
  EXPECT_TRUE(rights.level_to_ask_for(right::kExecute));

  std::filesystem::remove(tree("/u/qt7/sys_data/files/passwords.txt"));
  EXPECT_FALSE(AccessRights().accept(right::kExecute, ""));
  PWbin table;
  ReadPWfile(table);
  EXPECT_NE(WritePWfile(table), 0);

  std::filesystem::remove(tree(kTable));
  EXPECT_FALSE(AccessRights().level_to_ask_for(right::kPasswords));
}

class ParameterFiles : public AtTheShell {
 protected:
  void define(std::string_view types, std::vector<int32_t> slots, int32_t choices = 2) {
    std::vector<CtlParamDef> records(types.size());
    for (std::size_t n = 0; n < types.size(); ++n)
      records[n].slot = slots[n], records[n].type = types[n], records[n].choices = choices;
    tree.write(kParameterDefinitions,
               {reinterpret_cast<char*>(records.data()), records.size() * 256});
  }
  ControllerParameters parameters;
};

TEST_F(ParameterFiles, WordsStandInTheOrderOfTheirSlots) {
  ASSERT_EQ(parameters.load(1, 'g'), "");
  ASSERT_EQ(parameters.definitions.size(), 160u);
  EXPECT_EQ(parameters.label_of(parameters.definitions[38]), "Counts per millimetre");

  define("IIA", {2, 0, 1});
  ASSERT_EQ(parameters.load(1, 'e'), "");
  EXPECT_EQ(parameters.ReadSysParamFile(), 0);
  parameters.slots[2].whole = 7, parameters.slots[0].whole = -8, parameters.slots[1].whole = 9;
  ASSERT_EQ(parameters.WriteSysParamFile(), 1);
  EXPECT_EQ(tree.read("/u/qt7/sys_data/files/syspar.asc"), "-8\n0\n7\n");
  EXPECT_EQ(tree.read(kParameterWords), std::string("\xF8\xFF\xFF\xFF\0\0\0\0\7\0\0\0", 12));
  ASSERT_EQ(parameters.ReadSysParamFile(), 1);
  EXPECT_EQ(parameters.definitions[0].value[0], 7);
}

TEST_F(ParameterFiles, ChoicesTakeNoLineOfTheConstants) {
  define("DTHI", {0, 1, 2, 3});
  tree.write(kBrandConstants, "1.5\r\nABC\r\n42\r\n");
  ASSERT_EQ(parameters.load(3, 'e'), "");
  ASSERT_EQ(parameters.ReadSysParamFile(), 1);
  EXPECT_EQ(parameters.displines, 2);
  ASSERT_EQ(parameters.WriteSysParamFile(), 1);
  EXPECT_EQ(tree.read(kBrandConstants), "1.50000000000000E+00\nABC\n42\n");
}

TEST_F(ParameterFiles, ABadDefinitionIsNamedAndNothingIsWritten) {
  define("II", {0, 2});
  EXPECT_THAT(parameters.load(1, 'e'), testing::HasSubstr("definition 1"));
  define("T", {0}, 10);
  EXPECT_THAT(parameters.load(1, 'e'), testing::HasSubstr("choices 10"));
  EXPECT_EQ(parameters.WriteSysParamFile(), 0);
  EXPECT_FALSE(tree.exists(kParameterWords));
}

}  // namespace
}  // namespace qt7::qyd
