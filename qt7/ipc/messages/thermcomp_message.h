// The messages between the compensation server and its clients: one record for requests and
// answers.
#pragma once
#include <cstddef>
#include <cstdint>

namespace qt7 {

inline constexpr long kThermcompType = 9413;  // of requests

enum ThermcompCode : int32_t {
  kCorrectPoint = 1,
  kSetLimits,
  kSwitchTemperature,
  kSetCoefficient,
  kSetTemperatures,
  kSetClamp,
  kSetUnits,
  kShortReport,
  kAllTemperatures,
  kTableOffset,
  kDefaults,
  kReloadTable,
  kNewTemperatures,  // from the temperature acquisition program
  kAcquisitionService,
  kChoosePartSensor,
  kStopCompensation,
  kVolumetricOffset = 19,
};

enum CorrectionDirection : int16_t { kFromMachine = 0, kToMachine = 1 };
enum TableState : int16_t { kTableLoaded = 0, kNoTable = 1, kTableUnusable = 2 };
// The setting of a kCorrectPoint; 0 for both corrections.
enum WhatToCorrect : int16_t { kTemperatureOnly = 1, kTableOnly = 2 };
inline constexpr double kUsualExpansion = 1.15e-05;  // until the server is told another one

struct ThermcompMsg {
  int32_t pid = 0;
  int32_t code = 0;       // ThermcompCode; 0 from the server
  int32_t status = 0;     // of an answer: below 0 refused
  int32_t number = 0;     // of the request; its answer has the same
  double point[4] = {};   // X, Y, Z and the rotary table's angle in degrees
  double probe[3] = {};   // from the machine's reference point to the tip
  double centre[3] = {};  // of the rotary table; an offset in the answer to kVolumetricOffset
  double positive_limits[3] = {};
  double negative_limits[3] = {};
  double coefficient = 0;  // expansion of the part per degree
  double temperatures[32] = {};
  double at_rest[3] = {};  // doesn't move as the part gets warm; a kSetClamp has its values here
  int16_t setting = 0;     // unit, interval or sensor
  int16_t sensor_states[32] = {};  // 0: the sensor fails
  int16_t inputs[2] = {};
  int16_t direction = 0;     // CorrectionDirection; in answers about the error table its TableState
  int16_t table_switch = 0;  // 1: the rotary table is corrected too
  int16_t on = 0;
  int16_t second_setting = 0;
  int16_t unused2 = 0;
};
static_assert(sizeof(ThermcompMsg) == 512);
static_assert(offsetof(ThermcompMsg, point) == 16 && offsetof(ThermcompMsg, centre) == 72 &&
              offsetof(ThermcompMsg, coefficient) == 144 &&
              offsetof(ThermcompMsg, temperatures) == 152 &&
              offsetof(ThermcompMsg, setting) == 432 && offsetof(ThermcompMsg, direction) == 502);

}  // namespace qt7
