// The controller's answers: waiting for them, reading positions, and the orders that steer the link
// process. Without a controller nothing is sent and nobody waits.
#pragma once
#include <optional>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/messages/controller_message.h"

namespace qt7 {

// seconds 0: as long as it takes, but 4 during the controller's start, and 60 since the latest hit
// where learning has limits.
[[nodiscard]] int wait_for(int seconds, int code, std::optional<int> other_code = {});
bool has_learn_limits();  // the brand controller, in learn mode
CtlMsg& answer();         // the one taken last
int take_answer();        // 1 taken, 0 none waits, kErrMessagesGone
int take_servo_error();   // the answer is one: the result of the request that met it
// One that came after its wait was given up must not count for the next question.
[[nodiscard]] int drop_late_answers();
[[nodiscard]] int movwait();  // the end of all moves
[[nodiscard]] int movwaittimed(int seconds);
[[nodiscard]] int get_anything(CtlMsg& answer);  // a waiting answer's code, 0 for none
void sendit(ControlCode order, std::string_view text = {});
void messclear();   // drops the waiting answers
bool CheckDeath();  // an answer among them says that the link process has ended

[[nodiscard]] int valread();     // the position into readmach
[[nodiscard]] int valreaddly();  // after the moves and vtalk.delay
[[nodiscard]] int valauto();     // moves under computer control, from where the probe stands
[[nodiscard]] int valmanual();
void update_table_matrix();  // to the table's angle

[[nodiscard]] int fplcounters(bool on);
[[nodiscard]] int go_estop();
[[nodiscard]] int no_estop();

void await_purge(bool (*is_done)());  // at most 5 s; nothing else runs meanwhile
void DoServoContinue();
void SendIdle();
void SendActive();
void DoCtllinkResetPB();
void SetInValtalk(int code, bool on);

int wait_for_hits(int hits, int seconds);  // CheckPoints
int take_link_error();                     // CheckCtllinkError

}  // namespace qt7
