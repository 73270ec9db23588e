#include "qt7/store/variables/reserved_vars.h"

#include <algorithm>
#include <ctime>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_number.h"
#include "qt7/store/roles/language.h"
#include "qt7/store/variables/reserved_table.h"

namespace qt7 {

namespace {

enum Conversion : int16_t {
  kLengthFlag = 0x1,
  kFirstOfPosition = 0x2,
  kSecondOfPosition = 0x4,
  kThirdOfPosition = 0x8,
  kFirstOfDirection = 0x10,
  kSecondOfDirection = 0x20,
  kThirdOfDirection = 0x40,
  kPercentFlag = 0x80,
  kAngleFlag = 0x100
};

// By extension number; those from 95 on have none.
constexpr int16_t kConversions[kReservedExtensions] = {
    3,   5, 9, 1,   1,   1, 16, 32, 64, 1, 1, 256, 0, 0,   0,   1, 1,   256, 0, 0, 0,  0,  0,   0,
    0,   0, 0, 0,   0,   0, 0,  0,  0,  0, 1, 256, 1, 256, 256, 1, 1,   1,   0, 1, 0,  0,  128, 128,
    128, 1, 1, 128, 128, 0, 0,  0,  0,  0, 0, 0,   0, 0,   0,   1, 1,   1,   1, 1, 1,  0,  0,   0,
    0,   0, 0, 0,   0,   0, 0,  0,  0,  0, 0, 1,   0, 1,   0,   0, 256, 1,   1, 1, 16, 32, 64};

template <typename T>
T pointed(const ReservedEntry& entry) {
  return entry.state ? *static_cast<const T*>(entry.state) : T{};
}

int32_t entry_integer(const ReservedEntry& entry) {
  switch (entry.type) {
    case kHeldInteger:
    case kHeldTime:
      return entry.integer;
    case kIntegerPointer:
    case kTimePointer:
      return !entry.state && entry.computed ? entry.computed() : pointed<int32_t>(entry);
    case kInt16Pointer:
      return pointed<int16_t>(entry);
    case kInt8Pointer:
      return pointed<uint8_t>(entry);
    case kCurrentTime:
      return time_now();
    default:
      return 0;
  }
}

double entry_double(const ReservedEntry& entry) {
  return entry.type == kDoublePointer ? pointed<double>(entry) : entry.number;
}

RsvValue held_value(const ReservedEntry& entry) {
  RsvValue value;
  value.extmap = entry.extension;
  switch (entry.type) {
    case kHeldDouble:
    case kDoublePointer:
      value.utype = kHeldDouble;
      value.number = entry_double(entry);
      break;
    case kTextPointer:
      value.utype = kTextPointer;
      if (entry.text) value.text = entry.text();
      break;
    case kHeldTime:
    case kTimePointer:
    case kCurrentTime:
      value.utype = kHeldTime;
      value.integer = entry_integer(entry);
      break;
    default:
      value.utype = kHeldInteger;
      value.integer = entry_integer(entry);
  }
  return value;
}

// The component, in part coordinates, of the vector that the entry and its neighbours make up.
double part_component(int group, int index, int16_t flags) {
  const int component = flags & (kFirstOfPosition | kFirstOfDirection)     ? 0
                        : flags & (kSecondOfPosition | kSecondOfDirection) ? 1
                                                                           : 2;
  const bool position = flags & (kFirstOfPosition | kSecondOfPosition | kThirdOfPosition);
  double vector[3] = {};
  for (int i = 0; i < 3; ++i)
    if (const ReservedEntry* entry = reserved_entry(group, index - component + i))
      vector[i] = entry_double(*entry);
  a_mach2part(vector, position, cv()->part_alignment, vector);
  return vector[component];
}

void convert_to_user_units(int16_t flags, double& value) {
  const int kind = flags & kLengthFlag    ? kLength
                   : flags & kAngleFlag   ? kAngle
                   : flags & kPercentFlag ? kPercent
                                          : kNoUnit;
  if (kind == kNoUnit) return;
  lprintf(trace::kFeat, " Before conversion: %f", value);
  (void)GetUserUnits(kind, value);
  lprintf(trace::kFeat, " After conversion: %f\n", value);
}

void trace_value(std::string_view name, std::string_view extension, int16_t flags,
                 const RsvValue& value) {
  if (!(debuglevel & trace::kFeat)) return;
  lprintf(trace::kFeat, "RSV: %s %s Convert to %d\n", std::string(name).c_str(),
          std::string(extension).c_str(), flags);
  const time_t time = static_cast<uint32_t>(value.integer);
  char calendar[32];
  switch (value.utype) {
    case kHeldDouble:
      return lprintf(trace::kFeat, "_DOU %f\n", value.number);
    case kHeldInteger:
      return lprintf(trace::kFeat, "_LO %d\n", value.integer);
    case kTextPointer:
      return lprintf(trace::kFeat, "_CHARPTR %s\n", value.text.c_str());
    default:
      lprintf(trace::kFeat, "_TIME %s", ctime_r(&time, calendar));
  }
}

const RsvName* find_group(std::string_view name) {
  for (const RsvName& group : reserved_names().groups)
    if (name.starts_with(group.name.c_str()[0]) && group.name == name) return &group;
  return nullptr;
}

// Several extensions may share a name; the group's entry for the first of them counts.
int find_entry(int group, std::string_view extension) {
  if (extension.empty()) return kErrExtension;
  for (int number = 0; number < kReservedExtensions; ++number) {
    if (!(reserved_names().extensions[number] == extension)) continue;
    for (int index = 0; index < kGroupSizes[group]; ++index)
      if (reserved_entry(group, index)->extension == number) return index;
  }
  return kErrExtension;
}

std::string value_text(const RsvValue& value) {
  if (value.utype == kTextPointer) return value.text;
  if (value.utype != kHeldDouble) return std::to_string(value.integer);
  std::string text;
  (void)StripTrail0s(text, -1, value.number, 80);
  return text;
}

}  // namespace

int FindRsvNameId(int group) {
  int position = 0;
  for (std::size_t i = 0; i < reserved_names().groups.size(); ++i)
    if (reserved_names().groups[i].id == group) position = static_cast<int>(i);
  lprintf(trace::kFeat, "FindRsvNameId(%d) == %d\n", group, position);
  return position;
}

int CheckRsvName(std::string_view name, RsvName& group) {
  if (name.empty()) return kOk;
  if (const RsvName* found = find_group(name)) {
    group = *found;
    return kErrReservedFound;
  }
  if (CheckCrsvName(name) == kOk) return kOk;
  group = {name, -1, 0, -1};
  return kErrReservedFound;
}

bool IsItRsvName(std::string_view name) {
  RsvName group;
  const bool reserved = CheckRsvName(name, group) == kErrReservedFound;
  if (debuglevel & trace::kFeat)
    lprintf(trace::kFeat, "IsItRsvName(%s) == %d\n", std::string(name).c_str(), reserved);
  return reserved;
}

int GetRsvInfo(std::string_view name, std::string_view extension, RsvValue& value) {
  RsvName group;
  if (CheckRsvName(name, group) != kErrReservedFound) return kErrNotReserved;
  if (group.count == -1) {
    (void)CheckCrsvName(name, value);
    return kOk;
  }
  const int index = find_entry(group.id, extension);
  if (index < 0) return index;
  value = held_value(*reserved_entry(group.id, index));
  const int16_t flags = kConversions[value.extmap];
  if (value.utype == kHeldDouble) {
    if (flags & 0x7e) value.number = part_component(group.id, index, flags);
    convert_to_user_units(flags, value.number);
  }
  trace_value(name, extension, flags, value);
  return kOk;
}

int GetLLFReserved(std::string_view original, std::string& text) {
  constexpr const char* kCaller = "GetLLFReserved";
  const std::string name = GetElementName(original), extension = GetExtension(original);
  RsvValue value;
  int result = GetRsvInfo(name, extension, value);
  if (result == kOk) text = value_text(value);
  lprintf(trace::kFeat, "%s: orig = %s; rsv = %s; name = %s; ext = %s;\n", kCaller,
          std::string(original).c_str(), result == kOk ? text.c_str() : "", name.c_str(),
          extension.c_str());
  if (result != kErrNotReserved) return result;

  FeatureRec feature;
  result = GetFeatData(name, 0, 0, feature);
  lprintf(trace::kFeat, "%s: GetFeatData() = %d\n", kCaller, result);
  if ((result != kOk && result != kErrFeatureKind) || extension.empty()) return kErrNotReserved;
  lprintf(trace::kFeat, "%s: Feat.id = %d; ext = %s;\n", kCaller, feature.id, extension.c_str());
  value.utype = kHeldDouble;
  result = the_language().GetExtValue(value.number, feature, extension);
  lprintf(trace::kFeat, "%s: GetExtValue() = %d\n", kCaller, result);
  if (result == kOk) {
    text = value_text(value);
  } else {
    result = the_language().FindStringFeature(name, extension, text);
    lprintf(trace::kFeat, "%s: FindString() = %d\n", kCaller, result);
  }
  lprintf(trace::kFeat, "%s: value = %s; RetVal = %d\n", kCaller, text.c_str(), result);
  return result;
}

int UpdateRsvLONG(int group, int index, int32_t value) {
  ReservedEntry* entry = reserved_entry(group, index);
  if (entry && entry->type == kHeldInteger) entry->integer = value;
  return kOk;
}

int UpdateRsvDOUBLE(int group, int index, double value) {
  ReservedEntry* entry = reserved_entry(group, index);
  if (entry && entry->type == kHeldDouble) entry->number = value;
  return kOk;
}

int UpdateRsvTIME(int group, int index, int32_t value) {
  ReservedEntry* entry = reserved_entry(group, index);
  if (entry && entry->type == kHeldTime) entry->integer = value;
  return kOk;
}

int32_t GetRsvLONG(int group, int index) {
  const ReservedEntry* entry = reserved_entry(group, index);
  return entry && held_value(*entry).utype == kHeldInteger ? entry_integer(*entry) : 0;
}

double GetRsvDOUBLE(int group, int index) {
  const ReservedEntry* entry = reserved_entry(group, index);
  return entry && held_value(*entry).utype == kHeldDouble ? entry_double(*entry) : 0;
}

int32_t GetRsvTIME(int group, int index) {
  const ReservedEntry* entry = reserved_entry(group, index);
  return entry && held_value(*entry).utype == kHeldTime ? entry_integer(*entry) : 0;
}

int DumpRsvNames(std::string_view path) {
  std::string listing;
  for (const RsvName& group : reserved_names().groups) {
    listing += format_text("%s: id = %2d; start = %3d; cnt = %3d\n", group.name.c_str(), group.id,
                           group.start, group.count);
    for (int i = 0; i < group.count; ++i) {
      const ReservedEntry& entry = *reserved_entry(group.id, i);
      listing += format_text(" %-*s ctype = %3d; extmap = %3d; utype = %d; value = ", 10,
                             reserved_names().extensions[entry.extension].str().c_str(),
                             kConversions[entry.extension], entry.extension, entry.type);
      const RsvValue value = held_value(entry);
      const time_t time = static_cast<uint32_t>(value.integer);
      char calendar[32];
      if (value.utype == kHeldDouble)
        listing += format_text("%f\n", value.number);
      else if (value.utype == kTextPointer)
        listing += value.text + "\n";
      else if (value.utype == kHeldTime)
        listing += ctime_r(&time, calendar);
      else
        listing += std::to_string(value.integer) + "\n";
    }
  }
  return replace_file(path, listing);
}

}  // namespace qt7
