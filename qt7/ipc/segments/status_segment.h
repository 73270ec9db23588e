// The status segment: the current values of one running instance, shared by its processes.
#pragma once
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

enum RunMode : int32_t { kIdleMode = 0, kLearnMode = 3, kExecuteMode = 4, kAppendMode = 7 };
enum ValueMode : int32_t { kManualMode = 0, kAutoMode = 1 };

struct StatusSegment {
  int32_t semaphore;
  int32_t units_changed;
  int32_t unused0;
  int32_t servo_process_code;
  int32_t unused1[2];
  TipBlock tip;
  int32_t LearnMode;  // RunMode
  int32_t report_rate;
  double axis_scale[4];  // counts per unit of X, Y, Z, W
  double unused2[2];
  double acceleration, probing_speed, move_speed;  // last sent to the controller
  int32_t value_mode;                              // ValueMode, under the status lock
  int16_t fahrenheit;
  int16_t jog_box_event;  // bit 0x10 new; low bits 0 reset, 1 pause, 2 continue, 3 scan done
  AlignRec head_alignment;
  AlignRec part_alignment;
  AlignRec table_alignment;
  double table_angle;  // degrees
  double table_matrix[3][3];
  double resolution[2][6];  // by the inch flag: decimals of X, Y, Z, angles and two further ones
  int32_t inch;
  int32_t popup_enabled;  // a missed touch may be taken by hand; 0 while the program handles errors
  int32_t jump_error;     // above 0 a servo error number, below 0 an error code
  uint8_t wrist_off;      // wrist error or help wanted
  uint8_t link_busy;      // many sent commands are unanswered
  uint8_t kill_request;   // purge the link
  uint8_t popup_open;     // the link process asks the operator: the window lets go of the pointer
  uint8_t unused3[8];
  int32_t inputs_state;
  uint8_t controller_inputs[10];
  uint8_t unused4[2];
  int32_t outputs_state;
  uint8_t controller_outputs[10];
  uint8_t unused5[2];
  double counter_xyz[3];
  double counter_ijk[3];
  double counter_a, counter_b, counter_table;
  int32_t apex_state;
  int32_t apex_angle_unit;
  double apex_xyz[3];
  double apex_ijk[3];
  double apex_angle;        // radians
  double place_at_rest[3];  // of the part: it doesn't move as the part gets warm
  int32_t has_place_at_rest;
  int32_t unused6;
  int32_t volcomp_switch;
  int32_t temperature_switch;
  int32_t display_wanted;
  int32_t display_refresh;
  int32_t motion_check;     // own protocol: probe status changed
  int32_t keep_switch_off;  // own protocol: probe status
  int16_t decimals;         // of lengths
  int16_t table_decimals;
  int16_t wrist_decimals;
  int16_t controller_corrected;  // the brand controller's own correction was on, and shall be again
  int32_t angle_format;          // 1 decimal degrees, 2 DD.MMSS, others radians
  int32_t second_angle_format;   // of the rotary table
  double commanded_table_angle;
  int32_t motions_in_flight;
  int32_t port_process;  // each writes its own process id
  int32_t link_process;
  int32_t doorbell;  // counts its rings: doorbell.h
};
static_assert(sizeof(StatusSegment) == 1552);
static_assert(offsetof(StatusSegment, tip) == 24 && offsetof(StatusSegment, LearnMode) == 688);
static_assert(offsetof(StatusSegment, axis_scale) == 696 &&
              offsetof(StatusSegment, acceleration) == 744 &&
              offsetof(StatusSegment, value_mode) == 768 &&
              offsetof(StatusSegment, jog_box_event) == 774);
static_assert(offsetof(StatusSegment, head_alignment) == 776 &&
              offsetof(StatusSegment, part_alignment) == 880 &&
              offsetof(StatusSegment, table_alignment) == 984 &&
              offsetof(StatusSegment, table_angle) == 1088 &&
              offsetof(StatusSegment, resolution) == 1168 &&
              offsetof(StatusSegment, inch) == 1264 && offsetof(StatusSegment, jump_error) == 1272);
static_assert(offsetof(StatusSegment, wrist_off) == 1276 &&
              offsetof(StatusSegment, controller_inputs) == 1292 &&
              offsetof(StatusSegment, controller_outputs) == 1308 &&
              offsetof(StatusSegment, counter_xyz) == 1320 &&
              offsetof(StatusSegment, counter_table) == 1384);
static_assert(offsetof(StatusSegment, volcomp_switch) == 1488 &&
              offsetof(StatusSegment, motion_check) == 1504 &&
              offsetof(StatusSegment, decimals) == 1512 &&
              offsetof(StatusSegment, angle_format) == 1520 &&
              offsetof(StatusSegment, commanded_table_angle) == 1528 &&
              offsetof(StatusSegment, port_process) == 1540);

// The segment in use: that of the instance once a program has attached, before that a private one.
StatusSegment* cv();
inline bool learning() { return cv()->LearnMode == kLearnMode; }
void use_status_segment(StatusSegment* segment);  // null: back to the private one, zeroed
bool attach_status_segment(int segment);
void detach_status_segment();
int RemoveShmSys();  // for the creator: removes the attached segment and its semaphores

// Words that other processes write at the same time. 0 or kErrAttach.
int GetJumpError(int& error);
int PutJumpError(int error);
int GetValMode(int& mode);  // ValueMode
int PutValMode(int mode);

}  // namespace qt7
