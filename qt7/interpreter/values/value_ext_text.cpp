#include "qt7/interpreter/values/value_ext_text.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <span>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/text_rows.h"
#include "qt7/store/roles/cad_model.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestExtension = 9;
constexpr std::size_t kVariableTextAt = 48;

// How a text is read and written.
enum class Source { name, time, own_text, command, field, unpacked_field, error, cad };
struct Extension {
  text_value::Row row;
  const char* name;  // fixed, or null for one from the text database
  int text = 0;
  Source source = Source::cad;
  std::size_t offset = 0;  // of a text field in the record
  std::size_t room = 0;    // of a text of the CAD model of which parts can be written
};

constexpr Extension kRows[] = {
    {text_value::name, nullptr, 122, Source::name},
    {text_value::time, nullptr, 126, Source::time},
    {text_value::reference_plane, nullptr, 127, Source::field, offsetof(FeatureRec, refplane)},
    {text_value::command, nullptr, 134, Source::command},
    {text_value::variable, "", 0, Source::own_text},
    {text_value::measured, "FEAT", 0, Source::cad, 0, 24},
    {text_value::line_table, "TLINE"},
    {text_value::text_table, "TTEXT"},
    {text_value::dimension_table, "TDIM"},
    {text_value::frame_table, "TFCB"},
    {text_value::layer, "TLAYER"},
    {text_value::block, "TBLOCK"},
    {text_value::view, "TVIEW"},
    {text_value::colour, "COLOR"},
    {text_value::reference, "REF"},
    {text_value::polyline_file, "POLYN", 0, Source::cad, 0, 24},
    {text_value::polyline_path, "POLYP", 0, Source::cad, 0, 79},
    {text_value::text, "TEXT", 0, Source::cad, 0, 99},
    {text_value::picked, "QT7SEL", 0, Source::field, offsetof(FeatureRec, refplane)},
    {text_value::marked, "CADSEL", 0, Source::field, offsetof(FeatureRec, scn)},
    {text_value::line_type, "LITYPE"},
    {text_value::line_symbol, "LISYM"},
    {text_value::line_scale, "LISCALE"},
    {text_value::font, "TEXLFD", 0, Source::cad, 0, 79},
    {text_value::layer_line, "LALINE", 0, Source::cad, 0, 24},
    {text_value::layer_text, "LATEXT", 0, Source::cad, 0, 24},
    {text_value::layer_colour, "LACOLOR"},
    {text_value::exception, "VAR", 0, Source::field, offsetof(FeatureRec, refplane)},
    {text_value::line_direction, "LIDV"},
    {text_value::old_name, "OLDNAME", 0, Source::field, offsetof(FeatureRec, ijk)},
    {text_value::new_name, "NEWNAME", 0, Source::field, offsetof(FeatureRec, refplane)},
    {text_value::min, "MIN", 0, Source::unpacked_field, offsetof(FeatureRec, xyz)},
    {text_value::max, "MAX", 0, Source::unpacked_field, offsetof(FeatureRec, refplane)},
    {text_value::sorted, "R1", 0, Source::unpacked_field, offsetof(FeatureRec, sdev)},
    {text_value::error, "ERROR", 0, Source::error},
    {text_value::input, "INPUT", 0, Source::field, offsetof(FeatureRec, refplane)},
};
constexpr bool in_order() {
  for (std::size_t i = 0; i < std::size(kRows); ++i)
    if (kRows[i].row != i) return false;
  return std::size(kRows) == text_value::kRows;
}
static_assert(in_order());
constexpr int kRowCount = text_value::kRows;

// Which texts a record of some kind has.
using Rows = std::span<const text_value::Row>;
namespace lists {
using text_value::Row;
using enum text_value::Row;
constexpr Row kFeatureRows[] = {name, time, reference_plane, command};
constexpr Row kPlainRows[] = {name, time, command};
constexpr Row kTextVariableRows[] = {name, time, variable, command};
constexpr Row kCadPickRows[] = {name, time, picked, marked, command};
constexpr Row kStatExceptionRows[] = {name, time, exception, command};
constexpr Row kNumericSortArrayRows[] = {name, time, old_name, new_name, command};
constexpr Row kTextSortResultRows[] = {name, time, min, max, command};
constexpr Row kTextSortArrayRows[] = {name, time, sorted, old_name, new_name, command};
constexpr Row kParseRows[] = {name, time, error, input, command};
// clang-format off
constexpr Row kCadFeatureRows[] = {
    name, time, command, measured, line_table, text_table, dimension_table, frame_table, layer,
    block, view, colour, reference, polyline_file, polyline_path, text, line_type, line_symbol,
    line_scale, font, layer_line, layer_text, layer_colour, line_direction};
constexpr Row kCadTableRows[] = {
    name, time, command, line_type, line_symbol, line_scale, font, layer_line, layer_text,
    layer_colour, line_direction};
// clang-format on
}  // namespace lists

struct KindRows {
  int32_t id;
  Rows rows;
};
// A record without a kind yet is looked up in all of them in this order.
const KindRows kKinds[] = {
    {0, lists::kFeatureRows},
    {kNumericVariable, lists::kPlainRows},
    {kTextVariable, lists::kTextVariableRows},
    {kCadPickRecord, lists::kCadPickRows},
    {kStatValuesRecord, lists::kPlainRows},
    {kStatExceptionRecord, lists::kStatExceptionRows},
    {kNumericSortResult, lists::kPlainRows},
    {kNumericSortArray, lists::kNumericSortArrayRows},
    {kTextSortResult, lists::kTextSortResultRows},
    {kTextSortArray, lists::kTextSortArrayRows},
    {kParseRecord, lists::kParseRows},
    {kCadFeature, lists::kCadFeatureRows},
    {kCadTable, lists::kCadTableRows},
};

Rows rows_of(int32_t id) {
  for (const KindRows& kind : kKinds)
    if (kind.id == id) return kind.rows;
  if (id & kCadFeature) return lists::kCadFeatureRows;
  if (id & kCadTable) return lists::kCadTableRows;
  return lists::kFeatureRows;
}

struct State {
  std::array<std::string, kRowCount> names, other_names;  // other: in English
  bool second_language = false;
  int start = 0;  // subscripts of the extension mapped last: first character from 1, 0 for all
  int count = 1;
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

std::string time_stamp(std::time_t time) {
  char text[31] = "";
  std::tm parts;
  if (localtime_r(&time, &parts)) strftime(text, sizeof text, "%d-%b-%y/%H:%M:%S", &parts);
  return text;
}

std::string text_at(const FeatureRec& feature, std::size_t offset, std::size_t room) {
  const char* text = reinterpret_cast<const char*>(&feature) + offset;
  return {text, strnlen(text, room)};
}

void put_text_at(FeatureRec& feature, std::size_t offset, std::string_view text, std::size_t room) {
  char* field = reinterpret_cast<char*>(&feature) + offset;
  std::memset(field, 0, room + 1);
  std::memcpy(field, text.data(), std::min(text.size(), room));
}

bool is_cad(const FeatureRec& feature) { return feature.id & (kCadFeature | kCadTable); }

std::string shown_name(const FeatureRec& feature) {
  std::string name = feature.name.str();
  if (is_cad(feature) && !name.empty()) name.erase(0, 1);
  return name;
}

std::string command_of(const FeatureRec& feature) {
  if (feature.id == kTextVariable) return GetCmdOptStr(op::kTextAssignment);
  if (feature.id == kNumericVariable) return GetCmdOptStr(op::kNumberAssignment);
  return GetCmdOptStr(feature.comm_opt_num);
}

int read_row(int index, const FeatureRec& feature, std::string& value) {
  const Extension& row = kRows[index];
  switch (row.source) {
    case Source::name:
      value = shown_name(feature);
      return 0;
    case Source::time:
      value = time_stamp(feature.time);
      return 0;
    case Source::own_text:
      value = text_of_variable(feature);
      return 0;
    case Source::command:
      value = command_of(feature);
      return 0;
    case Source::field:
    case Source::unpacked_field:
      value = text_at(feature, row.offset, 24);
      return 0;
    case Source::error:
      value = GetError(cut_number(feature.form));
      return 0;
    case Source::cad:
      break;
  }
  const int start = state().start;
  if (feature.id & kCadFeature)
    return the_cad_model().StrCadGetFeatAxisValue(index, feature, start, value);
  if (feature.id & kCadTable)
    return the_cad_model().StrCadGetTableAxisValue(index, feature, start, value);
  return kErrBadRequest;
}

// The characters that the subscripts name.
int cut_to_subscripts(std::string& value) {
  const State& s = state();
  if (s.start == 0) return 0;
  if (static_cast<std::size_t>(s.start) > value.size()) return kErrSubscript;
  value = value.substr(s.start - 1, s.count);
  return 0;
}

int read_extension(const FeatureRec& feature, std::string_view extension, std::string& value) {
  int index = 0;
  if (const int error = StringMapExtToIndex(extension, feature, index)) return error;
  if (const int error = read_row(index, feature, value)) return error;
  return kRows[index].source == Source::cad ? 0 : cut_to_subscripts(value);
}

// Under the current subscripts; room: the longest text that fits.
int CopyStringDataFeature(std::string& field, std::string_view text, std::size_t room) {
  const State& s = state();
  if (s.start == 0) {
    field = text.substr(0, room);
    return 0;
  }
  const std::size_t before = s.start - 1, count = s.count;
  if (before > room || count > room || before + count >= room) return kErrAboveRange;
  if (field.size() < before + count) field.resize(before + count, ' ');
  if (text.size() < count)
    field.replace(before, std::string::npos, text);
  else
    field.replace(before, count, text.substr(0, count));
  return 0;
}

int write_row(int index, FeatureRec& feature, int kind, std::string_view text) {
  const Extension& row = kRows[index];
  std::string value(text);
  std::string field;
  switch (row.source) {
    case Source::own_text: {
      field = text_of_variable(feature);
      if (const int error = CopyStringDataFeature(field, value, kLongestTextValue)) return error;
      feature.id = kind;
      put_text_at(feature, kVariableTextAt, field, kLongestTextValue);
      return 0;
    }
    case Source::field:
      StrUpper(value);
      StrPack(value);
      [[fallthrough]];
    case Source::unpacked_field: {
      field = text_at(feature, row.offset, 24);
      if (const int error = CopyStringDataFeature(field, value, 24)) return error;
      put_text_at(feature, row.offset, field, 24);
      return 0;
    }
    case Source::cad: {
      const int start = state().start;
      if (start != 0 && row.room != 0) {
        if (const int error = read_row(index, feature, field)) return error;
        if (const int error = CopyStringDataFeature(field, text, row.room)) return error;
        value = field;
      }
      if (feature.id & kCadFeature)
        return the_cad_model().StrCadPutFeatAxisValue(index, feature, start, value);
      if (feature.id & kCadTable)
        return the_cad_model().StrCadPutTableAxisValue(index, feature, start, value);
      return kErrNotAText;
    }
    default:
      return kErrNoSuchValue;
  }
}

// A text variable S1 answers for S1[3] and S1[3][2] as long as no element of that name exists. The
// subscripts move to the extension.
int find_with_subscripts(std::string& name, std::string& extension, FeatureRec& feature) {
  const int error = FindFeature(name, feature);
  if (error != kErrNoFeature || !extension.empty()) return error;
  std::string shorter = name;
  for (int subscripts = 1; subscripts <= 2 && shorter.ends_with(']'); ++subscripts) {
    shorter.resize(std::min(shorter.rfind('['), shorter.size() - 1));
    FeatureRec variable;
    if (FindFeature(shorter, variable) != 0 || variable.id != kTextVariable) continue;
    extension = name.substr(shorter.size());
    name = shorter;
    feature = variable;
    return 0;
  }
  return error;
}

}  // namespace

void put_text_field(FeatureRec& feature, std::size_t offset, std::string_view text) {
  put_text_at(feature, offset, text, 24);
}

std::string text_of_variable(const FeatureRec& feature) {
  return text_at(feature, kVariableTextAt, kLongestTextValue);
}

void InitExtensionsString() {
  State& s = state();
  s.second_language = language_letter() != 'e';
  for (int row = 0; row < kRowCount; ++row) {
    if (kRows[row].name) continue;
    const auto load = [&](int kind, std::string& name) {
      if (GetTextStr(kind, kRows[row].text, name)) name.clear();
      name.resize(std::min(name.size(), kLongestExtension));
    };
    load(kText20, s.names[row]);
    if (s.second_language) load(kText20English, s.other_names[row]);
  }
}

int StringMapExtToIndex(std::string_view extension, const FeatureRec& feature, int& index) {
  State& s = state();
  s.start = 0;
  s.count = 1;
  const std::size_t bracket = extension.find('[');
  const std::string_view name = extension.substr(0, bracket);
  if (bracket != std::string_view::npos) {
    s.start = leading_integer(extension.substr(bracket + 1));
    if (s.start <= 0) return kErrSubscript;
    const std::size_t end = extension.find(']', bracket);
    if (end != std::string_view::npos && extension.substr(end + 1).starts_with('[')) {
      s.count = leading_integer(extension.substr(end + 2));
      if (s.count <= 0) return kErrSubscript;
    }
  }
  const auto find_in = [&](Rows rows) {
    for (const int row : rows)
      if (s.names[row] == name && (kRows[row].name || !name.empty())) return row;
    for (const int row : rows)
      if (s.second_language && !name.empty() && s.other_names[row] == name) return row;
    return -1;
  };
  int row = -1;
  if (feature.id != 0)
    row = find_in(rows_of(feature.id));
  else
    for (const KindRows& kind : kKinds)
      if (row < 0) row = find_in(kind.rows);
  if (row < 0) return kErrExtension;
  index = row;
  return 0;
}

int FindStringFeature(std::string_view name, std::string_view extension, std::string& value,
                      std::string_view text, int allow, int* found) {
  int ignored;
  int& what = found ? *found : ignored;
  what = kNothingFound;
  const bool indirect = name.starts_with('@');
  std::string element(name.substr(indirect ? 1 : 0)), ext(extension);

  const auto as_name = [&](std::string_view answer) {
    if (!(allow & kNameFound)) return kErrNotAText;
    value = answer;
    what = kNameFound;
    lprintf(trace::kFeat, "FindStringFeature: STRING_FEAT = %s\n", value.c_str());
    return 0;
  };
  const auto as_plain_text = [&] {
    if (!(allow & kPlainText)) return kErrNoFeature;
    value = text;
    what = kPlainText;
    lprintf(trace::kFeat, "FindStringFeature: STRING_ASCII = %s\n", value.c_str());
    return 0;
  };
  const auto as_text = [&](int error) {
    if (error == 0) what = kTextValue;
    return error;
  };

  if (IsItRsvName(element)) {
    RsvValue reserved;
    if (GetRsvInfo(element, ext, reserved)) return as_plain_text();
    if (reserved.utype != kTextPointer && reserved.utype != kHeldTime) return as_name(element);
    value = reserved.utype == kTextPointer ? reserved.text : time_stamp(reserved.integer);
    return as_text(0);
  }

  FeatureRec feature;
  const int error = find_with_subscripts(element, ext, feature);
  if (error == kErrNoFeature) return as_plain_text();
  if (error && error != kErrStandardFeature) return error;
  if (feature.id == kTextVariable) {
    if (ext.empty()) {
      value = text_of_variable(feature);
      return as_text(0);
    }
    if (indirect && ext[0] != '[') {
      value = text_of_variable(feature) + "." + ext;
      return as_text(0);
    }
  } else if (ext.empty()) {
    return as_name(feature.name.view());
  }
  return as_text(read_extension(feature, ext, value));
}

int AddStringFeature(std::string_view name, const Co& co, int kind, std::string_view text) {
  lprintf(trace::kFeat, "%s(%s = %s)\n", "AddStringFeature", std::string(name).c_str(),
          std::string(text).c_str());
  if (text.size() > kLongestTextValue) return kErrTextTooLongForVariable;
  std::string full(name);
  if (const int error = fix_feature_name(full)) return error;
  const auto [first, last] = split_name(full);
  std::string element(first), extension(last);
  if (element.empty()) return kErrLabelMissing;
  if (IsItRsvName(element) || IsItMath(element)) return kErrStandardFeature;

  FeatureRec feature;
  const int error = find_with_subscripts(element, extension, feature);
  if (error && error != kErrNoFeature) return error;
  const bool whole = extension.empty() || extension[0] == '[';
  const bool own_text = whole && (error == kErrNoFeature || feature.id == kTextVariable);
  if (error == kErrNoFeature || own_text) {
    const std::string old_text =
        own_text && !error && !extension.empty() ? text_of_variable(feature) : "";
    const int32_t place = error ? -1 : feature.FeatOffset;
    feature = {};
    BuildFeature(element, feature);
    InitMiscFeatureInfo(co, feature);
    feature.FeatOffset = place;
    if (own_text) {
      feature.id = kTextVariable;
      put_text_at(feature, kVariableTextAt, old_text, kLongestTextValue);
    }
  }
  int index = 0;
  if (const int wrong = StringMapExtToIndex(extension, feature, index)) return wrong;
  if (const int wrong = write_row(index, feature, kind, text)) return wrong;
  return UpdateFeatureFile(feature);
}

void DumpStringExt(const FeatureRec& feature, std::string& listing, int& lines, int& items) {
  if (feature.id == kTextVariable) {
    listing += feature.name.str() + " = " + text_of_variable(feature);
  } else {
    if (feature.id & kCadFeature) listing += feature.name.view().starts_with('m') ? '`' : '\'';
    listing += shown_name(feature);
  }
  listing += '\n';
  lines = 1;
  items = 0;
  state().start = 0;
  for (const int row : rows_of(feature.id)) {
    if (kRows[row].source == Source::own_text) continue;
    std::string value;
    if (read_row(row, feature, value))
      value = format_text("??? %s %d", state().names[row].c_str(), row);
    listing += " " + state().names[row] + " = " + value + "\n";
    ++lines;
    ++items;
  }
}

}  // namespace qt7
