#include "qt7/interpreter/run/loops_branches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/fixed_text.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr double D_TEST_EPSILON = 1e-6;

// Extension numbers of the variables that continue and leave a loop.
constexpr int kContinueExtension = 74, kExitExtension = 75;

LoopStack& stack = loop_stack();

bool in_loop() { return !stack.loops.empty() && stack.loops.back().level == SubLevel; }

struct LoopBodies {
  std::vector<int64_t> begun, open;
};

// Of the current level's loops in front of the position. The reading position stays.
LoopBodies bodies_before(int64_t position = std::numeric_limits<int64_t>::max()) {
  LoopBodies bodies;
  int64_t back = 0, body = 0;
  if (RewindCoRTL(back)) return bodies;
  for (Co co; ReadCoRTL(co) && co.CommOffset < position;) {
    if (co.comm_opt_num == op::kLoopEnd && !bodies.open.empty()) bodies.open.pop_back();
    if (co.comm_opt_num != op::kLoopStart || GetPosRTL(kCommandSection, false, body)) continue;
    bodies.begun.push_back(body);
    bodies.open.push_back(body);
  }
  return SetPosRTL(kCommandSection, back) ? LoopBodies() : bodies;
}

int fatal_position_error(int error, const char* where) {
  BuildErrorStr(error, where);
  return kErrFatal;
}

int start_loop_feature(Co& co, Loop& loop) {
  FeatureRec feature;
  std::string name, element, extension;
  if (const int error = StartNewFeature(co, true, feature, name, element, extension); error < 0)
    return error;
  loop.feature = element;
  feature.id = kLoopRecord;
  feature.pts = loop.identity;
  return UpdateFeatureFile(feature);
}

// Reads on behind the end of the loop that the read position is in.
int skip_to_loop_end() {
  if (const int count = CountCommands(op::kLoopEnd, false); count < 0) return count;
  Co loop_end;
  if (ReadCoRTL(loop_end)) return 0;
  if (const int error = ReadErrorRTL()) return error;
  return SOSErrorCmdRTL(cmd::kLoop, op::kLoopEnd, kErrNoEnd, 98);
}

// LOOP/START;end,start,increment
int N_9101(Co& co, int) {
  Loop loop;
  loop.level = SubLevel;
  loop.identity = ++stack.last_identity;
  if (const int error = GetPosRTL(kCommandSection, false, loop.body))
    return fatal_position_error(error, "LOOP_TIMES()");
  loop.end = co.ar[0].u.i;
  if (co.ar[1].ArgError == 0) loop.start = loop.counter = co.ar[1].u.i;
  if (co.ar[2].ArgError == 0) loop.increment = co.ar[2].u.i;
  loop.stored_before = loop.stored_before_turn = last_stored();
  if (loop.increment == 0) return co.ar[2].ArgError = kErrTextForNumber;
  if (!co.Label.empty())
    if (const int error = start_loop_feature(co, loop)) return error;
  stack.loops.push_back(loop);
  const int result = UpdateLoopFeature(false);
  if (result) PopLoopStack();
  return result;
}

// LOOP/END
int N_9102(Co&, int) {
  // What was learned in an earlier sitting isn't on the stack.
  if (!in_loop()) return learning() && bodies_before().open.empty() ? kErrNothingThere : 0;
  Loop& loop = stack.loops.back();
  const int64_t next = int64_t{loop.counter} + loop.increment;
  const bool finished = loop.increment < 0 ? loop.end > next : loop.end < next;
  if (!finished) {
    loop.counter = static_cast<int32_t>(next);
    loop.stored_before_turn = last_stored();
    if (const int error = UpdateLoopFeature(true))
      return fatal_position_error(error, "LOOP_END(PutLoop)");
  }
  if (finished || learning()) {  // the body is learned once
    PopLoopStack();
    return 0;
  }
  if (const int error = SetPosRTL(kCommandSection, loop.body))
    return fatal_position_error(error, "LOOP_END()");
  return 0;
}

// LOOP/CONTINUE
int N_9103(Co& co, int done) {
  if (!in_loop() || learning()) return 0;
  if (const int error = skip_to_loop_end()) return error;
  return N_9102(co, done);
}

int leave_loops(int count) {
  while (count-- > 0 && in_loop()) {
    if (!learning())
      if (const int error = skip_to_loop_end()) return error;
    PopLoopStack();
  }
  return 0;
}

// LOOP/EXIT
int N_9104(Co& co, int) {
  return leave_loops(co.num_args_act > 0 && co.ar[0].ArgError == 0 ? co.ar[0].u.i : 1);
}

enum Relation { kEqual, kNotEqual, kGreater, kLess, kGreaterOrEqual, kLessOrEqual };

// order: below 0, 0 or above 0, as the first value compares to the second. 1, 0 or an error.
int holds(int relation, int order) {
  switch (relation) {
    case kEqual:
      return order == 0;
    case kNotEqual:
      return order != 0;
    case kGreater:
      return order > 0;
    case kLess:
      return order < 0;
    case kGreaterOrEqual:
      return order >= 0;
    case kLessOrEqual:
      return order <= 0;
    default:
      return kErrRelation;
  }
}

int numbers_hold(const Co& co) {
  const double a = co.ar[0].u.d, b = co.ar[2].u.d;
  const int order = a == b || std::abs(a - b) < D_TEST_EPSILON ? 0 : a > b ? 1 : -1;
  const int result = holds(co.ar[1].u.i, order);
  return result > 0 && std::isunordered(a, b) ? 0 : result;
}

int texts_hold(Co& co) {
  std::string text[2];
  for (const int slot : {0, 2})
    if (const int error = GetStringArg(co, slot, text[slot / 2]))
      return co.ar[slot].ArgError = static_cast<int16_t>(error);
  int length = 0;
  if (co.num_args_act > 4)
    if (const int error = GetIntNull(co, 4, 0, length)) return error;
  if (learning()) return 0;
  if (length > 0)
    for (std::string& t : text) t = t.substr(0, length);
  return holds(co.ar[1].u.i, text[0].compare(text[1]));
}

int jump_when(int test, const Co& co) { return test > 0 ? BranchRTL(co.ar[3].arg) : test; }

// BRANCH/TEST
int N_6001(Co& co, int) { return learning() ? 0 : jump_when(numbers_hold(co), co); }
// BRANCH/TEXT
int N_6003(Co& co, int) { return jump_when(texts_hold(co), co); }
// GOTO/
int N_6002(Co& co, int) { return learning() ? 0 : BranchRTL(co.ar[0].arg); }

int run_command_text(Co& co) {
  std::string line;
  if (const int error = GetStringArg(co, 3, line))
    return co.ar[3].ArgError = static_cast<int16_t>(error);
  Co command;
  const int parsed = command_in_text(line, command);
  switch (command.comm_opt_num) {
    case op::kBranchRun:
    case op::kBranchRuntext:
      return kErrConditionInCondition;
    case op::kTextPrompt:
    case op::kTextString:
    case op::kTextRemark:
    case op::kTextWrite:
      return kErrPromptInCondition;
    default:
      break;
  }
  if (parsed) return parsed;
  const int result = ExecComm(command, kExecute | kCallHandler | kUseController);
  return result == 0 && ends_program(command) ? kPassEnds : result;
}

// BRANCH/RUN
int N_6004(Co& co, int) {
  const int test = learning() ? 0 : numbers_hold(co);
  return test > 0 ? run_command_text(co) : test;
}

// BRANCH/RUNTEXT
int N_6005(Co& co, int) {
  const int test = texts_hold(co);
  return test > 0 ? run_command_text(co) : test;
}

// Extension number of the loop variable that the label names, 0 for any other label.
int loop_jump(std::string_view label) {
  RsvValue value;
  if (GetRsvInfo(GetElementName(label), GetExtension(label), value) != 0) return 0;
  return value.extmap == kContinueExtension || value.extmap == kExitExtension ? value.extmap : 0;
}

}  // namespace

int InitLoopStack() {
  stack = {};
  LoopCounter = 0;
  return 0;
}

void ReleaseStack() { stack.loops.clear(); }

int PopLoopStack() {
  if (!in_loop()) return kErrNothingThere;
  stack.loops.pop_back();
  return UpdateLoopFeature(false);
}

const std::vector<Loop>& open_loops() { return stack.loops; }

// Each also brings its counter back into its feature.
void restore_loops(const std::vector<Loop>& loops) {
  stack.loops.clear();
  UpdateLoopFeature(false);
  for (const Loop& loop : loops) {
    if (loop.level > SubLevel) continue;
    stack.loops.push_back(loop);
    UpdateLoopFeature(false);
  }
}

void move_loops(std::vector<Loop>& loops, int64_t position, int64_t shift) {
  for (Loop& loop : loops)
    if (loop.level == SubLevel && loop.body > position) loop.body += shift;
}

void move_loops(int64_t position, int64_t shift) { move_loops(stack.loops, position, shift); }

void keep_loops_around(int64_t position) {
  if (!in_loop()) return;
  const std::vector<int64_t> open = bodies_before(position).open;
  while (in_loop() && std::ranges::count(open, stack.loops.back().body) == 0) PopLoopStack();
}

FollowingLoops::FollowingLoops() {
  if (in_loop()) bodies_ = bodies_before().begun;
}

FollowingLoops::~FollowingLoops() {
  if (!in_loop()) return;
  const std::vector<int64_t> now = bodies_before().begun;
  bool followed = now.size() == bodies_.size();
  for (Loop& loop : stack.loops) {
    if (loop.level != SubLevel) continue;
    const auto former = std::ranges::find(bodies_, loop.body);
    followed = followed && former != bodies_.end();
    if (followed) loop.body = now[former - bodies_.begin()];
  }
  while (!followed && in_loop()) PopLoopStack();
}

bool is_loop_jump(std::string_view label) {
  for (const Loop& loop : stack.loops)
    if (loop.level == SubLevel) return loop_jump(label) != 0;
  return false;
}

int comparison_holds(Co co) {
  if (const int error = CheckArguments(co, kExecute)) return error;
  const bool of_texts = co.comm_opt_num == op::kBranchText || co.comm_opt_num == op::kBranchRuntext;
  return of_texts ? texts_hold(co) : numbers_hold(co);
}

int command_in_text(const std::string& line, Co& command) {
  const PassingTexts passing;
  const int parsed = pass1(as_program_line(line), kPassParse, command);
  ResetContinuation();
  return parsed;
}

int BranchLoop(std::string_view label, int64_t& position) {
  if (!in_loop()) return 0;
  const int variable = loop_jump(label);
  if (variable == 0) return 0;
  Co co;
  const int error = variable == kContinueExtension ? N_9103(co, 0) : leave_loops(1);
  if (error) return error;
  if (const int failed = GetPosRTL(kCommandSection, false, position)) return failed;
  return 1;
}

void register_flow_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kBranchTest, N_6001}, {op::kGoto, N_6002},          {op::kBranchText, N_6003},
      {op::kBranchRun, N_6004},  {op::kBranchRuntext, N_6005}, {op::kLoopStart, N_9101},
      {op::kLoopEnd, N_9102},    {op::kLoopContinue, N_9103},  {op::kLoopExit, N_9104}};
  add_handlers(kRows);
}

}  // namespace qt7
