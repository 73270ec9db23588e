// The controller's answers: waiting for them, reading positions, and the orders that steer the link
// process. Without a controller nothing is sent and nobody waits.
#pragma once
#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/command_tags.h"
#include "qt7/ipc/controller_message.h"

namespace qt7 {

// seconds 0: as long as it takes, but 4 during the controller's start, and 60 since the latest hit
// in learn mode.
[[nodiscard]] int wait_for(int seconds, int answer);
[[nodiscard]] int movwait();  // the end of all moves
[[nodiscard]] int movwaittimed(int seconds);
[[nodiscard]] int get_anything(CtlMsg& answer);  // a waiting answer's code, 0 for none
void sendit(ControlCode order);
void messclear();   // drops the waiting answers
bool CheckDeath();  // an answer among them says that the link process has ended

[[nodiscard]] int valread();     // the position into readmach
[[nodiscard]] int valreaddly();  // after the moves and vtalk.delay
[[nodiscard]] int valauto();     // moves under computer control, from where the probe stands
void valmanual();
[[nodiscard]] int nosmash();  // the probe must not be in contact
void update_table_matrix();   // to the table's angle

[[nodiscard]] int fplcounters(bool on);
[[nodiscard]] int usettpticks();
[[nodiscard]] int send_probeinfo(CommandTag tag);
[[nodiscard]] int send_defaults();
[[nodiscard]] int go_estop();
[[nodiscard]] int no_estop();

int DoPurge(int result);
int DoServoPause();
void DoServoContinue();
void SendIdle();
void SendActive();
void DoCtllinkResetPB();
void SetInValtalk(int code, bool on);

int wait_for_hits(int hits, int seconds);  // CheckPoints of the brand controller
int take_link_error();                     // its CheckCtllinkError

}  // namespace qt7
