#include "qt7/gui/learn/ways/end_of_insertion.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/learn/ways/way_here.h"
#include "qt7/gui/learn/ways/ways_between_touches.h"
#include "qt7/interpreter/text/line_parser.h"

namespace qt7 {
namespace {

int make_end(pcd& end) {
  return pcd_new(end, cmd::kEndof, op::kEndofProgram, kOneShot, kAllArguments);
}

// Nobody hits it quite with the joystick.
bool is_there(const std::string& next_move) {
  constexpr double kThere_mm = 10;
  Co next;
  Vec3 place;
  return check_line(next_move, next) == kOk && read_move(next, place) &&
         length(place - ball_now()) <= kThere_mm;
}

bool confirm(const std::string& fact, int question) {
  return the_operator().MsgeConfirm("MOVES", fact + "\n\n" + GetTextPtr(kText20, question));
}

}  // namespace

int learn_end_of_insertion(bool program_ends) {
  constexpr int kEndsInFeatureText = 1729, kEndItText = 1730;
  if (program_ends && rest_ends_beside_feature() &&
      !confirm(GetTextPtr(kText20, kEndsInFeatureText), kEndItText))
    return kErrAborted;
  constexpr int kGoesStraightText = 1727, kIsItFreeText = 1728;
  constexpr int kStillInsideText = 1748, kDriveOutText = 1749;
  const std::string next_move = next_move_behind_insertion();
  const bool is_at_work = buf_first() != nullptr;
  if (is_at_work && !program_ends) return kOk;  // a feature isn't done yet
  pcd end;
  if (const int bad = make_end(end)) return bad;
  if (program_ends && next_move.empty() && begins_through_last_feature(WayHere(end).places()) &&
      !confirm(GetTextPtr(kText20, kStillInsideText), kDriveOutText))
    return kErrAborted;
  if (next_move.empty() || !place_behind(buf_current()).is_inserted) return kOk;
  const int32_t state = st_put();
  if (state < 0) return state;
  const WayHere here(end, true);
  if (!here.counts()) return kOk;
  const std::string goes_on = GetTextPtr(kText20, kGoesStraightText) + "\n" + next_move;
  if (!here.may_be_learned() || !(is_there(next_move) || confirm(goes_on, kIsItFreeText)))
    return kErrAborted;
  const int bad = here.learn(end, state);
  return bad || is_at_work ? bad : do_buffer(kOk);
}

std::string way_from_end_of_program() {
  pcd end;
  std::string lines, line;
  if (make_end(end)) return {};
  for (const Vec3& place : WayHere(end).places()) {
    pcd move;
    if (to_pcd(move, ValuesFrom::kMeasured, cmd::kMove, op::kMoveProbe, place_of_move(place)) ||
        pcd_llf(move, line))
      return {};
    lines += line;
  }
  return lines;
}

}  // namespace qt7
