#include "qt7/screens/arguments/defaults.h"

#include <cmath>
#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/proposals.h"
#include "qt7/foundation/language/recall_lists.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/peers.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/roles/argument_defaults.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestDefault = 25;

struct RememberedValue {
  int units = kNoUnit;
  char type = 0;  // 'R', 'I', 'A'; others: nothing is remembered
  double value = 0;
  std::string text;  // of 'A'
};

struct DefaultsState {
  std::array<RememberedValue, kRememberedNumbers> ArgDef;
  std::array<int, kMaxArguments> argids = {};  // 0: none yet
};
DefaultsState state;

int DASLong(double value, int units, std::string& text) {
  if (const int error = GetUserUnits(units, value)) return error;
  text = std::to_string(cut_number(value));
  return 0;
}

int DASDouble(double value, int units, std::string& text) {
  if (const int error = GetUserUnits(units, value)) return error;
  text = user_value_text(units, value, 0, 6);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  if (text.size() <= kLongestDefault) return 0;
  text.resize(kLongestDefault);
  return kErrTooLong;
}

int write_number(double value, char type, std::string& text) {
  return type == 'I' ? DASLong(value, kNoUnit, text) : DASDouble(value, kNoUnit, text);
}

int DASSwitch(int number, std::string& text) {
  dberr = 0;
  text = GetSwitchANY(number);
  return dberr;
}

int UseRange(int range, char type, std::string& text) {
  const double value = GetRange(range);
  return dberr ? dberr : write_number(value, type, text);
}

int copy_text(std::string_view value, std::string& text) {
  text = value.substr(0, kLongestDefault);
  return 0;
}

const Device& write_device() { return files().FD[files().LastWriteFD]; }

int overhang_default(int first, std::string& text) {
  const double overhang = proposed_values().sheet_metal[0];
  if (overhang == 0) return DASSwitch(first, text);
  if (overhang == cv()->tip.data.shaftoverhang) return DASSwitch(first + 1, text);
  return DASDouble(overhang, kLength, text);
}

int switch_default(int code, int first, std::string& text) {
  constexpr int kAlwaysFourth = 3;
  if (code >= 0) return DASSwitch(first + code, text);
  switch (code) {
    case proposal::kCadDisplay:
      return copy_text(proposed_values().cad_switch, text);
    case proposal::kMeasuredDisplay:
      return copy_text(proposed_values().measured_switch, text);
    case proposal::kFourthWord:
      return DASSwitch(first + kAlwaysFourth, text);
    case proposal::kOverhang:
      return overhang_default(first, text);
    case proposal::kWrist:
      return DASSwitch(first + vtalk.wrist, text);
    case proposal::kProbeType:
      return DASSwitch(first + vtalk.probetype, text);
    case proposal::kLengthUnit:
      return DASSwitch(first + cv()->inch, text);
    case proposal::kManualOrDcc:
      return DASSwitch(first + Misc.manordcc, text);
    case proposal::kDrives:
      return DASSwitch(first + program_settings().servo_control, text);
    case proposal::kAutomatic:
      return DASSwitch(first + Misc.autostate, text);
    case proposal::kStandardPlane:
      return DASSwitch(first + Tolerance.stdplane, text);
    case proposal::kHeadlines:
      return DASSwitch(first + write_device().BannerMode, text);
    default:
      return kErrBadRequest;
  }
}

int probing_diameter(std::string& text) {
  constexpr int kSphereDiameter = 10;
  const bool moves_by_itself = !without_controller() && CanDoDCC('X') == 0 && CanDoDCC('P') == 0;
  return moves_by_itself ? UseArgDefD(kSphereDiameter, text) : 0;
}

int number_default(const ArgRec& record, std::string& text) {
  const int code = record.default_setting;
  if (code >= 0 && code <= 9) return write_number(code, record.type, text);

  static constexpr struct {
    proposal::Number code;
    int number;
  } kRemembered[] = {{proposal::kTipOffsetX, kRememberedTipOffset},
                     {proposal::kTipOffsetY, kRememberedTipOffset + 1},
                     {proposal::kTipOffsetZ, kRememberedTipOffset + 2},
                     {proposal::kAcceleration, kRememberedAcceleration},
                     {proposal::kSpeed, kRememberedSpeed},
                     {proposal::kMeasuringSpeed, kRememberedMeasuringSpeed},
                     {proposal::kDistanceBefore, kRememberedDistanceBefore},
                     {proposal::kBallDiameter, kRememberedBallDiameter},
                     {proposal::kDistanceAfter, kRememberedDistanceAfter},
                     {proposal::kReferenceLength, kRememberedReferenceLength},
                     {proposal::kSphereDiameter, kRememberedSphereDiameter},
                     {proposal::kTableSpeed, kRememberedTableSpeed},
                     {proposal::kTableAcceleration, kRememberedTableAcceleration},
                     {proposal::kSearchFactor, kRememberedSearchFactor},
                     {proposal::kPointSpacing, kRememberedPointSpacing},
                     {proposal::kGridSpacing, kRememberedGridSpacing},
                     {proposal::kRowSpacing, kRememberedRowSpacing}};
  for (const auto& row : kRemembered)
    if (row.code == code) return UseArgDefD(row.number, text);

  const ProposedValues& proposed = proposed_values();
  switch (code) {
    case proposal::kUpperLimit:
      return UseRange(record.last, record.type, text);
    case proposal::kLowerLimit:
      return UseRange(record.first, record.type, text);
    case proposal::kFirstLimit:
      return UseRange(0, record.type, text);
    case proposal::kPageLength:
      return DASLong(write_device().PageLength, kNoUnit, text);
    case proposal::kBlankLines:
      return DASLong(write_device().BlankPerFeature, kNoUnit, text);
    case proposal::kInchDecimals:
      return DASLong(write_device().DecPrec[1], kNoUnit, text);
    case proposal::kMmDecimals:
      return DASLong(write_device().DecPrec[0], kNoUnit, text);
    case proposal::kSheetPoints:
      return DASLong(proposed.sheet_metal_points, kNoUnit, text);
    case proposal::kSheetRadius:
    case proposal::kSheetDistance:
    case proposal::kSheetThickness:
      return DASDouble(proposed.sheet_metal[code - proposal::kSheetPoints], kLength, text);
    case proposal::kVersion:
      return DASDouble(5.02, kNoUnit, text);
    case proposal::kStylusLength:
      return DASDouble(9.525, kLength, text);
    case proposal::kProbingDiameter:
      return probing_diameter(text);
    case proposal::kCircleHits:
      return DASLong(ModalHits.circle, kNoUnit, text);
    case proposal::kCylinderHits:
      return DASLong(ModalHits.cylinder, kNoUnit, text);
    case proposal::kConeHits:
      return DASLong(ModalHits.cone, kNoUnit, text);
    case proposal::kStation:
      return DASLong(proposed.station ? proposed.station : the_peers().MergeNodeRemote(), kNoUnit,
                     text);
    case proposal::kMarkerPause:
      return DASLong(proposed.cad_delay_ms, kNoUnit, text);
    case proposal::kNameShift:
      return DASDouble(proposed.label_distance, kLength, text);
    case proposal::kSphereLevels:
      return DASLong(ModalHits.sphere_levels, kNoUnit, text);
    case proposal::kSphereHits:
      return DASLong(ModalHits.sphere, kNoUnit, text);
    case proposal::kTenth:
      return DASDouble(0.1, kNoUnit, text);
    default:
      return kErrBadRequest;
  }
}

int device_default(int configured_device, std::string& text) {
  constexpr int kFirstDeviceWord = 231, kLastUsed = 2;
  const int device = IntConf(configured_device);
  if (device == kLastUsed || !learning()) return copy_text(write_device().FileDesc, text);
  if (device < 0 || device > kLastUsed) return kErrBadRequest;
  return DASSwitch(kFirstDeviceWord + device, text);
}

int port_default(int port, std::string& text) {
  return port < 0 ? 0 : copy_text(files().PortD[port].name, text);
}

int name_default(const ArgRec& record, std::string& text) {
  const ProposedValues& proposed = proposed_values();
  switch (record.default_setting) {
    case proposal::kSecondAlignment:
      return copy_text(proposed.second_alignment_name, text);
    case proposal::kWorkPlane:
      return copy_text(Misc.refpl.name, text);
    case proposal::kAlignmentProgram:
      // An argument that takes a file of alignments can't be answered with a program.
      if (record.default_value == kAlignmentFileList) return copy_text(AlignInfo.file_name, text);
      return copy_text(proposed.alignment_program, text);
    case proposal::kTip:
      if (record.default_value == kTipFileList) return copy_text(cv()->tip.file_name, text);
      return copy_text(cv()->tip.data.rname, text);
    case proposal::kAlignment:
      return copy_text(AlignInfo.record.name, text);
    case proposal::kTool:
      return ToolData.slot_of_tool >= 1 && ToolData.slot_of_tool <= 8
                 ? copy_text(ToolData.tool_names[ToolData.slot_of_tool], text)
                 : 0;
    case proposal::kScanAxes:
      return copy_text(proposed.scan_axes, text);
    case proposal::kReportDevice:
      return device_default(setting::kReportDevice, text);
    case proposal::kReadDevice:
      return copy_text(files().FD[files().LastReadFD].FileDesc, text);
    case proposal::kWritePort:
      return port_default(files().PortDLastWrite, text);
    case proposal::kReadPort:
      return port_default(files().PortDLastRead, text);
    case proposal::kTextDevice:
      return device_default(setting::kTextDevice, text);
    case proposal::kMeasuredLayer:
    case proposal::kMeasuredLineTable:
      return copy_text(proposed.measured_names[record.default_setting - proposal::kMeasuredLayer],
                       text);
    case proposal::kCadLayer:
    case proposal::kCadLineTable:
      return copy_text(proposed.cad_names[record.default_setting - proposal::kCadLayer], text);
    case proposal::kTextTable:
      return copy_text(std::string_view(proposed.label_text).substr(0, 24), text);
    default:
      return kErrBadRequest;
  }
}

bool is_one_of(const char* letters, char type) { return type && std::strchr(letters, type); }

// The alignment program that was run last is proposed for the next run.
void keep_alignment_program(const Co& co) {
  if (co.comm_opt_num == op::kA321Execute && co.ar[0].ArgError == 0)
    proposed_values().alignment_program = co.ar[0].arg.str();
}

void keep_scan_axes(const Co& co) {
  constexpr int kAxesSlot = 8;
  if (co.comm_opt_num == op::kContourToascii && given(co, kAxesSlot))
    proposed_values().scan_axes = co.ar[kAxesSlot].arg.str();
}

// A value that was written as a name or a calculation is proposed again as it was written.
void keep_written_values(const Co& co) {
  static constexpr struct {
    int32_t code;
    int argument, number, count;
  } kRemembered[] = {{op::kSetupMotion, 0, kRememberedSpeed, 8},
                     {op::kToleranceTruePos, 4, kRememberedReferenceLength, 1},
                     {op::kToleranceAnglePlane, 4, kRememberedReferenceLength, 1},
                     {op::kToleranceAngleSpace, 3, kRememberedReferenceLength, 1},
                     {op::kToleranceParallelPlane, 3, kRememberedReferenceLength, 1},
                     {op::kToleranceParallelSpace, 2, kRememberedReferenceLength, 1},
                     {op::kToleranceSquarePlane, 3, kRememberedReferenceLength, 1},
                     {op::kToleranceSquareSpace, 2, kRememberedReferenceLength, 1},
                     {op::kToleranceCoaxial, 2, kRememberedReferenceLength, 1},
                     {op::kToleranceCommonAxis, 3, kRememberedReferenceLength, 1},
                     {op::kProbeDiameter, 0, kRememberedBallDiameter, 1},
                     {op::kQualifyDiameter, 1, kRememberedBallDiameter, 1},
                     {op::kQualifySetup, 0, kRememberedSphereDiameter, 4},
                     {op::kGeom2dLine, 1, kRememberedPointSpacing, 1},
                     {op::kGeom3dLine, 1, kRememberedPointSpacing, 1},
                     {op::kGeomPlane, 0, kRememberedGridSpacing, 2}};
  for (const auto& row : kRemembered) {
    if (row.code != co.comm_opt_num) continue;
    for (int i = 0; i < row.count; ++i) {
      const RememberedValue& kept = state.ArgDef[row.number + i];
      if (given(co, row.argument + i) && kept.type == 'R')
        SaveArgDefD(co.ar[row.argument + i].arg, kept.value, kept.type, kept.units, row.number + i);
    }
  }
}

// Whether and how the ball is taken off. The button of the measure screen keeps the operator's
// choice; a macro or program makes it for one feature, perhaps with a direction that the next
// lacks.
bool is_for_one_feature(const Co& co, int slot) {
  return slot == 0 && (co.comm_opt_num == op::kGeomPoint || co.comm_opt_num == op::kGeom3dLine ||
                       co.comm_opt_num == op::kGeomAfr);
}

}  // namespace

int ArgDefault(int argument_record, std::string& text) {
  text.clear();
  const ArgRec* record = GetArgRec(argument_record);
  if (!record) return dberr;
  if (record->default_setting == proposal::kNone) return 0;
  if (record->type == 'S') return switch_default(record->default_setting, record->first, text);
  if (is_one_of("IRXYZ", record->type)) return number_default(*record, text);
  return is_one_of("ADFN", record->type) ? name_default(*record, text) : 0;
}

void SaveArgDefD(std::string_view text, double value, char type, int units, int slot) {
  if (slot < 0 || slot >= kRememberedNumbers) return;
  RememberedValue& kept = state.ArgDef[slot];
  kept.units = units;
  std::string_view rest = StripLeading(text);
  if (!rest.empty() && (rest[0] == '+' || rest[0] == '-')) rest.remove_prefix(1);
  if (rest.empty()) return;
  if ((rest[0] >= '0' && rest[0] <= '9') || rest[0] == '*') {
    kept.type = type;
    kept.value = value;
  } else {
    kept.type = 'A';
    kept.text = text.substr(0, kLongestDefault);
  }
}

int UseArgDefD(int slot, std::string& text) {
  const RememberedValue& kept = state.ArgDef[slot];
  switch (kept.type) {
    case 'A':
      return copy_text(kept.text, text);
    case 'I':
      return DASLong(kept.value, kept.units, text);
    case 'R':
      return DASDouble(kept.value, kept.units, text);
    default:
      return kErrBadRequest;
  }
}

void InitArgDefaults() {
  constexpr int kByLayerWord = 739;
  state = {};
  proposed_values() = {};
  proposed_values().cad_switch = proposed_values().measured_switch = GetSwitch(kByLayerWord);
  SaveArgDefD("*", 101.6, 'R', kLength, kRememberedReferenceLength);
  for (const int spacing : {kRememberedPointSpacing, kRememberedGridSpacing, kRememberedRowSpacing})
    SaveArgDefD("*", kMmPerInch, 'R', kLength, spacing);
  Misc = {};
  Misc.refpl = StandList[0];
  Misc.level = StandList[0].name;
  Tolerance = {};
  (void)UpdateStdPlane(Tolerance.stdplane);
  ProgramSettings& settings = program_settings();
  settings.PrintLLF = IntConf(setting::kPrintProgramLines);
  settings.PrintSCAN[0] = settings.PrintSCAN[1] = 0;
  settings.WritePLOTtoLLF = settings.WritePLOTtoMETA = 1;
  ModalHits = {.on = IntConf(setting::kRememberHitCounts),
               .circle = IntConf(setting::kCircleHits),
               .sphere = 8,
               .sphere_levels = 3,
               .cylinder = IntConf(setting::kCylinderHits),
               .cone = IntConf(setting::kConeHits)};
}

void ArgDefSaveArgIds(int slot, int argument_record) {
  if (slot >= 0 && slot < kMaxArguments) state.argids[slot] = argument_record;
}

int ArgDefUpdateDb(const Co& co) {
  keep_alignment_program(co);
  keep_scan_axes(co);
  keep_written_values(co);
  int result = 0;
  for (int i = 0; i < kMaxArguments && i < co.num_args_act; ++i) {
    if (co.ar[i].ArgError != 0 || state.argids[i] == 0 || is_for_one_feature(co, i)) continue;
    const ArgRec* record = GetArgRec(state.argids[i]);
    if (!record) return dberr;
    if (record->type == 'S' && record->default_setting >= 0)
      result = SetArgDef(state.argids[i], co.ar[i].u.i);
  }
  return result;
}

}  // namespace qt7
