// The engine: a plot file drawn again, and the plot's state put back afterwards.
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/plot/engine/engine.h"

namespace qt7::plot {

int Engine::PlotFile(std::string_view path, bool add, bool only_if_open, KeepState keep) {
  if (only_if_open && !window_ && !(open_ && add)) return kOk;
  const bool keeps =
      keep == KeepState::kAlways || (keep == KeepState::kWithFile && file_.is_open());
  return replay(path, add, keeps, std::nullopt);
}

int Engine::PlotFileAdd(std::string_view path, bool add, bool only_if_open, bool no_restore,
                        Point offset) {
  add |= file_.is_open();  // paper shows what the window shows
  if (only_if_open && !window_ && !(open_ && add)) return kOk;
  return replay(path, add, file_.is_open() && !no_restore, offset);
}

int Engine::replay(std::string_view path, bool add, bool keeps_state, std::optional<Point> offset) {
  if (path.empty()) return kOk;
  if (add && file_.writes_to(path)) return kErrPlotBeingWritten;
  Reader reader;
  if (const int error = reader.open(path)) return error;
  const std::optional<Painter> saved =
      keeps_state && open_ ? std::optional(painter_) : std::nullopt;

  detached_ = !add;
  if (offset) SetOffsets(offset->x, offset->y);
  int result = replay_lines(reader);
  detached_ = false;

  if (result == kErrSyntax) {
    bad_line_ = reader.line_number();
    std::printf("%s, line %d, is no plot command: %s\n", std::string(path).c_str(), bad_line_,
                std::string(reader.line()).c_str());
  }
  if (result == kOk && add && !file_.is_open()) {
    result = open_file(path, true);
    if (!reader.line().empty() && !reader.line().ends_with('\n')) file_.write(EmptyLine());
  }
  // Where the window goes on in a scale that the file hasn't seen, this writes it.
  const bool file_fell_behind = !add && file_.is_open();
  if (open_ && (saved || file_fell_behind)) RestorePlotState(saved.value_or(painter_));
  return result;
}

int Engine::replay_lines(Reader& reader) {
  for (Command command;;) {
    int result = reader.next(command);
    if (result == kErrEndOfFile) return kOk;
    if (result != kOk) return result;
    const auto* window = std::get_if<Window>(&command);
    result = window ? replay_window(*window) : draw(std::move(command));
    if (result != kOk) return result;
  }
}

int Engine::replay_window(const Window& window) {
  if (window_ || (open_ && !detached_)) return painter_.paint(window), kOk;
  const int error = check({window});
  if (error == kOk) start({window});
  return error == kErrArgumentsNeeded ? kErrSyntax : error;
}

// Step by step, so that the plot file gets the same lines and goes on as the window does.
void Engine::RestorePlotState(const Painter& saved) {
  const Transform& transform = saved.transform;
  painter_.transform.unit = transform.unit;
  ScalePlot(1, 1);
  SetOffsets(0, 0);
  SetDataOffsets(0, 0);
  put(saved.clip);
  ScalePlot(transform.scale.x, transform.scale.y);
  SetOffsets(transform.offset.x, transform.offset.y);
  SetDataOffsets(transform.data_offset.x, transform.data_offset.y);
  put(PixelScale{1, 1});
  SetColor(saved.pen.colour);
  SetLineWidth(saved.pen.width);
  SetLineStyle(saved.pen.dashes);
  LoadSetFont(saved.pen.font.empty() ? kUsualFont : saved.pen.font);
  MoveTo(saved.position.x, saved.position.y);
}

}  // namespace qt7::plot
