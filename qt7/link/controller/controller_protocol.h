// All kinds of controller serve the requests in the same steps. This is what each must say or do in
// its own way for them.
#pragma once
#include "qt7/geometry/vector_matrix.h"
#include "qt7/link/machine_controller.h"

namespace qt7 {

// Lines whose values stand in vtalk and in the status segment.
enum class Phrase {
  kAwaitEndOfMove,
  kReadPosition,
  kReadTablePosition,
  kReadCounters,
  kReportRate,
  kAutomatic,  // the computer takes the machine over
  kManual,
  kRelaysOff,
  kRelaysOn,
  kProbeType,
  kProbeDiameter,
  kTouchProbeTicks,
  kHardProbeTicks,
  kWristOff,
  kWristOn,
  kTurnWrist,
  kTableWasTurned,
  kReadInputs,
  kReadOutputs,
  kWriteOutputs,
  kEcho,
  kFlyOn,
  kFlyOff,
  kToolMove,
};

struct DeadZone {  // of the rotary table, in degrees
  double start, end;
};

class ControllerProtocol : public MachineController {
 public:
  int FpxValTalk(ControllerCode code) final;
  int GetNewCounter(double out[9]) final;
  int CheckPoints(int hits, int seconds) final;
  int CheckCtllinkError() final;
  int CanDoDCC(char ability) final;
  int GetMachineInfo(char ability) override;
  bool FlyCapable() final;
  int servo_kind() final;
  ControllerProtocol& protocol() final { return *this; }

  [[nodiscard]] virtual int initialise() = 0;
  virtual void uninitialise() = 0;
  // New processes in place of lost ones. The program's settings and its tip stay as they are.
  [[nodiscard]] virtual int reconnect() = 0;
  [[nodiscard]] virtual int repeat_settings() = 0;   // those that a move depends on
  [[nodiscard]] virtual int say(Phrase phrase) = 0;  // queues its lines; a controller may have none
  [[nodiscard]] virtual int send_defaults() = 0;
  [[nodiscard]] virtual int switch_buttons(unsigned jog_buttons) = 0;
  [[nodiscard]] virtual int nosmash() = 0;  // the probe must not be in contact
  virtual int DoPurge(int result) = 0;
  virtual int DoServoPause() = 0;
  // What a request answers when the link process has given up on this servo error.
  virtual int result_of(int servo_error) = 0;

  // A target becomes link_state.writemach once its line is queued. corrected: see good_move.
  [[nodiscard]] virtual int check_limits(const Vec3& corrected) = 0;
  [[nodiscard]] virtual int move_to(const Vec3& machine) = 0;
  [[nodiscard]] virtual int first_approach() = 0;  // to vtalk.xyz, as the next three
  [[nodiscard]] virtual int circular_move() = 0;
  [[nodiscard]] virtual int measuring_move(bool on_circle) = 0;
  [[nodiscard]] virtual int DoScanLPLine() = 0;
  // Both take the unwound table angle from the status segment.
  [[nodiscard]] virtual int queue_table_move(const Vec3& corrected) = 0;
  [[nodiscard]] virtual int queue_combined_move(const Vec3& corrected, bool wrist_turns) = 0;
  virtual DeadZone dead_zone() = 0;
};

inline ControllerProtocol& protocol() { return controller().protocol(); }

// Steps that the controllers' own moves are made of.
[[nodiscard]] int start_move();  // the wrist first, then computer control
[[nodiscard]] int machine_move();
[[nodiscard]] int PutOfflinePoint(const char* caller);

}  // namespace qt7
