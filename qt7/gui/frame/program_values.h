// Switches and states that the whole program reads; each change is traced.
#pragma once
#include <cstdint>

namespace qt7 {

class ProgramValue {
 public:
  enum Kind { kFlags, kBool, kInteger };
  constexpr ProgramValue(const char* name, Kind kind) : name_(name), kind_(kind) {}
  operator int32_t() const { return value_; }
  void set(int32_t value);

 private:
  const char* name_;
  Kind kind_;
  int32_t value_ = 0;
};

struct HardwareValues {
  ProgramValue iFatal{"HW.iFatal", ProgramValue::kInteger};  // a controller error that ends all
  ProgramValue iServo{"HW.iServo", ProgramValue::kInteger};
  ProgramValue bWrist{"HW.bWrist", ProgramValue::kBool};  // is configured
  ProgramValue bTable{"HW.bTable", ProgramValue::kBool};  // likewise
  ProgramValue bMachine{"HW.bMachine", ProgramValue::kBool};
};
extern HardwareValues HW;
extern ProgramValue excl;        // exclusive mode
extern ProgramValue MN_by_name;  // menus offer names, not pictures
extern ProgramValue FM_bError;   // form errors are asked about
extern double form_error_limit;  // above this many mm

}  // namespace qt7
