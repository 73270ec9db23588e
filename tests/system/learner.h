// The operator in the measuring program's window, whoever has started it: he keys in, presses
// buttons and the icons of the shipped pages, and touches the part by hand.
#pragma once
#include <functional>
#include <regex>
#include <sstream>

#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/vector_matrix.h"
#include "sim/operator/hands.h"
#include "tests/support/pictures.h"
#include "tests/system/followed_journal.h"
#include "tests/system/pressing.h"
#include "tests/system/running_system.h"

namespace qt7::test {

using Places = std::vector<std::string>;

// With single blanks and without empty lines.
inline std::string tidied(const std::string& text) {
  return std::regex_replace(std::regex_replace(text, std::regex(" +"), " "),
                            std::regex(" ?\r?\n[ \r\n]*"), "\n");
}

class Learner {
 public:
  // Lets events happen at the simulated machine, once it has been told what the window wants.
  using AtMachine = std::function<void(const std::string& events)>;

  Learner(const PrivateTree& tree, sim::Hands& hands, FollowedJournal& followed,
          AtMachine at_machine)
      : journal(followed), tree_(tree), hands_(hands), at_machine_(std::move(at_machine)) {}

  // Until the screen's buttons act; what it asks. Other questions on the way are passed over.
  std::string await(const std::string& screen, const std::string& with_text = "") {
    JournalEntry entry;
    std::string passed;
    EXPECT_TRUE(wait_for([&] {
      while (journal.read_journal(entry)) {
        if (entry.screen == screen && entry.text.find(with_text) != std::string::npos) return true;
        passed += entry.screen + ": " + entry.text + "\n";
      }
      return false;
    })) << "no question "
        << screen << " with \"" << with_text << "\", but\n"
        << passed;
    return entry.text;
  }
  void await_sight(const char* part, bool seen = true) {
    EXPECT_TRUE(wait_for([&] {
      journal.answer_usual_questions();
      return hands_.sees(part) == seen;
    })) << part;
  }
  void press(const char* button) {
    EXPECT_TRUE(wait_for([&] { return hands_.press(button); })) << button;
  }
  void strike(const char* part, const char* key) {
    EXPECT_TRUE(wait_for([&] { return hands_.strike_key(part, key); })) << part;
  }
  void fill(const std::string& field, const std::string& text) {
    press(field.c_str());  // for the keyboard's focus
    EXPECT_TRUE(hands_.fill(field, text)) << field;
  }
  void press_until_seen(const char* button, const char* part, bool seen = true) {
    test::press_until_seen(hands_, button, part, seen,
                           [this] { journal.answer_usual_questions(); });
  }

  // A line on the keyboard page. `learn` is for those that open no screen.
  void key_in(const std::string& line) {
    if (!std::exchange(has_keyboard, true)) press_until_seen("mainKEY", "keyIN"), await("keyboard");
    EXPECT_TRUE(wait_for([&] { return hands_.type("keyIN", line); })) << line;
  }
  void learn(const std::string& line) {
    key_in(line);
    EXPECT_EQ(await("keyboard"), "OK") << line;
  }

  // What a step has written to the SCREEN covers the page when the step ends.
  std::string read_written_text() {
    const std::string text = await("msg_manage");
    press("msgOK");
    await_sight("msgOK", false);
    return text;
  }

  // The measure screen tells "2 of 4" whenever it is ready for the operator.
  void await_hits(int taken) { await("measure", std::to_string(taken) + " of "); }
  // "X Y Z  I J K": from there in that direction, in the part's own coordinates.
  void touch(const std::string& where, const char* in = "part ") {
    at_machine_("touch " + (in + by_joystick(where)) + "\n");
  }
  // On a measure screen that has `before` hits; each is counted before the next is taken.
  void touch_all(const Places& places, int before = 0) {
    for (const std::string& where : places) touch(where), await_hits(++before);
  }

  // For a point, before its hit: a direction that no hand keeps.
  void take_off_the_ball_along(const std::string& feature) {
    press("measPROBECOMP");
    await_sight("measWKPLAN");
    fill("measWKPLAN", feature);
  }

  // The shipped pages, from left to right.
  enum Page {
    kTips,
    kAlignment,
    kMeasuring,
    kConstructing,
    kReporting,
    kFlow,
    kScans,
    kCad,
    kPlots
  };
  static constexpr const char* kPages[] = {"TIPS",      "ALIGNMENT", "MEASURING",
                                           "CONSTRUCT", "REPORTING", "FLOW",
                                           "SCANS",     "MODELS",    "PLOTS"};

  void show_page(Page page) {
    press_until_seen(("menu_B" + std::to_string(page)).c_str(), kPages[page]);
  }
  // Its place is that of its line in the page's file.
  std::string icon(const std::string& page, const char* macro) const {
    std::istringstream lines(tree_.read("/u/qt7/def_data/macro/english/" + page + ".PAG"));
    int place = 0;
    for (std::string line; std::getline(lines, line) && !line.starts_with(macro);)
      place += !line.starts_with('!');
    return "pageICON" + std::to_string(place);
  }
  void press_icon(const std::string& page, const char* macro, const char* opens) {
    press_until_seen(icon(page, macro).c_str(), opens);
  }
  void choose(Page page, const char* macro, const char* opens) {
    show_page(page);
    press_icon(kPages[page], macro, opens);
  }

  void jog(const std::string& where) { at_machine_("jog " + where + "\n"), at_machine_(""); }
  void learn_move_to(const std::string& where) {
    choose(kMeasuring, "MOVES", "MOVES");
    press_icon("MOVES", "MEAS_MOVE", "autoOK");
    await("move_manage");
    jog(where);
    press("autoOK");
    await_sight("autoOK", false);
  }
  void show_the_machine(const Places& places, const char* in = "part ", int taken = 0) {
    await("point_manage", std::to_string(taken) + " of");
    for (const std::string& where : places) {
      touch(where, in);
      await("point_manage", std::to_string(++taken) + " of");
    }
  }
  void let_it_measure() {
    await("exec_manage");
    press("autoEXEC");
    await("measure");
  }

  // A circle's centre lies in its work plane.
  void leave_out_z() {
    await("res_entry");
    press("resAXES0"), press("menuITEM2"), press("menuOK");
  }
  // In the plane, beside the coordinates.
  void report_the_angle() {
    await("res_entry");
    press("resMODE"), press("menuITEM3"), press("menuOK");
    press("resAXES0"), press("menuITEM4"), press("menuOK");
  }
  enum Axis { X, Y, Z, V = 4, D = 12 };
  struct Limits {
    int axis;
    std::string nominal, upper, lower = "";
  };
  // Gives the preview.
  std::string tolerate(const std::vector<Limits>& rows, const char* picture_name = nullptr) {
    await("res_entry");
    press("resNOMINAL");
    await("tol_entry");
    for (const auto& [axis, nominal, upper, lower] : rows) {
      const auto typed = [&](const std::string& text) { return axis == V ? text : in_unit(text); };
      fill(format_text("tolNORM-%d", axis), typed(nominal));
      fill(format_text("keyinLOWER-%d", axis), typed(lower));
      fill(format_text("keyinUPPER-%d", axis), typed(upper));
    }
    if (picture_name) picture(picture_name);
    press("tolOK");
    return await("res_entry");
  }
  void end_program() {
    choose(kFlow, "FL_END", "aOK");
    await("inputscreen");
    press("aOK");
  }

  // What a drawing in millimetres says, as one in the station's unit would.
  std::string in_unit(const std::string& millimetres) const {
    char* end = nullptr;
    const double value = std::strtod(millimetres.c_str(), &end);
    if (!in_inches || *end || millimetres.empty()) return millimetres;
    return format_text("%.4f", value / 25.4);
  }

  FollowedJournal& journal;
  bool has_keyboard = false;
  bool in_inches = false;
  bool leans = false;  // pushes the joystick only roughly square to the surface

 private:
  // Each touch leans another way by 6 degrees, and begins 3 mm beside its place.
  std::string by_joystick(const std::string& where) {
    if (!leans) return where;
    Vec3 from, way;
    std::istringstream(where) >> from[0] >> from[1] >> from[2] >> way[0] >> way[1] >> way[2];
    way = (1 / length(way)) * way;
    const Vec3 across = std::abs(way[2]) > 0.9 ? Vec3{1, 0, 0} : Vec3{0, 0, 1};
    const Vec3 side = cross(way, across), up = cross(side, way);
    const double turn = 2.4 * touches_++;
    const Vec3 aside = std::cos(turn) * side + std::sin(turn) * up;
    from = from + 3.0 * aside, way = way - 0.105 * aside;
    return format_text("%.3f %.3f %.3f  %.5f %.5f %.5f", from[0], from[1], from[2], way[0], way[1],
                       way[2]);
  }

  int touches_ = 0;
  const PrivateTree& tree_;
  sim::Hands& hands_;
  AtMachine at_machine_;
};

}  // namespace qt7::test
