#include "qt7/link/controller/command_line.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/ipc/processes/doorbell.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

constexpr std::string_view kLineEnd = "\r\n";

RingSlot Shold;
std::string line_text;

void start_line(CommandTag tag) {
  const TipRecord& tip = cv()->tip.data;
  Shold = {};
  Shold.tag = tag;
  Shold.line = vtalk.line;
  Shold.command = vtalk.commanded = vtalk.command;
  Shold.tip_address = tip.rbyteoffset;
  Shold.diameter_selector = WhichDiam;
  // Only the hit of a probing line reads it; a query in between doesn't use it up.
  if (tag == kProbe) WhichDiam = 0;
  Shold.aims_at_surface = tag == kProbe && aims_at_surface;
  std::copy_n(tip.xyz, 3, Shold.tip_offset);
  std::copy_n(vtalk.ijk, 3, Shold.ijk);
  line_text.clear();
}

int take_text() {
  if (line_text.size() > Shold.text.capacity()) {
    lprintf(0, "line too long for the controller: %s\n", line_text.c_str());
    return kErrTooLong;
  }
  Shold.text = line_text;
  return 0;
}

int stopped(int number, int error) {
  lprintf(0, "vareladdnode error %d  >%s<\n", number, GetError(error).c_str());
  return error;
}

int queue_line() {
  const int purges = link_state.purges;
  for (Doorbell bell(kMeasuringProgram);; bell.wait(kLookForRequests)) {
    if (!cv()->link_busy) {
      const int error = PutNext(Shold);
      if (error && error != kErrRingFull)
        lprintf(0, "no putnext: %d -- %s\n", error, GetError(error).c_str());
      if (error != kErrRingFull) return error;
    }
    lprintf(trace::kVmodule, "vareladdnode: ring buffer is full\n");
    if (const int action = the_station().CheckForAction("vareladdnode")) return stopped(1, action);
    if (const int error = CheckCtllinkError()) return stopped(2, error);
    // What stood before it was dropped, and the machine is held.
    if (link_state.purges != purges) return stopped(1, kErrAborted);
    if (link_is_lost()) return stopped(2, lost_link_error());
  }
}

int32_t ten_thousandths(double value) {
  return static_cast<int32_t>(std::clamp(value * 10000, -2147483648.0, 2147483647.0));
}

}  // namespace

int vareladdnode(CommandTag tag, LineStep step, std::string_view text) {
  if (step == kStartLine || step == kWholeLine) start_line(tag);
  line_text += text;
  if (step == kStartLine || step == kAppend) return 0;
  if (!line_text.empty() && static_cast<unsigned char>(line_text[0]) >= ' ') line_text += kLineEnd;
  if (const int error = take_text()) return error;
  return without_controller() ? 0 : queue_line();
}

int addbytes(char letter, const uint8_t bytes[10], LineStep step) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  line_text += letter;
  int i = 9;
  while (i >= 0 && bytes[i] == 0) --i;
  for (; i >= 0; --i) {
    line_text += kDigits[bytes[i] >> 4];
    line_text += kDigits[bytes[i] & 0xf];
  }
  if (step != kAppendAndQueue || without_controller()) return 0;
  if (const int error = take_text()) return error;
  for (Doorbell bell(kMeasuringProgram);; bell.wait(kLookForRequests)) {
    const int error = PutNext(Shold);
    if (error != kErrRingFull) return error;
    if (const int action = the_station().CheckForAction("addbytes")) return action;
    if (link_is_lost()) return lost_link_error();
  }
}

int addxyz(const double position[3], bool status_angle) {
  for (int i = 0; i < 3; ++i) Shold.target[i] = ten_thousandths(position[i]);
  const double table = cv()->table_angle;
  Shold.target[3] = ten_thousandths(status_angle ? table : link_state.commanded_table);
  std::string text = ' ' + number_list(position);
  if (CanDoDCC('T') == 0) text += ',' + number_list({table});
  return vareladdnode(kSetting, kAppend, text);
}

std::string number_list(std::initializer_list<double> values, int decimals) {
  std::string list;
  for (const double value : values) {
    char digits[350];
    const auto end =
        std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, decimals);
    if (!list.empty()) list += ',';
    list.append(digits, end.ptr);
  }
  return list;
}

}  // namespace qt7
