#include "qt7/screens/automatic/auto_feature.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/link/controller.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/learning/announced_moves.h"
#include "qt7/measure/learning/fill_sheet.h"
#include "qt7/measure/learning/instructions.h"
#include "qt7/measure/learning/north_pole.h"
#include "qt7/measure/machine_state.h"
#include "qt7/screens/arguments/argument_screen.h"
#include "qt7/screens/automatic/auto_exits.h"
#include "qt7/screens/automatic/auto_window.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/measure/hits.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

constexpr int kMoveQuestion = 9, kMachineMeasures = 1593;
constexpr int kWayHereText = 1631, kWayLearnedText = 1632;

bool in_run() { return AR.where == ARG_EXECUTE; }
uint32_t unless_one_shot(uint32_t buttons) { return AR.record->type & kOneShot ? 0 : buttons; }
// Slots are only measured by their pattern.
uint32_t ways_to_learn_otherwise() {
  return unless_one_shot(AR.record->minor == op::kGeomSlot ? +kAutoArguments
                                                           : kAutoOff | kAutoArguments);
}

// A qualification has begun as soon as its pole is asked for.
void end_measuring() { (void)StartErrorRecovery(kKeepController); }

int show(AutoMode mode) {
  mode.buttons |= kAutoEsc | kAutoHelp;
  mode.lost = end_measuring;
  if (in_run()) mode.escape_key = kAutoEsc;  // after OK the run may move without a question
  auto_title(*AR.record);
  const int result = auto_popup(mode);
  return result < 0 ? autoerr_down(result) : result;
}

// --- Other ways to learn it

int rebuild(int command, int32_t code, int state) {
  constexpr uint32_t kKept =
      kOneShot | kFromMacro | kPointCircle | kStandardPlane | kMeasuresInWorkPlane | kMeasureIcon;
  auto_down();
  end_measuring();
  pcd& record = *AR.record;
  const std::string plane(slot_text(record, record.argwkplan));
  const int error = pcd_new(record, command, code, (record.type & kKept) | kResetRecord, state);
  if (!plane.empty() && code != op::kGeomPoint) set_slot_text(record, record.argwkplan, plane);
  return error;
}

void autocmds_dccoff() {
  pcd& record = *AR.record;
  int result = record.type & kPointCircle ? rebuild(cmd::kGeom, op::kGeomPoint, kWithDefaults)
                                          : rebuild(record.major, record.minor, kWithDefaults);
  if (result == kOk) result = arg_entry(record, ARG_AUTO, "ok");
  if (result < 0) pop_macrofile(result);
}

void autocmds_doarg() {
  pcd& record = *AR.record;
  int result = rebuild(record.major, record.minor, kUnderControl | kWithDefaults);
  if (result == kOk) result = arg_entry(record, ARG_AUTO, "manage");
  if (result < 0) pop_macrofile(result);
}

void leave(AutoButton button) {
  if (button == kAutoEsc) autocmds_esc();
  if (button == kAutoOff) autocmds_dccoff();
  if (button == kAutoArguments) autocmds_doarg();
}

// --- The moves

int auto_execok(bool with_moves) {
  if (in_run()) {
    PromptForDCC(!with_moves);  // the run asks, unless the operator has just been asked
    return hand_back_to_run();
  }
  pcd& record = *AR.record;
  if (const int error = do_pcd(record, kLearnRecord,
                               with_moves ? Interpret::kRunOnMachineAndWait : Interpret::kRun,
                               record.major, record.minor)) {
    give_up_feature();  // it was begun when the machine failed or was stopped
    return autoerr_down(error);
  }
  auto_down();
  const int result =
      record.type & kGeometric ? the_learn_screens().meas_entry("auto_execok") : arg_dobuf();
  if (result < 0 && (record.type & kGeometric)) end_measuring(), pop_macrofile(result);
  return kMacroWaits;
}

void exec_button(AutoButton button) {
  if (button == kAutoExec || button == kAutoNoExec) return void(auto_execok(button == kAutoExec));
  // They hold what the operator has shown the machine.
  button == kAutoArguments ? void(autoerr_down(kOk)) : leave(button);
}

std::string move_question() {
  const std::string planned = announced_moves(parsed_command());
  const std::string angles = where_angles_count(parsed_command());
  std::string text;
  if (!planned.empty()) text = GetTextPtr(kText20, kMachineMeasures) + " " + planned + ".\n";
  if (!angles.empty()) text += angles + "\n";
  return text + "\n" + GetTextPtr(kText80, kMoveQuestion);
}

// Neither a tip nor a run's result may come from hits that were only simulated.
int exec_manage() {
  const bool must_move = (AR.record->type & kTipRecord) || in_run();
  return show(
      {.name = "exec_manage",
       .text = move_question(),
       .buttons = kAutoExec | unless_one_shot(kAutoArguments) | (must_move ? 0u : +kAutoNoExec),
       .act = exec_button,
       .escape_key = kAutoEsc});
}

int auto_exec() {
  const bool can_move = !without_controller() && CanDoDCC('X') == 0 && IsTTP();
  const bool asks = AutoExec() || (AR.record->minor == op::kQualifyNewTip && !WriteManual());
  return can_move && asks ? exec_manage() : auto_execok(false);
}

// --- The points

int autopoints_ok() {
  const int error = fill_empty_arguments(std::span<const double, 9>(new_counter(), 9));
  return error ? autoerr_down(error) : auto_exec();
}

int count_hit(OnScreen action, const double* position) {
  pcd Dt;
  return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kNothing, action}, Interpret::kNothing,
                cmd::kMeasure, op::kMeasure, {.texts = {}, .numbers = {position, position + 6}});
}

void autocmds_measresp() {
  const int error = count_hit(OnScreen::kUpdate, new_counter());
  if (error && !is_warning(error)) show_error(error);
}

void autocmds_random() {
  double position[9];
  GetCounters(position);
  if (const int error = count_hit(OnScreen::kTakePosition, position)) show_error(error);
}

void autocmds_clear() {
  if (PointsRequested > 0 && ClearLastHit() >= 0) --PointsRequested;
}

bool takes_positions() { return without_controller() || !IsTTP(); }

// It stands in front of the feature in the program. When "One more" leads here at once, nobody
// could learn it before.
bool learns_way_here() { return !in_run() && !takes_positions() && !WriteManual(); }
uint32_t move_button() { return learns_way_here() ? +kAutoMove : 0u; }
std::string and_way_here(const std::string& instruction) {
  return instruction + (learns_way_here() ? "\n\n" + GetTextPtr(kText20, kWayHereText) : "");
}

void learn_way_here(const std::string& instruction) {
  if (const int error = learn_move_here()) return void(show_error(error));
  // Who cancels for another kind of feature has come out of the last one.
  if (MbNode* move = buf_current()) move->attributes |= kBufWayHere;
  auto_text(instruction + "\n\n" + GetTextPtr(kText20, kWayLearnedText));
}

void point_button(AutoButton button) {
  count_touches(autocmds_measresp);
  if (button == kAutoOk) return void(autopoints_ok());
  if (button == kAutoRandom) autocmds_random();
  if (button == kAutoMove) learn_way_here(GetAutoInstructions(AR.record->minor));
  if (button == kAutoClear) autocmds_clear();
  remember_hits();
  auto_disppoints();
  leave(button);
}

int autopoints_entry() {
  const pcd& record = *AR.record;
  if (const int error = CheckMDP(record.minor, false, kScreenOpens, varlate_get(record, 0)))
    return autoerr_down(error);
  return show({.name = "point_manage",
               .text = and_way_here(GetAutoInstructions(record.minor)),
               .buttons = kAutoHit | move_button() | ways_to_learn_otherwise() |
                          (takes_positions() ? +kAutoRandom : 0u),
               .act = point_button,
               .hits = kMeasuringOn,
               .counts = true});
}

// --- The pole

void sphere_button(AutoButton button) {
  if (button == kAutoMove) return learn_way_here(GetNorthPoleText());
  if (button != kAutoOk) return leave(button);
  if (const int error = GetNorthPole()) return void(autoerr_down(error));
  OnlyNorthPole() ? autopoints_ok() : autopoints_entry();
}

int autosphere_entry() {
  return show({.name = "sphere_manage",
               .text = and_way_here(GetNorthPoleText()),
               .buttons = kAutoOk | move_button() | ways_to_learn_otherwise(),
               .act = sphere_button});
}

}  // namespace

int auto_entry() {
  if (const int error = parse_with_empty_arguments(OnScreen::kStartPattern)) return error;
  // The command asks this too, but only when the operator has taken his touches.
  if (AR.record->minor == op::kQualifyNewTip)
    if (const int error = tip_qualsetup(kCheckReference)) return autoerr_down(error);
  if (!has_empty_arguments()) return auto_exec();
  const int samples = CheckForSample(parsed_command(), false);
  if (samples < 0) return autoerr_down(CopyArgErr(*AR.record, parsed_command(), samples));
  const int pole = NeedNorthPole(parsed_command());
  if (pole < 0) return autoerr_down(pole);
  EE.required =
      static_cast<int16_t>(ActualPointsNeeded() > 0 ? ActualPointsNeeded() : EE.required + samples);
  return pole == kNoPole ? autopoints_entry() : autosphere_entry();
}

}  // namespace qt7
