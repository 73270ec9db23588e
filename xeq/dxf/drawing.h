// What this system knows of a DXF drawing, and its file.
#pragma once
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::dxf {

// The numbers stand in the comments of a model.
enum class Type {
  kPoint = 1,
  kLine = 4,
  kCircle = 8,
  kArc = 16,
  kPolyline = 128,
  k3dLine = 256,
  kText = 1024
};

inline constexpr int kColourByLayer = 256;

enum PolylineFlag { kClosed = 1, kInSpace = 8, kMesh = 16, kClosedAcross = 32, kFaceMesh = 64 };
enum VertexFlag { kSplineFrame = 16, kVertexInSpace = 32, kMeshVertex = 64 };

struct Vertex {
  Vec3 point;
  double bulge = 0;  // the tangent of a quarter of the angle that the next side sweeps
  int flags = 0;
};

// All points are in world coordinates, whatever system the file gives them in.
struct Entity {
  Type type = Type::kPoint;
  int colour = kColourByLayer;
  std::string handle;
  std::string layer = "0";
  std::string line_type;  // empty: that of the layer
  double thickness = 0;
  Vec3 extrusion = {0, 0, 1};
  Vec3 point;  // also a line's start, a centre, the place of a text
  Vec3 end;
  double radius = 0;
  double start_deg = 0, end_deg = 0;  // around the extrusion, from the x axis of its system
  std::string text, style = "STANDARD";
  int flags = 0;
  std::vector<Vertex> vertices;

  bool is_closed() const { return flags & (kClosed | kClosedAcross); }
};
using Entities = std::deque<Entity>;

struct LineType {
  std::string name, description;
  int flags = 0, alignment = 'A', dashes = 0;
  double pattern_length = 0;
};

struct Layer {
  std::string name, line_type;
  int flags = 0;
  int colour = 7;  // negative: switched off
};

struct TextStyle {
  std::string name, font_file, big_font_file;
  int flags = 0, generation = 0;
  double height = 0, width_factor = 1, oblique_deg = 0, last_height = 0;
};

struct Block {
  std::string name, layer, other_name;
  int flags = 0;
  Vec3 base;
  Entities entities;
};

struct Drawing {
  std::vector<LineType> line_types;
  std::vector<TextStyle> styles;
  std::vector<Layer> layers;
  std::vector<Block> blocks;
  Entities entities;
  std::map<std::string, int> left_out = {};  // how many splines, blocks and the like weren't read
  std::optional<bool> inches = {};           // what the model says, or a drawing that we wrote
};

enum UnitCode { kInches = 1, kMillimetres = 4 };                    // of $INSUNITS
inline constexpr std::string_view kOurMark = "DXF CAD Translator";  // begins a comment

// Entities of other types, those of paper space, and arcs without a radius are passed over.
// kErrWithOwnText for a file that is missing or damaged: the message is `refusal`, the path, and
// what is wrong in which line.
[[nodiscard]] int read_drawing(const std::string& path, std::string_view refusal, Drawing& drawing);
// The same for callers that count in one unit: the entities of a drawing that says that it has the
// other one are converted.
[[nodiscard]] int read_drawing_in(bool inches, const std::string& path, std::string_view refusal,
                                  Drawing& drawing);
// One WARNING in the reply for each kind. Whether there was any.
bool tell_left_out(const Drawing& drawing);

// In the plain, old form of the format that every reader takes.
std::string drawing_text(const Drawing& drawing, const std::vector<std::string>& comments = {});
std::string drawing_text(const std::vector<Vec3>& points, bool inches,  // nothing but points
                         const std::vector<std::string>& comments);

}  // namespace qt7::dxf
