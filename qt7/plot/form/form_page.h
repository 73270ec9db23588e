// The page that the three form plots share, with its titles, histogram and read-outs. Positions are
// the pixels that it has on an 800 x 600 screen, with y growing downwards.
#pragma once
#include <initializer_list>

#include "qt7/plot/engine/engine.h"
#include "qt7/plot/form/form_data.h"

namespace qt7::plot {

inline constexpr Point kPageSize = {630, 450};
inline constexpr double kHistogramLeft = kPageSize.x * 330 / 640, kHistogramHeight = 30;
inline constexpr double kReadOutColumn = kPageSize.x * 360 / 640;
inline constexpr std::size_t kFewestJoinedPoints = 10;  // fewer are only marked

enum FormColour {
  kFrameColour = 1,
  kOutColour = 4,
  kInColour = 5,
  kTextColour = 6,
  kScaleColour = 8
};

// Of the short texts.
enum FormText {
  kPartText = 423,
  kFeatureText,
  kStraightnessText,
  kFlatnessText,
  kRoundnessText,
  kPointsText,
  kSigmaText,
  kToleranceText,
  kFormErrorText,
  kCircleColumnsText,
  kColumnsText
};

struct ReadOutPlace {
  double column, heading_row, first_row;
  double pixel_width;  // of the steps from the column to the right
};

class FormPage {
 public:
  // pixel: the size of a page's pixel in the plot's unit.
  FormPage(Engine& plot, Point pixel, const FormData& data, double form_tolerance)
      : data(data), form_tolerance(form_tolerance), plot_(plot), pixel_(pixel) {}

  const FormData& data;
  const double form_tolerance;

  void pen(int colour, int dashes = kSolid);
  void move(Point place);
  void line_to(Point place);
  void stroke(std::initializer_list<Point> places);
  void circle(Point centre, double radius);
  void text(Point place, std::string text);
  void length_text(Point place, double length_mm);
  void mark(int type, Point place);
  void mark_point(Point place, bool in_band);
  void mark_extreme(Point place, bool is_out);

  void DrawBorder();  // also prepares for what comes below the titles
  void plot_histogram(const Deviations& deviations);
  void plot_readouts(FormText heading, const ReadOutPlace& place);

  static double histogram_base();
  // Japanese type is larger.
  static double by_language(double usual, double japanese);

 private:
  Point in_plot(Point place) const {
    return {place.x * pixel_.x, (kPageSize.y - place.y) * pixel_.y};
  }
  void box(Point corner, double width, double height);
  void plot_extremes(Point corner, double indent, FormText heading);

  Engine& plot_;
  Point pixel_;
};

void RoundnessPlot(FormPage& page);
void FlatnessPlot(FormPage& page);
void StraightnessPlot(FormPage& page);

}  // namespace qt7::plot
