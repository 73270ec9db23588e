#include "qt7/gui/macro/argument_request.h"

#include <algorithm>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/learn/tips_while_learning.h"
#include "qt7/gui/learn/ways/end_of_insertion.h"
#include "qt7/gui/macro/end_of_program.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/macro_screens.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {

ArgumentRequest AR;

namespace {

constexpr uint8_t kOnlyExecuted = 9, kWithoutMeasureState = 10;  // classes of options

constexpr int kExecuteIt = 88;  // ends the wait of a run, as 0 does for a command that it skips

// The run that waits for the arguments, and its command as it stood.
struct WaitingRun {
  int wait_level = 0;  // 0: none does
  Co co;
  std::string line;
};
WaitingRun run;
bool skip_screen = false;

// What OK does: the command is learned, and then the next step.
struct Road {
  bool learns = false;
  InBuffer buffer = InBuffer::kNothing;
  OnScreen screen = OnScreen::kNothing;
  Interpret mode = Interpret::kNothing;
  NextStep next = NextStep::kNone;
};

Road road_of_class(uint8_t option_class, Interpret mode) {
  switch (option_class) {
    case kEndOfProgram:
      return {true, InBuffer::kInsert, OnScreen::kUpdate, Interpret::kCheck};
    case kAutomaticMove:
      return {.next = NextStep::kMove};
    case kOnlyExecuted:
      return {.learns = true, .next = NextStep::kExecution};
    case kWithoutMeasureState:
      return {true, InBuffer::kInsert, OnScreen::kNothing, Interpret::kRun};
    case kEndOfCalledProgram:
      return {true, InBuffer::kInsert, OnScreen::kUpdate, Interpret::kCheck,
              NextStep::kEndOfSubroutine};
    case kCallsProgram:
    case kCallsProgram2:
      return {.next = NextStep::kExecution};
  }
  if (AR.where == ARG_AUTO || AR.where == ARG_EXECUTE) return {};
  return {true, InBuffer::kInsert,
          AR.where == ARG_MACRO ? OnScreen::kUpdateOnly : OnScreen::kUpdate, mode};
}

Road road_of(const pcd& p, uint8_t option_class) {
  // Without the controller these would read where the probe was last sent, not where it was led.
  const bool reads_position = p.minor == op::kCounterRead || p.minor == op::kA321Start;
  const Interpret mode = p.servo          ? Interpret::kRunOnMachineAndWait
                         : reads_position ? Interpret::kRunOnMachine
                                          : Interpret::kRun;
  if (p.type & kAcquires) return {.next = NextStep::kAcquisition};
  if (p.type & kFeatureRecord) {
    if (p.type & kAutomaticElement) return {.next = NextStep::kAutomatic};
    if (p.type & kScan) return {.next = NextStep::kScan};
    const Interpret measures =
        moves_at_ok(p) ? Interpret::kRunOnMachineAndWait : Interpret::kRunOnMachine;
    return {true, InBuffer::kInsert, OnScreen::kUpdate, p.servo ? measures : mode,
            p.type & kGeometric ? NextStep::kMeasure : NextStep::kNone};
  }
  if (!(p.type & kShowsPreview)) return road_of_class(option_class, mode);
  if (p.major == cmd::kReport)
    return {true, InBuffer::kNothing, OnScreen::kUpdate, Interpret::kCheck, NextStep::kResults};
  return {true, InBuffer::kInsert, OnScreen::kUpdate, mode, NextStep::kResults};
}

int check_level(uint8_t option_class) {
  if (option_class == kEndOfProgram && SubLevel != 0) return kErrNoPartProgram;
  return option_class == kEndOfCalledProgram && SubLevel == 0 ? kErrNoSubroutine : kOk;
}

// 0 done, 1 handed on, or an error.
int accept(pcd& p) {
  const uint8_t option_class = fields_of(p).option_class;
  const Road road = road_of(p, option_class);
  LearnScreens& screens = the_learn_screens();
  if (const int error = check_level(option_class)) return error;
  const bool begins_feature = (p.type & kFeatureRecord) && !(p.type & kScan);
  if (begins_feature) give_up_feature();  // an earlier one, whose DONE/ never came
  if (option_class == kEndOfProgram)
    if (const int error = learn_end_of_insertion(true)) return error;
  if (road.learns) {
    const ValuesFrom values = AR.valid ? ValuesFrom::kFields : ValuesFrom::kRecord;
    if (const int error =
            do_pcd(p, {values, road.buffer, road.screen}, road.mode, p.major, p.minor)) {
      if (begins_feature) give_up_feature();
      return error;
    }
  }
  if (option_class == kEndOfProgram) return arg_eop();
  if (option_class == kOnlyExecuted || option_class == kEndOfCalledProgram)
    if (const int error = arg_dobuf()) return error;
  if (road.next == NextStep::kNone) return kOk;
  const int result = screens.go_on(road.next, p);
  // A second OK would learn the feature twice.
  if (result < 0 && result != kErrAborted && road.next == NextStep::kMeasure &&
      buf_mark(kBufFeature))
    (void)buf_del(kBufFeature);
  return result;
}

// The run executes the command itself, unless its values are still to be measured.
int Xarg_ok(pcd& p) {
  LearnScreens& screens = the_learn_screens();
  AR.reply = 'X';
  if (p.type & kAutomaticElement) return screens.go_on(NextStep::kAutomatic, p);
  if (fields_of(p).option_class == kAutomaticMove) return screens.go_on(NextStep::kMove, p);
  return do_pcd(p, {AR.valid ? ValuesFrom::kFields : ValuesFrom::kRecord}, Interpret::kCheck,
                p.major, p.minor);
}

// The record's line takes the place of the command at which the run stopped.
int correct_command(const pcd& p) {
  if (const int error = pcd_llf(p, gm->line)) return error;
  if (const int error = TestFatal(GuiInter(kParseLine))) return error;
  gm->co.CommOffset = run.co.CommOffset;
  gm->co.Lineno = run.co.Lineno;
  if (!is_labelled(p)) gm->co.Label = run.co.Label;  // it has no field, but jumps lead there
  if (p.argtext < 0) return kOk;
  std::string text;
  if (const int error = buf_get_text(p, p.argtext, text)) return error;
  return SaveTextBufferRTL(gm->co, text);
}

}  // namespace

int arg_entry(pcd& record, ArgumentOrigin where, std::string_view word) {
  const bool skips = std::exchange(skip_screen, false) && where == ARG_EXECUTE &&
                     record.error == kErrArgumentEmpty;
  if (!db_Option(record.major, record.minor)) return kErrOptionNumber;
  if (where != ARG_EXECUTE && !may_measure_with_tip(record)) return kErrAborted;
  if (word.starts_with('o')) the_learn_screens().arg_popdown();
  AR = {&record, where};
  if (where == ARG_EXECUTE) {
    run = {wait_level() + 1, gm->co, gm->line};
    if (const int error = var_arg_execute()) return error;
  }
  if (word.starts_with('o') || (word.starts_with('e') && skips)) return arg_ok();
  if (!word.starts_with('e') && !word.starts_with('m')) return kMacroWaits;
  return the_learn_screens().arg_manage(word.starts_with('e'));
}

int arg_ok() {
  const BusyScope busy("arg_ok");
  the_learn_screens().arg_popdown();
  pcd& p = *AR.record;
  const int result = AR.where == ARG_EXECUTE ? Xarg_ok(p) : accept(p);
  if (result == kOk) (void)arg_dobuf();  // its error has been shown as the level went
  if (result >= 0) return kMacroWaits;
  p.error = static_cast<int16_t>(result);
  if (AR.where == ARG_EXECUTE && result == kErrAborted) return Xarg_down('E'), kMacroWaits;
  if ((p.type & kScan) && AR.where != ARG_EXECUTE && the_learn_screens().arg_scanerr())
    return kMacroWaits;
  return result != kErrAborted && arg_err() >= 0 ? kMacroWaits : result;
}

bool moves_at_ok(const pcd& p) {
  if ((p.type & kScan) || (p.servo & ~option_bit::kAutomatic)) return true;
  // A macro's own line for an automatic feature: no screen asks about its moves.
  return p.servo && !(p.type & (kAutomaticElement | kGeometric)) && AutoState(p.minor);
}

int arg_err() { return the_learn_screens().arg_manage(true); }

int open_arguments(int command, int32_t option, std::string_view word) {
  constexpr int kWithoutLearned = 4;
  if (!db_Option(command, option)) return kErrOptionNumber;
  var_initarg(command, option, true);
  int result =
      pcd_new(*D1, command, option, kPower, kUnderControl | kWithoutLearned | kWithDefaults);
  if (result == kOk) result = arg_entry(*D1, ARG_PALETTE, word);
  if (result < 0) pop_macrofile(kErrAborted);
  return result;
}

void arg_repeat() {
  if (const int result = open_arguments(D1->major, D1->minor, "manage"); result < 0)
    show_error(result);
}

void arg_SkipArgScreen(const char* caller) {
  mp(3, "arg_SkipArgScreen: %s\n", caller);
  skip_screen = true;
}

void Xarg_down(char reply) {
  if (AR.where != ARG_EXECUTE || run.wait_level == 0) return;
  const int reason = AR.record->error < 0 ? AR.record->error : kErrAborted;
  int result = reply == 'E' ? reason : correct_command(*AR.record);
  if (result == kOk && reply == 'X') result = kExecuteIt;
  (void)QT_clear(kErrAborted);  // the request's level, of which nothing is written
  if (result < 0) gm->co = run.co, gm->line = run.line;
  const int level = std::exchange(run.wait_level, 0);
  const auto end = [level, result] { end_wait(level, "Xarg_down", result); };
  // A request that needed no screen is answered before the run waits for it.
  wait_level() >= level ? end() : AddCall("Xarg_down", end);
}

void Xarg_close() {
  if (std::exchange(run.wait_level, 0) == 0) return;
  the_learn_screens().arg_popdown();
  (void)QT_clear(kErrAborted);
  gm->co = run.co, gm->line = run.line;
}

int arg_dobuf() {
  const pcd& p = *AR.record;
  if (AR.where == ARG_EXECUTE) return Xarg_down(AR.reply), kOk;
  if (AR.where == ARG_KEYIN) {
    the_macro_screens().keyed_command_done(p);
  } else if (p.type & kFromMacro) {
    resume_macro(0);
    return kOk;
  }
  return std::min(pop_macrofile(0), 0);
}

}  // namespace qt7
