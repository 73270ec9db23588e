// Who remembers names and values, to propose them for the next command.
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/store/records.h"

namespace qt7 {

// Numbers that are remembered, by the command that set them last.
enum RememberedNumber {
  kRememberedSpeed,
  kRememberedMeasuringSpeed,
  kRememberedAcceleration,
  kRememberedDistanceBefore,
  kRememberedDistanceAfter,
  kRememberedTableSpeed,
  kRememberedTableAcceleration,
  kRememberedSearchFactor,
  kRememberedReferenceLength,
  kRememberedBallDiameter,
  kRememberedSphereDiameter,
  kRememberedTipOffset,  // in X, Y and Z
  kRememberedPointSpacing = kRememberedTipOffset + 3,
  kRememberedGridSpacing,
  kRememberedRowSpacing,
  kRememberedNumbers
};

class ArgumentDefaults {
 public:
  virtual ~ArgumentDefaults() = default;

  virtual void InitArgDefaults() = 0;
  virtual int ArgDefault(int argument_record, std::string& text) = 0;
  // The argument record that describes a slot of the command being checked.
  virtual void ArgDefSaveArgIds(int slot, int argument) = 0;
  virtual void ArgDefUpdateDb(const Co& co) = 0;
  virtual void SaveArgDefD(double value, int unit, int slot) = 0;
  // The next free name in a list of the screens; 1: no list is kept, the feature database counts.
  virtual int GetDefNameItem(std::string_view name, int item, std::string& next) = 0;
};
ArgumentDefaults& the_argument_defaults();  // defined in each program's wiring.cpp

// Nothing is remembered, and nothing proposed.
class NoArgumentDefaults : public ArgumentDefaults {
 public:
  void InitArgDefaults() override {}
  int ArgDefault(int, std::string& text) override { return text.clear(), kOk; }
  void ArgDefSaveArgIds(int, int) override {}
  void ArgDefUpdateDb(const Co&) override {}
  void SaveArgDefD(double, int, int) override {}
  int GetDefNameItem(std::string_view, int, std::string&) override { return 1; }
};

}  // namespace qt7
