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

namespace qt7::vda {
namespace {

constexpr std::size_t kLongestLabel = 23;

bool is_comment(std::string_view line) { return StripLeading(line).starts_with("$$"); }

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
  Reader(const std::string& path, std::string_view text, Listener& listener)
      : path_(path), lines_(text), listener_(listener) {}

  int read_all() {
    while (std::exchange(line_waits_, false) || ReadVDA())
      if (const int bad = read_statement()) return bad;
    return kOk;
  }

 private:
  bool ReadVDA(bool also_empty = false);
  int read_statement();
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

int Reader::read_statement() {
  if (is_comment(line_)) return listener_.other_line(line_), kOk;
  const std::string_view label = take_word(rest_, "= \t");
  rest_.remove_prefix(std::min(rest_.find_first_not_of("= \t"), rest_.size()));
  const std::string_view name = rest_.substr(0, rest_.find_first_of("/ \t"));
  rest_ = StripLeading(rest_.substr(name.size()));
  const auto found = std::ranges::find(VDALIST, name);
  if (found == std::end(VDALIST)) return refuse("Could not find cmd: " + std::string(name));
  if (label.size() > kLongestLabel) return refuse("Label too long: " + std::string(label));

  const int element = static_cast<int>(found - VDALIST);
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
    if (const int bad = GetDOUBLE(read.points.emplace_back())) return bad;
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
      if (is_comment(line_)) listener_.other_line(std::exchange(rest_, {}));
    }
    if (overfull_) return refuse("Values behind column 72");
    const std::optional<double> real = real_of(token);
    if (!real) return refuse("Could not convert '" + std::string(token) + "' to real");
    value = *real;
  }
  return kOk;
}

}  // namespace

int VDAReadEntireFile(const std::string& path, Listener& listener) {
  std::string text;
  if (read_file(path, text) != kOk) return failure("Could not read VDA Point file: " + path);
  return Reader(path, text, listener).read_all();
}

}  // namespace qt7::vda
