#include "qt7/gui/learn/pcd.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/learn/tips_while_learning.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/program/program_number.h"
#include "qt7/store/records.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measuring.h"

namespace qt7 {
namespace {

constexpr int kRecordStart = 172;  // size of a record without arguments
constexpr uint8_t kInUse = 0x80;
constexpr int kTooManyToLearnText = 1205;
constexpr int kPointCommand = '#', kAssignmentCommand = '=';

int first_unnamed_label = 101;

int slot_size(char type) {
  if (type == 'A') return 160;
  return type == 'Q' || type == 'T' ? 80 : kLabelSize;
}

int first_in_use(const pcd& p, const OptionFields& option, char type) {
  for (int i = 0; i < p.nargs; ++i)
    if (in_use(p, i) && option.fields[i].type == type) return i;
  return -1;
}

void choose_arguments(pcd& p, const OptionFields& option, int state) {
  for (int i = 0; i < p.nargs; ++i) {
    const ArgumentField& field = option.fields[i];
    // The texts of assignments and comments have no argument record.
    const bool offered =
        field.id == 0 || (i == 0 && field.type == 'L') || the_measuring().ArgState(state, field.id);
    if (offered) p.on[i] |= kInUse;
  }
}

// Of an option with a long row of values, the record has as many as it has room for.
void place_arguments(pcd& p, const OptionFields& option) {
  int offset = 0;
  for (int i = 0; i < p.nargs; ++i) {
    if (!in_use(p, i)) continue;
    const int size = slot_size(option.fields[i].type);
    if (kRecordStart + offset + size >= MAXPCDLEN) {
      std::fill(p.on + i, std::end(p.on), 0);
      p.nargs = static_cast<int16_t>(i);
      break;
    }
    p.argoff[i] = static_cast<int16_t>(offset);
    p.argsize[i] = static_cast<uint8_t>(size);
    offset += size;
  }
  p.size = static_cast<int16_t>(kRecordStart + offset);
}

void set_defaults(pcd& p, const OptionFields& option, const std::string& saved_label, int state) {
  const bool labelled = is_labelled(p);
  if (labelled && (p.type & kResetRecord))
    set_slot_text(p, 0, saved_label);
  else if (labelled && (p.type & (kPower | kMacroLine | kMacroArgument)))
    (void)pcd_deflabel(p);
  if (!(state & kWithDefaults)) return;
  for (int i = labelled ? 1 : 0; i < p.nargs; ++i) {
    std::string text;
    if (in_use(p, i) && the_argument_defaults().ArgDefault(option.fields[i].id, text) == 0)
      set_slot_text(p, i, text);
  }
}

struct FlagName {
  uint32_t bit;
  const char* name;
};
constexpr FlagName kTypeNames[] = {{kOneShot, "ONE"},
                                   {kFromMacro, "MACRO"},
                                   {kResetRecord, "RESET"},
                                   {kPower, "POWER"},
                                   {kPointCircle, "PNTCIR"},
                                   {kStandardPlane, "STD_PLANE"},
                                   {kMacroLine, "MACROLLF"},
                                   {kMacroArgument, "MACROAT"},
                                   {kScan, "SCAN"},
                                   {kMeasuresInWorkPlane, "MEASWKPLAN"},
                                   {kMeasureIcon, "MEASICON"},
                                   {kParsedMacro, "PARSEMACRO"},
                                   {kAssignment, "ASSIGNMENT"},
                                   {kPointRecord, "POINT"},
                                   {kPointBuffer, "POINTBUFFER"},
                                   {kTipRecord, "TIP"},
                                   {kFeatureRecord, "FEATURE"},
                                   {kAutomaticElement, "AUTOELEMENT"},
                                   {kShowsPreview, "PPV"},
                                   {kGeometric, "GEOMETRIC"},
                                   {kAcquires, "ACQ"}};
constexpr FlagName kAttributeNames[] = {
    {kBufScanStart, "SCANSTART"}, {kBufFeature, "FEATURE"},   {kBufTip, "TIP"},
    {kBufPoint, "POINT"},         {kBufOther, "OTHER"},       {kBufAcquisition, "ACQ"},
    {kBufScanEnd, "SCANEND"},     {kBufRealized, "REALIZED"}, {kBufNominal, "NOMINAL"}};

std::string names_of(uint32_t bits, std::span<const FlagName> table) {
  std::string names;
  for (const FlagName& flag : table)
    if (bits & flag.bit) names += std::string(flag.name) + " ";
  return names;
}

}  // namespace

int state_with_arguments(int32_t code, int given) {
  const OptionRec* option = IsCmdInDB(code) ? GetOptId(code) : nullptr;
  for (int i = 0; option && i < std::min<int>(given, option->argument_count); ++i)
    if (const ArgRec* argument = GetArgRec(option->arguments[i]);
        argument && argument->learn_letter == 'Y')
      return kAllArguments | kUnderControl;
  return kUnderControl;
}

int pcd_new(pcd& p, int command, int32_t code, uint32_t type, int state) {
  switch (code) {
    case op::kMacroPointCircle:
      return macro_new(p, cmd::kGeom, AutoState(0) ? op::kGeomCircle : op::kGeomPoint,
                       type | kPointCircle, state);
    case op::kMacroStdPlane:
      return macro_new(p, cmd::kGeom, op::kGeomPlane, type | kStandardPlane, state);
    case op::kMacroNewTip:
      return macro_new(p, cmd::kQualify, op::kQualifyNewTip, type, state);
    case op::kMacroTaper:
      return macro_new(p, cmd::kQualify, op::kQualifyTaper, type, state);
    case op::kMacroLocate:
      return macro_new(p, cmd::kQualify, op::kQualifyLocate, type, state);
    case op::kMacroReport:
      return macro_new(p, cmd::kReport, op::kReportFeature, type, state);
    default:
      (void)IsMacroAMeasuredFeature(command, code);
      return macro_new(p, command, code, type, state);
  }
}

int macro_new(pcd& p, int command, int32_t code, uint32_t type, int state) {
  const std::string label =
      (type & kResetRecord) && is_labelled(p) ? std::string(slot_text(p, 0)) : "";
  p = pcd{};
  p.type = type;
  p.major = static_cast<int16_t>(command);
  p.minor = code;
  OptionFields option;
  if (!find_option_fields(command, code, option)) return kErrOptionNumber;
  p.nargs = static_cast<int16_t>(std::min(option.fields.size(), std::size(p.on)));

  pcd_type(p, option, type, state);
  p.servo = option.flags;
  choose_arguments(p, option, state);
  place_arguments(p, option);
  p.argwkplan = static_cast<int8_t>(first_in_use(p, option, 'W'));
  p.argtext = static_cast<int8_t>(first_in_use(p, option, 'T'));

  const bool measures = p.type & (kGeometric | kAcquires);
  if (measures) {
    if ((p.type & kPointCircle) || p.argwkplan >= 0) p.type |= kMeasuresInWorkPlane;
    if (p.type & kStandardPlane) p.type &= ~kMeasuresInWorkPlane;
  }
  if ((type & kFromMacro) && !(type & kResetRecord) && (p.type & (kGeometric | kAcquires | kScan)))
    (void)the_macros().NumFeat(1);
  if (measures && !(p.type & (kResetRecord | kStandardPlane))) p.type |= kMeasureIcon;

  pcd_attr(p);
  set_defaults(p, option, label, state);
  return kOk;
}

void pcd_type(pcd& p, const OptionFields& option, uint32_t type, int state) {
  switch (p.minor) {
    case op::kTextAssignment:
    case op::kNumberAssignment:
      p.type |= kAssignment;
      break;
    case op::kManualHits:
    case op::kMeasure:
      p.type |= kPointRecord | kPointBuffer;
      break;
    case op::kQualifyNewTip:
    case op::kQualifyLocate:
    case op::kQualifyTaper:
    case op::kQualifyTip:
    case op::kQualifyRecall:
      p.type |= kTipRecord;
      break;
    default:
      if (p.major == kPointCommand || p.major == kAssignmentCommand) p.type |= kPointRecord;
  }
  if (option.kind & kMeasuredFeature) {
    p.type |= kFeatureRecord;
    const bool one_of_macro = (type & kOneShot) && (type & kFromMacro);
    if ((state & kUnderControl) && (option.flags & option_bit::kAutomatic) && AutoState(p.minor) &&
        !one_of_macro)
      p.type |= kAutomaticElement;
    if (!(type & kOneShot)) p.type |= kGeometric;
  } else if (option.kind & kAcquisition) {
    p.type |= kAcquires;
  } else if (option.kind & kScanFeature) {
    p.type |= kFeatureRecord | kScan;
  }
  if (!(type & kOneShot) && (option.kind & kPreview)) p.type |= kShowsPreview;
}

void pcd_attr(pcd& p) {
  p.attr = kBufOther;
  if (p.type & kPointRecord) p.attr = kBufPoint;
  if (p.type & kTipRecord) p.attr = kBufTip;
  if (p.type & kFeatureRecord) p.attr = kBufFeature;
  if (p.type & kAcquires) p.attr |= kBufAcquisition;
  if (p.minor == op::kScanStart) p.attr |= kBufScanStart;
  if (p.minor == op::kScanEnd) p.attr |= kBufScanEnd;
}

int pcd_deflabel(pcd& p) {
  std::string name;
  if (const int bad = new_label(p.minor, name); bad < 0) return bad;
  if (!the_macros().macro_first_command()) {
    set_slot_text(p, 0, name);
    return kOk;
  }
  std::string variable =
      "%" + (name.empty() ? "___" + std::to_string(first_unnamed_label++) : name);
  const int result = the_macros().vartab_putlabel(variable, name);
  set_slot_text(p, 0, variable);
  return result;
}

void pcd_cpy(pcd& to, const pcd& from) {
  if (&to == &from) return;
  to = pcd{};
  std::memcpy(&to, &from, std::clamp<int>(from.size, 0, sizeof to));
}

OptionFields fields_of(const pcd& p) {
  OptionFields option;
  (void)find_option_fields(p.major, p.minor, option);
  return option;
}

char field_type(const pcd& p, int i) {
  const OptionFields option = fields_of(p);
  return i < static_cast<int>(option.fields.size()) ? option.fields[i].type : ' ';
}

bool in_use(const pcd& p, int i) {
  return i >= 0 && i < static_cast<int>(std::size(p.on)) && (p.on[i] & kInUse);
}

bool is_labelled(const pcd& p) { return p.nargs > 0 && field_type(p, 0) == 'L'; }

std::string_view slot_text(const pcd& p, int i) {
  if (!in_use(p, i)) return {};
  const char* text = p.data + p.argoff[i];
  return {text, strnlen(text, p.argsize[i])};
}

void set_slot_text(pcd& p, int i, std::string_view text) {
  if (!in_use(p, i) || p.argsize[i] == 0) return;
  const std::string copy(text.substr(0, p.argsize[i] - 1));  // text may be the slot itself
  std::memset(p.data + p.argoff[i], 0, p.argsize[i]);
  copy.copy(p.data + p.argoff[i], copy.size());
}

int put_slot_text(pcd& p, int i, std::string_view text) {
  if (!in_use(p, i)) return kOk;
  text = with_fewer_decimals(text, p.argsize[i] - 1);
  if (text.size() >= p.argsize[i]) return error_about(kErrTooLong, text);
  set_slot_text(p, i, text);
  return kOk;
}

int check_room(const pcd& p, int given, int surplus) {
  const int first = first_argument(p), room = p.nargs - first;
  if (given <= room) return kOk;
  if (given <= std::ssize(fields_of(p).fields) - first)
    set_explanation(surplus, GetTextPtr(kText20, kTooManyToLearnText) + format_text(" %d", room));
  return surplus;
}

std::string_view jump_label(const pcd& p) {
  if (!p.jump_label_at) return {};
  const char* text = p.data + p.jump_label_at;
  return {text, strnlen(text, kLabelSize)};
}

// The first byte of the data is kept free of it, so that 0 can mean none.
int put_jump_label(pcd& p, std::string_view label) {
  if (label.empty() || is_labelled(p)) return kOk;
  if (label.size() >= kLabelSize) return error_about(kErrTooLong, label);
  if (!p.jump_label_at) {
    p.jump_label_at = static_cast<int16_t>(std::max(p.size - kRecordStart, 1));
    p.size = static_cast<int16_t>(kRecordStart + p.jump_label_at + kLabelSize);
  }
  char* text = p.data + p.jump_label_at;
  std::fill(text, text + kLabelSize, '\0');
  label.copy(text, label.size());
  return kOk;
}

std::string varlate_get(const pcd& p, int i) {
  const std::string_view text = slot_text(p, i);
  if (!is_variable(text) || field_type(p, i) == 'Q') return std::string(text);
  std::string value;
  return the_macros().vartab_get(text, value) == 0 ? value : "";
}

int varlate_put(pcd& p, int i, std::string_view text) {
  const char type = field_type(p, i);
  std::string name(slot_text(p, i));
  if (type == 'L' && is_variable(name)) {
    const int result = the_macros().vartab_putlabel(name, text);
    set_slot_text(p, i, name);
    return result;
  }
  if (is_variable(name) && type != 'Q') return std::min(the_macros().vartab_put(name, text), 0);
  return text.empty() ? kOk : put_slot_text(p, i, text);
}

int varlate_fputTrail0s(pcd& p, int i, double value) {
  std::string text;
  (void)StripTrail0s(text, -1, value, 80);
  return varlate_put(p, i, text);
}

void print_pcd(const char* title, const pcd& p) {
  std::string line;
  (void)pcd_llf(p, line);
  mp(3, "%s: %s\n    %s\n    %s\n", title, names_of(p.type, kTypeNames).c_str(),
     names_of(p.attr, kAttributeNames).c_str(), line.c_str());
}

}  // namespace qt7
