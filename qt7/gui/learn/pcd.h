// One command as the learn screens and macros build it, before it becomes program text.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/gui/learn/pcd_options.h"

namespace qt7 {

inline constexpr int MAXPCDLEN = 697;  // the longest record is a byte shorter, its jump label apart
inline constexpr int kLabelSize = 25;

// Kinds of records in the command buffer's file.
enum LearnRecordKind : int32_t {
  kPcdRecord = 1,
  kPreviewRecord = 2,
  kStateRecord = 3,
  kTextRecord = 4
};

struct pcd {
  int16_t size = 0;           // as stored: the fields before data, 4 bytes, and the arguments
  int16_t jump_label_at = 0;  // in data; 0 for none
  int32_t kind = kPcdRecord;
  int16_t major = 0;  // command number
  int16_t unused2 = 0;
  int32_t minor = 0;  // option code
  uint32_t type = 0;  // bits of PcdType
  uint32_t servo = 0;
  int16_t error = 0;  // of the last run
  int16_t unused3 = 0;
  int32_t unused4[3] = {};
  uint32_t attr = 0;      // bits of BufferAttribute
  uint8_t on[20] = {};    // bit 0x80: the argument is in use
  int8_t argwkplan = -1;  // first work-plane argument in use
  int8_t argtext = -1;    // first text-block argument in use
  int16_t nargs = 0;      // a label counts as argument 0
  uint8_t argsize[20] = {};
  int16_t argoff[20] = {};
  int16_t ArgError[20] = {};
  char data[529 + kLabelSize] = {};  // the arguments in use, as texts, and the jump label
};
static_assert(offsetof(pcd, minor) == 12 && offsetof(pcd, error) == 24 &&
              offsetof(pcd, attr) == 40 && offsetof(pcd, on) == 44 && offsetof(pcd, nargs) == 66 &&
              offsetof(pcd, argoff) == 88 && offsetof(pcd, ArgError) == 128 &&
              offsetof(pcd, data) == 168);

enum PcdType : uint32_t {
  kOneShot = 0x1,
  kFromMacro = 0x2,
  kResetRecord = 0x4,  // rebuilds a record, which keeps its label
  kPower = 0x8,
  kPointCircle = 0x10,
  kStandardPlane = 0x20,
  kMacroLine = 0x40,
  kMacroArgument = 0x80,
  kScan = 0x100,
  kMeasuresInWorkPlane = 0x200,
  kMeasureIcon = 0x400,
  kParsedMacro = 0x4000,
  kAssignment = 0x8000,
  kPointRecord = 0x10000,
  kPointBuffer = 0x20000,
  kTipRecord = 0x40000,
  kFeatureRecord = 0x80000,
  kAutomaticElement = 0x100000,
  kShowsPreview = 0x200000,
  kGeometric = 0x400000,
  kAcquires = 0x800000
};

enum BufferAttribute : uint32_t {
  kBufScanStart = 0x10,
  kBufFeature = 0x20,
  kBufTip = 0x40,
  kBufPoint = 0x80,
  kBufOther = 0x100,
  kBufAcquisition = 0x200,
  kBufScanEnd = 0x400,
  kBufRealized = 0x1000,
  kBufNominal = 0x2000,
  kBufRunsLater = 0x4000,  // as it is written
  kBufWayHere = 0x8000     // a move that stays when its feature is thrown away
};

enum LearnState : int { kAllArguments = 1, kUnderControl = 2, kWithDefaults = 8 };
// For a command that brings its first `given` arguments. Screens never ask for the last ones of a
// long row, but keep them when they are given.
int state_with_arguments(int32_t code, int given);

// Both give 0 or kErrOptionNumber. macro_new builds exactly the given option; pcd_new first
// replaces the options that only macros have.
int pcd_new(pcd& p, int command, int32_t code, uint32_t type, int state);
int macro_new(pcd& p, int command, int32_t code, uint32_t type, int state);

void pcd_type(pcd& p, const OptionFields& option, uint32_t type, int state);
void pcd_attr(pcd& p);
int pcd_deflabel(pcd& p);
void pcd_cpy(pcd& to, const pcd& from);

OptionFields fields_of(const pcd& p);
char field_type(const pcd& p, int i);
bool in_use(const pcd& p, int i);
bool is_labelled(const pcd& p);
inline int first_argument(const pcd& p) { return is_labelled(p) ? 1 : 0; }

// An argument's text as it stands, cut to the argument's size when it is set.
std::string_view slot_text(const pcd& p, int i);
void set_slot_text(pcd& p, int i, std::string_view text);
// kErrTooLong in place of cutting; only a number may lose decimals.
[[nodiscard]] int put_slot_text(pcd& p, int i, std::string_view text);

// Whether the record has room for a command's arguments: 0 or `surplus`, which is explained when
// the command itself takes that many.
[[nodiscard]] int check_room(const pcd& p, int given, int surplus);

// A label for which the option has no argument. Jumps lead there.
std::string_view jump_label(const pcd& p);
[[nodiscard]] int put_jump_label(pcd& p, std::string_view label);  // 0 or kErrTooLong

inline bool is_variable(std::string_view text) { return text.size() > 1 && text[0] == '%'; }
// The same, but an argument that names a macro variable stands for that variable.
std::string varlate_get(const pcd& p, int i);
int varlate_put(pcd& p, int i, std::string_view text);
int varlate_fputTrail0s(pcd& p, int i, double value);

void print_pcd(const char* title, const pcd& p);

}  // namespace qt7
