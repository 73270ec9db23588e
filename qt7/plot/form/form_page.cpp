#include "qt7/plot/form/form_page.h"

#include <algorithm>
#include <ctime>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/plot/language/plot_fonts.h"

namespace qt7::plot {
namespace {

constexpr int kDecimals = 4, kNumberWidth = 10;
constexpr std::size_t kLongestLargeTitle = 22, kLongestSmallTitle = 27;  // in their boxes
constexpr double kLift = 25;  // of everything below the titles
constexpr double kHistogramWidth = kPageSize.x * 280 / 640, kHistogramPixel = kPageSize.x / 640;

std::string label(FormText text) { return GetTextPtr(kText20, text); }

// In the operator's unit.
std::string length_in(int width, double length_mm) {
  UserAxis(kLength, length_mm);
  return fixed_text(length_mm, width, kDecimals);
}

std::string column(double length_mm) { return length_in(kNumberWidth, length_mm); }

// A text with a word for each column puts every word above its numbers.
std::string column_heads(const std::string& text, std::size_t columns) {
  const auto words = split_words(text);
  if (words.size() != columns) return text;
  std::string heads;
  for (const std::string_view word : words)
    heads += format_text("%*s ", kNumberWidth, std::string(word).c_str());
  heads.pop_back();
  return heads;
}

std::size_t CountKanjiChars(std::string_view text) {
  std::size_t count = 0;
  for (std::size_t i = 0; i < text.size(); ++count) i += text[i] & 0x80 ? 2 : 1;
  return count;
}

const char* title_font(std::string_view title) {
  if (writes_japanese()) return CountKanjiChars(title) > kLongestLargeTitle ? "F8X13" : "F18";
  if (title.size() > kLongestSmallTitle) return "F6X10";
  return title.size() > kLongestLargeTitle ? "F8X13" : "F9X15";
}

std::string date_and_time(std::time_t time) {
  std::tm local = {};
  char text[31];
  return {text, std::strftime(text, sizeof text, "%d-%b-%y/%H:%M:%S", localtime_r(&time, &local))};
}

}  // namespace

double FormPage::by_language(double usual, double japanese) {
  return writes_japanese() ? japanese : usual;
}

double FormPage::histogram_base() { return by_language(375, 425); }

void FormPage::pen(int colour, int dashes) {
  plot_.SetColor(colour);
  plot_.SetLineStyle(dashes);
}

void FormPage::move(Point place) { plot_.MoveTo(in_plot(place).x, in_plot(place).y); }
void FormPage::line_to(Point place) { plot_.LineTo(in_plot(place).x, in_plot(place).y); }

void FormPage::stroke(std::initializer_list<Point> places) {
  for (const Point& place : places) &place == places.begin() ? move(place) : line_to(place);
}

void FormPage::circle(Point centre, double radius) {
  plot_.Circle(in_plot(centre).x, in_plot(centre).y, radius * pixel_.x, kSolid);
}

void FormPage::box(Point corner, double width, double height) {
  plot_.DrawRectangle(
      {in_plot(corner).x, in_plot(corner).y, width * pixel_.x, height * pixel_.y, 0});
}

void FormPage::text(Point place, std::string text) {
  plot_.DrawString(in_plot(place).x, in_plot(place).y, std::move(text));
}

void FormPage::length_text(Point place, double length_mm) { text(place, length_in(0, length_mm)); }

void FormPage::mark(int type, Point place) {
  plot_.FSymbol(type, in_plot(place).x, in_plot(place).y);
}

void FormPage::mark_point(Point place, bool in_band) {
  pen(in_band ? kInColour : kOutColour);
  mark(in_band ? kCross : kDiagonalCross, place);
}

void FormPage::mark_extreme(Point place, bool is_out) {
  pen(is_out ? kOutColour : kInColour);
  mark(kStar, place);
}

void FormPage::DrawBorder() {
  pen(kFrameColour);
  box({2, kPageSize.y - 2}, kPageSize.x - 4, kPageSize.y - 4);
  const struct {
    double left, width, text_left;
    std::string text;
  } titles[] = {{2, 208, 10, label(kPartText) + " " + current_part()},
                {210, 210, 220, label(kFeatureText) + " " + data.curfeat.name.str()},
                {420, kPageSize.x - 422, 430, date_and_time(data.time)}};
  const double height = by_language(25, 35);
  for (const auto& title : titles) {
    box({title.left, height + 2}, title.width, height);
    plot_.LoadSetFont(title_font(title.text));
    text({title.text_left, by_language(20, 25)}, title.text);
  }
  plot_.SetOffsets(0, kLift * pixel_.y);
  plot_.LoadSetFont(writes_japanese() ? "F18" : "F8X13");
}

void FormPage::plot_histogram(const Deviations& deviations) {
  const std::vector<int> counts = deviations.histogram_bins();
  const double left = kHistogramLeft, right = left + kHistogramWidth;
  const double base = histogram_base(), top = base - kHistogramHeight;
  const double bar_width = kHistogramWidth / counts.size();
  pen(kFrameColour);
  for (double x = left; const int count : counts) {
    const double y = base - kHistogramHeight * count / std::ranges::max(counts);
    if (count == 0)
      stroke({{x, base + 4}, {x, base - 4}});
    else
      stroke({{x, base}, {x, y}, {x + bar_width, y}, {x + bar_width, base}});
    x += bar_width;
  }
  stroke({{left, base}, {right, base}});

  const auto upright = [&](double x, int colour) {
    pen(kFrameColour);
    stroke({{x, top}, {x, base}});
    pen(colour, kShortDashes);
    line_to({x, top});
  };
  upright(left, kScaleColour);
  upright(right, kOutColour);
  if (const double form = data.curfeat.form; form != 0 && deviations.min < 0) {
    const double zero = std::min(left + kHistogramWidth * -deviations.min / form, right);
    upright(zero, kInColour);
    text({zero, top - 20}, "0");
  }

  pen(kFrameColour);
  length_text({left - 28 * kHistogramPixel, top - 10}, deviations.min);
  length_text({right - 55 * kHistogramPixel, top - 10}, deviations.max);
  for (double x = left + (counts.size() == 5 ? 16 : 4) * kHistogramPixel;
       const int count : counts) {
    text({x, base + by_language(15, 25)}, format_text("%3d", count));
    x += bar_width * kHistogramPixel;
  }
}

void FormPage::plot_readouts(FormText heading, const ReadOutPlace& place) {
  pen(kTextColour);
  text({place.column, place.heading_row}, label(heading));
  const std::pair<FormText, std::string> rows[] = {
      {kPointsText, format_text("%*zu", kNumberWidth, data.points.size())},
      {kSigmaText, column(data.curfeat.sdev)},
      {kToleranceText, column(form_tolerance)},
      {kFormErrorText, column(data.curfeat.form)}};
  const double step = by_language(20, 30);
  double y = place.first_row - step;
  for (const auto& [name, value] : rows) {
    y += step;
    text({place.column, y}, label(name));
    text({place.column + 100 * place.pixel_width, y}, value);
  }
  y += heading == kStraightnessText ? 30 : by_language(30, 40);
  plot_extremes({place.column, y}, 20 * place.pixel_width, heading);
}

void FormPage::plot_extremes(Point corner, double indent, FormText heading) {
  const bool of_circle = heading == kRoundnessText;
  // A line's fit counts deviations to its right, and the picture has its left at the top.
  const Triple& valley = heading == kStraightnessText ? data.pmax : data.pmin;
  const Triple& peak = heading == kStraightnessText ? data.pmin : data.pmax;
  const auto row = [&](std::string name, std::string numbers) {
    corner.y += by_language(20, 25);
    text(corner, std::move(name));
    text({corner.x + indent, corner.y}, std::move(numbers));
  };
  text({corner.x + indent, corner.y}, of_circle ? column_heads(label(kCircleColumnsText), 3)
                                                : column_heads(label(kColumnsText), 2));
  for (int axis = 0; axis < 3; ++axis)
    row({"XYZ"[axis]}, (of_circle ? column(data.userfeat.xyz[axis]) + " " : "") +
                           column(valley[axis]) + " " + column(peak[axis]));
  if (of_circle) row("D", column(data.userfeat.scn[1]));
}

}  // namespace qt7::plot
