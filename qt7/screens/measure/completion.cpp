#include "qt7/screens/measure/completion.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/construct/orientation.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/ways/ways_between_touches.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/tip_summary.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/measure/learning/recognition.h"
#include "qt7/measure/learning/touches.h"
#include "qt7/measure/machine_state.h"
#include "qt7/plot/report/report.h"
#include "qt7/screens/measure/feature_area.h"
#include "qt7/screens/measure/fields.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/measure/probe_compensation.h"
#include "qt7/screens/measure/recognition_dialog.h"
#include "qt7/screens/measure/sphere_on_machine.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

bool recognised = false;  // the feature that is being completed
bool DoPrintPreview = false;

bool in_macro() { return D1->type & kFromMacro; }

// Fields

int take_label(const std::string& name) {
  if (name.empty()) return kOk;
  if (const int error = ModifyCommand(name, "")) return error;
  return varlate_put(*D1, 0, name);
}

// The fit and the line must mean the same feature. A macro's variable that stood there keeps its
// value, since other lines use it too.
int take_plane() {
  std::string name = PlaneFromUIMeasScreen();
  if (name.empty() && varlate_get(*D1, D1->argwkplan).empty()) {
    const bool lacks_direction = D1->minor == op::kGeomPoint && ProbeCompv() == kVectorComp;
    return lacks_direction ? kErrDirectionNeeded : kOk;
  }
  const bool directs = D1->minor == op::kGeomPoint || D1->minor == op::kGeomAfr;
  if (name.empty()) name = (directs ? point_reference : Misc.refpl).name.str();
  if (const int error = directs ? take_point_reference(name) : WorkPlane(name))
    return error_about(error, name);
  return name == varlate_get(*D1, D1->argwkplan) ? kOk : put_slot_text(*D1, D1->argwkplan, name);
}

// The face that was measured last is only proposed, and the feature may lie in another plane.
int take_plane_of_touches() {
  FeatureHits hits;
  if (take_hits(hits) || !follow_touches(D1->minor, std::span<SetPoint>(hits))) return kOk;
  return put_slot_text(*D1, D1->argwkplan, Misc.refpl.name);
}

// The line becomes that of the kind which the operator chooses.
int recognise() {
  int valid = 0;
  if (const int error = AFR_CalculateResults(valid)) return error;
  if (valid == 0) return kErrTooFewHits;
  RecognitionChoice choice;
  if (const int error = AFRManage(valid, choice)) return error;
  if (const int error = take_label(AFR_row(choice.rank).feature.name.str())) return error;
  const pcd asked = *D1;
  if (const int error = rebuild_record(AFR_GetOptId(choice.rank), kUnderControl)) return error;
  D1->type = asked.type;
  const std::string reference = varlate_get(asked, asked.argwkplan);
  if (D1->minor == op::kGeomPoint) {
    set_slot_text(*D1, 1, slot_text(asked, 1));
    set_slot_text(*D1, D1->argwkplan, reference.empty() ? point_reference.name.str() : reference);
  } else {
    const bool names_it = !reference.empty() && is_plane(point_reference.id);
    set_slot_text(*D1, D1->argwkplan, names_it ? reference : Misc.refpl.name.str());
  }
  recognised = true;
  DoPrintPreview = choice.shows_results;
  if (choice.repeats) set_repeat(true);
  return kOk;
}

// After DONE

void meas_done_err(int error) {
  const int answer = MsgeDoneErr("MEASERR", explained_error(error));
  if (answer == kAnswerEsc) meas_abort();
  if (answer == kAnswerOk) meas_done_reset();
}

// What the operator wants of a feature that he was asked about.
bool stays(int answer) {
  if (answer == kAnswerEsc) meas_abort();
  if (answer == kAnswerAux) meas_done_reset();
  return answer == kAnswerOk;
}

// Whether the feature may stay.
bool meas_formerr() {
  FeatureRec feature;
  double form_error = 0;
  if (!FM_bError || recognised || IsQualifyTip(D1->minor) ||
      GetResUser(varlate_get(*D1, 0), feature) || !ThereIsForm(feature.id) ||
      CalcFormErrUser(feature, form_error))
    return true;
  if (!(CurFeat.form > form_error_limit)) return true;  // the limit is in mm
  return stays(MsgeFormErr("FORMERR", format_text("FORM ERROR: %10.4f", form_error)));
}

// Where no clear way is known.
bool may_go_straight() {
  constexpr int kStraightText = 1634, kLearnMovesText = 1635, kLeaveItText = 1636;
  std::string question;
  for (const int text : {kStraightText, kLearnMovesText, kLeaveItText})
    question += GetTextPtr(kText20, text) + "\n";
  return stays(MsgeFormErr("MEASURE", question));
}

void go_on() {
  if (in_macro()) return resume_macro(0);
  if (recognised) (void)rebuild_record(op::kGeomAfr, kWithDefaults);  // what a repetition opens
  pop_macrofile(0);
}

// A run must find the wrist as it stood for this tip.
int qual_movewrist() {
  if (!HW.bWrist) return kOk;
  double a = 0, b = 0;
  if (!without_controller())
    if (const int error = WristCheck(a, b); error < 0) return error;
  const auto learn_before_tip = [&](int command, int32_t code) {
    pcd Dt;
    return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsertBeforeMark, OnScreen::kUpdate},
                  Interpret::kNothing, command, code, {{}, {a, b}});
  };
  buf_mark(kBufFeature);
  if (WriteManual())
    if (const int error = learn_before_tip(cmd::kProgram, op::kProgramPause)) return error;
  return learn_before_tip(cmd::kMove, op::kMoveWrist);
}

void qualcmds(const std::string& tip, const std::string& summary) {
  const int answer = qualmsg_entry(tip, summary);
  if (answer == kAnswerAux2) return meas_reset();
  if (answer == kAnswerEsc) return meas_esc([=] { qualcmds(tip, summary); });
  if (answer != kAnswerOk && answer != kAnswerAux) return;
  if (answer == kAnswerAux && in_macro()) return void(macro_next_tip());
  if (answer == kAnswerAux) set_repeat(true);
  go_on();
}

int qual_entry() {
  const std::string tip = varlate_get(*D1, 0);
  std::string summary;
  if (const int error = TipSummary(tip, kTextArea, &summary)) return error;
  qualcmds(tip, summary);
  return kOk;
}

int meas_epilog() {
  meas_pause();
  bool ways_known = false;
  if (const int error = learn_ways_between_touches(ways_known)) return error;
  if (!ways_known && !may_go_straight()) return kOk;
  if (!IsQualifyTip(D1->minor))  // the moves to a reference sphere go where it stands
    if (const int error = buf_put_way_before_feature()) return error;
  if (const int error = learn_screen_text(kBufFeature)) return error;
  if (in_macro())
    if (const int error = EEstdplan_get()) return error;
  if (DoPrintPreview || (!in_macro() && (D1->type & kShowsPreview)))
    return the_learn_screens().res_entry(*D1);
  if (fields_of(*D1).option_class == kQualification) {
    // Before the question, since the tip may stay however it is answered.
    if (const int error = learn_where_the_sphere_stands()) return error;
    // Locating the sphere qualifies no tip, and can't be done twice.
    if (D1->minor != op::kQualifyLocate) {
      if (const int error = qual_movewrist(); error < 0) return error;
      return qual_entry();
    }
  }
  go_on();
  return kOk;
}

// A tip that is qualified again keeps its name. Its record is that of a ball.
bool qualifies_again(std::string_view tip) {
  FeatureRec former;
  return fields_of(*D1).option_class == kQualification && FindFeatureId(tip, former) == kOk &&
         (former.id & (kHasSize | kHasDirection)) == kHasSize;
}

}  // namespace

int EEpcd_get(bool finish) {
  recognised = DoPrintPreview = false;
  // Before the end a refused field isn't taken; it is refused again at OK. Another feature's name
  // isn't either, since OK asks about it.
  const std::string label = typed_label(), present = varlate_get(*D1, 0);
  if (finish && !qualifies_again(label) && !may_take_name(label, present)) return kErrAborted;
  if (finish || !has_other_feature(label, present))
    if (const int error = take_label(label); error && finish) return error;
  if (const int error = take_plane(); error && finish) return error;
  if (!finish) return kOk;
  if (D1->minor == op::kGeomAfr)
    if (const int error = recognise()) return error;
  if (const int error = take_plane_of_touches()) return error;
  return do_pcd(*D1, {ValuesFrom::kRecord, InBuffer::kUpdate}, Interpret::kNothing, D1->major,
                D1->minor);
}

void meas_ok() {
  if (const int error = EEpcd_get(true)) {
    let_correct();
    if (error != kErrAborted) show_error(error);
    return;
  }
  pcd Dt;
  if (const int error = do_pcd(Dt, kLearnMeasured, Interpret::kRun, cmd::kDone, op::kDone))
    return meas_done_err(error);
  if (!meas_formerr()) return;
  if (const int error = meas_epilog(); error < 0) {
    show_error(error);
    meas_abort();
  }
}

}  // namespace qt7
