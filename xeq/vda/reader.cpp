#include "xeq/vda/reader.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "xeq/translate/reply.h"
#include "xeq/translate/text_lines.h"
#include "xeq/translate/translator.h"

namespace qt7::vda {
namespace {

constexpr std::size_t kLongestLabel = 23;
constexpr std::string_view kUnitMark = "$$ VDA CAD TRANSLATOR, UNIT: ";
constexpr std::string_view kUnitWords[] = {"MM", "INCH"};  // as in SUnits

bool is_unit_mark(std::string_view line) {
  return upper(StripLeading(line)).starts_with(StripTrailing(kUnitMark));
}

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Whether values go on where the sequence number belongs. They would be cut without a word.
bool is_overfull(std::string_view line) {
  if (line.size() <= kDataColumns) return false;
  const std::string_view behind = StripTrailing(line.substr(kDataColumns));
  if (behind.find_first_not_of("0123456789+-.,EeDd ") != behind.npos) return false;  // a remark
  const bool cuts_number = behind.size() < kSequenceColumns && is_digit(line[kDataColumns - 1]) &&
                           is_digit(line[kDataColumns]);
  return behind.size() > kSequenceColumns || cuts_number ||
         behind.find_first_of(".,") != behind.npos;
}

std::optional<double> real_of(std::string_view token) {
  const std::size_t exponent = token.find_first_of("Dd");
  if (exponent == token.npos) return parse_number(token);
  return parse_number(std::string(token).replace(exponent, 1, "E"));
}

class Reader {
 public:
  Reader(const std::string& path, std::string_view text, int unit, Listener& listener)
      : path_(path),
        lines_(text),
        listener_(listener),
        unit_(unit),
        file_unit_(unit),
        last_line_ends_(text.find_last_of("\n\x1a") + 1 == text.size()) {}

  int read_all() {
    while (std::exchange(line_waits_, false) || ReadVDA())
      if (const int bad = read_statement()) return bad;
    // The files that are written here end with a whole line. A shorter last number is another one.
    // But an editor may have taken the last line break away.
    return is_ours_ && !last_line_ends_ && !has_ended_ ? cut_off() : kOk;
  }

 private:
  bool ReadVDA(bool also_empty = false);
  int read_statement();
  int read_comment();
  int read_header();
  int read_points(Element element, std::string_view label);
  int pass_other_element();
  int GetInt(int& count);
  int GetDOUBLE(Vec3& values);

  int refuse(const std::string& what) const {
    return failure(format_text("%s (%s, line %d)", what.c_str(), path_.c_str(), lines_.number()));
  }
  int cut_off() const { return failure_at(kErrEndOfFile, path_, lines_.number()); }

  const std::string& path_;
  TextLines lines_;
  Listener& listener_;
  int unit_, file_unit_;
  bool last_line_ends_, is_ours_ = false;
  bool in_set_ = false, has_ended_ = false;
  std::string_view line_;
  std::string_view rest_;    // of it, not yet taken
  bool line_waits_ = false;  // it was only looked at
  bool overfull_ = false;
  int lines_read_ = 0;  // without those that were skipped
};

bool Reader::ReadVDA(bool also_empty) {
  std::string_view whole;
  do {
    if (!lines_.next(whole)) return false;
    rest_ = line_ = StripTrailing(whole.substr(0, kDataColumns));
  } while (line_.empty() && !also_empty);
  ++lines_read_;
  overfull_ = is_overfull(whole);
  if (whole.size() > kDataColumns)
    if (const auto number = parse_integer(whole.substr(kDataColumns, kSequenceColumns)))
      listener_.sequence_number(*number);
  return true;
}

int Reader::read_comment() {
  const std::optional<int> unit = marked_unit(line_);
  if (!unit && is_unit_mark(line_))
    return refuse("Unknown unit (MM or INCH): " + std::string(StripLeading(line_)));
  file_unit_ = unit.value_or(file_unit_);
  is_ours_ |= unit.has_value();
  listener_.other_line(line_);
  return kOk;
}

int Reader::read_statement() {
  if (is_comment(line_)) return read_comment();
  const auto [label, name, element, rest] = head_of(line_);
  if (element < 0) return refuse("Could not find cmd: " + std::string(name));
  if (label.size() > kLongestLabel) return refuse("Label too long: " + std::string(label));

  rest_ = rest;
  if (element == kBeginSet || element == kEndSet) in_set_ = element == kBeginSet;
  has_ended_ = element == kEnd && !in_set_;  // there it would be half an ENDSET
  if (element == kBeginSet || element == kEnd || element == kEndSet)
    return listener_.other_line(line_), kOk;
  if (element < kHeader || element > kPointSet) return pass_other_element();
  if (!rest_.starts_with('/')) return refuse("Missing / after " + std::string(name));
  rest_.remove_prefix(1);
  return element == kHeader ? read_header() : read_points(static_cast<Element>(element), label);
}

int Reader::read_header() {
  listener_.other_line(line_);
  int count = 0;
  if (const int bad = GetInt(count)) return bad;
  for (; count > 0; --count) {
    if (!ReadVDA(true)) return cut_off();
    listener_.other_line(line_);
  }
  return kOk;
}

int Reader::read_points(Element element, std::string_view label) {
  PointElement read{element, label, 1, 0, {}, {}};
  if (element != kPoint)
    if (const int bad = GetInt(read.count)) return bad;
  listener_.points_begin(read);
  const int first_line = lines_read_;
  for (int i = 0; i < read.count; ++i) {
    Vec3& point = read.points.emplace_back();
    if (const int bad = GetDOUBLE(point)) return bad;
    point = in_other_unit(point, file_unit_, unit_);
    if (element != kMdi) continue;
    Vec3 direction;
    if (const int bad = GetDOUBLE(direction)) return bad;
    read.directions.push_back(direction);
    if (listener_.probes() && normalise(direction) != 0)
      return refuse("The direction of a point is 0, 0, 0");
  }
  if (const std::string_view surplus = take_word(rest_); !surplus.empty())
    return refuse("Too many values, from " + std::string(surplus) + " on");
  read.lines = lines_read_ - first_line + 1;
  listener_.points_end(read);
  return kOk;
}

int Reader::pass_other_element() {
  do {
    listener_.other_line(line_);
    if (!ReadVDA()) return cut_off();
  } while (line_.find('=') == line_.npos && !is_comment(line_));
  line_waits_ = true;
  return kOk;
}

int Reader::GetInt(int& count) {
  const std::string token(take_word(rest_));
  if (token.empty()) return refuse("Could not find token: " + std::string(line_));
  const std::optional<long long> value = parse_integer(token);
  if (!value || *value > INT_MAX) return refuse("Could not convert '" + token + "' to integer");
  if (*value < 1) return refuse("Count below 1: " + token);
  count = static_cast<int>(*value);
  return kOk;
}

int Reader::GetDOUBLE(Vec3& values) {
  for (double& value : values.v) {
    std::string_view token;
    while ((token = take_word(rest_)).empty()) {
      if (!ReadVDA()) return cut_off();
      if (!is_comment(line_)) continue;
      if (const int bad = read_comment()) return bad;
      rest_ = {};
    }
    if (overfull_) return refuse("Values behind column 72");
    const std::optional<double> real = real_of(token);
    if (!real) return refuse("Could not convert '" + std::string(token) + "' to real");
    value = *real;
  }
  return kOk;
}

}  // namespace

StatementHead head_of(std::string_view line) {
  const std::string_view label = take_word(line, "= \t");
  line.remove_prefix(std::min(line.find_first_not_of("= \t"), line.size()));
  const std::string_view name = line.substr(0, line.find_first_of("/ \t"));
  const auto found = std::ranges::find(VDALIST, name);
  return {label, name, found == std::end(VDALIST) ? -1 : static_cast<int>(found - VDALIST),
          StripLeading(line.substr(name.size()))};
}

bool is_comment(std::string_view line) { return StripLeading(line).starts_with("$$"); }

std::string unit_mark(int unit) { return std::string(kUnitMark).append(kUnitWords[unit]); }

std::optional<int> marked_unit(std::string_view line) {
  if (!is_unit_mark(line)) return {};
  const std::string behind = upper(StripLeading(line)).substr(StripTrailing(kUnitMark).size());
  const auto found = std::ranges::find(kUnitWords, StripTrailing(StripLeading(behind)));
  if (found == std::end(kUnitWords)) return {};
  return static_cast<int>(found - kUnitWords);
}

int VDAReadEntireFile(const std::string& path, int unit, Listener& listener) {
  std::string text;
  if (read_file(path, text) != kOk)
    return failure("Could not read VDA Point file: " + path + system_reason());
  return Reader(path, text, unit, listener).read_all();
}

}  // namespace qt7::vda
