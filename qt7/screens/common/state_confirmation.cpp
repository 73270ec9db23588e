#include "qt7/screens/common/state_confirmation.h"

#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/popups/popups.h"

namespace qt7 {

void state_entry(const StatePart& request) {
  const auto callback = request.callback;
  if (!callback) return;
  std::string differences;
  const bool found = buf_checkstate(request.mark, differences) > 0;
  const bool described = found && !differences.empty();
  const bool asks = request.mode == kAlwaysAsk || (request.mode == kAskWhenChanged && described) ||
                    (request.mode == kAskWhenSaved && found);
  if (!asks) return callback("no");

  const auto state_cmds = [callback, found](int letter) {
    if (letter == kAnswerEsc) return callback("esc");
    const bool moves = letter == kAnswerOk;
    // Without a mark the state that was read last is that of some other command.
    if (const int error = found ? buf_restorestate(moves) : 0) return void(pop_macrofile(error));
    callback(moves ? "xeq" : "no");
  };
  statemsg_entry(request.text, described ? differences : request.text + " ??", state_cmds,
                 request.flags & ~(described ? kStateOk : kStateWithoutMoves));
}

}  // namespace qt7
