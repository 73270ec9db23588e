// The machine controller, as the rest of the measuring program knows it.
#pragma once
#include <cstdint>

#include "qt7/foundation/log.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/link/controller_request.h"

namespace qt7 {

// Without a controller moves set the position, and each probing move is a hit on its target.
inline bool without_controller() { return XdvName & kNoController; }

// Serves a request with the values in vtalk, where results are left too. A request made while
// another one is served waits until that has ended, and its answer is 0. Pausing, going on, purging
// and switching hits on are served at once.
[[nodiscard]] int fpxvaltalk(ControllerCode code);
// For ways out and settings that are told again: a failure only goes to the log. What the link
// reports still stops the program.
void tell_controller(ControllerCode code);
extern int valerror;   // result of the latest request
extern int InValtalk;  // the request being served, 0 none
const char* DbgVTALK(int code);

// Waits until the hit buffer holds that many hits, 360 at most. seconds 0: as long as it takes.
[[nodiscard]] int CheckPoints(int hits, int seconds);

// Where the probe is, in part coordinates and the user's unit: X, Y, Z, I, J, K, wrist A and B,
// table angle. GetNewCounter also takes an event of the controller when one waits.
enum CounterEvent : int {
  kNewHit = 5,
  kPrintButton = 6,
  kDoneButton = 10,
  kNewPosition = 65542,
};
int GetNewCounter(double out[9]);
int GetCounters(double out[9]);
// GetNewCounter for callers that can't report an error: see LeaveLinkErrors.
int look_at_counter(double out[9]);

// 0, or why the machine can't do it: T rotary table (2: turned by hand), W wrist switched on, w
// wrist fitted, P touch-trigger probe, C tool rack, X moves under computer control, O controller.
int CanDoDCC(char ability);
int GetMachineInfo(char ability);
bool IsTTP();
bool FlyCapable();

int servo_kind();  // ServoKind
double GETservovalue(int index);
void SETservovalue(int index, double value);
int GETservotypemodel(int& type, int& model);
void SETservotypemodel(int type, int model);

// The command, by vtalk.command, that the machine performs, or that it was at when it stopped. 0:
// it has done all that it was told.
int32_t command_in_work();

int CheckCtllinkError();  // takes an error that the controller link has reported; 0 when none

// Each request takes such an error. For the time of requests whose result nobody can report, it
// stays in the link instead, which makes no move until a later request has taken it.
class LeaveLinkErrors {
 public:
  LeaveLinkErrors();
  ~LeaveLinkErrors();
  LeaveLinkErrors(const LeaveLinkErrors&) = delete;

 private:
  bool outer_;
};

// Positions with and without the offset of the tip in use.
void correctmachine(const double in[3], double out[3]);
void uncorrectmachine(const double in[3], double out[3]);

Vec3 commanded_place();  // where the probe was last sent, as CCMACHMOVE takes it

void PositionToContact(int milliseconds);  // pause before each probing move
void NeedMoveCenter(bool needed);          // the next circular move sends its centre again

void reset_controller_link();  // as at the start of the program

}  // namespace qt7
