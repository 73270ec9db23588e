// The commands of the plot language, one record each. A plot file holds one of them per line.
// Lengths are in the plot's unit, angles in degrees, counter-clockwise from the x axis.
#pragma once
#include <string>
#include <variant>

namespace qt7::plot {

enum Unit : int { kMillimetres = 0, kInches = 1, kPixels = 2 };  // in pixels y grows downwards
enum Dashes : int { kSolid = 0, kShortDashes = 1, kLongDashes = 2 };
enum MarkerType : int { kDot = 1, kCaret, kVee, kDiagonalCross, kStar, kCross, kSquare, kDisc };
enum View : int { kViewYZ = 0, kViewZX = 1, kViewXY = 2 };

inline constexpr int kLanguageVersion = 2;
inline constexpr int kUsualFill = -1;       // as the plot's set-up says; in a set-up: as it is
inline constexpr double kUsualSize = -1.0;  // of a marker
inline constexpr char kUsualFont[] = "9x15";

// clang-format off
struct Version      { int number; };
struct Window       { int unit; double x, y, width, height; };
struct PrinterFills { int box, circle, arc; };
struct ScreenFills  { int box, circle, arc; };

struct Colour    { int number; };
struct LineStyle { int dashes; };
struct LineWidth { int dots; };
struct FillType  { int type; };  // can be written, but no reader knows it
struct Font      { std::string name; };

struct Move      { double x, y; };
struct Line      { double x, y; };
struct Arc       { double x, y, radius, start, extent; int fill; };
struct WholeArc  { double x, y, radius; int start, extent, fill; };
struct Ellipse   { double x, y, width, height, start, extent; int fill; };  // around x, y
// An arc in the system of the normal i, j, k, seen in a view plane.
struct EntityArc { double x, y, z, radius, start, end, i, j, k; int view; };
struct Box       { double x, y, width, height; int fill; };
struct ViewBox   { double x, y, width, height; int fill; };
struct Text      { double x, y; std::string text; };  // where its base line starts
struct Marker    { int type; double x, y; int follows_scale; double width, height; };
struct Bitmap    { double x, y; int foreground, background; std::string file; };
struct Warp      { double x, y; int seconds; };  // moves the mouse pointer, then pauses

struct ScaleToRange { double x0, x1, y0, y1; };
struct Scale        { double x, y; };
struct PixelScale   { double x, y; };  // recorded, without effect
struct Offset       { double x, y; };  // added after scaling
struct DataOffset   { double x, y; };  // taken off before scaling
struct Clip         { double x, y, width, height; };
// clang-format on

using EmptyLine = std::monostate;

using Command = std::variant<EmptyLine, Version, Window, PrinterFills, ScreenFills, Colour,
                             LineStyle, LineWidth, FillType, Font, Move, Line, Arc, WholeArc,
                             Ellipse, EntityArc, Box, ViewBox, Text, Marker, Bitmap, Warp,
                             ScaleToRange, Scale, PixelScale, Offset, DataOffset, Clip>;

// What is drawn with. A plot starts with these values.
struct Pen {
  int colour = 2;
  int dashes = kSolid;
  int width = 1;
  std::string font;  // empty: none chosen yet
};

}  // namespace qt7::plot
