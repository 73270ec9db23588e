#include "qt7/interpreter/values/value_ext_numeric.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestExtension = 9;

struct Row {
  const char* name;  // fixed, or null for one from the text database
  int text = 0;
  UnitKind unit = kNoUnit;
  bool subscript = false;
  bool starts_line = false;
  bool whole = false;  // printed as a whole number
  int value = 0;
};

constexpr UnitKind L = kLength, A = kAngle, N = kNoUnit;
constexpr Row kRows[] = {
    {"X", 0, L, false, true, false, 0},         {"Y", 0, L, false, false, false, 1},
    {"Z", 0, L, false, false, false, 2},        {"U", 0, L, false, true, false, 3},
    {"V", 0, A, false, false, false, 4},        {"L", 0, L, false, true, false, 5},
    {"M", 0, A, false, false, false, 6},        {"N", 0, A, false, false, false, 7},
    {"I", 0, N, false, true, false, 8},         {"J", 0, N, false, false, false, 9},
    {"K", 0, N, false, false, false, 10},       {"R", 0, L, false, true, false, 11},
    {"D", 0, L, false, false, false, 12},       {"A", 0, A, false, false, false, 13},
    {"F", 0, L, false, true, false, 14},        {"S", 0, L, false, false, false, 15},
    {"T", 0, L, false, false, false, 16},       {"P", 0, L, false, false, false, 17},
    {"b", 0, N, false, false, false, 18},       {"c", 0, N, false, false, false, 19},
    {"e", 0, N, false, false, false, 20},       {"g", 0, N, false, false, false, 21},
    {"h", 0, N, false, false, false, 22},       {"o", 0, N, false, false, false, 23},
    {"q", 0, N, false, false, false, 24},       {"w", 0, N, false, false, false, 25},
    {nullptr, 114, N, false, true, false, 11},  {nullptr, 115, N, false, false, false, 12},
    {nullptr, 116, N, false, false, false, 13}, {nullptr, 120, N, false, true, false, 15},
    {nullptr, 117, L, false, true, false, 30},  {nullptr, 118, L, false, false, false, 31},
    {nullptr, 119, L, false, false, false, 32}, {nullptr, 121, N, false, true, true, 33},
    {nullptr, 123, N, false, true, true, 34},   {nullptr, 124, N, false, false, true, 35},
    {nullptr, 125, N, false, false, true, 36},  {nullptr, 126, N, false, true, true, 37},
    {nullptr, 128, N, false, true, true, 38},   {nullptr, 129, N, false, false, true, 39},
    {nullptr, 130, N, false, false, true, 40},  {nullptr, 131, N, false, true, false, 34},
    {nullptr, 132, N, false, false, false, 35}, {nullptr, 133, N, false, false, false, 36},
    {"X", 0, N, false, true, false, 44},        {"Y", 0, N, false, false, false, 45},
    {"Z", 0, N, false, false, false, 46},       {"W", 0, N, false, true, false, 47},
    {"H", 0, N, false, false, false, 48},       {"", 0, N, false, false, false, 49},
    {"", 0, N, false, false, true, 50},         {"", 0, N, false, true, true, 51},
    {"START", 0, N, false, false, true, 52},    {"STOP", 0, N, false, true, true, 53},
    {"INC", 0, N, false, false, true, 54},      {nullptr, 134, N, false, true, true, 55},
    {"DISP", 0, N, false, true, true, 56},      {"COLOR", 0, N, false, false, true, 57},
    {"X", 0, N, true, false, false, 58},        {"Y", 0, N, true, false, false, 59},
    {"Z", 0, N, true, false, false, 60},        {"I", 0, N, true, false, false, 61},
    {"J", 0, N, true, false, false, 62},        {"K", 0, N, true, false, false, 63},
    {"D", 0, N, true, false, false, 64},        {"SA", 0, N, false, true, false, 65},
    {"EA", 0, N, false, false, false, 66},      {"FILL", 0, N, false, true, true, 67},
    {"METHOD", 0, N, false, false, true, 68},   {"LIWIDTH", 0, N, false, false, true, 69},
    {"LISIZE", 0, N, false, false, false, 70},  {"*", 0, N, false, false, false, 71},
    {"FB", 0, N, false, false, true, 72},       {"R1", 0, N, false, true, false, 73},
    {"R2", 0, N, false, false, false, 74},      {"R3", 0, N, false, false, false, 75},
    {"OLDPOS", 0, N, false, true, true, 76},    {"NEWPOS", 0, N, false, false, true, 77},
    {nullptr, 117, N, false, true, false, 78},  {nullptr, 118, N, false, false, false, 79},
    {"F", 0, N, false, false, false, 80},       {"MIN1", 0, N, false, true, false, 81},
    {"MIN2", 0, N, false, false, false, 82},    {"MIN3", 0, N, false, false, false, 83},
    {"MAX1", 0, N, false, true, false, 84},     {"MAX2", 0, N, false, false, false, 85},
    {"MAX3", 0, N, false, false, false, 86},    {nullptr, 119, N, false, false, false, 87},
    {"", 0, L, false, false, false, 88},        {"ERROR", 0, N, false, false, true, 89},
    {"COUNT", 0, N, false, false, true, 90},
};
constexpr int kRowCount = std::size(kRows);
static_assert(kRowCount == 91);
constexpr int kAnyName = 71;  // row and value index of the wildcard

// Rows whose names have three characters, in the order of the point file's header.
constexpr int kStandardRows[] = {26, 27, 28, 30, 31, 32, 29, 33};

using Rows = std::span<const uint8_t>;
constexpr uint8_t kDistanceRows[] = {88, 0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10,
                                     11, 12, 13, 14, 15, 16, 17, 26, 27, 28, 29, 30,
                                     31, 32, 33, 34, 35, 36, 37, 38, 39, 40, 55};
constexpr Rows kFeatureRows = Rows(kDistanceRows).subspan(1);
constexpr uint8_t kVariableRows[] = {37, 40, 49};
constexpr uint8_t kTextVariableRows[] = {37, 40};
constexpr uint8_t kPositionRows[] = {37, 40, 44, 45, 46, 55};
constexpr uint8_t kStatFeedbackRows[] = {37, 40, 50, 55};
constexpr uint8_t kLoopRows[] = {37, 40, 51, 52, 53, 54, 55};
constexpr uint8_t kStatValuesRows[] = {37, 40, 55, kAnyName};
constexpr uint8_t kStatExceptionRows[] = {37, 40, 55, 72};
constexpr uint8_t kNumericSortResultRows[] = {50, 35, 36, 78, 79, 80, 87, 81,
                                              82, 83, 84, 85, 86, 37, 40, 55};
constexpr uint8_t kNumericSortArrayRows[] = {73, 74, 75, 76, 77, 37, 40, 55};
constexpr uint8_t kTextSortResultRows[] = {50, 35, 36, 37, 40, 55};
constexpr uint8_t kTextSortArrayRows[] = {76, 77, 37, 40, 55};
constexpr uint8_t kParseRows[] = {89, 90, 37, 40, 55};
constexpr uint8_t kCadFeatureRows[] = {37, 33, 55, 44, 45, 46, 8,  9,  10, 58, 59, 60, 61,
                                       62, 63, 64, 12, 65, 66, 13, 56, 57, 67, 68, 69, 70};
constexpr uint8_t kCadTableRows[] = {37, 33, 55, 69, 70};
constexpr uint8_t kScanLineRows[] = {37, 40, 41, 42, 43, 55};
constexpr uint8_t kScanProfileRows[] = {37, 40, 41};

struct KindRows {
  int32_t id;
  Rows rows;
};
const KindRows kKinds[] = {
    {kDistance, kDistanceRows},
    {kNumericVariable, kVariableRows},
    {kTextVariable, kTextVariableRows},
    {kPlotCursorRecord, kPositionRows},
    {kStatFeedbackRecord, kStatFeedbackRows},
    {kLoopRecord, kLoopRows},
    {kCadPickRecord, kPositionRows},
    {kStatValuesRecord, kStatValuesRows},
    {kStatExceptionRecord, kStatExceptionRows},
    {kNumericSortResult, kNumericSortResultRows},
    {kNumericSortArray, kNumericSortArrayRows},
    {kTextSortResult, kTextSortResultRows},
    {kTextSortArray, kTextSortArrayRows},
    {kParseRecord, kParseRows},
};

Rows rows_of(int32_t id) {
  for (const KindRows& kind : kKinds)
    if (kind.id == id) return kind.rows;
  if (id & kCadFeature) return kCadFeatureRows;
  if (id & kCadTable) return kCadTableRows;
  if (ScanSimilarIds(kScanLineRecord, id)) return kScanLineRows;
  if (ScanSimilarIds(kScanProfileRecord, id)) return kScanProfileRows;
  return kFeatureRows;
}

struct State {
  std::array<std::string, kRowCount> names, other_names;  // other: in English
  bool second_language = false;
  int subscript = 0;     // of the extension mapped last
  std::string any_name;  // that the wildcard row matched last
};

State& state() {
  static State s = [] {
    State fresh;
    for (int row = 0; row < kRowCount; ++row)
      if (kRows[row].name) fresh.names[row] = kRows[row].name;
    return fresh;
  }();
  return s;
}

// Values that are kept as they are at one place of the record.
enum class Form { real, whole_real, counter };
struct Place {
  int index;
  std::size_t offset;
  Form form;
};
constexpr Place kPlaces[] = {
    {14, 192, Form::real},      {15, 120, Form::real},      {30, 128, Form::real},
    {31, 136, Form::real},      {32, 144, Form::real},      {34, 180, Form::counter},
    {35, 184, Form::counter},   {36, 188, Form::counter},   {44, 48, Form::real},
    {45, 56, Form::real},       {46, 64, Form::real},       {47, 72, Form::real},
    {48, 80, Form::real},       {49, 96, Form::real},       {50, 96, Form::whole_real},
    {51, 96, Form::whole_real}, {52, 72, Form::whole_real}, {53, 80, Form::whole_real},
    {54, 88, Form::whole_real}, {72, 96, Form::real},       {73, 48, Form::real},
    {74, 56, Form::real},       {75, 64, Form::real},       {76, 184, Form::counter},
    {77, 188, Form::counter},   {78, 128, Form::real},      {79, 136, Form::real},
    {80, 192, Form::real},      {81, 48, Form::real},       {82, 56, Form::real},
    {83, 64, Form::real},       {84, 72, Form::real},       {85, 80, Form::real},
    {86, 88, Form::real},       {87, 144, Form::real},      {88, 104, Form::real},
    {89, 192, Form::real},      {90, 208, Form::real},
};

const Place* place_of(int index) {
  const auto place = std::find_if(std::begin(kPlaces), std::end(kPlaces),
                                  [&](const Place& p) { return p.index == index; });
  return place == std::end(kPlaces) ? nullptr : place;
}

constexpr int kStatNames = 29;

std::string stat_name(const FeatureRec& feature, int i) {
  const char* name = reinterpret_cast<const char*>(&feature) + 48 + 4 * i;
  return {name, strnlen(name, 3)};
}

// Where the record keeps the value that the wildcard matched; 0 when it has none of that name.
std::size_t stat_value_place(const FeatureRec& feature) {
  for (int i = 0; i < kStatNames; ++i)
    if (!state().any_name.empty() && stat_name(feature, i) == state().any_name) return 168 + 8 * i;
  return 0;
}

bool in_part_frame(int index) { return index >= 0 && index <= 17; }

struct Polar {
  double polar_radius, polar_angle, radius, azimuth, elevation;
};

Polar polar_of(const double xyz[3]) {
  Polar p;
  calc_coords(xyz[stdplXYZ[0]], xyz[stdplXYZ[1]], xyz[stdplXYZ[2]], p.polar_radius, p.polar_angle,
              p.radius, p.azimuth, p.elevation);
  return p;
}

// Values 0 to 17; the record is in part coordinates, `stored` as it is kept.
int read_geometry(int index, const FeatureRec& feature, const FeatureRec& stored, double& value) {
  const int32_t id = feature.id;
  if (index <= 7) {
    if (!(id & kHasAnyPosition)) return kErrNoSuchValue;
    const Polar p = polar_of(feature.xyz);
    const double values[] = {feature.xyz[0], feature.xyz[1], feature.xyz[2], p.polar_radius,
                             p.polar_angle,  p.radius,       p.azimuth,      p.elevation};
    value = values[index];
  } else if (index <= 10) {
    if (!(id & (kHasDirection | kSheetMetalFeature)) && id != kPoint) return kErrNoSuchValue;
    value = feature.ijk[index - 8];
  } else if (index <= 12) {
    if (!(id & kHasSize)) return kErrNoSuchValue;
    if (id == kPlane) return CalcPlaneDist(stored, value);
    value = feature.scn[index - 11];
  } else if (index == 13) {
    if (!(id & kHasAngle)) return kErrNoSuchValue;
    value = feature.scn[2];
  } else if (index <= 15) {
    if (!ThereIsForm(id)) return kErrNoSuchValue;
    value = index == 14 ? feature.form : feature.sdev;
  } else {
    if (index == 16 || !(id & kSheetMetalFeature)) return kErrNoSuchValue;
    value = field_at<double>(feature, kVectorDeviationAt);
  }
  return 0;
}

// A true position over a length has its far end where others have their direction.
bool has_far_end(const FeatureRec& feature) { return feature.id == kTruePositionAtDepth; }

int unit_of(int index, const FeatureRec& feature) {
  constexpr int kI = 8, kK = 10;
  return GetConversion(has_far_end(feature) && index >= kI && index <= kK ? index - kI : index);
}

int read_value(int index, const FeatureRec& feature, double& value) {
  switch (index) {
    case 30:
    case 31:
    case 32:
      if (!ThereIsForm(feature.id)) return kErrNoSuchValue;
      break;
    case 33:
      return value = feature.id, 0;
    case 37:
      return value = feature.time, 0;
    case 38:
      return value = feature.system, 0;
    case 39:
      return value = feature.probecomp, 0;
    case 40:
      value = static_cast<double>(feature.id == kTextVariable ? text_of_variable(feature).size()
                                                              : feature.name.view().size());
      return 0;
    case 55:
      return value = feature.comm_opt_num, 0;
  }
  const Place* place = place_of(index);
  if (!place) return 0;
  switch (place->form) {
    case Form::real:
      value = field_at<double>(feature, place->offset);
      break;
    case Form::whole_real:
      value = std::trunc(field_at<double>(feature, place->offset));
      break;
    case Form::counter:
      value = field_at<uint32_t>(feature, place->offset);
      break;
  }
  return 0;
}

// The position gets polar (in the standard plane) or spherical coordinates.
void set_polar(int index, double value, double xyz[3]) {
  Polar p = polar_of(xyz);
  double& a = xyz[stdplXYZ[0]];
  double& b = xyz[stdplXYZ[1]];
  if (index <= 4) {
    (index == 3 ? p.polar_radius : p.polar_angle) = value;
    a = p.polar_radius * std::cos(p.polar_angle);
    b = p.polar_radius * std::sin(p.polar_angle);
    return;
  }
  (index == 5 ? p.radius : index == 6 ? p.azimuth : p.elevation) = value;
  a = p.radius * std::cos(p.elevation) * std::cos(p.azimuth);
  b = p.radius * std::cos(p.elevation) * std::sin(p.azimuth);
  xyz[stdplXYZ[2]] = p.radius * std::sin(p.elevation);
}

int write_geometry(int index, FeatureRec& feature, double value) {
  if (index <= 7) {
    if (index <= 2)
      feature.xyz[index] = value;
    else
      set_polar(index, value, feature.xyz);
    if (!(feature.id & kHasLoosePosition)) feature.id |= kHasPosition;
  } else if (index <= 10) {
    feature.ijk[index - 8] = value;
    feature.id |= kHasDirection;
  } else if (index <= 12) {
    if (feature.id & kSheetMetalFeature) return kErrNoSuchValue;
    feature.scn[index - 11] = value;
    feature.id |= kHasSize;
  } else if (index == 13) {
    feature.scn[2] = value;
    feature.id |= kHasAngle;
  } else if (index == 14) {
    feature.form = value;
  } else if (index == 15) {
    feature.sdev = value;
  } else if (index == 16) {
    return kErrNoSuchValue;
  } else {
    set_field_at(feature, kVectorDeviationAt, value);
    feature.id |= kSheetMetalFeature;
  }
  return 0;
}

int write_value(int index, FeatureRec& feature, double value) {
  switch (index) {
    case 33:
      return feature.id = cut_number(value), 0;
    case 37:
      return feature.time = cut_number(value), 0;
    case 38:
      return feature.system = value != 0, 0;
    case 39:
      feature.probecomp = value != 0;
      if (feature.id == kPoint || feature.id == kLine || feature.id == (kTouchedAlong | kLine))
        feature.scn[0] = value != 0 ? -1 : 1;
      return 0;
    case 40:
      return kErrNoSuchValue;
    case 55:
      return feature.comm_opt_num = cut_number(value), 0;
  }
  const Place* place = place_of(index);
  if (!place) return 0;
  switch (place->form) {
    case Form::real:
      set_field_at(feature, place->offset, value);
      break;
    case Form::whole_real:
      set_field_at(feature, place->offset, std::trunc(value));
      break;
    case Form::counter:
      set_field_at(feature, place->offset, cut_number(value));
      break;
  }
  return index >= 51 && index <= 54 ? UpdateLoopStack(feature) : 0;
}

const Row* row_of_value(int index) {
  return index >= 0 && index < kRowCount ? &kRows[index] : nullptr;
}

std::string database_text(int kind, int number, std::size_t length) {
  std::string text;
  if (GetTextStr(kind, number, text)) text.clear();
  return text.substr(0, length);
}

// A named value of a listing.
struct Item {
  std::string name;
  int subscript = 0;
  bool starts_line = false;
  bool whole = false;
};

void EchoDNE(const Item& item, double value, std::string& text, int& lines, int& items) {
  if (items == 0 || item.starts_line) {
    text += "\n ";
    ++lines;
  } else {
    text += "    ";
  }
  text += item.name.empty() ? "(NO EXTENSION)" : item.name;
  if (item.subscript) text += format_text("[%d]", item.subscript);
  text += item.whole ? format_text(" = %d", cut_number(value)) : " = " + fixed_text(value, 0, 4);
  ++items;
}

const char* feedback_word(double value) {
  static constexpr const char* kWords[] = {"FEEDBACK_FAIL", "FEEDBACK_OKAY", "FEEDBACK_OUTCON",
                                           "FEEDBACK_OUTTOL", "FEEDBACK_OUTBOTH"};
  const int word = cut_number(value) + 1;
  return word >= 0 && word < 5 && value == std::trunc(value) ? kWords[word] : nullptr;
}

}  // namespace

void InitExtensionsNumeric() {
  State& s = state();
  s.second_language = language_letter() != 'e';
  const auto load = [&](int row, std::size_t length) {
    if (kRows[row].name) return;
    s.names[row] = database_text(kText20, kRows[row].text, length);
    if (s.second_language)
      s.other_names[row] = database_text(kText20English, kRows[row].text, length);
  };
  for (int row = 0; row < kRowCount; ++row) load(row, kLongestExtension);
  for (const int row : kStandardRows) load(row, 3);
}

int MapExtToIndex(std::string_view extension, const FeatureRec& feature, int& index) {
  State& s = state();
  s.subscript = 0;
  const std::size_t bracket = extension.find('[');
  const std::string_view name = extension.substr(0, bracket);
  if (bracket != std::string_view::npos) {
    s.subscript = leading_integer(extension.substr(bracket + 1));
    if (s.subscript <= 0) return kErrSubscript;
  }
  if (debuglevel & trace::kFeat)
    lprintf(trace::kFeat, "%s: name = %s; ext = %s; f->id = %d\n", "MapExtToIndex",
            feature.name.c_str(), std::string(extension).c_str(), feature.id);

  const Rows rows = rows_of(feature.id);
  const auto find_in = [&](const std::array<std::string, kRowCount>& names, bool given_only) {
    for (const int row : rows)
      if (names[row] == name && kRows[row].subscript == (s.subscript > 0) &&
          !(given_only && names[row].empty()))
        return row;
    return -1;
  };
  int row = find_in(s.names, false);
  if (row < 0 && rows.back() == kAnyName) {
    row = kAnyName;
    s.any_name = name.substr(0, kLongestExtension);
  }
  if (row < 0 && s.second_language) row = find_in(s.other_names, true);
  if (row >= 0) {
    index = kRows[row].value;
    return 0;
  }
  lprintf(trace::kFeat, "%s: Failed after %d axes\n", "MapExtToIndex",
          static_cast<int>(rows.size()));
  int text_index;
  const bool is_text = (feature.id == kTextVariable && extension.empty()) ||
                       StringMapExtToIndex(extension, feature, text_index) == 0;
  return is_text ? kErrQuotedText : kErrExtension;
}

int GetExtValue(double& value, const FeatureRec& feature, std::string_view extension) {
  int index = 0;
  if (const int error = MapExtToIndex(extension, feature, index)) return error;
  return GetFeatAxisValue(index, feature, value);
}

int PutExtValue(double value, FeatureRec& feature, std::string_view extension) {
  int index = 0;
  if (const int error = MapExtToIndex(extension, feature, index)) return error;
  return PutFeatAxisValue(index, feature, value);
}

int GetFeatAxisValue(int index, FeatureRec feature, double& value) {
  const int subscript = state().subscript;
  if (feature.id & kCadFeature)
    return the_cad_model().CadGetFeatAxisValue(index, feature, subscript, value);
  if (feature.id & kCadTable)
    return the_cad_model().CadGetTableAxisValue(index, feature, subscript, value);
  if (feature.id == kStatValuesRecord && index == kAnyName) {
    const std::size_t place = stat_value_place(feature);
    if (!place) return kErrExtension;
    value = field_at<double>(feature, place);
    return 0;
  }
  double found = value;
  int error;
  if (in_part_frame(index)) {
    const FeatureRec stored = feature;
    const AlignRec& part = cv()->part_alignment;
    a_mach2part(feature.xyz, !(feature.id & kUntranslated), part, feature.xyz);
    a_mach2part(feature.ijk, has_far_end(feature), part, feature.ijk);
    error = read_geometry(index, feature, stored, found);
  } else {
    error = read_value(index, feature, found);
  }
  if (error) return error;
  UserAxis(unit_of(index, feature), found);
  value = found;
  return 0;
}

int PutFeatAxisValue(int index, FeatureRec& feature, double value) {
  const int subscript = state().subscript;
  if (feature.id & kCadFeature)
    return the_cad_model().CadPutFeatAxisValue(index, feature, subscript, value);
  if (feature.id & kCadTable)
    return the_cad_model().CadPutTableAxisValue(index, feature, subscript, value);
  SystemAxis(unit_of(index, feature), value);
  if (feature.id == kStatValuesRecord && index == kAnyName) {
    const std::size_t place = stat_value_place(feature);
    if (!place) return kErrExtension;
    set_field_at(feature, place, value);
    return 0;
  }
  if (!in_part_frame(index)) return write_value(index, feature, value);

  FeatureRec changed = feature;
  const AlignRec& part = cv()->part_alignment;
  const bool position = !(feature.id & kUntranslated);
  a_mach2part(changed.xyz, position, part, changed.xyz);
  a_mach2part(changed.ijk, has_far_end(feature), part, changed.ijk);
  if (const int error = write_geometry(index, changed, value)) return error;
  a_part2mach(changed.xyz, position, part, changed.xyz);
  a_part2mach(changed.ijk, has_far_end(feature), part, changed.ijk);
  feature = changed;
  return 0;
}

int MapAXIS_ToIndex(int row, int32_t kind, int& index) {
  const Rows rows = rows_of(kind);
  if (std::find(rows.begin(), rows.end(), row) == rows.end()) return kErrExtension;
  index = kRows[row].value;
  return 0;
}

int PutNumericAXIS_(int32_t kind, int row, double value, FeatureRec& feature) {
  int index = 0;
  if (const int error = MapAXIS_ToIndex(row, kind, index)) return error;
  if (const int error = PutFeatAxisValue(index, feature, value)) return error;
  feature.id = kind;
  return 0;
}

int GetConversion(int index) {
  const Row* row = row_of_value(index);
  return row ? row->unit : kNoUnit;
}

std::string GetStd3Extensions() {
  std::string names;
  for (const int row : kStandardRows) {
    std::string name = state().names[row].substr(0, 3);
    name.resize(3, ' ');
    names += name;
  }
  return names;
}

int getindex(std::string_view text, char character) {
  const std::size_t at = character ? text.find(character) : std::string_view::npos;
  return at == std::string_view::npos ? -1 : static_cast<int>(at);
}

bool ThereIsForm(int32_t id) {
  return id & kHasAnyPosition && !(id & kHasTwoSizes) && id != kPatternRecord;
}

bool ScanSimilarIds(int32_t kind, int32_t id) {
  if (kind == kScanLineRecord) return id == kScanLineRecord || id == kScanLineRecord2;
  if (kind == kScanProfileRecord) return id == kScanProfileRecord || id == kScanProfileRecord2;
  return false;
}

void GetPPVAxes(int32_t id, bool (&axes)[18]) {
  constexpr std::string_view kOrder = "XYZUVLMNIJKRDAFSTP";
  const auto set = [&](std::string_view letters, bool printed) {
    for (const char letter : letters) axes[kOrder.find(letter)] = printed;
  };
  set("XYZUVLMN", id & kHasAnyPosition);
  set("F", ThereIsForm(id));
  set("IJK", id & (kHasDirection | kSheetMetalFeature));
  set("D", id & kHasSize);
  set("R", id & kHasSize && id != kDistance && id != kPlane);
  set("A", id & kHasAngle);
  set("T", id & kTwoFeatures);
  set("P", id & kSheetMetalFeature);
  set("S", false);
}

int PutStatValues(std::string_view path, FeatureRec& feature) {
  FILE* file = TKfopen("PutStatValues", std::string(path).c_str(), "r");
  if (!file) return kErrFileMissing;
  for (int i = 0; i < kStatNames; ++i) {
    char name[200] = "", number[200] = "";
    const bool read = fscanf(file, "%199s %199s", name, number) == 2;
    FixedText<4> short_name = std::string_view(read ? name : "");
    set_field_at(feature, 48 + 4 * i, short_name);
    set_field_at(feature, 168 + 8 * i, read ? leading_number(number) : 0.0);
  }
  TKfclose("PutStatValues", file);
  feature.id = kStatValuesRecord;
  return 0;
}

int PutStatException(std::string_view path, const FeatureRec& feature) {
  FILE* file = TKfopen("PutStatException", std::string(path).c_str(), "r");
  if (!file) return kErrFileMissing;
  int error = 0, count = 0;
  char name[200], number[200];
  while (!error && fscanf(file, "%199s %199s", name, number) == 2) {
    FeatureRec entry = feature;
    entry.name = format_text("%s[%d]", feature.name.c_str(), ++count);
    entry.id = kStatExceptionRecord;
    entry.FeatOffset = -1;
    entry.scn[0] = leading_number(number);
    set_field_at(entry, 152, FixedText<24>(name));
    set_field_at(entry, 176, int32_t{0});
    error = UpdateFeatureFile(entry);
  }
  TKfclose("PutStatException", file);
  if (error) return error;
  FeatureRec total = feature;
  total.id = kNumericVariable;
  total.scn[0] = count;
  return UpdateFeatureFile(total);
}

void DumpNumericExt(const FeatureRec& feature, std::string& text, int& lines, int& items) {
  const std::string name = feature.name.str();
  const bool cad = feature.id & (kCadFeature | kCadTable);
  if (cad && feature.id & kCadFeature) text += name.starts_with('m') ? '`' : '\'';
  text += cad && !name.empty() ? name.substr(1) : name;
  lines = 1;
  items = 0;

  State& s = state();
  const auto echo = [&](int row, int subscript, bool starts_line) {
    s.subscript = subscript;
    double value = 0;
    if (GetFeatAxisValue(kRows[row].value, feature, value)) return false;
    EchoDNE({s.names[row], subscript, starts_line, kRows[row].whole}, value, text, lines, items);
    const char* word = (feature.id == kStatFeedbackRecord && row == 50) ||
                               (feature.id == kStatExceptionRecord && row == 72)
                           ? feedback_word(value)
                           : nullptr;
    if (word) text += format_text(" (which is %s)", word);
    return true;
  };
  for (const int row : rows_of(feature.id)) {
    if (row == kAnyName) {
      if (feature.id != kStatValuesRecord) continue;
      for (int i = 0, listed = 0; i < kStatNames; ++i) {
        const std::string value_name = stat_name(feature, i);
        if (value_name.empty()) continue;
        EchoDNE({value_name, 0, listed++ % 4 == 0, false}, field_at<double>(feature, 168 + 8 * i),
                text, lines, items);
      }
    } else if (!kRows[row].subscript) {
      echo(row, 0, kRows[row].starts_line);
    } else if (row == 58 || row == 61) {
      for (int n = 1; echo(row, n, true); ++n)
        for (const int next : {row + 1, row + 2}) echo(next, n, false);
    } else if (row == 64) {
      for (int n = 1; echo(row, n, n == 1); ++n) {
      }
    }
  }
  s.subscript = 0;
  text += "\n";
  ++lines;
}

}  // namespace qt7
