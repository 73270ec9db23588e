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
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/loop_stack.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/number_rows.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestExtension = 9;

// A fixed name, or the number of one in the text database.
struct Name {
  constexpr Name(const char* name) : fixed(name) {}
  constexpr Name(int number) : text(number) {}
  const char* fixed = nullptr;
  int text = 0;
};

// How a value is written, and listed: with a subscript, as a whole number.
enum : uint8_t { kSubscript = 1, kStartsLine = 2, kWhole = 4 };

struct Extension {
  constexpr Extension(number::Row own, Name given, UnitKind kind = kNoUnit, int flags = 0)
      : Extension(own, given, kind, flags, own) {}
  constexpr Extension(number::Row own, Name given, UnitKind kind, int flags, number::Row other)
      : row(own), name(given), unit(kind), how(flags), value(other) {}
  number::Row row;
  Name name;
  UnitKind unit;
  int how;
  number::Row value;
};

constexpr Extension kRows[] = {
    {number::x, "X", kLength, kStartsLine},
    {number::y, "Y", kLength},
    {number::z, "Z", kLength},
    {number::polar_radius, "U", kLength, kStartsLine},
    {number::polar_angle, "V", kAngle},
    {number::distance, "L", kLength, kStartsLine},
    {number::azimuth, "M", kAngle},
    {number::elevation, "N", kAngle},
    {number::i, "I", kNoUnit, kStartsLine},
    {number::j, "J"},
    {number::k, "K"},
    {number::radius, "R", kLength, kStartsLine},
    {number::diameter, "D", kLength},
    {number::angle, "A", kAngle},
    {number::form, "F", kLength, kStartsLine},
    {number::deviation, "S", kLength},
    {number::tolerance, "T", kLength},
    {number::vector_deviation, "P", kLength},
    {number::b, "b"},
    {number::c, "c"},
    {number::e, "e"},
    {number::g, "g"},
    {number::h, "h"},
    {number::o, "o"},
    {number::q, "q"},
    {number::w, "w"},
    {number::sc1, 114, kNoUnit, kStartsLine, number::radius},
    {number::sc2, 115, kNoUnit, 0, number::diameter},
    {number::sc3, 116, kNoUnit, 0, number::angle},
    {number::sdv, 120, kNoUnit, kStartsLine, number::deviation},
    {number::min, 117, kLength, kStartsLine},
    {number::max, 118, kLength},
    {number::mean, 119, kLength},
    {number::kind, 121, kNoUnit, kStartsLine | kWhole},
    {number::points, 123, kNoUnit, kStartsLine | kWhole},
    {number::min_point, 124, kNoUnit, kWhole},
    {number::max_point, 125, kNoUnit, kWhole},
    {number::time, 126, kNoUnit, kStartsLine | kWhole},
    {number::is_system, 128, kNoUnit, kStartsLine | kWhole},
    {number::is_corrected, 129, kNoUnit, kWhole},
    {number::length, 130, kNoUnit, kWhole},
    {number::scan_points, 131, kNoUnit, kStartsLine, number::points},
    {number::scan_first, 132, kNoUnit, 0, number::min_point},
    {number::scan_total, 133, kNoUnit, 0, number::max_point},
    {number::plain_x, "X", kNoUnit, kStartsLine},
    {number::plain_y, "Y"},
    {number::plain_z, "Z"},
    {number::plain_w, "W", kNoUnit, kStartsLine},
    {number::plain_h, "H"},
    {number::variable, ""},
    {number::whole, "", kNoUnit, kWhole},
    {number::loop_counter, "", kNoUnit, kStartsLine | kWhole},
    {number::loop_start, "START", kNoUnit, kWhole},
    {number::loop_end, "STOP", kNoUnit, kStartsLine | kWhole},
    {number::loop_step, "INC", kNoUnit, kWhole},
    {number::command, 134, kNoUnit, kStartsLine | kWhole},
    {number::display, "DISP", kNoUnit, kStartsLine | kWhole},
    {number::colour, "COLOR", kNoUnit, kWhole},
    {number::nth_x, "X", kNoUnit, kSubscript},
    {number::nth_y, "Y", kNoUnit, kSubscript},
    {number::nth_z, "Z", kNoUnit, kSubscript},
    {number::nth_i, "I", kNoUnit, kSubscript},
    {number::nth_j, "J", kNoUnit, kSubscript},
    {number::nth_k, "K", kNoUnit, kSubscript},
    {number::nth_diameter, "D", kNoUnit, kSubscript},
    {number::start_angle, "SA", kNoUnit, kStartsLine},
    {number::end_angle, "EA"},
    {number::fill, "FILL", kNoUnit, kStartsLine | kWhole},
    {number::method, "METHOD", kNoUnit, kWhole},
    {number::line_width, "LIWIDTH", kNoUnit, kWhole},
    {number::line_size, "LISIZE"},
    {number::any_name, "*"},
    {number::feedback, "FB", kNoUnit, kWhole},
    {number::sorted_1, "R1", kNoUnit, kStartsLine},
    {number::sorted_2, "R2"},
    {number::sorted_3, "R3"},
    {number::old_place, "OLDPOS", kNoUnit, kStartsLine | kWhole},
    {number::new_place, "NEWPOS", kNoUnit, kWhole},
    {number::sort_min, 117, kNoUnit, kStartsLine},
    {number::sort_max, 118},
    {number::sort_form, "F"},
    {number::min_1, "MIN1", kNoUnit, kStartsLine},
    {number::min_2, "MIN2"},
    {number::min_3, "MIN3"},
    {number::max_1, "MAX1", kNoUnit, kStartsLine},
    {number::max_2, "MAX2"},
    {number::max_3, "MAX3"},
    {number::sort_mean, 119},
    {number::between, "", kLength},
    {number::error, "ERROR", kNoUnit, kWhole},
    {number::count, "COUNT", kNoUnit, kWhole},
};
constexpr bool in_order() {
  for (std::size_t i = 0; i < std::size(kRows); ++i)
    if (kRows[i].row != i) return false;
  return std::size(kRows) == number::kRows;
}
static_assert(in_order());

bool has(int row, int flag) { return kRows[row].how & flag; }

// Rows whose names have three characters, in the order of the point file's header.
constexpr number::Row kStandardRows[] = {number::sc1, number::sc2,  number::sc3, number::min,
                                         number::max, number::mean, number::sdv, number::kind};

// Which numbers a record of some kind has, in the order of the listing.
using Rows = std::span<const number::Row>;
namespace lists {
using number::Row;
using enum number::Row;
// clang-format off
constexpr Row kDistanceRows[] = {
    between, x, y, z, polar_radius, polar_angle, distance, azimuth, elevation, i, j, k, radius,
    diameter, angle, form, deviation, tolerance, vector_deviation, sc1, sc2, sc3, sdv, min, max,
    mean, kind, points, min_point, max_point, time, is_system, is_corrected, length, command};
// clang-format on
constexpr Rows kFeatureRows = Rows(kDistanceRows).subspan(1);
constexpr Row kVariableRows[] = {time, length, variable};
constexpr Row kTextVariableRows[] = {time, length};
constexpr Row kPositionRows[] = {time, length, plain_x, plain_y, plain_z, command};
constexpr Row kStatFeedbackRows[] = {time, length, whole, command};
constexpr Row kLoopRows[] = {time, length, loop_counter, loop_start, loop_end, loop_step, command};
constexpr Row kStatValuesRows[] = {time, length, command, any_name};
constexpr Row kStatExceptionRows[] = {time, length, command, feedback};
constexpr Row kNumericSortResultRows[] = {
    whole, min_point, max_point, sort_min, sort_max, sort_form, sort_mean, min_1,
    min_2, min_3,     max_1,     max_2,    max_3,    time,      length,    command};
constexpr Row kNumericSortArrayRows[] = {sorted_1,  sorted_2, sorted_3, old_place,
                                         new_place, time,     length,   command};
constexpr Row kTextSortResultRows[] = {whole, min_point, max_point, time, length, command};
constexpr Row kTextSortArrayRows[] = {old_place, new_place, time, length, command};
constexpr Row kParseRows[] = {error, count, time, length, command};
constexpr Row kCadFeatureRows[] = {
    time,       kind,        command,   plain_x, plain_y, plain_z, i,     j,
    k,          nth_x,       nth_y,     nth_z,   nth_i,   nth_j,   nth_k, nth_diameter,
    diameter,   start_angle, end_angle, angle,   display, colour,  fill,  method,
    line_width, line_size};
constexpr Row kCadTableRows[] = {time, kind, command, line_width, line_size};
constexpr Row kScanLineRows[] = {time, length, scan_points, scan_first, scan_total, command};
constexpr Row kScanProfileRows[] = {time, length, scan_points};
}  // namespace lists

struct KindRows {
  int32_t id;
  Rows rows;
};
const KindRows kKinds[] = {
    {kDistance, lists::kDistanceRows},
    {kNumericVariable, lists::kVariableRows},
    {kTextVariable, lists::kTextVariableRows},
    {kPlotCursorRecord, lists::kPositionRows},
    {kStatFeedbackRecord, lists::kStatFeedbackRows},
    {kLoopRecord, lists::kLoopRows},
    {kCadPickRecord, lists::kPositionRows},
    {kStatValuesRecord, lists::kStatValuesRows},
    {kStatExceptionRecord, lists::kStatExceptionRows},
    {kNumericSortResult, lists::kNumericSortResultRows},
    {kNumericSortArray, lists::kNumericSortArrayRows},
    {kTextSortResult, lists::kTextSortResultRows},
    {kTextSortArray, lists::kTextSortArrayRows},
    {kParseRecord, lists::kParseRows},
};

Rows rows_of(int32_t id) {
  for (const KindRows& kind : kKinds)
    if (kind.id == id) return kind.rows;
  if (id & kCadFeature) return lists::kCadFeatureRows;
  if (id & kCadTable) return lists::kCadTableRows;
  if (ScanSimilarIds(kScanLineRecord, id)) return lists::kScanLineRows;
  if (ScanSimilarIds(kScanProfileRecord, id)) return lists::kScanProfileRows;
  return lists::kFeatureRows;
}

struct State {
  std::array<std::string, number::kRows> names, other_names;  // other: in English
  bool second_language = false;
  int subscript = 0;     // of the extension mapped last
  std::string any_name;  // that the wildcard row matched last
};

State& state() {
  static State s = [] {
    State fresh;
    for (const Extension& row : kRows)
      if (row.name.fixed) fresh.names[row.row] = row.name.fixed;
    return fresh;
  }();
  return s;
}

// Values that are kept as they are at one place of the record.
enum class Form { real, whole_real, counter };
struct Place {
  number::Row value;
  std::size_t offset;
  Form form;
};
constexpr std::size_t kCountAt = 208;  // in a parse record
constexpr Place kPlaces[] = {
    {number::form, offsetof(FeatureRec, form), Form::real},
    {number::deviation, offsetof(FeatureRec, sdev), Form::real},
    {number::min, offsetof(FeatureRec, dmin), Form::real},
    {number::max, offsetof(FeatureRec, dmax), Form::real},
    {number::mean, offsetof(FeatureRec, dmean), Form::real},
    {number::points, offsetof(FeatureRec, pts), Form::counter},
    {number::min_point, offsetof(FeatureRec, minpt), Form::counter},
    {number::max_point, offsetof(FeatureRec, maxpt), Form::counter},
    {number::plain_x, offsetof(FeatureRec, xyz[0]), Form::real},
    {number::plain_y, offsetof(FeatureRec, xyz[1]), Form::real},
    {number::plain_z, offsetof(FeatureRec, xyz[2]), Form::real},
    {number::plain_w, offsetof(FeatureRec, ijk[0]), Form::real},
    {number::plain_h, offsetof(FeatureRec, ijk[1]), Form::real},
    {number::variable, offsetof(FeatureRec, scn[0]), Form::real},
    {number::whole, offsetof(FeatureRec, scn[0]), Form::whole_real},
    {number::loop_counter, offsetof(FeatureRec, scn[0]), Form::whole_real},
    {number::loop_start, offsetof(FeatureRec, ijk[0]), Form::whole_real},
    {number::loop_end, offsetof(FeatureRec, ijk[1]), Form::whole_real},
    {number::loop_step, offsetof(FeatureRec, ijk[2]), Form::whole_real},
    {number::feedback, offsetof(FeatureRec, scn[0]), Form::real},
    {number::sorted_1, offsetof(FeatureRec, xyz[0]), Form::real},
    {number::sorted_2, offsetof(FeatureRec, xyz[1]), Form::real},
    {number::sorted_3, offsetof(FeatureRec, xyz[2]), Form::real},
    {number::old_place, offsetof(FeatureRec, minpt), Form::counter},
    {number::new_place, offsetof(FeatureRec, maxpt), Form::counter},
    {number::sort_min, offsetof(FeatureRec, dmin), Form::real},
    {number::sort_max, offsetof(FeatureRec, dmax), Form::real},
    {number::sort_form, offsetof(FeatureRec, form), Form::real},
    {number::min_1, offsetof(FeatureRec, xyz[0]), Form::real},
    {number::min_2, offsetof(FeatureRec, xyz[1]), Form::real},
    {number::min_3, offsetof(FeatureRec, xyz[2]), Form::real},
    {number::max_1, offsetof(FeatureRec, ijk[0]), Form::real},
    {number::max_2, offsetof(FeatureRec, ijk[1]), Form::real},
    {number::max_3, offsetof(FeatureRec, ijk[2]), Form::real},
    {number::sort_mean, offsetof(FeatureRec, dmean), Form::real},
    {number::between, offsetof(FeatureRec, scn[1]), Form::real},
    {number::error, offsetof(FeatureRec, form), Form::real},
    {number::count, kCountAt, Form::real},
};

const Place* place_of(int index) {
  const auto place = std::find_if(std::begin(kPlaces), std::end(kPlaces),
                                  [&](const Place& p) { return p.value == index; });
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

bool in_part_frame(int index) { return index >= number::x && index <= number::vector_deviation; }

struct Polar {
  double polar_radius, polar_angle, radius, azimuth, elevation;
};

Polar polar_of(const double xyz[3]) {
  Polar p;
  calc_coords(xyz[stdplXYZ[0]], xyz[stdplXYZ[1]], xyz[stdplXYZ[2]], p.polar_radius, p.polar_angle,
              p.radius, p.azimuth, p.elevation);
  return p;
}

// Values of the part's frame; the record is in part coordinates, `stored` as it is kept.
int read_geometry(int index, const FeatureRec& feature, const FeatureRec& stored, double& value) {
  const int32_t id = feature.id;
  if (index <= number::elevation) {
    if (!(id & kHasAnyPosition)) return kErrNoSuchValue;
    const Polar p = polar_of(feature.xyz);
    const double values[] = {feature.xyz[0], feature.xyz[1], feature.xyz[2], p.polar_radius,
                             p.polar_angle,  p.radius,       p.azimuth,      p.elevation};
    value = values[index];
  } else if (index <= number::k) {
    if (!(id & (kHasDirection | kSheetMetalFeature)) && id != kPoint) return kErrNoSuchValue;
    value = feature.ijk[index - number::i];
  } else if (index <= number::diameter) {
    if (!(id & kHasSize)) return kErrNoSuchValue;
    if (id == kPlane) return CalcPlaneDist(stored, value);
    value = feature.scn[index - number::radius];
  } else if (index == number::angle) {
    if (!(id & kHasAngle)) return kErrNoSuchValue;
    value = feature.scn[2];
  } else if (index <= number::deviation) {
    if (!ThereIsForm(id)) return kErrNoSuchValue;
    value = index == number::form ? feature.form : feature.sdev;
  } else {
    if (index == number::tolerance || !(id & kSheetMetalFeature)) return kErrNoSuchValue;
    value = field_at<double>(feature, kVectorDeviationAt);
  }
  return 0;
}

// A true position over a length has its far end where others have their direction.
bool has_far_end(const FeatureRec& feature) { return feature.id == kTruePositionAtDepth; }

int unit_of(int index, const FeatureRec& feature) {
  const bool is_position = has_far_end(feature) && index >= number::i && index <= number::k;
  return GetConversion(is_position ? index - number::i : index);
}

int read_value(int index, const FeatureRec& feature, double& value) {
  switch (index) {
    case number::min:
    case number::max:
    case number::mean:
      if (!ThereIsForm(feature.id)) return kErrNoSuchValue;
      break;
    case number::kind:
      return value = feature.id, 0;
    case number::time:
      return value = feature.time, 0;
    case number::is_system:
      return value = feature.system, 0;
    case number::is_corrected:
      return value = feature.probecomp, 0;
    case number::length:
      value = static_cast<double>(feature.id == kTextVariable ? text_of_variable(feature).size()
                                                              : feature.name.view().size());
      return 0;
    case number::command:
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
  if (index <= number::polar_angle) {
    (index == number::polar_radius ? p.polar_radius : p.polar_angle) = value;
    a = p.polar_radius * std::cos(p.polar_angle);
    b = p.polar_radius * std::sin(p.polar_angle);
    return;
  }
  (index == number::distance  ? p.radius
   : index == number::azimuth ? p.azimuth
                              : p.elevation) = value;
  a = p.radius * std::cos(p.elevation) * std::cos(p.azimuth);
  b = p.radius * std::cos(p.elevation) * std::sin(p.azimuth);
  xyz[stdplXYZ[2]] = p.radius * std::sin(p.elevation);
}

int write_geometry(int index, FeatureRec& feature, double value) {
  if (index <= number::elevation) {
    if (index <= number::z)
      feature.xyz[index] = value;
    else
      set_polar(index, value, feature.xyz);
    if (!(feature.id & kHasLoosePosition)) feature.id |= kHasPosition;
  } else if (index <= number::k) {
    feature.ijk[index - number::i] = value;
    feature.id |= kHasDirection;
  } else if (index <= number::diameter) {
    if (feature.id & kSheetMetalFeature) return kErrNoSuchValue;
    feature.scn[index - number::radius] = value;
    feature.id |= kHasSize;
  } else if (index == number::angle) {
    feature.scn[2] = value;
    feature.id |= kHasAngle;
  } else if (index == number::form) {
    feature.form = value;
  } else if (index == number::deviation) {
    feature.sdev = value;
  } else if (index == number::tolerance) {
    return kErrNoSuchValue;
  } else {
    set_field_at(feature, kVectorDeviationAt, value);
    feature.id |= kSheetMetalFeature;
  }
  return 0;
}

int write_value(int index, FeatureRec& feature, double value) {
  switch (index) {
    case number::kind:
      return feature.id = cut_number(value), 0;
    case number::time:
      return feature.time = cut_number(value), 0;
    case number::is_system:
      return feature.system = value != 0, 0;
    case number::is_corrected:
      feature.probecomp = value != 0;
      if (feature.id == kPoint || feature.id == kLine || feature.id == (kTouchedAlong | kLine))
        feature.scn[0] = value != 0 ? -1 : 1;
      return 0;
    case number::length:
      return kErrNoSuchValue;
    case number::command:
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
  return index >= number::loop_counter && index <= number::loop_step ? UpdateLoopStack(feature) : 0;
}

const Extension* row_of_value(int index) {
  return index >= 0 && index < number::kRows ? &kRows[index] : nullptr;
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
  const auto load = [&](number::Row row, std::size_t length) {
    if (kRows[row].name.fixed) return;
    s.names[row] = database_text(kText20, kRows[row].name.text, length);
    if (s.second_language)
      s.other_names[row] = database_text(kText20English, kRows[row].name.text, length);
  };
  for (const Extension& row : kRows) load(row.row, kLongestExtension);
  for (const number::Row row : kStandardRows) load(row, 3);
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

  constexpr number::Row kNone = number::kRows;
  const Rows rows = rows_of(feature.id);
  const auto find_in = [&](const std::array<std::string, number::kRows>& names, bool given_only) {
    for (const number::Row row : rows)
      if (names[row] == name && has(row, kSubscript) == (s.subscript > 0) &&
          !(given_only && names[row].empty()))
        return row;
    return kNone;
  };
  number::Row row = find_in(s.names, false);
  if (row == kNone && rows.back() == number::any_name) {
    row = number::any_name;
    s.any_name = name.substr(0, kLongestExtension);
  }
  if (row == kNone && s.second_language) row = find_in(s.other_names, true);
  if (row != kNone) {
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
  if (feature.id == kStatValuesRecord && index == number::any_name) {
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
  if (feature.id == kStatValuesRecord && index == number::any_name) {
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
  const Extension* row = row_of_value(index);
  return row ? row->unit : kNoUnit;
}

std::string GetStd3Extensions() {
  std::string names;
  for (const number::Row row : kStandardRows) {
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
    EchoDNE({s.names[row], subscript, starts_line, has(row, kWhole)}, value, text, lines, items);
    const char* word = (feature.id == kStatFeedbackRecord && row == number::whole) ||
                               (feature.id == kStatExceptionRecord && row == number::feedback)
                           ? feedback_word(value)
                           : nullptr;
    if (word) text += format_text(" (which is %s)", word);
    return true;
  };
  for (const number::Row row : rows_of(feature.id)) {
    if (row == number::any_name) {
      if (feature.id != kStatValuesRecord) continue;
      for (int i = 0, listed = 0; i < kStatNames; ++i) {
        const std::string value_name = stat_name(feature, i);
        if (value_name.empty()) continue;
        EchoDNE({value_name, 0, listed++ % 4 == 0, false}, field_at<double>(feature, 168 + 8 * i),
                text, lines, items);
      }
    } else if (!has(row, kSubscript)) {
      echo(row, 0, has(row, kStartsLine));
    } else if (row == number::nth_x || row == number::nth_i) {
      for (int n = 1; echo(row, n, true); ++n)
        for (const int next : {row + 1, row + 2}) echo(next, n, false);
    } else if (row == number::nth_diameter) {
      for (int n = 1; echo(row, n, n == 1); ++n) {
      }
    }
  }
  s.subscript = 0;
  text += "\n";
  ++lines;
}

}  // namespace qt7
