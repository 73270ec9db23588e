// What plots need of the screen: its size, and a window.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "qt7/plot/language/canvas.h"

namespace qt7::plot {

struct WindowStyle {
  bool waits = false;     // for OK or Escape when it is closed
  bool is_form = false;   // a form plot: its type grows with the screen
  bool has_menu = false;  // its bar shows prompts and serves picks
  // The menu's first page, whose icons stand beside the plot unless a program is executing.
  std::string page = {};
  bool shows_icons = true;
};

struct Pointer {
  int shape = 30;  // half the glyph's number in the cursor font: a hand
  int colour = 1, background = 2;
};

class PlotWindow {
 public:
  virtual ~PlotWindow() = default;

  // Drawing goes into a picture, from which the window is repainted.
  virtual Canvas& canvas() = 0;
  virtual void picture_changed() = 0;
  virtual void hold_picture(bool held) = 0;  // while held, changes don't show
  virtual void set_exclusive(bool on) = 0;   // what is drawn twice is gone again
  [[nodiscard]] virtual int save_bitmap(std::string_view path, const DotBox& box) = 0;

  virtual void move_to(Dot place_on_screen) = 0;
  virtual void park() = 0;
  // Then pauses. Not 0 when the operator's request ended the pause.
  [[nodiscard]] virtual int warp_pointer(Dot dot, int seconds) = 0;

  // 0 for OK, kErrAborted for Escape, or the error that stopped the program.
  [[nodiscard]] virtual int wait_for_ok() = 0;
  // Tells every move of the pointer and every click until the follower gives a result, or a button
  // or the jog box ends the wait. Label and counter are gone afterwards.
  using Follower = std::function<std::optional<int>(Dot dot, bool clicked)>;
  [[nodiscard]] virtual int follow_pointer(const Pointer& pointer, const Follower& follower) = 0;
  // Lines in a box in front of the picture, in place of the last ones. Gives the box.
  virtual DotBox show_label(Dot corner, bool stands_on_corner, const std::string& font,
                            std::span<const std::string> lines) = 0;
  virtual void show_counter(std::string_view text) = 0;  // in the bar below the picture
  virtual void plotMENUiconmanage() {}                   // shows icons that were hidden

  // Takes the window off the screen and ends its wait. Whoever still holds it may go on calling it.
  virtual void close() = 0;
};

class PlotScreen {
 public:
  virtual ~PlotScreen() = default;
  // In pixels; none without a display, and then no window is asked for.
  virtual std::optional<Point> display_size() = 0;
  virtual std::shared_ptr<PlotWindow> open_window(const DotBox& place, const WindowStyle&) = 0;
};

class NoPlotScreen : public PlotScreen {
 public:
  std::optional<Point> display_size() override { return std::nullopt; }
  std::shared_ptr<PlotWindow> open_window(const DotBox&, const WindowStyle&) override {
    return nullptr;
  }
};

PlotScreen& the_plot_screen();  // defined in each program's wiring.cpp

}  // namespace qt7::plot
