#include "qt7/link/controller/move_check.h"

#include <algorithm>

#include "qt7/foundation/log.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/wait.h"
#include "qt7/link/move_consent.h"

namespace qt7 {
namespace {

constexpr MoveQuestion kMoveQuestions[] = {
    {141, kRackMoves, 'C', 1, 0},  {142, kProbeMoves, 'P', 3, 0}, {143, kTableMoves, 'T', 1, 3},
    {144, kTableMoves, 'T', 1, 3}, {145, kWristMoves, 'W', 2, 4}, {146, kServoMoves, 'X', 3, 0},
    {147, kServoMoves, 'X', 3, 0}, {148, kProbeMoves, 0, 0, 0},
};
constexpr int kTurnedByHand = 2;

bool IgnoreOkayToDoDCCFlag = false;

}  // namespace

int OkayToDoDCC(int question, const Co& co, int first, int skip) {
  const auto move = std::ranges::find(kMoveQuestions, question, &MoveQuestion::text);
  if (IgnoreOkayToDoDCCFlag || move == std::end(kMoveQuestions)) return 0;

  int unable = move->ability ? CanDoDCC(move->ability) : 0;
  if (move->ability == 'P' && without_controller()) unable = 0;
  if (move->ability == 'T' && unable == kTurnedByHand) return 0;
  if (unable) return skip ? skip : unable;
  return the_move_consent().consent(*move, co, first, skip);
}

void agree_to_way() { sendit(kWayIsFree); }

void IgnoreOkayToDoDCC(bool ignore) {
  lprintf(trace::kFeat, "IgnoreOkayToDoDCC: %d\n", ignore);
  IgnoreOkayToDoDCCFlag = ignore;
}

}  // namespace qt7
