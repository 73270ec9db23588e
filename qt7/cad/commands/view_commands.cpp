// CADVIEW and CADMAN/PAN: from where the model is seen. Without a model they do nothing.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/geometry/alignment/axis_order.h"
#include "qt7/plot/commands/current_plot.h"

namespace qt7::cad {
namespace {

constexpr double kLargestZoom = 1e4;

double number(const Co& co, int slot) { return given(co, slot) ? co.ar[slot].u.d : 0; }

// CADMAN/PAN: without a distance the model is fitted into the window again.
int N_1950(Co& co, int) {
  if (!has_model()) return kOk;
  const Vec3 shift = {number(co, 0), number(co, 1), number(co, 2)};
  if (length(shift) == 0) {
    state().view.CadLastOrig.reset();
    return CadRedraw(true);
  }
  if (const int stop = fit_if_needed()) return stop;
  if (std::optional<Fit>& fit = state().fit)
    fit->CadPan = fit->CadPan + MapToView(shift, kAsDirection);
  return CadRedraw(false);
}

// CADVIEW/ZOOM
int N_1951(Co& co, int) {
  if (!(number(co, 0) > 0)) return set_status(co, 0, kErrBelowRange);
  if (!has_model()) return kOk;
  if (const int stop = fit_if_needed()) return stop;
  if (std::optional<Fit>& fit = state().fit)
    fit->CadZoom = std::clamp(fit->CadZoom * number(co, 0), 1 / kLargestZoom, kLargestZoom);
  return CadRedraw(false);
}

// CADVIEW/ORIGIN
int N_1952(Co& co, int) {
  if (!has_model()) return kOk;
  if (const int stop = fit_if_needed()) return stop;
  std::optional<Fit>& fit = state().fit;
  if (!fit) return CadRedraw(false);
  fit->CadPan = {};
  const bool is_first = !state().view.CadLastOrig;
  state().view.CadLastOrig =
      CadDisplayed2Store3({number(co, 0), number(co, 1), number(co, 2)}, kAsPoint);
  return CadRedraw(is_first);
}

// About the axis of the view that this axis of the model lies nearest to.
void RotateView(double degrees, int axis) {
  AlignRec& view = state().view.CadView;
  Vec3 along;
  along[axis] = 1;
  double rotation[3][3];
  m_getrotmat(degrees, largest_component(MapToView(along, kAsDirection)), rotation);
  m_matmult(view.matrix, rotation, view.matrix);
  view.state = 1;
}

// CADVIEW/ROTATE
int N_1953(Co& co, int) {
  if (!has_model()) return kOk;
  bool turned = false;
  for (const int slot : {0, 2, 4}) {
    if (!given(co, slot) || !given(co, slot + 1)) continue;
    RotateView(number(co, slot), choice(co, slot + 1));
    turned = true;
  }
  const bool keeps_size = state().view.CadLastOrig || (state().fit && state().fit->CadZoom != 1);
  return turned ? CadRedraw(!keeps_size) : kOk;
}

// CADVIEW/ORTH: the first axis runs to the right, the second upwards.
int N_1954(Co& co, int) {
  constexpr std::string_view kSides[] = {"XZ", "-XZ", "YZ", "-YZ", "XY", "-XY"};
  if (!has_model()) return kOk;
  const int side = choice(co, 0);
  std::array<int, 3> place, sign;
  const int result = FindXYZ(side < 0 ? word(co, 0) : kSides[std::min(side, 5)], place, sign);
  if (result != kOk && result != kErrAxisCompleted) return set_status(co, 0, result);

  Vec3 columns[3];
  for (int axis = 0; axis < 3; ++axis) columns[place[axis]][axis] = sign[place[axis]];
  columns[2] = cross(columns[0], columns[1]);
  state().view = {};
  AlignRec& view = state().view.CadView;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) view.matrix[row][column] = columns[column][row];
  view.state = !(columns[0][0] == 1 && columns[1][1] == 1);
  return CadRedraw(true);
}

}  // namespace

void register_view_commands() {
  static constexpr HandlerRow kRows[] = {{op::kCadmanPan, N_1950},
                                         {op::kCadviewZoom, N_1951},
                                         {op::kCadviewOrigin, N_1952},
                                         {op::kCadviewRotate, N_1953},
                                         {op::kCadviewOrth, N_1954}};
  add_handlers(kRows);
}

}  // namespace qt7::cad
