#include "qt7/gui/macro/argument_request.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/database_records.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/end_of_program.h"
#include "qt7/gui/macro/engine.h"
#include "qt7/gui/macro/macro_screens.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/store/program_set.h"

namespace qt7 {

ArgumentRequest AR;

namespace {

constexpr uint8_t kOnlyExecuted = 9, kWithoutMeasureState = 10;  // classes of options

// What OK does: do_pcd with the last two words of its action and its mode, then the next step.
struct Road {
  const char* action = nullptr;
  const char* mode = "";
  NextStep next = NextStep::kNone;
};

Road road_of_class(uint8_t option_class, const char* run) {
  switch (option_class) {
    case kEndOfProgram:
      return {"insvar", "0"};
    case kAutomaticMove:
      return {.next = NextStep::kMove};
    case kOnlyExecuted:
      return {"nopnop", "nop", NextStep::kExecution};
    case kWithoutMeasureState:
      return {"insnop", "1"};
    case kEndOfCalledProgram:
      return {"insvar", "0", NextStep::kEndOfSubroutine};
    case kCallsProgram:
    case kCallsProgram2:
      return {.next = NextStep::kExecution};
  }
  if (AR.where == ARG_AUTO || AR.where == ARG_EXECUTE) return {};
  return {AR.where == ARG_MACRO ? "insspd" : "insvar", run};
}

Road road_of(const pcd& p, uint8_t option_class) {
  const char* run = p.servo ? "3w" : "1";
  if (p.type & kAcquires) return {.next = NextStep::kAcquisition};
  if (p.type & kFeatureRecord) {
    if (p.type & kAutomaticElement) return {.next = NextStep::kAutomatic};
    if (p.type & kScan) return {.next = NextStep::kScan};
    return {"insvar", p.servo ? "3" : "1",
            p.type & kGeometric ? NextStep::kMeasure : NextStep::kNone};
  }
  if (!(p.type & kShowsPreview)) return road_of_class(option_class, run);
  if (p.major == cmd::kReport) return {"nopvar", "0", NextStep::kResults};
  return {"insvar", run, NextStep::kResults};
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
  if (road.next != NextStep::kNone && !screens.offers(road.next)) return kErrNotOffered;
  if (road.action) {
    const std::string action = (AR.valid ? "arg" : "nop") + std::string(road.action);
    if (const int error = do_pcd(p, action, road.mode, p.major, p.minor)) return error;
  }
  if (option_class == kEndOfProgram) return arg_eop();
  if (option_class == kOnlyExecuted || option_class == kEndOfCalledProgram)
    if (const int error = arg_dobuf()) return error;
  return road.next == NextStep::kNone ? kOk : screens.go_on(road.next, p);
}

}  // namespace

int arg_entry(pcd& record, ArgumentOrigin where, std::string_view word) {
  AR = {&record, where, false};
  if (word.starts_with('o')) return arg_ok();
  if (!word.starts_with('e') && !word.starts_with('m')) return kMacroWaits;
  return the_learn_screens().arg_manage(word.starts_with('e'));
}

int arg_ok() {
  const BusyScope busy("arg_ok");
  pcd& p = *AR.record;
  const int result = accept(p);
  if (result == kOk) (void)arg_dobuf();  // its error has been shown as the level went
  if (result >= 0) return kMacroWaits;
  p.error = static_cast<int16_t>(result);
  const bool can_be_corrected = result != kErrAborted && the_learn_screens().arg_manage(true) >= 0;
  return can_be_corrected ? kMacroWaits : result;
}

int arg_dobuf() {
  const pcd& p = *AR.record;
  if (AR.where == ARG_KEYIN) {
    the_macro_screens().keyed_command_done(p);
  } else if (p.type & kFromMacro) {
    resume_macro(0);
    return kOk;
  }
  return std::min(pop_macrofile(0), 0);
}

}  // namespace qt7
