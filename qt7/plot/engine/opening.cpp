// The engine: how a plot and its file begin and end.
#include <algorithm>
#include <cmath>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/plot/engine/engine.h"

namespace qt7::plot {
namespace {

constexpr double kLargestWindowDots = 32767;
constexpr std::size_t kLongestPath = 99;
constexpr int kBlack = 1;

DotBox place_of(const Window& window, const Transform& transform) {
  const Point corner = transform.size(window.x, window.y);
  const Point size = transform.size(window.width, window.height);
  return {corner.x, corner.y, size.x + 1, size.y + 1};
}

}  // namespace

Engine::~Engine() {
  if (window_) window_->close();
}

// Without a window a unit counts as one dot.
Transform Engine::transform_for(const Opening& opening) const {
  Transform transform;
  transform.unit = opening.window.unit;
  if (opening.device == kScreenDevice)
    transform.set_dots_per_mm(Aspect2(kScreenDevice, display_size()).dots_per_mm());
  return transform;
}

int Engine::check(const Opening& opening) const {
  if (window_) return kErrOpenAlready;
  if (!is_writable(opening.window)) return kErrArgumentsNeeded;
  const DotBox place = place_of(opening.window, transform_for(opening));
  if (std::max({std::abs(place.x), std::abs(place.y), place.width, place.height}) >
      kLargestWindowDots)
    return kErrArgumentsNeeded;
  return opening.device == kScreenDevice && !screen_.display_size() ? kErrNotOpen : kOk;
}

int Engine::open(const Opening& opening) {
  if (const int error = check(opening)) return error;
  if (opening.file.empty()) {
    static_cast<void>(close_file());  // of the plot before; printing it would tell of a loss
  } else if (const int error = open_file(opening.file, false)) {
    return error;
  }
  start(opening);
  return kOk;
}

void Engine::start(const Opening& opening) {
  reset();
  open_ = true;
  settings_.window = opening.window;
  settings_.device = opening.device;
  painter_.transform = transform_for(opening);
  const DotBox place = place_of(opening.window, painter_.transform);
  painter_.transform.bottom_row = place.height;
  painter_.range_size = {place.width, place.height};
  painter_.clip = {0, 0, opening.window.width, opening.window.height};
  write_header();
  if (opening.device != kScreenDevice) return;
  waits_ = opening.style.waits;
  window_ = screen_.open_window(place, opening.style);
  painter_.canvas = &window_->canvas();
  SetColor(kBlack);
}

void Engine::reset() {
  const int unit = painter_.transform.unit;
  painter_ = {};
  painter_.transform.unit = unit;
  settings_ = {};
  cursor_.reset();
  open_ = waits_ = false;
}

// Whatever the writing switch says: without it no printer could draw the lines that come later.
void Engine::write_header() {
  if (detached_) return;
  file_.write(Version{kLanguageVersion});
  write_unit();
  file_.write(settings_.printer_fills = Settings().printer_fills);
  file_.write(ScreenFills{kUsualFill, kUsualFill, kUsualFill});
}

// Of a WINDOW line after the first, readers take the unit alone.
void Engine::write_unit() {
  Window window = settings_.window;
  window.unit = file_unit_ = painter_.transform.unit;
  file_.write(window);
}

int Engine::close(bool at_once) {
  if (closing_) return kOk;
  int answer = kOk;
  if (window_) {
    closing_ = true;
    if (waits_ && !at_once) answer = window_->wait_for_ok();
    closing_ = false;
    std::exchange(window_, nullptr)->close();
  }
  reset();
  const int written = close_file();
  return answer != kOk ? answer : written;
}

int Engine::open_file(std::string_view path, bool append) {
  if (file_.failed()) damaged_files_.insert(file_.path());
  if (const int error = file_.open(path, append)) return error;
  if (!append) damaged_files_.erase(file_.path());
  file_unit_ = painter_.transform.unit;
  return kOk;
}

int Engine::close_file() {
  const int result = file_.close();
  if (result != kOk) damaged_files_.insert(file_.path());
  return result;
}

bool Engine::lost_lines_of(std::string_view path) const {
  return damaged_files_.contains(path) || (file_.failed() && file_.writes_to(path));
}

int Engine::CadOpenPlot(std::string_view path, bool append) {
  if (path.size() > kLongestPath) return kErrOpen;
  cad_file_ = path.empty() ? "/u/tmp/cadplot" : path;
  if (const int error = open_file(cad_file_, append)) return error;
  writing_ = 1;
  if (append) return kOk;
  write_header();
  SetColor(kBlack);
  return kOk;
}

int Engine::CadClosePlot() { return close_file(); }

int Engine::CadCopyPlot(std::string_view path) {
  return lost_lines_of(cad_file_) ? kErrWrite : copy_file(path, cad_file_);
}

}  // namespace qt7::plot
