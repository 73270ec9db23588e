// What the contour commands have set so far. Every request carries all of it.
#pragma once
#include <array>
#include <string_view>

#include "qt7/ipc/messages/contour_messages.h"

namespace qt7::contour {

inline constexpr uint32_t kTraceScans = 0x8000000;

// The option words of the record that the system itself has to know.
enum OptionWord {
  kNumericWord = 0,
  kGraphicWord = 1,
  kWrittenWord = 2,
  kPlaneWord = 7,
  kPointsWord = 8,
  kGridWord = 9,
  kEnlargementWord = 11,
  kPrintWord = 12,
  kPrintedPointsWord = 13,
  kComparisonWord = 18,
  kOverlayWord = 21,
  kWorkPlaneWord = 24,
  kDistanceWord = 25,
  kRangeWord = 26,
  kFitStartWord = 29,
  kTransformationWord = 31,
  kTurnsWord = 32,
  kMirrorWord = 33,
  kFirstAxisWord = 34,  // axis and sign, three times
  kTurnPointWord = 43,
  kExtrapolationWord = 44,
};
inline constexpr int kEvaluate = 9;  // of kNumericWord and kGraphicWord

enum Grid { kNoGrid = 0, kCartesian = 1, kPolar = 2 };
enum Comparison { kFromNominal = 0, kFromActual = 1, kNoExtrapolation = 2 };

// What is not in the record, but decides some of its fields.
struct LocalSettings {
  int grid = kNoGrid, overlay = kCartesian;
  double cart[2] = {kUnset, kUnset};  // along the plane's two axes
  double polar_incr[1] = {kUnset};
  bool range_on = false;
  double range[4] = {kUnset, kUnset, kUnset, kUnset};  // from and to, for the plane's two axes
  bool area_on = false;
  double area[4] = {kUnset, kUnset, kUnset, kUnset};  // x, y, width, height
  int nom_act = kFromActual;
  bool comp_on = true;
};

// From 1 on the plotters and printers of plot/engine/devices.h.
enum GraphicTarget { kOpenWindow = -1, kNewWindow = 0 };

struct PageSize {
  double width_mm = 0, height_mm = 0;
};

struct State {
  Record com_mat, com_mat2;  // the request and the latest reply
  LocalSettings ca;
  FixedText<24> ca_file = {"/temp/CA_MESS"}, ca_drop = {"/temp/CA_DROP"};
  // Where the result of the request goes.
  int graphic_id = kUnset, numeric_id = kUnset;
  PageSize page;
  int gdev_tfss = 0;
};
State& state();
void Initialize_com_mat();

inline constexpr int kInSpace = 4;  // the last choice of a plane
[[nodiscard]] int FindProjPlane(int choice);
// Sets an option word and the next one from a text such as "-Y".
[[nodiscard]] int inter_axis(int axis_word, std::string_view text);
void Set_GridOverlay();

// Brings the fields up to date that follow from units, output and local settings.
void derive_fields();
double per_millimetre();  // in the unit of the request

}  // namespace qt7::contour
