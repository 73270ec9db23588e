#include "qt7/screens/correct/step_settings.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <string>
#include <vector>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/screens/common/toggles.h"

namespace qt7 {
namespace {

constexpr int kLongestDelay_s = 9;

// Runs of texts. Stop toggle i stands for bit i of the stop classes.
struct Texts {
  int first, count;
};
constexpr Texts kStops{780, 9}, kLearnScreens{790, 3}, kConfirmations{794, 2};

constexpr WidgetRow kParts[] = {
    {"xstepCHANGELABEL", "StepScreen", kPlain},
    {"xstepCHANGEBUTTONS", "StepScreen", kPlain},
    {"xstepCHANGE_DelayLabel", "StepScreen", kPlain},
    {"xstepCHANGE_DelayValue", "LLF", kPaper},
    {"xstepCHANGE_DelayMinus", "StepDelayPB", kAction, "HELP_LESS.ICN", 778},
    {"xstepCHANGE_DelayPlus", "StepDelayPB", kAction, "HELP_MORE.ICN", 779},
    {"xstepCHANGEMODINSLABEL", "StepScreen", kPlain},
    {"xstepCHANGEMODINSARGS", "StepScreen", kPlain},
    {"xstepCHANGEMODINSCONFIRM", "StepScreen", kPlain},
};
constexpr struct {
  const char* name;
  int text;
} kLabels[] = {
    {"xstepCHANGELABEL", 776}, {"xstepCHANGE_DelayLabel", 777}, {"xstepCHANGEMODINSLABEL", 789}};

Form form;
bool StepConfirm = true;

void add_toggles(const char* box, const char* name, Texts texts, void (*changed)(int, bool)) {
  for (int i = 0; i < texts.count; ++i)
    add_toggle(form[box], name + std::to_string(i), "StepScreen",
               GetTextPtr(kText20, texts.first + i), [i, changed](bool on) { changed(i, on); });
}

void STEP_Change(int bit, bool on) {
  SSM.stops = on ? SSM.stops | 1 << bit : SSM.stops & ~(1 << bit);
}

void STEP_LearnScreen(int choice, bool on) {
  if (on) SSM.arguments_mode = choice;
}

void STEP_Confirm(int choice, bool on) {
  if (on) StepConfirm = choice == 1;
}

void STEP_Delay(int more_s) {
  SSM.delay_s = std::clamp(SSM.delay_s + more_s, 0, kLongestDelay_s);
  LabelSetString(form["xstepCHANGE_DelayValue"], std::to_string(SSM.delay_s));
}

}  // namespace

void create_step_settings(Widget step_form) {
  form = Form(step_form, kParts);
  for (const auto& row : kLabels)
    show_fitted(form[row.name], GetTextPtr(kText20, row.text), kFont14);
  add_toggles("xstepCHANGEBUTTONS", "xstepSTOP", kStops, STEP_Change);
  add_toggles("xstepCHANGEMODINSARGS", "xstepARGS", kLearnScreens, STEP_LearnScreen);
  add_toggles("xstepCHANGEMODINSCONFIRM", "xstepCONFIRM", kConfirmations, STEP_Confirm);
  on_press(form["xstepCHANGE_DelayMinus"], [] { STEP_Delay(-1); });
  on_press(form["xstepCHANGE_DelayPlus"], [] { STEP_Delay(1); });
}

void reset_step_settings() {
  SSM.arguments_mode = 0;
  StepConfirm = true;
}

void show_stop_classes() {
  int bit = 0;
  for (Widget toggle : p_GetChildren(form["xstepCHANGEBUTTONS"]))
    XmToggleButtonSetState(toggle, (SSM.stops >> bit++) & 1, False);
}

void show_step_settings(bool with_changes) {
  show_stop_classes();
  STEP_Delay(0);
  p_RadioBoxSetIndex(form["xstepCHANGEMODINSARGS"], SSM.arguments_mode);
  p_RadioBoxSetIndex(form["xstepCHANGEMODINSCONFIRM"], StepConfirm);
  for (const char* name :
       {"xstepCHANGEMODINSLABEL", "xstepCHANGEMODINSARGS", "xstepCHANGEMODINSCONFIRM"})
    manage(form[name], with_changes);
}

bool step_asks_first() { return StepConfirm; }

}  // namespace qt7
