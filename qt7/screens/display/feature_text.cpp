#include "qt7/screens/display/feature_text.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <iterator>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_files.h"

namespace qt7 {

std::string PrecArgument;

namespace {

enum Layout { kNarrow, kWide, kRecognition };

constexpr int kFirstKindWord = 847, kInsideWord = 440, kFirstAngleUnitWord = 726;

int decimals(int axis) { return static_cast<int>(cv()->resolution[cv()->inch ? 1 : 0][axis]); }
double user_length(double mm) { return cv()->inch ? mm / kMmPerInch : mm; }

std::string number(double value, int places) { return fixed_text(value, 10, places); }

struct Value {
  const char* name;  // narrow and recognition layout
  double value;
  int places;
};

// "X : ..." line by line, or "XYZ: ..." on one.
std::string values(Layout layout, const char* together, std::initializer_list<Value> list) {
  std::string text = layout == kWide ? together : "";
  for (const Value& v : list) {
    if (layout != kWide) {
      if (!text.empty()) text += '\n';
      text += v.name;
      text += layout == kNarrow ? " :" : "";
    }
    text += ' ' + number(v.value, v.places);
  }
  return text;
}

std::string date_text(const char* format, std::time_t time) {
  std::tm parts;
  char text[81] = "";
  if (localtime_r(&time, &parts)) std::strftime(text, sizeof text, format, &parts);
  return text;
}

constexpr const char* kOneLineDate = "%d-%b-%y/%H:%M:%S";

// Features

struct KindRow {
  int32_t kind;
  int word;
  bool has_sides;  // is measured from inside or outside
};
constexpr KindRow kKinds[] = {
    {kPoint, 1, false},
    {kPlane, 2, false},
    {kLine, 3, false},
    {kCircle, 4, true},
    {kSphere, 5, true},
    {kCylinder, 6, true},
    {kCone, 7, true},
    {kSlot, 8, false},
    {kAngleOnly, 9, false},
    {kAngleAndPlace, 9, false},
    {kDistance, 10, false},
    {kTruePositionInPlane, 11, false},
    {kTruePositionAtDepth, 11, false},
    {kTextVariable, 12, false},
    {kNumericVariable, 13, false},
    {kMachinePosition, 14, false},
    {kLoopRecord, 15, false},
    {kPlotCursorRecord, 16, false},
    {kCadPickRecord, 17, false},
    {kStatFeedbackRecord, 18, false},
    {kStatValuesRecord, 19, false},
    {kStatExceptionRecord, 20, false},
    {kPatternRecord, 21, false},
    {kScanLineRecord, 22, false},
    {kScanProfileRecord, 23, false},
    {kScanLineRecord2, 24, false},
    {kScanProfileRecord2, 25, false},
    {kNumericSortResult, 26, false},
    {kNumericSortArray, 27, false},
    {kTextSortResult, 28, false},
    {kTextSortArray, 29, false},
    {kParseRecord, 30, false},
};

const KindRow* kind_row(int32_t id) {
  const int32_t kind = id & ~(kOutside | kTouchedAlong | kSheetMetalFeature);
  const auto row = std::ranges::find(kKinds, kind, &KindRow::kind);
  return row == std::end(kKinds) ? nullptr : row;
}

std::string head_line(const FeatureRec& feature, const KindRow& kind, std::string_view item,
                      Layout layout) {
  std::string side;
  if (kind.has_sides) side = GetSwitchANY(kInsideWord + (feature.id & kOutside ? 1 : 0));
  if (layout == kRecognition) return side + "\n";
  if (kind.has_sides) side += ' ';
  return std::string(item) + "   " + side + GetSwitchANY(kFirstKindWord + kind.word) + "\n";
}

std::string feedback_word(int value) {
  static constexpr const char* kWords[] = {"== FEEDBACK_FAIL", "== FEEDBACK_OKAY",
                                           "== FEEDBACK_OUTCON", "== FEEDBACK_OUTTOL",
                                           "== FEEDBACK_OUTBOTH"};
  return value < -1 || value > 3 ? "" : kWords[value + 1];
}

std::string text_field(const FeatureRec& feature, std::size_t offset) {
  const char* text = reinterpret_cast<const char*>(&feature) + offset;
  return {text, strnlen(text, 24)};
}

int whole_value(const FeatureRec& feature, std::string_view extension, int& value) {
  double number = 0;
  if (const int error = GetExtValue(number, feature, extension)) return error;
  value = cut_number(number);
  return 0;
}

int scan_counts(const FeatureRec& feature, int first_text, int count, std::string& text) {
  std::string names[3];
  std::size_t width = 0;
  for (int i = 0; i < count; ++i) {
    names[i] = GetTextPtr(kText20, first_text + i);
    width = std::max(width, names[i].size());
  }
  for (int i = 0; i < count; ++i) {
    int value = 0;
    if (whole_value(feature, names[i], value)) return -1;
    if (i > 0) text += '\n';
    text += names[i] + std::string(width + 1 - names[i].size(), ' ') + format_text(": %5d", value);
  }
  return 0;
}

int loop_counts(const FeatureRec& feature, std::string& text) {
  static constexpr struct {
    const char *label, *extension;
  } kParts[] = {{"      ", ""}, {"START ", "START"}, {"STOP  ", "STOP"}, {"INC   ", "INC"}};
  for (const auto& part : kParts) {
    int value = 0;
    if (whole_value(feature, part.extension, value)) return -1;
    if (part.extension[0]) text += '\n';
    text += part.label + format_text(": %5d", value);
  }
  return 0;
}

std::string extreme_points(const FeatureRec& feature, Layout layout) {
  const int count = cut_number(feature.scn[0]);
  if (layout == kNarrow)
    return format_text("      : %5d\nMINPT : %5d\nMAXPT : %5d\n", count, feature.minpt,
                       feature.maxpt);
  return format_text("      : %4d\nMINPT : %10d  MAXPT : %10d\n", count, feature.minpt,
                     feature.maxpt);
}

std::string extreme_values(const FeatureRec& feature, Layout layout) {
  if (layout == kNarrow)
    return "MIN   : " + number(feature.dmin, decimals(0)) +
           "\nMAX   : " + number(feature.dmax, decimals(0)) +
           "\nF     : " + number(feature.form, decimals(0));
  return "MIN   : " + number(feature.dmin, 4) + "  MAX   : " + number(feature.dmax, 4) +
         "\nF     : " + number(feature.form, 4);
}

std::string sorted_places(const FeatureRec& feature, Layout layout) {
  const char* format =
      layout == kNarrow ? "OLDPOS  : %4d\nNEWPOS  : %4d\n" : "OLDPOS  : %4d      NEWPOS  : %4d\n";
  char places[64];
  std::snprintf(places, sizeof places, format, feature.minpt, feature.maxpt);
  return places + ("OLDNAME : " + text_field(feature, offsetof(FeatureRec, ijk))) +
         "\nNEWNAME : " + text_field(feature, offsetof(FeatureRec, refplane)) + "\n";
}

std::string sorted_values(const FeatureRec& feature, Layout layout) {
  const int places = decimals(0);
  const double* r = feature.xyz;
  if (layout == kNarrow)
    return "R1      : " + number(r[0], places) + "\nR2      : " + number(r[1], places) +
           "\nR3      : " + number(r[2], places);
  return "R1 R2 R3: " + fixed_text(r[0], 9, places) + " " + fixed_text(r[1], 9, places) + " " +
         fixed_text(r[2], 9, places);
}

int feedback(const FeatureRec& feature, std::string_view extension, const char* format,
             std::string& text) {
  int value = 0;
  if (whole_value(feature, extension, value)) return -1;
  char shown[40];
  std::snprintf(shown, sizeof shown, format, value);
  text += shown + feedback_word(value);
  return 0;
}

std::string parsed_text(const FeatureRec& feature) {
  const int error = cut_number(feature.form);
  return "INPUT : " + text_field(feature, offsetof(FeatureRec, refplane)) +
         format_text("\nCOUNT : %5d\nERROR : %5d\n      : ",
                     cut_number(field_at<double>(feature, 208)), error) +
         GetError(error);
}

// Records that aren't geometry. 1: it is one that has no text of its own here.
int special_text(const FeatureRec& feature, std::string_view item, bool stored, Layout layout,
                 std::string& text) {
  constexpr int kFirstScanText = 131;
  double value = 0;
  switch (feature.id) {
    case kTextVariable: {
      std::string current;
      if (stored)
        current = text_of_variable(feature);
      else if (FindStringFeature(item, "", current))
        return -1;
      text += current;
      return 0;
    }
    case kNumericVariable:
      if (GetExtValue(value, feature, "")) return -1;
      text += number(value, decimals(0));
      return 0;
    case kScanLineRecord:
    case kScanLineRecord2:
      return scan_counts(feature, kFirstScanText, 3, text);
    case kScanProfileRecord:
    case kScanProfileRecord2: {
      const std::string name = GetTextPtr(kText20, kFirstScanText);
      int count = 0;
      if (whole_value(feature, name, count)) return -1;
      text += name + format_text(" : %5d", count);
      return 0;
    }
    case kPlotCursorRecord:
    case kCadPickRecord: {
      double xyz[3];
      for (int i = 0; i < 3; ++i)
        if (GetExtValue(xyz[i], feature, std::string_view("XYZ").substr(i, 1))) return -1;
      const int places = decimals(0);
      text += values(layout,
                     "XYZ:", {{"X", xyz[0], places}, {"Y", xyz[1], places}, {"Z", xyz[2], places}});
      return 0;
    }
    case kStatFeedbackRecord:
      return feedback(feature, "", "%5d ", text);
    case kStatExceptionRecord: {
      if (feedback(feature, "FB", "     : %d ", text)) return -1;
      std::string variable;
      if (FindStringFeature(item, "VAR", variable) == 0) text += "\nVAR  : " + variable;
      return 0;
    }
    case kLoopRecord:
      return loop_counts(feature, text);
    case kNumericSortResult:
      text += extreme_points(feature, layout) + extreme_values(feature, layout);
      return 0;
    case kNumericSortArray:
      text += sorted_places(feature, layout) + sorted_values(feature, layout);
      return 0;
    case kTextSortResult:
      text += extreme_points(feature, layout) +
              "MIN   : " + text_field(feature, offsetof(FeatureRec, xyz)) +
              "\nMAX   : " + text_field(feature, offsetof(FeatureRec, refplane));
      return 0;
    case kTextSortArray:
      text += sorted_places(feature, layout) +
              "R1      : " + text_field(feature, offsetof(FeatureRec, sdev));
      return 0;
    case kParseRecord:
      text += parsed_text(feature);
      return 0;
    default:
      return 1;
  }
}

std::string position_values(const double machine[3], bool position, Layout layout) {
  double xyz[3];
  a_mach2part(machine, position, cv()->part_alignment, xyz);
  return values(layout, "XYZ:",
                {{"X", user_length(xyz[0]), decimals(0)},
                 {"Y", user_length(xyz[1]), decimals(1)},
                 {"Z", user_length(xyz[2]), decimals(2)}});
}

std::string direction_values(const FeatureRec& feature, Layout layout) {
  if (feature.id == kTruePositionAtDepth) return position_values(feature.ijk, true, layout);
  double ijk[3];
  a_mach2part(feature.ijk, false, cv()->part_alignment, ijk);
  return values(
      layout,
      "IJK:", {{"I", ijk[0], decimals(0)}, {"J", ijk[1], decimals(1)}, {"K", ijk[2], decimals(2)}});
}

std::string size_values(const FeatureRec& feature, Layout layout) {
  const double first = user_length(feature.scn[0]), second = user_length(feature.scn[1]);
  if (feature.id == kDistance || feature.id & kTwoFeatures)
    return (layout == kRecognition ? "\n" : "") +
           values(layout, "D  :", {{"D", second, decimals(0)}});
  if (feature.id == kMachinePosition)
    return values(layout, "AB :", {{"A", first, decimals(4)}, {"B", second, decimals(5)}});
  return values(layout, "RD :", {{"R", first, decimals(0)}, {"D", second, decimals(1)}});
}

std::string angle_value(const FeatureRec& feature, Layout layout) {
  double angle = feature.scn[2];
  UserAxis(kAngle, angle);
  if (cv()->angle_format == 2) angle = rounded_dms(angle, decimals(0));
  const bool w = feature.id == kMachinePosition;
  return values(layout, w ? "W  :" : "A  :", {{w ? "W" : "A", angle, decimals(0)}}) + ' ' +
         GetSwitchANY(kFirstAngleUnitWord + cv()->angle_format);
}

// absent_lines: what stands for a missing block where every value keeps its place.
void add_block(std::string& text, bool present, int absent_lines, Layout layout,
               const std::string& block) {
  if (present)
    text += "\n" + block;
  else if (layout == kRecognition)
    text.append(absent_lines, '\n');
}

void geometric_text(const FeatureRec& feature, Layout layout, std::string& text) {
  const int32_t id = feature.id;
  const bool has_position = id & kHasAnyPosition;
  if (has_position)
    text += position_values(feature.xyz, !(id & kUntranslated), layout);
  else if (layout == kRecognition)
    text += "\n\n";
  const auto add = [&](bool present, int absent_lines, auto block) {
    add_block(text, present, absent_lines, layout, present ? block(feature, layout) : "");
  };
  add(id & kHasDirection || id == kPoint, 3, direction_values);
  add(id & kHasSize && id != kPlane, 2, size_values);
  add(id & kHasAngle, 1, angle_value);
  add(has_position, 1, [](const FeatureRec& f, Layout l) {
    return values(l, "F  :", {{"F", user_length(f.form), decimals(0)}});
  });
}

int feature_text(const FeatureRec& feature, std::string_view item, bool stored, Layout layout,
                 std::string& text) {
  constexpr int kRecognitionLines = 10;
  const KindRow* kind = kind_row(feature.id);
  if (!kind) return -1;
  text = head_line(feature, *kind, item, layout);
  const int special = special_text(feature, item, stored, layout, text);
  if (special <= 0) return special;
  geometric_text(feature, layout, text);
  if (layout == kRecognition) {
    const auto lines = std::ranges::count(text, '\n');
    if (lines < kRecognitionLines) text.append(kRecognitionLines - lines, '\n');
  }
  return 0;
}

int EFIfeature(std::string_view name, bool from_file, Layout layout, std::string& text) {
  FeatureRec feature;
  const int found =
      from_file ? ReadFeatureDataOnePeek(PrecArgument, name, feature) : FindFeature(name, feature);
  if (found < 0 && found != kErrStandardFeature) {
    std::printf("EFIfeature: Could not find feature: %s\n", std::string(name).c_str());
    return -1;
  }
  return feature_text(feature, name, from_file, layout, text);
}

// Files, tips, alignments, devices

int EFIfiles(std::string_view name, int file_kind, std::string& text) {
  std::string path;
  if (f_MakeName(name, file_kind, path)) return -1;
  const int64_t time = file_time_ns(path);
  if (time < 0) return -1;
  text = date_text(kOneLineDate, time / 1'000'000'000);
  return 0;
}

int EFItip(std::string_view name, Layout layout, std::string& text) {
  FileHead head;
  TipRecord tip;
  if (f_ReadRecName(kTempTip, name, kTipFile, head, &tip) < 0) return -1;
  const bool wide = layout == kWide;
  const auto line = [&](const char* name, double value, int axis) {
    text += name + (": " + number(value, decimals(axis))) + "\n";
  };
  const auto pair = [&](const char* together, const char* first, double a, int a_axis,
                        const char* second, double b, int b_axis) {
    if (!wide) return line(first, a, a_axis), line(second, b, b_axis);
    text += together + number(a, decimals(a_axis)) + ' ' + number(b, decimals(b_axis)) + "\n";
  };
  const double diameter = user_length(tip.prbdia);
  pair("RD    : ", "R   ", diameter / 2, 0, "D   ", diameter, 0);
  line(wide ? "FORM  " : "FORM", user_length(tip.formerr), 0);
  if (tip.wristtype) pair("AB    : ", "A   ", tip.wrist[0], 4, "B   ", tip.wrist[1], 5);
  double offset[3];
  for (int i = 0; i < 3; ++i) offset[i] = user_length(tip.xyz[i]);
  if (wide) {
    text += "OFFSET:";
    for (int i = 0; i < 3; ++i) text += ' ' + number(offset[i], decimals(i));
    text += "\n";
  } else {
    static constexpr const char* kNames[] = {"OFFX", "OFFY", "OFFZ"};
    for (int i = 0; i < 3; ++i) line(kNames[i], offset[i], i);
  }
  text += date_text(wide ? "DATE  : %d-%b-%y/%H:%M:%S" : "DATE : %d-%b-%y%n       %H:%M:%S",
                    tip.rdated);
  return 0;
}

int EFIalign(std::string_view name, Layout layout, std::string& text) {
  FileHead head;
  NamedAlignment record;
  if (f_ReadRecName(PrecArgument, name, kAlignmentFile, head, &record) < 0) return -1;
  double origin[3];
  a_mach2part(record.alignment.origin, true, cv()->part_alignment, origin);
  std::string shown[3];
  for (int i = 0; i < 3; ++i) shown[i] = number(user_length(origin[i]), decimals(i));
  const bool wide = layout == kWide;
  if (wide)
    text = "ORIGIN: " + shown[0] + ' ' + shown[1] + ' ' + shown[2] + "\n";
  else
    text = "ORIGX: " + shown[0] + "\nORIGY " + shown[1] + "\nORIGZ " + shown[2] + "\n";
  text += date_text(wide ? "DATE  : %d-%b-%y/%H:%M:%S" : "DATE : %d-%b-%y%n      %H:%M:%S",
                    record.head.time);
  return 0;
}

int EFIfd(std::string_view name, std::string& text) {
  constexpr std::string_view kPartDirectory = "/u/qt7/part/";
  const int number = FindFD(name);
  if (number < 0) return -1;
  const Device& device = files().FD[number];
  const std::string path = device.FileName.str();
  if (number >= kFirstDeviceFile)
    text = path.starts_with(kPartDirectory) ? path.substr(kPartDirectory.size()) : path;
  const int64_t time = device.OpenFlag ? file_time_ns(path) : -1;
  if (time < 0) return device.OpenFlag ? -1 : 0;
  const std::time_t written = time / 1'000'000'000;
  text += "\nTime of last WRITE:\n " + date_text(kOneLineDate, written) +
          format_text("\nMinutes since last WRITE: %d",
                      static_cast<int>((std::time(nullptr) - written) / 60));
  return 0;
}

enum class Shows { file, tip, device, feature, stored_feature, text_variable, alignment };
struct ListRow {
  int first, last;  // kinds of list
  Shows shows;
  int file_kind = 0;
};
constexpr ListRow kLists[] = {
    {1, 1, Shows::file, kTipFile},
    {2, 2, Shows::file, kAlignmentFile},
    {4, 4, Shows::file, kSetPointFile},
    {5, 5, Shows::file, kTemplateFile},
    {6, 6, Shows::file, kNominal321File},
    {7, 7, Shows::file, kShellFile},
    {9, 9, Shows::tip},
    {13, 15, Shows::device},
    {18, 18, Shows::file, kFeatureFile},
    {19, 19, Shows::file, kToleranceFile},
    {20, 20, Shows::file, 11},  // report layouts
    {21, 21, Shows::file, kFormPlotFile},
    {22, 22, Shows::file, 20},  // form plots
    {23, 23, Shows::file, 18},  // scans
    {25, 25, Shows::file, 15},  // part information
    {26, 26, Shows::text_variable},
    {27, 27, Shows::alignment},
    {29, 40, Shows::feature},
    {41, 41, Shows::file, 27},  // alignment programs
    {42, 42, Shows::file, 15},
    {43, 43, Shows::file, 32},  // CAD files
    {44, 44, Shows::file, 33},  // descriptions of contour formats
    {45, 45, Shows::file, 35},  // converters of contour formats
    {46, 46, Shows::file, kToleranceFile},
    {47, 50, Shows::file, 32},
    {73, 73, Shows::file, 32},
    {80, 80, Shows::stored_feature},
    {88, 88, Shows::feature},
};

}  // namespace

std::string ExpandFeatureInfo(std::string_view who, int list_kind, std::string_view item) {
  std::string text;
  if (item.empty()) return text;
  const Layout layout = who.starts_with('I') ? kNarrow : kWide;
  for (const ListRow& row : kLists) {
    if (list_kind < row.first || list_kind > row.last) continue;
    // What was composed before a failure is still worth showing.
    switch (row.shows) {
      case Shows::file:
        (void)EFIfiles(item, row.file_kind, text);
        break;
      case Shows::tip:
        (void)EFItip(item, layout, text);
        break;
      case Shows::device:
        (void)EFIfd(item, text);
        break;
      case Shows::feature:
      case Shows::stored_feature:
        (void)EFIfeature(item, row.shows == Shows::stored_feature, layout, text);
        break;
      case Shows::text_variable:
        (void)FindStringFeature(item, "", text);
        break;
      case Shows::alignment:
        (void)EFIalign(item, layout, text);
        break;
    }
  }
  return text;
}

std::string recognised_feature_text(const FeatureRec& feature) {
  std::string text;
  (void)feature_text(feature, feature.name.view(), true, kRecognition, text);
  return text;
}

}  // namespace qt7
