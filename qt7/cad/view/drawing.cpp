#include "qt7/cad/view/drawing.h"

#include <limits>

#include "qt7/cad/view/labels.h"
#include "qt7/cad/view/marker.h"
#include "qt7/cad/view/outline.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/commands/current_plot.h"

namespace qt7::cad {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kWithMargin = 1.1;
constexpr double kFirstPanInch = 0.5;

class Bounds : public Tracer {
 public:
  bool draws() const override { return false; }
  void move(const Vec3& point) override { FindBounds(point); }
  void line(const Vec3& point) override { FindBounds(point); }
  void arc(const Vec3& centre, double, const Span&, bool) override { FindBounds(centre); }
  void text(const Vec3& anchor, std::string_view) override { FindBounds(anchor); }
  bool empty() const { return least[0] > greatest[0]; }

  Vec3 least = {kInfinity, kInfinity, kInfinity}, greatest = -least;

 private:
  void FindBounds(const Vec3& point) {
    if (!(length(point) < D_EP12)) return;  // of a damaged record
    for (int axis = 0; axis < 3; ++axis) {
      least[axis] = std::min(least[axis], point[axis]);
      greatest[axis] = std::max(greatest[axis], point[axis]);
    }
  }
};

// One piece of drawing. The probe's marker is out of the way meanwhile.
class Drawing : private Tracer {
 public:
  Drawing() { FlyingProbeToggle(false); }
  ~Drawing() override { FlyingProbeToggle(true); }

  bool shows(const CadFeatureRec& record, Visibility visibility) {
    return visibility == kAlways || tables_.IsCadFeatureDisplayed(record);
  }

  // Without a colour of its own or of its layer it takes that of the feature before.
  void draw(const CadFeatureRec& record) {
    if (const int colour = tables_.colour_of(record)) plot_.SetColor(colour);
    draw_lines(record);
    CadFeatureRec label;
    if (record.id != kCadNameLabel && load(label_name(record), label) == kOk &&
        label.id == kCadNameLabel && label.display != kCadHidden)
      draw(label);
  }

  void draw(const CadFeatureRec& record, int colour) {
    const int before = plot_.state().pen.colour;
    plot_.SetColor(colour);
    draw_lines(record);
    plot_.SetColorNoWrite(before);
  }

  void clear() {
    const int before = plot_.state().pen.colour;
    plot_.SetColorNoWrite(state().CadBackgroundColor);
    plot_.ClearDrawArea();
    plot_.SetColorNoWrite(before);
    plot_.SetLineStyle(plot::kSolid);
  }

 private:
  void draw_lines(const CadFeatureRec& record) {
    if (is_text(record.id)) {
      if (std::string font = tables_.font_of(record); !font.empty())
        plot_.LoadSetFont(std::move(font));
    } else if (const CadLineTable* table = tables_.line_table_of(record)) {
      plot_.SetLineStyle(table->type);
      plot_.SetLineWidth(table->width);
    }
    trace(record, tables_, *this);
  }

  bool draws() const override { return true; }
  void move(const Vec3& point) override { plot_.MoveTo(point[0], point[1]); }
  void line(const Vec3& point) override { plot_.LineTo(point[0], point[1]); }
  void arc(const Vec3& centre, double radius, const Span& span, bool filled) override {
    plot_.DrawArc2(centre[0], centre[1], radius, span.start_deg, span.sweep_deg, filled);
  }
  void text(const Vec3& anchor, std::string_view text) override {
    plot_.DrawString(anchor[0], anchor[1], std::string(text));
  }

  plot::Engine& plot_ = plot::current_plot();
  Tables tables_;
};

Fit fit_of(const Bounds& bounds) {
  const plot::Window& window = plot::current_plot().settings().window;
  const double room[2] = {window.width, window.height};
  const Vec3 extent = bounds.greatest - bounds.least;
  double scale = kInfinity;
  for (const int axis : {0, 1})
    if (extent[axis] > D_EN06 && room[axis] > 0)
      scale = std::min(scale, room[axis] / (extent[axis] * kWithMargin));

  Fit fit;
  fit.CadMinScale = scale == kInfinity ? 1 : scale;
  fit.front = bounds.greatest[2];
  const double usual_margin = kFirstPanInch * (window.unit == plot::kMillimetres ? kMmPerInch : 1);
  for (const int axis : {0, 1}) {
    const double shown = room[axis] / fit.CadMinScale, free = shown - extent[axis];
    fit.middle[axis] =
        bounds.least[axis] + shown / 2 - (usual_margin <= free ? usual_margin : free / 2);
  }
  fit.inch = cv()->inch;
  return fit;
}

// The model grows and turns around the middle of the window.
void place_model(const Fit& fit) {
  plot::Engine& plot = plot::current_plot();
  const View& view = state().view;
  const Vec3 middle = view.CadLastOrig ? stored_to_view(*view.CadLastOrig) : fit.middle;
  const double scale = fit.CadMinScale * fit.CadZoom;
  const plot::Window& window = plot.settings().window;
  const Vec3 corner = middle + fit.CadPan - 0.5 / scale * Vec3(window.width, window.height, 0);
  plot.SetDataOffsets(corner[0], corner[1]);
  plot.ScalePlot(scale, scale);
}

int draw_model() {
  Drawing drawing;
  if (const int stop = fit_if_needed()) return stop;
  drawing.clear();
  if (!state().fit) return kOk;
  place_model(*state().fit);
  const int result = visit_features([&](const CadFeatureRec& record) {
    if (drawing.shows(record, kWhenDisplayed)) drawing.draw(record);
    return kOk;
  });
  if (result == kOk && state().AlignSymbol)
    for (const CadFeatureRec& part : *state().AlignSymbol) drawing.draw(part);
  return result;
}

}  // namespace

bool has_window() {
  return plot::current_plot().IsInitialized() && !activity().DisplayOfFeatureOverride;
}

bool has_model() {
  State& model = state();
  model.CadIsActive = model.CadIsActive || !names_in_time_order(is_model_feature).empty();
  return model.CadIsActive;
}

void CadDisplayFeature(const CadFeatureRec& record, Visibility visibility) {
  if (!has_window()) return;
  if (Drawing drawing; drawing.shows(record, visibility)) drawing.draw(record);
}

void draw_in_colour(const CadFeatureRec& record, int colour, Visibility visibility) {
  if (!has_window()) return;
  if (Drawing drawing; drawing.shows(record, visibility))
    drawing.draw(record, colour == 0 ? PickColours().highlight : colour);
}

void erase(const CadFeatureRec& record, Visibility visibility) {
  draw_in_colour(record, state().CadBackgroundColor, visibility);
}

void CadHideOrDisplayToggle(const CadFeatureRec& record, bool may_be_shown) {
  if (Tables().IsCadFeatureDisplayed(record))
    CadDisplayFeature(record);
  else if (may_be_shown || record.display == kCadHidden)
    erase(record, kAlways);
}

int fit_if_needed() {
  std::optional<Fit>& fit = state().fit;
  if (fit && fit->inch != (cv()->inch != 0)) fit.reset();
  if (fit || !has_window()) return kOk;
  Bounds bounds;
  Tables tables;
  const int result = visit_features([&](const CadFeatureRec& record) {
    if (tables.IsCadFeatureDisplayed(record)) trace(record, tables, bounds);
    return kOk;
  });
  if (result != kOk || bounds.empty()) return result;
  if (state().AlignSymbol)
    for (const CadFeatureRec& part : *state().AlignSymbol) trace(part, tables, bounds);
  fit = fit_of(bounds);
  return kOk;
}

int CadDisplayAllFeatures() {
  if (!has_window()) return kOk;
  // Tables come before the first feature, and leave the window as it is.
  if (!state().window_shows_model && names_in_time_order(is_model_feature).empty()) return kOk;
  plot::Engine& plot = plot::current_plot();
  if (const int error = plot.CadOpenPlot("", false)) return error;
  state().window_shows_model = activity().has_plot = true;
  plot.CadPlotDrawState(false);
  const int result = draw_model();
  plot.CadPlotDrawState(true);
  return result;
}

int CadRedraw(bool reset) {
  if (!state().CadIsActive) return kOk;
  if (reset) state().fit.reset();
  return CadDisplayAllFeatures();
}

Changed<int32_t> unrecorded() { return {program_settings().WritePLOTtoMETA, 0}; }

}  // namespace qt7::cad
