// A screen whose windows note what is drawn in them, and whose operator does as the test says.
#pragma once
#include <vector>

#include "qt7/plot/engine/plot_screen.h"
#include "tests/support/recording_canvas.h"

namespace qt7::test {

class NotedWindow : public plot::PlotWindow {
 public:
  RecordingCanvas picture;
  plot::DotBox place;
  bool closed = false;
  int answer = 0;
  std::vector<std::pair<plot::Dot, bool>> pointer_path;  // and whether there is a click
  std::string shown;                                     // in labels and the counter

  plot::Canvas& canvas() override { return picture; }
  void picture_changed() override {}
  void hold_picture(bool) override {}
  void set_exclusive(bool) override {}
  int save_bitmap(std::string_view, const plot::DotBox&) override { return 0; }
  void move_to(plot::Dot) override {}
  void park() override {}
  int warp_pointer(plot::Dot, int) override { return 0; }
  int wait_for_ok() override { return answer; }
  int follow_pointer(const plot::Pointer&, const Follower& follower) override {
    for (const auto& [dot, clicked] : pointer_path)
      if (const std::optional<int> result = follower(dot, clicked)) return *result;
    return answer;
  }
  plot::DotBox show_label(plot::Dot corner, bool, const std::string&,
                          std::span<const std::string> lines) override {
    for (const std::string& line : lines) shown += "[" + line + "]";
    return {corner.x, corner.y, 50, 20};
  }
  void show_counter(std::string_view text) override { shown += "<" + std::string(text) + ">"; }
  void close() override { closed = true; }
};

class PaperScreen : public plot::PlotScreen {
 public:
  std::optional<plot::Point> size = plot::Point{800, 600};
  int answer = 0;  // of the next window's operator
  std::shared_ptr<NotedWindow> window;

  std::optional<plot::Point> display_size() override { return size; }
  std::shared_ptr<plot::PlotWindow> open_window(const plot::DotBox& place,
                                                const plot::WindowStyle&) override {
    window = std::make_shared<NotedWindow>();
    window->place = place;
    window->answer = answer;
    return window;
  }
};

}  // namespace qt7::test
