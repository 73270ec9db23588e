#include "qt7/screens/automatic/learned_moves.h"

#include <array>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/link/controller.h"
#include "qt7/measure/learning/instructions.h"
#include "qt7/measure/machine_state.h"
#include "qt7/screens/arguments/argument_screen.h"
#include "qt7/screens/automatic/auto_exits.h"
#include "qt7/screens/automatic/auto_window.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/measure/hits.h"

namespace qt7 {
namespace {

constexpr int kPleaseWait = 4316;

bool in_run() { return AR.where == ARG_EXECUTE; }
bool learns_without_machine() { return XdvName & kLearnWithoutController; }

int learn(LearnAction action, Interpret mode) {
  pcd& record = *AR.record;
  return do_pcd(record, action, mode, record.major, record.minor);
}

// --- All its arguments are given

int move_directly() {
  if (in_run()) return hand_back_to_run();
  pcd& record = *AR.record;
  const bool moves =
      record.minor == op::kMoveTable || (!without_controller() && CanDoDCC('X') == 0 && IsTTP());
  record.servo |= option_bit::kChangesTool;  // any bit: the machine is waited for
  const int error =
      learn({ValuesFrom::kVariables, InBuffer::kInsert,
             record.minor == op::kMeasure ? OnScreen::kUpdateOnly : OnScreen::kNothing},
            moves ? Interpret::kRunOnMachineAndWait : Interpret::kRun);
  return error ? autoerr_down(error) : kOk;
}

int learn_at_desk() {
  if (in_run()) return learn({ValuesFrom::kFields}, Interpret::kCheck);
  if (!AR.valid) {  // a macro's line: nobody has been asked for the place yet
    if (const int error = parse_with_empty_arguments()) return error;
    if (has_empty_arguments()) return arg_manage(false);
  }
  if (AR.record->minor != op::kMeasure || !WriteManual())
    return learn({ValuesFrom::kFields, InBuffer::kInsert, OnScreen::kUpdateOnly}, Interpret::kRun);
  if (const int error = learn({ValuesFrom::kFields, InBuffer::kNothing, OnScreen::kTakePosition},
                              Interpret::kCheck))
    return error;
  pcd Dt;
  return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsert}, Interpret::kNothing, cmd::kManual,
                op::kManualHits);
}

// --- The operator shows the place

// touched: the hit is in the buffer already; else the position becomes one.
int learn_place(bool touched) {
  std::array<double, 9> position;
  if (touched)
    position = place_of_touch(NumberToBeReadPB() - 1);
  else
    GetCounters(position.data());
  if (const int error = fill_empty_arguments(position)) return error;
  const int32_t code = AR.record->minor;
  if (code == op::kMeasure)
    return learn({ValuesFrom::kVariables, InBuffer::kInsert,
                  touched ? OnScreen::kUpdate : OnScreen::kTakePosition},
                 Interpret::kNothing);
  if (in_run()) return kOk;
  return learn({ValuesFrom::kVariables, InBuffer::kInsert, OnScreen::kUpdate},
               code == op::kMoveAll ? Interpret::kRunOnMachineAndWait : Interpret::kRun);
}

void move_button(AutoButton button) {
  if (button == kAutoEsc) return autocmds_esc();
  const bool takes_hit = AR.record->minor == op::kMeasure;
  if (button == kAutoHit && !takes_hit) return;
  if (const int error = learn_place(button == kAutoHit)) {
    if (button == kAutoHit) (void)ClearLastHit();
    return void(autoerr_down(error));
  }
  if (in_run()) PromptForDCC(true);  // the operator's hands have been at the machine
  if (in_run() && !takes_hit) return void(hand_back_to_run());
  auto_down();
  AR.reply = 'O';
  (void)arg_dobuf();  // its error has been shown as the level went
}

int move_manage() {
  const int32_t code = AR.record->minor;
  const bool takes_hit = code == op::kMeasure;
  const bool by_touch = takes_hit && !without_controller() && !learns_without_machine() && IsTTP();
  auto_title(*AR.record);
  return auto_popup({.name = "move_manage",
                     .text = GetLearnAMoveText(code),
                     .buttons = kAutoEsc | kAutoHelp | kAutoHit | (by_touch ? 0u : +kAutoOk),
                     .act = move_button,
                     .hits = takes_hit ? kMeasuringOn : kMeasuringOff,
                     .escape_key = code == op::kMoveAll || in_run() ? +kAutoEsc : 0u});
}

}  // namespace

int move_entry() {
  if (without_controller() && !learns_without_machine()) return learn_at_desk();
  if (const int error = parse_with_empty_arguments()) return error;
  return has_empty_arguments() ? move_manage() : move_directly();
}

void AutoWait(const pcd& record, bool on) {
  if (without_controller()) return;
  if (!on) return auto_down();
  auto_title(record);
  // Without the screen the move is made all the same, and meets the machine's error itself.
  auto_popup({.name = "wait_manage",
              .text = GetSID(kPleaseWait),
              .buttons = kAutoEsc,
              .act = [](AutoButton) { WaitSet("autocmds_esc", kStopAndAbort, false); },
              .moves = true,
              .escape_key = kAutoEsc});
}

}  // namespace qt7
