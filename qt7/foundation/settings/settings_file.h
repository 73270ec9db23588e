// The settings file with the definitions of its items, as the settings editor changes it. Programs
// that only read settings use config.h.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/foundation/files/raw_records.h"

namespace qt7 {

// One item of "sysconfed.bin": a whole number, a real or a text, by the item's definition.
struct SysConfEntry {
  char bytes[64] = {};

  int32_t whole() const { return value_at<int32_t>(bytes); }
  double real() const { return value_at<double>(bytes); }
  std::string_view text() const { return {bytes, strnlen(bytes, sizeof bytes)}; }
  void set(int32_t value);
  void set(double value);
  void set(std::string_view text);
};
static_assert(sizeof(SysConfEntry) == 64);

// One record of "sysconfed.data"; they stand in the order in which the editor shows them.
struct SysConfDef {
  int16_t group;  // page button, from 1
  int16_t page;   // within the group, from 1
  int16_t unused;
  int16_t item;
  int16_t is_length;  // a real in mm, shown in the operator's unit
  char type;          // 'i' whole number, 's' switch, 'r' real, 't' text; others have no value
  char unused2[5];
  char minimum[64];    // i, r: smallest value; s: first choice's switch word; t: the default text
  char maximum[8];     // i, r: largest value; s: number of choices
  char initial[8];     // i, s, r: the default
  char work_text[80];  // the editor's; means nothing in the file
};
static_assert(sizeof(SysConfDef) == 176 && offsetof(SysConfDef, item) == 6 &&
              offsetof(SysConfDef, type) == 10 && offsetof(SysConfDef, minimum) == 16 &&
              offsetof(SysConfDef, maximum) == 80 && offsetof(SysConfDef, initial) == 88 &&
              offsetof(SysConfDef, work_text) == 96);

inline constexpr double TOLER = 0.0001;  // by which a real may exceed its limits
inline constexpr std::size_t kLongestTextSetting = 30;

struct SettingsFile {
  std::vector<SysConfDef> sysconfed;  // in display order
  std::vector<SysConfEntry> conf;     // by item number, one for each definition

  // Definitions, their defaults and over them the stored values. 0, or negative after a message on
  // standard error. controller: kind 1, 2 or 3; others have no stored values.
  int InitSysconfed(int controller);
  void FillConf();
  int ReadSysConfigFile(int controller);         // 1, or 0 when there is no file
  int WriteSysConfigFile(int controller) const;  // 1, or 0 after a message: the old file is kept

  int FindEntry(int definition) const { return sysconfed[definition].item; }
  // 0 when the item's value obeys its definition, else 1.
  int CheckIntRange(int definition) const;
  int CheckDoubleRange(int definition) const;
  int check_value(int definition) const;  // by the item's type

 private:
  bool has_entry(const SysConfDef& definition) const;
};

}  // namespace qt7
