// A drawing as the text of a DXF file.
#include <algorithm>
#include <charconv>

#include "xeq/dxf/drawing.h"
#include "xeq/translate/entity_frame.h"

namespace qt7::dxf {
namespace {

constexpr double kTextHeight = 1;

class Groups {
 public:
  void put(int code, std::string_view value) {
    const std::string number = std::to_string(code);
    text_.append(3 - number.size(), ' ').append(number).append("\n").append(value).append("\n");
  }
  void put(int code, int value) { put(code, std::to_string(value)); }
  void put(int code, double value) {
    char digits[32];
    put(code, {digits, std::to_chars(digits, std::end(digits), value + 0.0).ptr});
  }
  void put(int code, const Vec3& point) {
    for (int axis = 0; axis < 3; ++axis) put(code + 10 * axis, point[axis]);
  }
  // Readers refuse these signs in a name.
  void put_name(int code, std::string name) {
    constexpr std::string_view kRefused = "<>/*`";
    std::ranges::replace_if(
        name, [&](char c) { return kRefused.find(c) != kRefused.npos; }, '_');
    if (!name.empty()) put(code, name);
  }
  void section(std::string_view name, auto put_contents) {
    put(0, "SECTION");
    put(2, name);
    put_contents();
    put(0, "ENDSEC");
  }
  std::string text() && { return std::move(text_); }

 private:
  std::string text_;
};

void put_values(Groups& out, const LineType& entry) {
  out.put(3, entry.description);
  out.put(72, entry.alignment);
  out.put(73, 2);  // a dash and a gap
  out.put(40, entry.pattern_length);
  out.put(49, entry.pattern_length / 2);
  out.put(49, -entry.pattern_length / 2);
}

void put_values(Groups& out, const Layer& entry) {
  out.put(62, entry.colour);
  out.put_name(6, entry.line_type.empty() ? "CONTINUOUS" : entry.line_type);
}

void put_values(Groups& out, const TextStyle& entry) {
  out.put(40, entry.height);
  out.put(41, entry.width_factor);
  out.put(50, entry.oblique_deg);
  out.put(3, entry.font_file);
}

void put_table(Groups& out, std::string_view kind, const auto& entries) {
  out.put(0, "TABLE");
  out.put(2, kind);
  out.put(70, static_cast<int>(entries.size()));
  for (const auto& entry : entries) {
    out.put(0, kind);
    out.put_name(2, entry.name);
    out.put(70, entry.flags);
    put_values(out, entry);
  }
  out.put(0, "ENDTAB");
}

void begin_entity(Groups& out, std::string_view kind, const Entity& entity) {
  out.put(0, kind);
  out.put_name(8, entity.layer);
  out.put_name(6, entity.line_type);
  if (entity.colour != kColourByLayer) out.put(62, entity.colour);
}

void put_round(Groups& out, const Entity& entity) {
  begin_entity(out, entity.type == Type::kArc ? "ARC" : "CIRCLE", entity);
  const EntityFrame frame(entity.extrusion);
  out.put(10, frame.from_world(entity.point));
  out.put(40, entity.radius);
  if (entity.type == Type::kArc) {
    out.put(50, entity.start_deg);
    out.put(51, entity.end_deg);
  }
  out.put(210, frame.normal());
}

void put_polyline(Groups& out, const Entity& entity) {
  begin_entity(out, "POLYLINE", entity);
  out.put(66, 1);  // vertices follow
  out.put(10, Vec3());
  out.put(70, kInSpace);
  for (const Vertex& vertex : entity.vertices) {
    begin_entity(out, "VERTEX", entity);
    out.put(10, vertex.point);
    out.put(70, kVertexInSpace);
  }
  begin_entity(out, "SEQEND", entity);
}

void put_entity(Groups& out, const Entity& entity) {
  switch (entity.type) {
    case Type::kPoint:
      begin_entity(out, "POINT", entity);
      return out.put(10, entity.point);
    case Type::kLine:
    case Type::k3dLine:  // which today's readers ignore
      begin_entity(out, "LINE", entity);
      out.put(10, entity.point);
      return out.put(11, entity.end);
    case Type::kCircle:
    case Type::kArc:
      return put_round(out, entity);
    case Type::kPolyline:
      return put_polyline(out, entity);
    case Type::kText:
      begin_entity(out, "TEXT", entity);
      out.put(10, entity.point);
      out.put(40, kTextHeight);
      out.put(1, entity.text);
      return out.put_name(7, entity.style);
  }
}

void put_block(Groups& out, const Block& block) {
  const std::string layer = block.layer.empty() ? "0" : block.layer;
  out.put(0, "BLOCK");
  out.put_name(8, layer);
  out.put_name(2, block.name);
  out.put(70, block.flags);
  out.put(10, block.base);
  for (const Entity& entity : block.entities) put_entity(out, entity);
  out.put(0, "ENDBLK");
  out.put_name(8, layer);
}

void put_tables_and_blocks(Groups& out, const Drawing& drawing) {
  out.section("TABLES", [&] {
    put_table(out, "LTYPE", drawing.line_types);
    put_table(out, "LAYER", drawing.layers);
    put_table(out, "STYLE", drawing.styles);
  });
  out.section("BLOCKS", [&] {
    for (const Block& block : drawing.blocks) put_block(out, block);
  });
}

void put_head(Groups& out, std::optional<bool> inches, const std::vector<std::string>& comments) {
  for (const std::string& comment : comments) out.put(999, comment);
  out.section("HEADER", [&] {
    if (!inches) return;
    out.put(9, "$INSUNITS");
    out.put(70, *inches ? kInches : kMillimetres);
  });
}

}  // namespace

std::string drawing_text(const std::vector<Vec3>& points, bool inches,
                         const std::vector<std::string>& comments) {
  Groups out;
  put_head(out, inches, comments);
  put_tables_and_blocks(out, {});
  out.section("ENTITIES", [&] {
    Entity entity;
    for (const Vec3& point : points) entity.point = point, put_entity(out, entity);
  });
  out.put(0, "EOF");
  return std::move(out).text();
}

std::string drawing_text(const Drawing& drawing, const std::vector<std::string>& comments) {
  Groups out;
  put_head(out, drawing.inches, comments);
  put_tables_and_blocks(out, drawing);
  out.section("ENTITIES", [&] {
    for (const Entity& entity : drawing.entities) put_entity(out, entity);
  });
  out.put(0, "EOF");
  return std::move(out).text();
}

}  // namespace qt7::dxf
