#include "qt7/cad/contour/settings.h"

#include <algorithm>
#include <cstdio>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/scan/last_scans.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/commands/current_plot.h"

namespace qt7::contour {
namespace {

constexpr int kNoPlane = 4;  // of kPlaneWord
constexpr int kScreenLines = 25;

State fresh_state() {
  constexpr std::pair<int, int> kOtherThanOne[] = {{kWrittenWord, 0},      {4, 4},          {5, 3},
                                                   {kPlaneWord, kNoPlane}, {17, 4},         {30, 4},
                                                   {kWorkPlaneWord, 4},    {kMirrorWord, 2}};
  State fresh;
  std::ranges::fill(fresh.com_mat.opt, 1);
  for (const auto& [word, value] : kOtherThanOne) fresh.com_mat.opt[word] = value;
  return fresh;
}

struct PlaneAxes {
  int first, second, across;
};

std::optional<PlaneAxes> plane_axes() {
  const int plane = state().com_mat.opt[kPlaneWord];
  if (plane == kNoPlane) return {};
  return PlaneAxes{plane - 1, plane % 3, (plane + 1) % 3};
}

void do_cart_grid() {
  Record& record = state().com_mat;
  if (const auto axes = plane_axes()) {
    record.cart_incr[axes->first] = state().ca.cart[0];
    record.cart_incr[axes->second] = state().ca.cart[1];
    record.cart_incr[axes->across] = 0;
  } else {
    record.opt[kOverlayWord] = 6;  // nothing is drawn over it
    record.opt[kGridWord] = 1 + kNoGrid;
  }
}

void do_polar_grid() {
  constexpr double kSmallest = 0.0001, kUsual = 15;
  const double given = state().ca.polar_incr[0];
  state().com_mat.polar_incr = given > kSmallest ? given : kUsual;
}

void do_comp_mode() {
  // Without the second switch, then with it by Grid.
  constexpr int kModes[2][4] = {{6, 2, 7, 8}, {5, 1, 3, 4}};
  const LocalSettings& ca = state().ca;
  int32_t* opt = state().com_mat.opt;
  if (ca.nom_act == kNoExtrapolation)
    std::printf("do_comp_mode: switch ca.nom_act, nom-act-noextrap\n");
  opt[kComparisonWord] = kModes[ca.nom_act != kFromNominal][ca.comp_on ? 1 + ca.grid : 0];
  opt[kExtrapolationWord] = ca.nom_act == kNoExtrapolation && ca.comp_on ? 2 : 1;
}

void Set_GridIncrs() {
  Record& record = state().com_mat;
  const int grid = state().ca.grid;
  record.opt[kGridWord] = 1 + grid;
  if (record.kind == kNumericComparison || record.kind == kGraphicComparison) do_comp_mode();
  if (grid == kCartesian) do_cart_grid();
  if (grid == kPolar) do_polar_grid();
}

void Set_ContRange() {
  Record& record = state().com_mat;
  const auto axes = plane_axes();
  const bool limited = state().ca.range_on && axes;
  record.opt[kRangeWord] = limited ? 2 : 1;
  if (!limited) return;
  std::ranges::fill(record.range, 0);
  std::copy_n(state().ca.range, 2, record.range + 2 * axes->first);
  std::copy_n(state().ca.range + 2, 2, record.range + 2 * axes->second);
}

void set_page(double width, double height, double margin) {
  Record& record = state().com_mat;
  record.page_w = width;
  record.page_h = height;
  record.area_x = record.area_y = margin;
  record.area_w = width - 2 * margin;
  record.area_h = height - 2 * margin;
}

void Set_XdrawStuff() {
  constexpr double kWindowMarginMm = 2;
  State& s = state();
  Record& record = s.com_mat;
  record.tractor_single = s.gdev_tfss;
  if (s.graphic_id != kOpenWindow) {
    const double unit = per_millimetre();
    return set_page(unit * s.page.width_mm, unit * s.page.height_mm,
                    s.graphic_id == kNewWindow ? unit * kWindowMarginMm : 0);
  }
  const plot::Engine& open = plot::current_plot();
  record.inch = open.state().transform.unit != plot::kMillimetres;
  set_page(open.settings().window.width, open.settings().window.height, 0);
  if (!s.ca.area_on) return;
  record.area_x = s.ca.area[0];
  record.area_y = s.ca.area[1];
  record.area_w = s.ca.area[2];
  record.area_h = s.ca.area[3];
}

void ResetConfig() {
  constexpr double kToleranceMm = 0.1, kToleranceInch = 0.005;
  constexpr std::size_t kLongestPart = 14;
  Record& record = state().com_mat;
  record.part_name = default_part().substr(0, kLongestPart);
  record.inch = cv()->inch != 0;
  record.tolerance = record.inch ? kToleranceInch : kToleranceMm;
  record.neg_tolerance = -record.tolerance;
  record.decimals = static_cast<int32_t>(cv()->resolution[record.inch][0]);
  record.language = IntConf(setting::kLanguage);
  if (record.kind == kGraphic || record.kind == kGraphicComparison) Set_XdrawStuff();
  if (record.kind == kNumeric || record.kind == kNumericComparison) {
    const int device = state().numeric_id;
    record.page_lines = device == kTextArea ? kScreenLines : files().FD[device].PageLength;
  }
}

}  // namespace

State& state() {
  static State one = fresh_state();
  return one;
}

void Initialize_com_mat() {
  state() = fresh_state();
  last_scans = {};
  error_details().contour_number = 0;
}

int FindProjPlane(int choice) {
  constexpr int kWorkPlane = 3;
  int32_t* opt = state().com_mat.opt;
  opt[kWorkPlaneWord] = choice == kWorkPlane ? 1 : 4;
  if (choice < 0 || choice > kInSpace) return kErrNoSuchSwitch;
  opt[kPlaneWord] = std::min(choice + 1, kNoPlane);
  return kOk;
}

int inter_axis(int axis_word, std::string_view text) {
  int32_t* words = state().com_mat.opt + axis_word;
  words[0] = words[1] = 1;
  const bool minus = text.starts_with('-');
  if (minus || text.starts_with('+')) text.remove_prefix(1);
  const std::size_t axis = std::string_view("XYZ").find(upper(text.substr(0, 1)));
  if (text.empty() || axis == std::string_view::npos) return kErrNoSuchSwitch;
  words[0] = 1 + static_cast<int32_t>(axis);
  words[1] = minus ? 2 : 1;
  return kOk;
}

void Set_GridOverlay() {
  const bool cartesian = state().ca.overlay == kCartesian;
  state().com_mat.opt[kOverlayWord] = cartesian ? 3 : 4;
  cartesian ? do_cart_grid() : do_polar_grid();
}

void derive_fields() {
  ResetConfig();
  Set_GridIncrs();
  Set_ContRange();
}

double per_millimetre() { return state().com_mat.inch ? 1 / kMmPerInch : 1; }

}  // namespace qt7::contour
