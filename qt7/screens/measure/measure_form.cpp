#include "qt7/screens/measure/measure_form.h"

#include <Xm/Xm.h>

#include <array>
#include <bit>
#include <string>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/link/controller.h"
#include "qt7/screens/common/readout.h"

namespace qt7 {
namespace {

constexpr WidgetRow kParts[] = {
    {"", "MeasScreen", kPlain},
    {"measTITLEframe", "MeasTitle", kAction},
    {"measTITLEframe.measTITLE", "MeasTitle", kAction},
    {"measICON"},
    {"measUNITS"},
    {"measMODE"},
    {"measOFFLINE"},
    {"measPROBECOMP"},
    {"measTIPNAME", "MeasScreen", kPlain},
    {"measTOOLNAME", "MeasScreen", kPlain},
    {"geomframe", "MeasWorkArea", kPlain},
    {"geomframe.geomform", "MeasWorkArea", kPlain},
    {"geomframe.geomform.geomINSTRUCT", "MeasInstruction", kPlain},
    {"geomframe.geomform.geomTAKENLABEL", "MeasWorkArea", kPlain},
    {"geomframe.geomform.geomREQUIREDLABEL", "MeasWorkArea", kPlain},
    {"geomframe.geomform.geomTAKEN", "MeasPointCt", kNotice},
    {"geomframe.geomform.geomREQUIRED", "MeasPointCt", kNotice},
    {"scanframe", "MeasWorkArea", kPlain},
    {"scanframe.scanform", "MeasWorkArea", kPlain},
    {"scanframe.scanform.scanTAKENLABEL", "MeasWorkArea", kPlain},
    {"scanframe.scanform.scanTAKEN", "MeasPointCt", kNotice},
    {"measLABELform", "MeasScreen", kPlain},
    {"measLABELform.measLABELLABEL", "MeasScreen", kPlain},
    {"measLABELform.measLABEL", "KeyinField", kPaper},
    {"measSTDPLANEbox", "MeasScreen", kPlain},
    {"measSTDPLANEbox.measSTDPLANE0", "MeasScreen", kPlain},
    {"measSTDPLANEbox.measSTDPLANE1", "MeasScreen", kPlain},
    {"measSTDPLANEbox.measSTDPLANE2", "MeasScreen", kPlain},
    {"measWKPLANform", "MeasScreen", kPlain},
    {"measWKPLANform.measWKPLANLABEL", "MeasScreen", kPlain},
    {"measWKPLANform.measWKPLANDISP", "MeasScreen", kPlain},
    {"measWKPLANform.measWKPLAN", "KeyinField", kPaper},
    {"measWKPLANform.measWKPLANRECALL", "RecallPB", kAction, "MEAS_LIST.ICN", 1216},
    {"measREFLENform", "MeasScreen", kPlain},
    {"measREFLENform.measREFLENLABEL", "MeasScreen", kPlain},
    {"measREFLENform.measREFLEN", "KeyinField", kPaper},
    {"measTEXTlabel", "MeasScreen", kPlain},
    {"measTEXTframe", "MeasScreen", kPlain},
    {"measTEXTframe.measTEXTSW", "MeasScreen", kPlain},
    {"measTEXTframe.measTEXTSW.measTEXT", "KeyinField", kPaper},
    {"measCOUNTERframe", "Counters", kNotice},
    {"measCOUNTERframe.measCOUNTERform", "Counters", kNotice},
    {"measCMDS", "Toolbar", kFrame},
    {"measCMDS.MEAS_ESC", "Escape", kNo, "ESC.ICN"},
    {"measCMDS.MEAS_HELP", "Help", kAction, "HELP.ICN"},
    {"measCMDS.MEAS_RESET", "MEAS_RESET", kAction, "RESET.ICN", 1400},
    {"measCMDS.MEAS_CLEAR", "MeasClear", kAction, "MEAS_CLEAR.ICN", 650, 651},
    {"measCMDS.MEAS_TIP", "MeasButton", kAction, "MEAS_TIP.ICN", 1401},
    {"measCMDS.MEAS_HIT", "MeasHit", kAction, "MEAS_HIT.ICN", 1402, 1403},
    {"measCMDS.MEAS_MOVE", "MeasButton", kAction, "MEAS_MOVE.ICN", 1404},
    {"measCMDS.MEAS_RECALL", "MeasButton", kAction, "MEAS_RECA.ICN", 1405},
    {"measCMDS.MEAS_SUBS", "MeasButton", kAction, "MEAS_SUBS.ICN", 1406},
    {"measCMDS.MEAS_OK", "OK", kYes, "OK.ICN"},
    {"scanCMDS", "Toolbar", kFrame},
    {"scanCMDS.SCAN_ESC", "Escape", kNo, "ESC.ICN"},
    {"scanCMDS.SCAN_HELP", "Help", kAction, "HELP.ICN"},
    {"scanCMDS.SCAN_RESET", "MEAS_RESET", kAction, "RESET.ICN", 1400},
    {"scanCMDS.SCAN_CLEAR", "MeasClear", kAction, "MEAS_CLEAR.ICN", 650, 651},
    {"scanCMDS.SCAN_1", "MeasButton", kAction, "SCAN_1.ICN", 1407},
    {"scanCMDS.SCAN_2", "MeasHit", kAction, "MEAS_HIT.ICN", 1402, 1403},
    {"scanCMDS.SCAN_3", "MeasButton", kAction, "SCAN_3.ICN", 1408},
    {"scanCMDS.SCAN_4", "MeasButton", kAction, "MEAS_RECA.ICN", 1405},
    {"scanCMDS.SCAN_5", "MeasButton", kAction, "MEAS_SUBS.ICN", 1406},
    {"scanCMDS.SCAN_OK", "OK", kYes, "OK.ICN"},
};

constexpr struct {
  const char* part;
  int text;
} kCaptions[] = {{"geomTAKENLABEL", 180}, {"scanTAKENLABEL", 180},  {"geomREQUIREDLABEL", 76},
                 {"measSTDPLANE0", 181},  {"measSTDPLANE1", 182},   {"measSTDPLANE2", 183},
                 {"measLABELLABEL", 184}, {"measREFLENLABEL", 186}, {"measTEXTlabel", 187}};

constexpr int kButtons = 10;

// Macros may give a button with an icon another one.
struct ButtonRow {
  const char *name, *icon = "", *macro = nullptr;
};
struct AreaDesign {
  const char *frame, *toolbar, *taken;
  ButtonRow buttons[kButtons];  // in the order of their bits
};
constexpr AreaDesign kDesigns[] = {{"geomframe",
                                    "measCMDS",
                                    "geomTAKEN",
                                    {{"MEAS_ESC"},
                                     {"MEAS_HELP"},
                                     {"MEAS_RESET"},
                                     {"MEAS_CLEAR"},
                                     {"MEAS_TIP", "MEAS_TIP.ICN", "MEAS_TIP"},
                                     {"MEAS_HIT", "MEAS_HIT.ICN"},
                                     {"MEAS_MOVE", "MEAS_MOVE.ICN", "MEAS_MOVE"},
                                     {"MEAS_RECALL", "MEAS_RECA.ICN", "MEAS_RECA"},
                                     {"MEAS_SUBS", "MEAS_SUBS.ICN"},
                                     {"MEAS_OK"}}},
                                   {"scanframe",
                                    "scanCMDS",
                                    "scanTAKEN",
                                    {{"SCAN_ESC"},
                                     {"SCAN_HELP"},
                                     {"SCAN_RESET"},
                                     {"SCAN_CLEAR"},
                                     {"SCAN_1", "SCAN_1.ICN", "SCAN_1"},
                                     {"SCAN_2", "MEAS_HIT.ICN"},
                                     {"SCAN_3", "SCAN_3.ICN", "SCAN_3"},
                                     {"SCAN_4", "MEAS_RECA.ICN", "SCAN_4"},
                                     {"SCAN_5", "MEAS_SUBS.ICN"},
                                     {"SCAN_OK"}}}};

struct Toolbar {
  ButtonGroup gid = {.sensitive = 0};
  std::array<MacroButton, kButtons> own;
  std::array<MacroButton*, kButtons> buttons = {};  // its own, or those that macros can set
  MacroButton& operator[](MeasureButton bit) { return *buttons[std::countr_zero(uint32_t{bit})]; }
};

struct MeasureForm {
  Form form;
  Toolbar toolbars[2];  // by `acquires`
  std::function<void(MeasureButton)> action;
  bool buttons_act = false;
} screen;

MeasureButton bit_of(int place) { return static_cast<MeasureButton>(1u << place); }

void attach_buttons(int area, std::array<MacroButton*, 5> of_macros) {
  constexpr int kFirstOfMacros = std::countr_zero(uint32_t{kMeasTip});
  Toolbar& bar = screen.toolbars[area];
  for (int i = 0; i < kButtons; ++i) {
    const std::size_t place = i - kFirstOfMacros;
    bar.buttons[i] = place < of_macros.size() ? of_macros[place] : &bar.own[i];
    bar.buttons[i]->attach(screen.form[kDesigns[area].buttons[i].name], bar.gid, bit_of(i));
  }
}

void bind(Toolbar& bar, MeasureButton bit, const char* macro) {
  bar[bit].set_action([bit](const std::string&) { screen.action(bit); });
  if (macro) (void)bar[bit].set(macro);
}

Toolbar& toolbar() { return screen.toolbars[acquires()]; }

}  // namespace

void create_measure_form() {
  const Form& form = screen.form = Form(main_part("mFORM"), "measFORM", kParts);
  // On a small screen a window manager takes the text's room. One line fits above lower counters.
  constexpr int kCounters = 96;
  if (usable_height() < scaled(kLayoutHeight))
    XtVaSetValues(form["measCOUNTERform"], XmNheight, scaled(kCounters), nullptr);
  name_module_form(ModuleForm::kMeasure, form.widget());
  for (const auto& row : kCaptions) LabelSetString(form[row.part], GetTextPtr(kText20, row.text));
  ScreenValues& set = screen_values();
  attach_buttons(0,
                 {&set.MEAS_TIP, &set.MEAS_HIT, &set.MEAS_MOVE, &set.MEAS_RECALL, &set.MEAS_SUBS});
  attach_buttons(1, {&set.SCAN[0], &set.SCAN[1], &set.SCAN[2], &set.SCAN[3], &set.SCAN[4]});
}

const Form& measure_form() { return screen.form; }
bool acquires() { return D1 && (D1->type & kAcquires); }

void EEconfig_set() {
  for (const bool shown : {false, true}) {
    const AreaDesign& design = kDesigns[acquires() == shown];
    manage(screen.form[design.frame], shown);
    manage(screen.form[design.toolbar], shown);
  }
}

void bind_buttons(const std::function<void(MeasureButton)>& action) {
  screen.action = action;
  for (const int area : {0, 1})
    for (int i = 0; i < kButtons; ++i) {
      const ButtonRow& row = kDesigns[area].buttons[i];
      bind(screen.toolbars[area], bit_of(i), row.macro);
      (void)screen.toolbars[area].buttons[i]->set_icon(row.icon);
    }
  const bool random_hits = without_controller() && (XdvName & kLearnWithoutController);
  if (IsTTP() && !random_hits) bind(screen.toolbars[1], kMeasHit, "SCAN_2");
}

void bind_hit_button(const char* macro) { bind(screen.toolbars[0], kMeasHit, macro); }

void enable_macro_buttons() {
  for (Toolbar& bar : screen.toolbars)
    for (MacroButton* button : bar.buttons) (void)button->set("TRUE");
}

bool is_offered(MeasureButton bit) { return toolbar().gid.managed & bit; }

void let_buttons_act(bool on) {
  screen.buttons_act = on;
  for (Toolbar& bar : screen.toolbars) CmdsSensitive(bar.gid, ~0u, on ? ~0u : 0);
}

Widget button_widget(MeasureButton bit) { return toolbar()[bit].widget(); }

void show_measure_button(MeasureButton bit, bool on) {
  toolbar()[bit].manage(on);
  let_buttons_act(screen.buttons_act);  // that has switched the whole group on
}

void show_hits_taken(int hits) { show_hit_count(screen.form[kDesigns[acquires()].taken], hits); }

}  // namespace qt7
