// contourpad as its operator uses it.
#include <gmock/gmock.h>

#include "qt7/foundation/settings/access_table.h"
#include "sim/operator/hands.h"
#include "sim/operator/virtual_display.h"
#include "tests/support/pictures.h"
#include "tests/support/vocabulary.h"
#include "tests/system/running_system.h"

namespace qt7::test {
namespace {

const std::string kFolder = "/u/qt7/part/P/contour/";
const std::string kHead = "S = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE, OPEN\n",
                  kEnd = " MEAS/; 20, 0, 0\n SCAN/END;\n",
                  kScan = kHead + " MEAS/; 0, 0.123456, 0\n MEAS/; 10, 5, 0\n" + kEnd;

class Contourpad : public RunningSystem {
 protected:
  Contourpad() {
    copy_vocabulary(tree);
    copy_settings(tree);
    tree.write(kFolder + "S.NOM", kScan);
  }

  bool comes(const char* name) {
    return wait_for([&] { return hands.sees(name); });
  }
  // With the real pointer, which menus need.
  bool click(const std::string& name, int y) {
    const std::string command = "xdotool search --onlyvisible --name '^" + name +
                                "$' mousemove --window %1 10 " + std::to_string(y) + " click 1";
    return hands.sees(name) && std::system(command.c_str()) == 0;
  }
  bool edit_first_row() {
    constexpr int kInFirstRow = 47;  // on all screens
    return press_until(
        "numericArea", [&] { return hands.sees("cfgDialog"); }, kInFirstRow);
  }
  // A press that comes too soon after the last answer doesn't count, so it is repeated.
  template <typename Done>
  bool press_until(const char* button, Done done, int y = 10) {
    return wait_for([&] {
      if (!done() && click(button, y)) std::this_thread::sleep_for(std::chrono::milliseconds(300));
      return done();
    });
  }
  bool open(const char* button, const char* dialog) {
    return press_until(button, [&] { return hands.sees(dialog); });
  }
  bool close(const char* button, const char* dialog) {
    return press_until(button, [&] { return !hands.sees(dialog); });
  }
  bool choose(const char* menu, const char* entry) {
    return open(menu, entry) && close(entry, entry);
  }
  bool type(const char* field, const char* text) {
    std::this_thread::sleep_for(std::chrono::milliseconds(500));  // no second press
    return comes(field) && hands.type(field, text);
  }
  bool is_refused() { return comes("errDialog") && close("errDialogOK", "errDialog"); }
  bool delete_points(const char* first, const char* last) {
    return choose("Edit", "editDelete") && type("slineText", first) && type("elineText", last);
  }
  bool holds(const std::string& name, const std::string& text) {
    return wait_for([&] { return tree.read(kFolder + name) == text; });
  }

  sim::VirtualDisplay display;
  sim::Hands hands;
};

TEST_F(Contourpad, EditsAndSavesWithScreenshot) {
  const int pad = start("contourpad", {kFolder + "S.NOM"});
  ASSERT_TRUE(edit_first_row());
  picture("contourpad_point");
  ASSERT_TRUE(type("ptext0", "1,5") && is_refused());
  ASSERT_TRUE(type("ptext0", "1.654321") && wait_for([&] { return !hands.sees("cfgDialog"); }));
  ASSERT_TRUE(choose("Config", "configContour") && comes("configForm"));
  picture("contourpad_settings");
  ASSERT_TRUE(hands.press("closedTog") && close("configFormOK", "configForm"));
  ASSERT_TRUE(choose("Edit", "editInsert") && type("slineText", "4") && is_refused());
  picture("contourpad");
  EXPECT_EQ(tree.read(kFolder + "S.NOM"), kScan);

  const std::string edited =
      "S = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE, CLOSED\n"
      " MEAS/; 1.654321, 0.123456, 0\n MEAS/; 10, 5, 0\n" +
      kEnd;
  tree.write(kFolder + "OTHER.NOM", "another scan");
  ASSERT_TRUE(choose("File", "fileSaveAs") && type("slineText", "../X") && is_refused());
  ASSERT_TRUE(type("slineText", "other") && comes("replaceQuery"));
  EXPECT_EQ(tree.read(kFolder + "OTHER.NOM"), "another scan");
  ASSERT_TRUE(close("replaceQueryOK", "replaceQuery"));
  EXPECT_TRUE(holds("OTHER.NOM", edited));

  std::filesystem::rename(tree(kFolder), tree("/away"));
  ASSERT_TRUE(choose("File", "fileSave") && is_refused());
  std::filesystem::rename(tree("/away"), tree(kFolder));
  ASSERT_TRUE(choose("File", "fileSave"));
  EXPECT_TRUE(holds("S.NOM", edited));
  ASSERT_TRUE(open("File", "fileExit"));
  EXPECT_TRUE(press_until("fileExit", [&] { return ended(pad); }));
}

TEST_F(Contourpad, DeletesPointsAndShowsThemPolarWithScreenshot) {
  start("contourpad", {kFolder + "S.NOM"});
  ASSERT_TRUE(delete_points("3", "2") && is_refused());
  ASSERT_TRUE(delete_points("2", "4") && is_refused());
  ASSERT_TRUE(choose("Config", "configDisplay") && comes("displayForm"));
  picture("contourpad_display");
  ASSERT_TRUE(hands.press("rPhiTog") && close("displayFormOK", "displayForm"));
  picture("contourpad_polar");
  ASSERT_TRUE(delete_points("1", "2") && choose("File", "fileSave"));
  EXPECT_TRUE(holds("S.NOM", kHead + kEnd));
}

// A program may translate the drawing again while the editor is open.
TEST_F(Contourpad, AsksBeforeItReplacesWhatWasSavedMeanwhile) {
  start("contourpad", {kFolder + "S.NOM"});
  ASSERT_TRUE(delete_points("1", "1"));
  tree.write(kFolder + "S.NOM", "a new scan");
  ASSERT_TRUE(choose("File", "fileSave") && comes("replaceQuery"));
  EXPECT_EQ(tree.read(kFolder + "S.NOM"), "a new scan");
  ASSERT_TRUE(close("replaceQueryOK", "replaceQuery"));
  EXPECT_TRUE(holds("S.NOM", kHead + " MEAS/; 10, 5, 0\n" + kEnd));
  ASSERT_TRUE(delete_points("1", "1") && choose("File", "fileSave"));
  EXPECT_TRUE(holds("S.NOM", kHead + kEnd));
}

TEST_F(Contourpad, SavesOnlyForThoseWhoMay) {
  PWbin table;
  for (PasswordSlot& password : table.password) password = "other";
  table.password[kProgrammerLevel] = "right";
  std::filesystem::create_directories(tree("/u/qt7/sys_data/files"));
  table.levels[right::kEditContours] = 1 << kProgrammerLevel;
  table.ask_mode[right::kEditContours] = kAlwaysAsk;
  ASSERT_EQ(WritePWfile(table), 0);
  for (const std::string way : {"-r", "wrong", "right"}) {
    std::vector<std::string> arguments = {kFolder + "S.NOM"};
    if (way == "-r") arguments.push_back(way);
    const int pad = start("contourpad", arguments);
    ASSERT_TRUE(way == "-r" || (comes("text") && type("text", way.c_str())));
    ASSERT_TRUE(delete_points("1", "2") && open("File", "fileSave") && click("fileSave", 10));
    if (way == "right") {
      ASSERT_TRUE(holds("S.NOM", kHead + kEnd));
    }
    ASSERT_TRUE(open("File", "fileExit") && press_until("fileExit", [&] { return ended(pad); }));
    EXPECT_EQ(tree.read(kFolder + "S.NOM") == kScan, way != "right") << way;
  }
}

TEST_F(Contourpad, SaysWhyItCannotOpenAFileWithScreenshot) {
  tree.write(kFolder + "BAD", kHead + "MEAS 1\n" + kEnd);
  start("contourpad", {kFolder + "BAD"});
  ASSERT_TRUE(comes("errDialog"));
  picture("contourpad_fault");
  ASSERT_TRUE(is_refused() && choose("File", "fileOpen") && comes("fsbForm"));
  picture("contourpad_open");
  ASSERT_TRUE(type("Text", "S.NOM") && wait_for([&] { return !hands.sees("fsbForm"); }));
  EXPECT_TRUE(edit_first_row());
}

TEST_F(Contourpad, EndsWithoutItsTextsOrWithAnUnknownOption) {
  EXPECT_EQ(run("contourpad", {"-R"}), 1);
  std::filesystem::remove(tree("/u/qt7/database/eedcnt.txt"));
  const int pad = start("contourpad");
  ASSERT_TRUE(comes("fileErrorDialog"));
  EXPECT_TRUE(press_until("fileErrorDialogOK", [&] { return ended(pad); }));
}

}  // namespace
}  // namespace qt7::test
