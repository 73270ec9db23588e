// A sitting in which the operator works with the shipped pages.
#pragma once
#include <sstream>

#include "tests/system/learn_sitting.h"

namespace qt7::test {

using Places = std::vector<std::string>;

class PageSitting : public LearnSitting {
 protected:
  enum Page { kTips, kAlignment, kMeasuring, kConstructing, kReporting, kFlow };
  static constexpr const char* kPages[] = {"TIPS",      "ALIGNMENT", "MEASURING",
                                           "CONSTRUCT", "REPORTING", "FLOW"};

  void show_page(Page page) {
    press_until_seen(("menu_B" + std::to_string(page)).c_str(), kPages[page]);
  }
  // Its place is that of its line in the page's file.
  void press_icon(const std::string& page, const char* macro, const char* opens) {
    std::istringstream lines(tree.read("/u/qt7/def_data/macro/english/" + page + ".PAG"));
    int place = 0;
    for (std::string line; std::getline(lines, line) && !line.starts_with(macro);)
      place += !line.starts_with('!');
    press_until_seen(("pageICON" + std::to_string(place)).c_str(), opens);
  }
  void choose(Page page, const char* macro, const char* opens) {
    show_page(page);
    press_icon(kPages[page], macro, opens);
  }

  void jog(const std::string& where) { at_machine("jog " + where + "\n"), at_machine(""); }
  void learn_move_to(const std::string& where) {
    choose(kMeasuring, "MOVES", "MOVES");
    press_icon("MOVES", "MEAS_MOVE", "autoOK");
    await("move_manage");
    jog(where);
    press("autoOK");
    await_sight("autoOK", false);
  }
  void show_the_machine(const Places& places, const char* in = "part ") {
    await("point_manage", "0 of");
    int taken = 0;
    for (const std::string& where : places) {
      at_machine("touch " + (in + where) + "\n");
      await("point_manage", std::to_string(++taken) + " of");
    }
  }
  void let_it_measure() {
    await("exec_manage");
    press("autoEXEC");
    await("measure");
  }
};

}  // namespace qt7::test
