#include "qt7/cad/contour/point_lines.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::contour {

bool read_point(std::string_view line, std::size_t count, PointValues& values) {
  const std::vector<std::string_view> words = split_words(line);
  if (words.size() != count) return false;
  for (std::size_t i = 0; i < count; ++i) {
    const std::optional<double> number = parse_number(words[i]);
    if (!number) return false;
    values[i] = *number;
  }
  return true;
}

int LineFormat::set_columns(std::string_view axes) {
  double sign = 1;
  for (const char letter : axes) {
    if (letter == '+' || letter == '-') {
      sign = letter == '-' ? -1 : 1;
      continue;
    }
    const std::size_t source = std::string_view("XYZIJK").find(letter);
    if (source == std::string_view::npos) return kErrNoSuchValue;
    if (std::ranges::count(columns_, source, &Column::source)) return kErrAxisTwice;
    columns_.push_back({source, std::exchange(sign, 1)});
  }
  return kOk;
}

int LineFormat::set_format(std::string_view format) {
  std::string text;
  while (!format.empty()) {
    std::size_t length = 1;
    if (format.starts_with("\\n") || format.starts_with("\\r") || format.starts_with("%%")) {
      text += format[0] == '%' ? '%' : '\n';
      length = 2;
    } else if (format[0] == '%') {
      const std::optional<FormatPiece> conversion = real_conversion(format, length);
      if (!conversion || fields_.size() == columns_.size()) return kErrTextForNumber;
      fields_.push_back({std::exchange(text, {}), *conversion});
    } else {
      text += format[0];
    }
    format.remove_prefix(length);
  }
  ending_ = text + '\n';
  return kOk;
}

void LineFormat::append_line(const PointValues& point, std::string& text) const {
  for (std::size_t i = 0; i < fields_.size(); ++i) {
    text += fields_[i].before;
    text += format_real(fields_[i].conversion, columns_[i].sign * point[columns_[i].source]);
  }
  text += ending_;
}

}  // namespace qt7::contour
