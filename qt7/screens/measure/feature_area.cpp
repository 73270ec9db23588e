#include "qt7/screens/measure/feature_area.h"

#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/link/controller.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/machine_state.h"
#include "qt7/measure/qualification.h"
#include "qt7/screens/common/readout.h"
#include "qt7/screens/common/state_confirmation.h"
#include "qt7/screens/macro/recall_screen.h"
#include "qt7/screens/measure/completion.h"
#include "qt7/screens/measure/desk.h"
#include "qt7/screens/measure/fields.h"
#include "qt7/screens/measure/hits.h"
#include "qt7/screens/measure/measure_form.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/measure/probe_compensation.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr int kTouchText = 62, kThrowAwayText = 227, kRecogniseText = 1418, kQualifyText = 1419,
              kListedNames = 1600;
constexpr int kWithoutEscape = kStateWithoutMoves | kStateOk;

bool completion_is_due = false;
bool corrects = false;  // what OK has refused; only OK ends the feature then

// What is shown

void geom_dispInstruct() {
  std::string text = GetTextPtr(kText20, kTouchText) + " " + db_minor(D1->major, D1->minor);
  if (D1->minor == op::kGeomAfr) text = GetTextPtr(kText20, kRecogniseText);
  if (IsQualifyTip(D1->minor)) text = GetTextPtr(kText20, kQualifyText);
  if (D1->type & kFromMacro) text = format_text("[%2d] %s", NumFeat(0), text.c_str());
  show_fitted(measure_form()["geomINSTRUCT"], text, kFont24);
}

void geom_dispManage() {
  const bool tip = D1->type & kTipRecord;
  const bool probe_gives_hits = WriteManual() && IsTTP() && !without_controller();
  completion_is_due = corrects = false;
  geom_dispInstruct();
  show_hit_count(measure_form()["geomREQUIRED"], EE.required);
  geom_InitProbeComp();
  ConfigMEAS_HIT();
  show_measure_button(kMeasTip, !tip);
  show_measure_button(kMeasMove, true);
  show_measure_button(kMeasHit, !probe_gives_hits);
  show_measure_button(kMeasSubs, !tip && (D1->type & kFromMacro));
  show_measure_button(kMeasRecall, !tip);
}

// With one hit it is a point, with more a circle.
int geom_alt_point_circle() {
  const int32_t code = PointsRequested > 1 ? op::kGeomCircle : op::kGeomPoint;
  if (PointsRequested == 0 || code == D1->minor) return kOk;
  if (!is_own_frame()) return kOk;  // its name may be a variable that this macro doesn't know
  if (const int error = rebuild_record(code, kWithDefaults)) return error;
  if (const int error = EEpcd_get(false)) return error;
  if (const int error = do_pcd(*D1, {ValuesFrom::kRecord, InBuffer::kUpdate, OnScreen::kRedraw},
                               Interpret::kRunAndKeepHits, D1->major, D1->minor))
    return error;
  show_default_icon();
  ShowWorkPlane();
  return kOk;
}

// Those whose number of hits only the operator knows wait for OK.
bool waits_for_ok() {
  const bool may_become_circle = (D1->type & kPointCircle) && D1->minor == op::kGeomPoint;
  return screen_values().learn_more || (D1->type & kMacroLine) || may_become_circle ||
         D1->minor == op::kGeomSetpoint || D1->minor == op::kGeomAfr;
}

int geom_dispTaken() {
  if (D1->type & kPointCircle)
    if (const int error = geom_alt_point_circle(); error < 0) return error;
  const int taken = PointsRequested + PointsInFile;
  const bool enough = taken >= EE.required;
  show_hits_taken(taken);
  geom_UpdateProbeComp(taken);
  show_measure_button(kMeasOk, enough);
  show_measure_button(kMeasClear, PointsRequested > EE.taken);
  completion_is_due = enough && !corrects && !waits_for_ok();
  return kOk;
}

// Ways out

bool goes_on(std::string_view answer) { return answer != "esc"; }

// Of a qualification that is complete but measured again: the tip before it is in force meanwhile.
int give_up_new_tip() {
  std::string differences;
  const bool has_new_tip = IsQualifyTip(D1->minor) && !qualification_is_open() &&
                           buf_checkstate(kBufFeature, differences) > 0 &&
                           buf_state_needs_no_move();
  return has_new_tip ? buf_restorestate(true) : kOk;
}

void meas_reset_cmds(std::string_view answer) {
  if (!goes_on(answer)) return meas_resume();
  IP = ShownPoints::kNone;  // a circle that loses its hits needn't become a point first
  int error = give_up_new_tip();
  if (!error) error = buf_del(kBufFeature);
  geom_ResetProbeComp();
  // The operator may have switched its automatic pattern off.
  const bool automatic = D1->type & kAutomaticElement;
  const int32_t point = automatic ? op::kMacroPointCircle : op::kGeomPoint;
  const int32_t code = D1->type & kPointCircle ? point : D1->minor;
  if (!error) error = rebuild_record(code, kWithDefaults | (automatic ? +kUnderControl : 0));
  if (!error) error = EEpcd_get(false);
  meas_pause();
  if (!error) error = arg_entry(*D1, ARG_AUTO, "ok");
  if (error < 0) abort_macrofile(error);
}

void ask_to_reset(StateMode mode, int buttons) {
  if (IsQualifyTip(D1->minor)) return meas_reset_cmds("xeq");
  state_entry({"CLEAR ALL HIT", kBufFeature, meas_reset_cmds, mode, buttons});
}

void ask_to_leave(StateMode mode, int buttons, const std::function<void()>& kept) {
  const auto meas_esc_cmds = [kept](std::string_view answer) {
    goes_on(answer) ? void(abort_macrofile(kErrAborted)) : kept();
  };
  state_entry({GetTextPtr(kText20, kThrowAwayText), kMarkFirst, meas_esc_cmds, mode, buttons});
}

// The feature has only begun, and stands alone.
bool has_learned_something() {
  const MbNode* first = buf_first();
  return PointsRequested > EE.taken || (first && first != buf_current());
}

void meas_subs_cmds(std::string_view name) {
  IP = ShownPoints::kNone;
  give_up_feature();
  // The name that the feature was to get may be that of the one which takes its place.
  const bool same_name = name == varlate_get(*D1, 0);
  int error = same_name ? buf_Mbdel(kBufFeature, 0) : buf_del(kBufFeature);
  if (!error) error = varlate_put(*D1, 0, name);
  UpdateRefPlaneFromFeature(name);
  meas_pause();
  D1->type& kFromMacro ? resume_macro(error) : void(pop_macrofile(error));
}

}  // namespace

const WorkArea& feature_area() {
  static constexpr WorkArea kArea = {.chosen = [] {},
                                     .dispManage = geom_dispManage,
                                     .dispTaken = geom_dispTaken,
                                     .esc = [] { meas_esc(meas_resume); },
                                     .reset = meas_reset,
                                     .clear = meas_clear,
                                     .hit = meas_hit,
                                     .ok = meas_ok,
                                     .printresp = meas_printresp,
                                     .measresp = meas_measresp,
                                     .left = give_up_feature};
  return kArea;
}

bool completes_by_itself() { return std::exchange(completion_is_due, false); }
void let_correct() { corrects = true; }

void meas_reset() { ask_to_reset(kAlwaysAsk, kStateEscape | kWithoutEscape); }
void meas_done_reset() { ask_to_reset(kAskWhenChanged, kWithoutEscape); }

void meas_esc(const std::function<void()>& kept) {
  ask_to_leave(has_learned_something() ? kAlwaysAsk : kAskWhenChanged,
               kStateEscape | kWithoutEscape, kept);
}
void meas_abort() { ask_to_leave(kAskWhenChanged, kWithoutEscape, meas_resume); }

void meas_subs() {
  constexpr int kAllFeatures = -1;
  recall_entry(
      "Substitute", "",
      [](NameList& list) { return ListFeatureId(kAllFeatures, false, kListedNames, list); },
      [](std::string_view answer, std::string_view name) {
        answer.starts_with('o') ? meas_subs_cmds(name) : meas_resume();
      });
}

int rebuild_record(int32_t code, int state) {
  constexpr uint32_t kKept =
      kOneShot | kFromMacro | kPointCircle | kStandardPlane | kMeasuresInWorkPlane | kMeasureIcon;
  const pcd before = *D1;
  if (const int error = pcd_new(*D1, D1->major, code, (D1->type & kKept) | kResetRecord, state))
    return error;
  // What was typed for an argument that only the argument screen shows has no default.
  for (int i = 1; i < D1->nargs && D1->minor == before.minor; ++i)
    if (slot_text(*D1, i).empty() && !(D1->type & kAutomaticElement))
      set_slot_text(*D1, i, slot_text(before, i));
  return kOk;
}

}  // namespace qt7
