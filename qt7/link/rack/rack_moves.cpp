#include "qt7/link/rack/rack_moves.h"

#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/ipc/processes/system_sleep.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/link/running_program.h"

namespace qt7 {
namespace {

constexpr int kTries = 10;
constexpr int kRackInputs = 3;  // byte of the controller's inputs
constexpr uint8_t kOtherOutputs = 15;

int pause(int seconds) { return SystemSleep("rack", seconds, true); }

bool knows_tool_on_head() { return !ToolData.tool_names[0].empty() && ToolData.slot_of_tool > 0; }

// The rack's line
int port() { return the_running_program().tool_changer_port(); }

void RackClear() {
  if (port() >= 0) tcflush(port(), TCIFLUSH);
}

int RackWrite(char letter) {
  const char command[] = {letter, '\r'};
  return write(port(), command, sizeof command) == sizeof command ? 0 : kErrWrite;
}

int RackRead(std::string& answer) {
  constexpr std::size_t kLongestAnswer = 10;
  constexpr int kFirst_ms = 2000, kNext_ms = 200;
  answer.clear();
  pollfd line{port(), POLLIN, 0};
  while (answer.size() < kLongestAnswer &&
         poll(&line, 1, answer.empty() ? kFirst_ms : kNext_ms) > 0) {
    char character;
    if (read(line.fd, &character, 1) != 1) return kErrRead;
    answer += character;
  }
  return 0;
}

int tell(std::string_view letters) {
  for (const char letter : letters) {
    if (const int error = RackWrite(letter)) return error;
    if (const int action = pause(1)) return action;
  }
  return 0;
}

// Brings a rack with a line into its normal state.
int RackFixUp() {
  if (port() < 0) return 0;
  RackClear();
  if (const int error = tell("S")) return error;
  std::string answer;
  if (const int error = RackRead(answer)) return error;
  if (answer.size() > 1 && answer[1] != '0')
    if (const int error = tell("K")) return error;
  if (!knows_tool_on_head()) {
    lprintf(trace::kTools, "RACKFIXUP: DISABLE RACK IO\n");
    if (const int error = tell("I")) return error;
  }
  RackClear();
  return 0;
}

int LoopForCorrect(std::string_view expected, char letter, int question) {
  if (ToolData.rack != kRackAcr1 && ToolData.rack != kRackSlide) return 0;
  if (port() < 0) return kErrRackAnswer;
  constexpr int kGeneralTexts = 2;
  RackClear();
  std::string text, answer;
  GetTextStr(kGeneralTexts, question, text);
  for (int i = 0; !answer.starts_with(expected); ++i) {
    if (i == kTries) return kErrRackAnswer;
    lprintf(trace::kTools, "     LoopForCorrect: %1d\n", i);
    if (!the_operator().PrteAskOk("", text)) return kErrRackCancelled;
    RackClear();
    if (const int error = tell({&letter, 1})) return error;
    if (const int error = RackRead(answer)) return error;
  }
  RackClear();
  return 0;
}

bool inputs_show(uint8_t bits) { return (cv()->controller_inputs[kRackInputs] & bits) == bits; }

struct RackStep {
  const char *what, *failure;
  uint8_t outputs, awaited;
};

// Nothing moves when the inputs show that it is done already.
int move_slide(uint8_t done, const RackStep (&steps)[2]) {
  if (const int error = fpxvaltalk(CCINREAD)) return error;
  if (inputs_show(done)) return 0;
  for (const RackStep& step : steps) {
    lprintf(trace::kTools, "***** %s...\n", step.what);
    const int error =
        SetAndCheck({kOtherOutputs, step.outputs, step.awaited, 0, kRackInputs, kTries});
    if (error) lprintf(trace::kTools, "ERROR ***** %s...\n", step.failure);
    if (error) return error;
  }
  return 0;
}

bool has_slide() { return ToolData.rack == kRackSlide && !without_controller(); }

}  // namespace

int SetAndCheck(const OutputChange& change) {
  if (const int error = fpxvaltalk(CCOUTREAD)) return error;
  StatusSegment& status = *cv();
  std::copy_n(status.controller_outputs, sizeof vtalk.outbytes, vtalk.outbytes);
  uint8_t& byte = vtalk.outbytes[change.output_byte];
  byte = static_cast<uint8_t>((byte & change.keep) | change.set);
  if (const int error = fpxvaltalk(CCOUTWRITE)) return error;
  for (int i = 0; i < change.tries; ++i) {
    lprintf(trace::kTools, "     SetAndCheck: %1d\n", i);
    if (const int error = fpxvaltalk(CCINREAD)) return error;
    if ((status.controller_inputs[change.input_byte] & change.awaited) == change.awaited) return 0;
    if (const int action = pause(1)) return action;
  }
  return change.tries > 0 ? kErrRackStuck : 0;
}

int rackinit() {
  constexpr int32_t kWithLine[] = {1, 2, 4, 6};
  if (std::ranges::find(kWithLine, ToolData.configured) == std::end(kWithLine) || port() < 0)
    return 0;
  RackClear();
  const bool on_head = knows_tool_on_head();
  lprintf(trace::kTools, "RACKINIT: ENABLE %s PROBE\n", on_head ? "WRIST'S" : "RACK'S");
  const int error = tell(on_head ? "KJ" : "DI");
  RackClear();
  return error;
}

int extendrack() {
  if (!has_slide()) return 0;
  if (const int error = move_slide(0xa0, {{"opening door", "opening door", 0x90, 0x80},
                                          {"extending rack", "extending rack", 0xa0, 0x20}}))
    return error;
  return RackFixUp();
}

int retractrack() {
  if (!has_slide()) return 0;
  if (const int error = move_slide(0x50, {{"retracting rack", "retracting rack", 0x90, 0x10},
                                          {"closing door", "closing rack", 0x50, 0x40}}))
    return error;
  lprintf(trace::kTools, "***** reset io board...\n");
  if (const int error = SetAndCheck({kOtherOutputs, 0, 0, 0, kRackInputs, 0})) return error;
  return RackFixUp();
}

bool rack_stands_out() {
  constexpr uint8_t kDoorIsOpen = 0x80, kSlideIsOut = 0x20;
  return has_slide() && (inputs_show(kDoorIsOpen) || inputs_show(kSlideIsOut));
}

int resetrack() { return LoopForCorrect("Y0", 'K', 232); }
int disablerack() { return LoopForCorrect("K0", 'D', 231); }
int enablerack() { return LoopForCorrect("L0", 'D', 232); }

int move_tool_rack(int action) {
  static constexpr int (*kMoves[])() = {disablerack, enablerack, resetrack, retractrack,
                                        extendrack};
  return action >= 0 && action < 5 ? kMoves[action]() : kErrBadRequest;
}

}  // namespace qt7
