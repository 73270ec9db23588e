// What the measuring program asks of the machine controller: the request codes, and the record that
// carries a request's values.
#pragma once
#include <cstdint>
#include <optional>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

enum ControllerCode : int {
  CCONCOUNTERS = 1,
  CCOFFCOUNTERS = 2,
  CCVALAUTO = 3,
  CCVALMANUAL = 4,
  CCRAWMOVE = 5,
  CCMACHMOVE = 6,
  CCRELMOVE = 7,
  CCCIRCMOVE = 8,
  CCREADCOUNTER = 9,
  CCSTARTSCAN = 10,
  CCUPDATEPROBE = 11,
  CCRDCNTRDELAY = 12,
  CCMANWRIST = 13,
  CCMOVEWRIST = 14,
  CCSERVOECHO = 15,
  CCINIT = 16,
  CCUNINIT = 17,
  CCONMEAS = 18,
  CCOFFMEAS = 19,
  CCSTARTSCANLPLINE = 20,
  CCVALWAIT = 21,
  CCTABLEWRITE = 22,
  CCMEASMOVE = 23,
  CCCHANGEPROBE = 24,
  CC_U9 = 25,
  CCINREAD = 26,
  CCOUTREAD = 27,
  CCOUTWRITE = 28,
  CCKILLNOW = 29,
  CCALLMOVE = 30,
  CCMOVEDEFAULT = 31,
  CCTOOLMOVE = 32,
  CCGO_ESTOP = 33,
  CCNO_ESTOP = 34,
  CCENABLEDONE = 35,
  CCDISABLEDONE = 36,
  CCTTPUPDATE = 37,
  CCHRDUPDATE = 38,
  CCOFFPRINT = 39,
  CCONPRINT = 40,
  CCSERVOMODE = 43,
  CCSAVESTARTWRIST = 44,
  CCSAVEENDWRIST = 45,
  CCINITDEFAULTS = 46,
  CCDOPURGE = 47,
  CCMESSCLEAR = 48,
  CCDOPAUSE = 50,
  CCDOCONTINUE = 51,
  CCDCC_ENABLE = 52,
  CCDCC_DISABLE = 53,
  CCSENDIDLE = 54,
  CCSENDACTIVE = 55,
  CCDCC_ENABLEHIT = 56,
  CCRESETPB = 57,
  CCFREEMOVE = 58,
  CCFIRSTPREHIT = 59,
  CCMEASMOVECIRC = 60,
  CCENABLEFLY = 61,
  CCDISABLEFLY = 62,
};

// What runs without being a request of its own.
inline constexpr int CCGETNEWCOUNTER = 49, CCCheckPoints = 101;

struct MotionSet {  // in thousandths
  int32_t acceleration = 0, speed = 0;
  int32_t registers[4] = {};  // R, P, G and id: only some controllers keep them
};

struct ControllerRequest {
  int32_t rep_rate = 100;  // position reports while counters are on
  int32_t delay = 0;       // seconds before a delayed read
  int32_t tabmode = 0;     // table move: 0 shortest way, 1 positive, 2 negative, 3 relative
  int32_t retmode = 1;     // retract 1 along the probing direction, 2 straight to nextpre
  int32_t probetype = 0;   // 0 none, 1 touch-trigger, 2 scanning
  int32_t retracted = 0;
  int32_t noretract = 0;
  // Program line of the command being executed. The machine runs behind the interpreter: after a
  // servo error this is the command that it was at; -1 when not known.
  int32_t line = -1;
  int32_t command = 0;                // its number among those that the machine gets to do
  int32_t commanded = 0;              // the last one that has told the machine something
  std::optional<int32_t> stopped_at;  // the one that the machine was at when it was stopped
  int32_t servomode = 0;
  double xyz[3] = {};
  double center[3] = {};
  double AB[2] = {-1, -1};  // wrist angles; -1: not set
  double W = 0;             // table angle in degrees
  double prehit = 2.54, searchfactor = 3, retract = 2.54;
  double prbdia = 0;
  double ijk[3] = {};
  double nextpre[3] = {};
  uint8_t outbytes[10] = {};
  MotionSet motion[7];
  double scandelta[3] = {};
  int32_t scanrate = 0;
  int32_t wrist = 0;
  int32_t homed = 0;
  int32_t probe_state[5] = {};
};
inline ControllerRequest vtalk;

inline int CircLongDriver = 0;    // the next circular probing move takes the long arc
inline int PromptForMDP = 0;      // the machine needs datum points from the operator
inline FixedText<128> ServoEcho;  // CCSERVOECHO sends it as it is; one letter: a control character

// A line scan that the controller performs by itself (CCSTARTSCANLPLINE).
struct ScanPlace {
  double point[3] = {}, direction[3] = {};
};
inline constexpr int kSpeedChanges = 8;
struct LineScan {
  double first_length = 0, speed = 0, third_length = 0;
  ScanPlace start, towards, end;
  double plane_point[3] = {}, plane_normal[3] = {};
  double approach[3] = {};
  int end_is_plane = 0;
  int stop_mode = 0;
  double stop_length = 0;
  int speed_changes = 0;
  struct SpeedChange {
    int at_plane = 0;
    int mode = 0;
    double length = 0, first_value = 0, second_value = 0;
    ScanPlace place;
  } change[kSpeedChanges];
};
inline LineScan LPScanLineData;

}  // namespace qt7
