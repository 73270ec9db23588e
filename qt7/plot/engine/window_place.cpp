#include "qt7/plot/engine/window_place.h"

#include <algorithm>
#include <cmath>

namespace qt7::plot {
namespace {

// Pixels of an 800 x 600 screen.
constexpr double kShownWhenParked = 25;
constexpr Point kFarthest = {750, 550};
// A window manager's frame shifts a window by up to this much, in the display's pixels.
constexpr double kFrameShift = 24;
constexpr Point kNearHome = {10, 30};

}  // namespace

Dot WindowPlace::parking_place() const {
  return {std::round(display_.x - kShownWhenParked * factor_), 0};
}

bool WindowPlace::is_home(Dot place) const {
  return std::abs(place.x) <= kNearHome.x && std::abs(place.y) <= kNearHome.y;
}

bool WindowPlace::fits_at(Dot place) const {
  return place.x >= 0 && place.y >= 0 && place.x + opened_.width <= display_.x &&
         place.y + opened_.height <= display_.y;
}

void WindowPlace::remember(Dot now) {
  if (!own_) own_ = now;
  const auto follow = [](double& own, double at, double parked) {
    if (std::abs(at - parked) > kFrameShift && std::abs(at - own) > kFrameShift) own = at;
  };
  follow(own_->x, now.x, parking_place().x);
  follow(own_->y, now.y, parking_place().y);
}

Dot WindowPlace::MoveDraw(Dot now) {
  remember(now);
  return parking_place();
}

Dot WindowPlace::MoveDrawBack(Dot now) const {
  return !own_ ? now : is_home(*own_) ? Dot() : *own_;
}

Dot WindowPlace::park_for_good() {
  own_.reset();
  return parking_place();
}

Dot WindowPlace::MoveDrawToggle(Dot now) {
  return is_home(now) ? park_for_good() : *(own_ = Dot());
}

Dot WindowPlace::MovePlotWindow(Dot wanted) {
  own_ = {std::round(std::clamp(wanted.x, 0.0, kFarthest.x * factor_)),
          std::round(std::clamp(wanted.y, 0.0, kFarthest.y * factor_))};
  return *own_;
}

Dot WindowPlace::whole_on_screen(Dot now) {
  if (fits_at(now)) return now;
  const Dot opened = {opened_.x, opened_.y};
  own_ = fits_at(opened) ? opened : Dot();
  return MoveDrawBack(now);
}

}  // namespace qt7::plot
