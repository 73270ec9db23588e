// Reports by a template of the operator: lines of text with directives that place values.
//   $Tnn                  column nn
//   #H                    the line is a headline
//   #X  #X(text)          the rest of the line, or the text, only for features that have value X
//   @F                    the feature's name
//   @X[MN+-DO][:w[:d]]    a value: measured, nominal, plus, minus, deviation, star field
//   @~X~good~bad~         one of two texts, by whether X is in tolerance
#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/plot/report/report_run.h"
#include "qt7/plot/report/star_field.h"
#include "qt7/store/roles/language.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestTemplate = 118, kLineLength = 159, kMostLines = 10;
constexpr double kNothing = 1e-6;

char upper(char c) { return static_cast<char>(std::toupper(static_cast<unsigned char>(c))); }
bool is_digit(char c) { return c >= '0' && c <= '9'; }

struct UserLine {
  std::string text = std::string(kLineLength, ' ');
  std::size_t length = 0;
  bool is_banner = false;
};

class Expander {
 public:
  Expander(const ReportRun& run, bool is_shipped) : run_(run), is_shipped_(is_shipped) {}
  UserLine expand(std::string_view line) {
    line_ = {};
    userparse(line);
    return line_;
  }
  // What was asked for counts whatever the columns are.
  bool has_no_column_for(int axis) const {
    return is_shipped_ && run_.judges(axis) && judges(axis) && !judged_[axis];
  }
  UserLine line_of(int axis);

 private:
  void userparse(std::string_view text);
  // Each takes its directive off the text; false when it is plain text.
  bool process_dollar(std::string_view& text);
  bool process_pound(std::string_view& text);
  bool process_atsign(std::string_view& text);
  bool choose_text(std::string_view& text);

  void put(std::string_view text) {
    for (const char c : text)
      if (line_.length < kLineLength) line_.text[line_.length++] = c;
  }
  bool good_axis(int axis) const;
  bool judges(int axis) const;
  std::string value_text(int axis, char selector, int width, int decimals);

  const ReportRun& run_;
  const bool is_shipped_;                       // with the system
  std::array<bool, axis::kCount> judged_ = {};  // in a star field
  UserLine line_;
};

std::optional<int> axis_at(std::string_view text, std::size_t place) {
  if (place >= text.size()) return {};
  const std::size_t axis = kReportAxes.find(upper(text[place]));
  if (axis == kReportAxes.npos) return {};
  return static_cast<int>(axis);
}

// A number of at most `most` digits in front of the text.
std::optional<int> take_number(std::string_view& text, int most) {
  int value = 0, digits = 0;
  for (; digits < most && !text.empty() && is_digit(text.front()); ++digits) {
    value = 10 * value + (text.front() - '0');
    text.remove_prefix(1);
  }
  if (!digits) return {};
  return value;
}

// Length of a group up to its closing parenthesis; groups inside have their own.
std::size_t group_length(std::string_view text) {
  int open = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '#' && axis_at(text, i + 1) && i + 2 < text.size() && text[i + 2] == '(') ++open;
    if (text[i] == ')' && open-- == 0) return i;
  }
  return text.size();
}

bool Expander::good_axis(int axis) const {
  double value = 0;
  if (the_language().GetExtValue(value, run_.feature, kReportAxes.substr(axis, 1)) == 0)
    return true;
  return axis == axis::T && run_.judged.layout != kByAxis;
}

// A format of the shop judges what it shows. In the system's own what was asked for is judged. A
// report that names no axes asks for all that has limits, too, behind one that named no coordinate:
// that may have been a distance.
bool Expander::judges(int axis) const {
  if (!is_shipped_ || axis == axis::T) return true;
  const bool asks_for_limits = run_.judged.layout == kByAxis &&
                               std::ranges::none_of(run_.axes, is_coordinate) &&
                               (run_.axes.empty() || !run_.target.names_axes);
  // Of parallelism and its like F is the zone.
  const bool is_zone = axis == axis::F && !(run_.feature.id & kHasAnyPosition);
  return (good_axis(axis) || is_zone) &&
         (run_.judges(axis) || (asks_for_limits && run_.has_limits(axis)));
}

// As wide as a column of ONE_LINE.
UserLine Expander::line_of(int axis) {
  line_ = {};
  put(MakeReportName(10, run_.feature));
  put(kReportAxes.substr(axis, 1));
  put(value_text(axis, axis < axis::T ? 'M' : 'D', 8, run_.decimals));
  put(" " + value_text(axis, 'O', 6, run_.decimals));
  return line_;
}

std::string Expander::value_text(int axis, char selector, int width, int decimals) {
  const auto& [measured, deviation, out] = run_.results.values;
  const auto& [nominal, plus, minus] = run_.tolerance.values;
  double value = measured[axis];
  switch (selector) {
    case 'O':
      if (!judges(axis)) return std::string(static_cast<std::size_t>(width), ' ');
      judged_[axis] = true;
      check_outtol(run_.judged.results, axis);
      return axis_star(run_.results, run_.tolerance, axis, width, decimals);
    case 'N':
      value = nominal[axis];
      break;
    case '+':
      value = plus[axis];
      break;
    case '-':
      value = minus[axis];
      break;
    case 'D':
      value = deviation[axis];
  }
  return user_value_text(axis_unit(axis), value, width, decimals);
}

bool Expander::process_dollar(std::string_view& text) {
  if (text.size() < 3 || upper(text[1]) != 'T' || !is_digit(text[2])) return false;
  text.remove_prefix(2);
  const int column = *take_number(text, 2);
  line_.length = column < 1 ? 0 : static_cast<std::size_t>(column - 1);
  return true;
}

bool Expander::process_pound(std::string_view& text) {
  if (text.size() > 1 && upper(text[1]) == 'H') {
    line_.is_banner = true;
    text.remove_prefix(2);
    return true;
  }
  const auto axis = axis_at(text, 1);
  if (!axis) return false;
  const bool wanted = good_axis(*axis);
  text.remove_prefix(2);
  if (!text.starts_with('(')) {
    text.remove_prefix(wanted ? std::min<std::size_t>(1, text.size()) : text.size());
    return true;
  }
  text.remove_prefix(1);
  const std::size_t length = group_length(text);
  if (wanted) userparse(text.substr(0, length));
  text.remove_prefix(std::min(length + 1, text.size()));
  return true;
}

bool Expander::choose_text(std::string_view& text) {
  const auto axis = axis_at(text, 2);
  if (!axis || text.size() < 4 || text[3] != '~') return false;
  const std::size_t second = text.find('~', 4);
  if (second == text.npos) return false;
  const std::size_t end = std::min(text.find('~', second + 1), text.size());
  const bool good = std::abs(run_.results.values[2][*axis]) < kNothing;
  userparse(good ? text.substr(4, second - 4) : text.substr(second + 1, end - second - 1));
  text.remove_prefix(std::min(end + 1, text.size()));
  return true;
}

bool Expander::process_atsign(std::string_view& text) {
  constexpr int kUsualWidth = 10, kMostWidth = 20;
  if (text.size() > 1 && text[1] == '~') {
    if (choose_text(text)) return true;
    put(text.substr(0, 2));
    text.remove_prefix(2);
    return true;
  }
  if (text.size() > 1 && upper(text[1]) == 'F') {
    put(MakeReportName(kUsualWidth, run_.feature));
    text.remove_prefix(2);
    return true;
  }
  const auto axis = axis_at(text, 1);
  if (!axis) return false;
  text.remove_prefix(2);
  char selector = 'M';
  if (!text.empty() && std::string_view("MN+-DO").find(upper(text.front())) != text.npos) {
    selector = upper(text.front());
    text.remove_prefix(1);
  }
  const auto after_colon = [&](int digits) -> std::optional<int> {
    if (text.size() < 2 || text[0] != ':' || !is_digit(text[1])) return {};
    text.remove_prefix(1);
    return take_number(text, digits);
  };
  int width = kUsualWidth, decimals = run_.decimals;
  if (const auto given = after_colon(2)) {
    width = std::min(*given, kMostWidth);
    decimals = after_colon(1).value_or(decimals);
  }
  put(good_axis(*axis) ? value_text(*axis, selector, width, decimals)
                       : std::string(static_cast<std::size_t>(width), ' '));
  return true;
}

void Expander::userparse(std::string_view text) {
  while (!text.empty()) {
    const char c = text.front();
    const bool done = (c == '$' && process_dollar(text)) || (c == '#' && process_pound(text)) ||
                      (c == '@' && process_atsign(text));
    if (done) continue;
    put(text.substr(0, 1));
    text.remove_prefix(1);
  }
}

}  // namespace

int userformat(ReportRun& run) {
  std::string path, content;
  if (const int error = f_FileExists(run.settings.UserFmt, kFormatFile, 0, path)) {
    constexpr int kNoFormatText = 1663;
    if (run.settings.UserFmt.empty()) set_explanation(error, GetTextPtr(kText20, kNoFormatText));
    return error;
  }
  if (read_file(path, content)) return kErrOpen;

  std::string shipped;
  const bool is_shipped =
      f_MakeNameDefData(run.settings.UserFmt, kFormatFile, shipped) == 0 && path == shipped;
  std::vector<UserLine> lines;
  Expander expander(run, is_shipped);
  for (const std::string_view line : split_lines(content)) {
    if (lines.size() == kMostLines) break;
    UserLine expanded = expander.expand(line.substr(0, kLongestTemplate));
    if (expanded.length) lines.push_back(std::move(expanded));
  }
  for (int axis = 0; axis < axis::kCount; ++axis)
    if (expander.has_no_column_for(axis) && check_outtol(run.judged.results, axis))
      lines.push_back(expander.line_of(axis));
  const auto banners = std::ranges::count_if(lines, &UserLine::is_banner);
  if (banners == std::ssize(lines)) return 0;
  std::string text;
  for (const UserLine& line : lines)
    if (!line.is_banner || run.settings.NeedBanner) text += line.text.substr(0, line.length) + '\n';
  if (banners) run.settings.NeedBanner = false;
  return send_line_ff(run, text);
}

}  // namespace qt7
