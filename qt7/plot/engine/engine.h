// One plot: what is drawn goes into its window, if it has one, and as a line into its plot file, if
// it has one. A plot for a printer has only the file.
#pragma once
#include <cstdint>
#include <set>

#include "qt7/plot/engine/devices.h"
#include "qt7/plot/engine/plot_screen.h"
#include "qt7/plot/language/painter.h"
#include "qt7/plot/language/plot_file.h"

namespace qt7::plot {

struct Opening {
  Window window;
  int device = kScreenDevice;  // any other: no window
  std::string file = {};       // empty: none is written
  WindowStyle style = {};
};

enum class KeepState { kNever = 0, kAlways = 1, kWithFile = 2 };  // around a replay

class Engine {
 public:
  // Lines reach the file while WritePLOTtoMETA is 1.
  Engine(PlotScreen& screen, int32_t& WritePLOTtoMETA)
      : screen_(screen), writing_(WritePLOTtoMETA) {}
  ~Engine();

  // Closes a plot for a printer that is still open. Touches no file unless it succeeds; else
  // kErrOpenAlready (a window), kErrArgumentsNeeded (the size), kErrNotOpen (no display), kErrOpen.
  [[nodiscard]] int open(const Opening& opening);
  // A window that waits does so first, unless at_once. 0, what ended that wait, or kErrWrite when a
  // line of the file was lost.
  [[nodiscard]] int close(bool at_once);
  bool is_open() const { return open_; }
  bool IsInitialized() const { return window_ != nullptr; }  // with a window
  std::shared_ptr<PlotWindow> window() const { return window_; }

  // kErrArgumentsNeeded, and nothing happens, for numbers that the plot language can't hold.
  [[nodiscard]] int draw(Command command);

  // The same by name. They leave out what the language can't hold.
  void MoveTo(double x, double y) { put(Move{x, y}); }
  void LineTo(double x, double y) { put(Line{x, y}); }
  void DrawString(double x, double y, std::string text) { put(Text{x, y, std::move(text)}); }
  void DrawArc2(double x, double y, double radius, double start, double extent, int fill) {
    put(Arc{x, y, radius, start, extent, fill});
  }
  void DrawEllipse(const Ellipse& ellipse) { put(ellipse); }
  void DrawParabola(const EntityArc& arc) { put(arc); }
  void DrawRectangle(const Box& box) { put(box); }
  void Circle(double x, double y, double radius, int dashes);
  void Symbol(const Marker& marker) { put(marker); }
  void FSymbol(int type, double x, double y);  // a small marker, written as its strokes
  void SetColor(int colour) { put(Colour{colour}); }
  void SetLineStyle(int dashes) { put(LineStyle{dashes}); }
  void SetLineWidth(int dots) { put(LineWidth{dots}); }
  void LoadSetFont(std::string name) { put(Font{std::move(name)}); }
  void ScalePlot(double x, double y) { put(Scale{x, y}); }
  void SetOffsets(double x, double y) { put(Offset{x, y}); }
  void SetDataOffsets(double x, double y) { put(DataOffset{x, y}); }
  // The file learns of these only when something is drawn into it with them.
  void SetColorNoWrite(int colour);
  void SetLineStyleNoWrite(int dashes) { painter_.paint(LineStyle{dashes}); }

  // Later drawing has the range spread over the area and shows only there. Colours below 1: none.
  [[nodiscard]] int ViewPort(const Clip& area, const ScaleToRange& range, int fill_colour,
                             int outline_colour);

  // In the window only.
  void ClearDrawArea();                   // with the current colour
  void DrawCursor(const Marker& marker);  // takes the last one away; types 0 and -8 do only that
  void show(std::span<const Command> shape, int colour, int dashes);  // the pen stays as it is
  void CadPlotDrawState(bool shown);
  void MovePlotWindow(double x, double y);  // -1, -1 parks it
  // A size of -1: the window's. 0, kErrNotOpen or kErrWrite.
  [[nodiscard]] int WriteBitmap(std::string_view path, double x, double y, double width,
                                double height);

  // Replays a plot file; its WINDOW line opens a window where none is open. With `add` its lines go
  // into the plot file too, and without a plot file it becomes that. 0, kErrOpen, kErrRead,
  // kErrSyntax (see bad_line), kErrPlotBeingWritten, or as for open.
  [[nodiscard]] int PlotFile(std::string_view path, bool add, bool only_if_open, KeepState keep);
  [[nodiscard]] int PlotFileAdd(std::string_view path, bool add, bool only_if_open, bool no_restore,
                                Point offset);
  int bad_line() const { return bad_line_; }

  // The record of what the CAD view draws, in place of the plot file. Switches writing on.
  [[nodiscard]] int CadOpenPlot(std::string_view path, bool append);
  [[nodiscard]] int CadClosePlot();
  [[nodiscard]] int CadCopyPlot(std::string_view path);
  const std::string& CadGetPlotName() const { return cad_file_; }

  const Writer& file() const { return file_; }
  bool lost_lines_of(std::string_view path) const;  // such a file must not be printed

  struct Settings {
    Window window = {kMillimetres, 0, 0, 0, 0};  // as it was opened
    int device = kScreenDevice;
    PrinterFills printer_fills = {0, 1, 1};
    ScreenFills screen_fills = {0, 0, 0};
    Point data_maximum;  // of the last view port
    Pointer pointer;
  };
  const Settings& settings() const { return settings_; }
  void SetPlotCursorType(const Pointer& pointer) { settings_.pointer = pointer; }
  const Painter& state() const { return painter_; }  // transform, pen, position, clip
  Point display_size() const { return screen_.display_size().value_or(kSmallestDisplay); }

 private:
  void put(Command command) { static_cast<void>(draw(std::move(command))); }
  bool writes() const { return writing_ == 1 && !detached_; }
  bool complete(Command& command);
  void paint(const Command& command);
  DotBox whole_picture() const { return {0, 0, painter_.range_size.x, painter_.range_size.y}; }

  [[nodiscard]] int check(const Opening& opening) const;
  Transform transform_for(const Opening& opening) const;
  void start(const Opening& opening);
  void reset();
  void write_header();
  void write_unit();
  [[nodiscard]] int open_file(std::string_view path, bool append);
  [[nodiscard]] int close_file();

  [[nodiscard]] int replay(std::string_view path, bool add, bool keeps_state,
                           std::optional<Point> offset);
  [[nodiscard]] int replay_lines(Reader& reader);
  [[nodiscard]] int replay_window(const Window& window);
  void RestorePlotState(const Painter& saved);

  PlotScreen& screen_;
  int32_t& writing_;
  bool open_ = false, closing_ = false, waits_ = false;
  std::shared_ptr<PlotWindow> window_;
  Painter painter_;
  Settings settings_;
  struct Cursor {
    Marker marker;
    Painter painter;  // as it was drawn, so that it goes without a trace
  };
  std::optional<Cursor> cursor_;

  Writer file_;
  int file_unit_ = kMillimetres;  // in which its reader takes the next line
  bool detached_ = false;         // during a replay that is not added to the file
  std::set<std::string, std::less<>> damaged_files_;
  std::string cad_file_ = "/u/tmp/cadplot";
  int bad_line_ = 0;
};

}  // namespace qt7::plot
