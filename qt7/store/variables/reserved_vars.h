// Reserved variables: live values of machine and program that a part program reads as GROUP.EXT.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/fixed_text.h"
#include "qt7/foundation/language/reserved_names.h"

namespace qt7 {

inline constexpr int kReservedValues = 261;

enum ReservedGroup : int {
  kRsvStatus,
  kRsvLoop,
  kRsvProbe,
  kRsvQsetup,
  kRsvTolerance1,
  kRsvTolerance2,
  kRsvTolerance3,
  kRsvResults2,
  kRsvResults3,
  kRsvResults1,
  kRsvSetup,
  kRsvPart,
  kRsvAlign,
  kRsvContour,
  kRsvTool,
  kRsvTable,
  kRsvSystem,
  kRsvShaft,
  kRsvStatistics,
  kRsvPlot
};

inline constexpr int kRsvLoopCounter = 5;  // entry of the loop group that NAME[] stands for

// What a value entry holds or points at. A read gives one of the held kinds or a text.
enum ReservedType : int16_t {
  kHeldDouble = 1,
  kDoublePointer = 2,
  kHeldInteger = 3,
  kIntegerPointer = 4,
  kTextPointer = 5,
  kHeldTime = 6,
  kTimePointer = 7,
  kInt8Pointer = 9,
  kInt16Pointer = 11,
  kCurrentTime = 14
};

// A value as GetRsvInfo gives it: utype is kHeldDouble, kHeldInteger, kHeldTime or kTextPointer.
struct RsvValue {
  int16_t extmap = 0;  // extension number
  int16_t utype = 0;
  double number = 0;
  int32_t integer = 0;  // integers and times
  std::string text;
};

int UpdateRsvData();  // binds every entry to its owner's state

// The owner of some state shows it in an entry of a group. The state must live as long as the
// program; an entry that nobody has bound reads as 0.
void bind_reserved(int group, int index, const double* value);
void bind_reserved(int group, int index, const int32_t* value);
void bind_reserved(int group, int index, const int16_t* value);
void bind_reserved(int group, int index, const uint8_t* value);
void bind_reserved(int group, int index, int32_t (*value)());
void bind_reserved_time(int group, int index, const int32_t* value);
void bind_reserved_text(int group, int index, std::string (*text)());

int FindRsvNameId(int group);
int CheckRsvName(std::string_view name, RsvName& group);  // kErrReservedFound or 0
bool IsItRsvName(std::string_view name);
int GetRsvInfo(std::string_view name, std::string_view extension, RsvValue& value);
// Value of NAME.EXT as text, for reserved names and features.
int GetLLFReserved(std::string_view name, std::string& text);

int UpdateRsvLONG(int group, int index, int32_t value);
int UpdateRsvDOUBLE(int group, int index, double value);
int UpdateRsvTIME(int group, int index, int32_t value);
int32_t GetRsvLONG(int group, int index);
double GetRsvDOUBLE(int group, int index);
int32_t GetRsvTIME(int group, int index);
int DumpRsvNames(std::string_view path);

// Numbers and texts that the installation names in its file "_constants".
int InitCrsvData();
int CheckCrsvName(std::string_view name);
int CheckCrsvName(std::string_view name, RsvValue& value);
int FreeCrsvData();

}  // namespace qt7
