// The statements of a CAD model become a drawing. Comments that begin with "DXF:" bring back some
// of what the statements can't hold.
#include <algorithm>
#include <cstdio>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "xeq/dxf/colours.h"
#include "xeq/dxf/conversions.h"
#include "xeq/dxf/drawing.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/program_reader.h"
#include "xeq/translate/reply.h"
#include "xeq/translate/text_lines.h"

namespace qt7::dxf {
namespace {

constexpr std::size_t kLongestFontFile = 39;

// A label can't begin with a digit, so such a name has got "XX" in front.
std::string ChangeName(std::string_view name) {
  const bool marked = name.size() > 2 && name.starts_with("XX") && name[2] >= '0' && name[2] <= '9';
  return std::string(name.substr(marked ? 2 : 0));
}

// A second definition takes the place of the first, as it does in the model.
template <typename Entry>
void add_entry(std::vector<Entry>& table, Entry entry) {
  const auto old = std::ranges::find(table, entry.name, &Entry::name);
  if (old == table.end())
    table.push_back(std::move(entry));
  else
    *old = std::move(entry);
}

// The entities of one CAD feature.
class Shapes {
 public:
  Shapes(const Statement& statement, const Entity& common, bool in_block)
      : s_(statement), common_(common), in_block_(in_block) {}

  // False when the statement is none that a drawing can show.
  bool make();
  Entities made;

 private:
  Entity& add(Type type, const Vec3& point) {
    Entity& entity = made.emplace_back(common_);
    entity.type = type;
    entity.point = point;
    return entity;
  }
  void add_line(const Vec3& from, const Vec3& to) { add(Type::kLine, from).end = to; }
  void add_ring(const Vec3& centre, double diameter, const Vec3& normal, int angle_slot);
  void add_two_rings(const Vec3& second_centre, double second_diameter, const Vec3& axis,
                     int angle_slot);

  const Statement& s_;
  const Entity& common_;
  bool in_block_;
};

void Shapes::add_ring(const Vec3& centre, double diameter, const Vec3& normal, int angle_slot) {
  Entity& ring = add(s_.is_partial(angle_slot) ? Type::kArc : Type::kCircle, centre);
  ring.radius = diameter / 2;
  ring.extrusion = normal;
  ring.start_deg = s_.number(angle_slot), ring.end_deg = s_.number(angle_slot + 1);
}

void Shapes::add_two_rings(const Vec3& second_centre, double second_diameter, const Vec3& axis,
                           int angle_slot) {
  add_ring(s_.point(4), s_.length(7), axis, angle_slot);
  add_ring(second_centre, second_diameter, axis, angle_slot);
  if (!in_block_) add_line(s_.point(4), second_centre);
}

bool Shapes::make() {
  switch (s_.code()) {
    case op::kCadPoint:
      add(Type::kPoint, s_.point(4));
      break;
    case op::kCadPointv:
    case op::kCadLinev:
    case op::kCadPlanev:
      add(Type::kPoint, s_.point(4));
      add_line(s_.point(4), s_.point(4) + s_.vector(7));
      break;
    case op::kCadLine2pts:
      add_line(s_.point(4), s_.point(7));
      break;
    case op::kCadText:
      add(Type::kText, s_.point(4)).text = s_.text(7);
      made.back().style = ChangeName(s_.word(kCadStyle));
      break;
    case op::kCadPolyline:
      if (const std::vector<Vec3> points = s_.point_file(4); !points.empty())
        for (Entity& polyline = add(Type::kPolyline, {}); const Vec3& point : points)
          polyline.vertices.push_back({point});
      break;
    case op::kCadArcv:
      add_ring(s_.point(4), s_.length(7), s_.vector(8), 11);
      break;
    case op::kCadCone2pts:  // its axis points away from the larger end
      add_two_rings(s_.point(8), s_.length(11),
                    (s_.length(7) > s_.length(11) ? 1 : -1) * (s_.point(8) - s_.point(4)), 12);
      break;
    case op::kCadCylv: {
      Vec3 axis = s_.vector(8);
      normalise(axis);
      add_two_rings(s_.point(4) + s_.length(11) * axis, s_.length(7), axis, 12);
      break;
    }
    case op::kCadCyl2pts:
      add_two_rings(s_.point(8), s_.length(7), s_.point(8) - s_.point(4), 11);
      break;
    case op::kCadSphere:
      if (in_block_)
        add_ring(s_.point(4), s_.length(7), {0, 0, 1}, 8);
      else
        add(Type::kPoint, s_.point(4));
      break;
    default:
      return false;
  }
  return true;
}

class ModelReader {
 public:
  void ProcessCommand(const Statement& statement);
  Drawing drawing;

 private:
  std::vector<std::string_view> comment_fields(std::string_view mark, std::size_t count) const;
  LineType line_type(const Statement& statement) const;
  TextStyle text_style(const Statement& statement) const;
  Layer layer(const Statement& statement) const;
  void open_block(const Statement& statement);
  void take_feature(const Statement& statement);

  std::string comment_;  // it serves all statements up to the next
  Block* block_ = nullptr;
  Entities pending_;  // after the first block, a feature waits for its CAD/LINK
};

// None unless the comment is of this kind and has that many.
std::vector<std::string_view> ModelReader::comment_fields(std::string_view mark,
                                                          std::size_t count) const {
  std::string_view rest = comment_;
  if (take_word(rest, " ") != mark) return {};
  std::vector<std::string_view> fields;
  for (std::string_view word; !(word = take_word(rest, " ")).empty();) fields.push_back(word);
  if (fields.size() != count) fields.clear();
  return fields;
}

LineType ModelReader::line_type(const Statement& statement) const {
  LineType type;
  type.name = statement.label();
  type.description = statement.word(0);
  if (const auto fields = comment_fields("DXF:LT", 6); !fields.empty()) {
    type.alignment = leading_integer(fields[3]);
    type.pattern_length = parse_number(fields[5]).value_or(0);
  }
  return type;
}

TextStyle ModelReader::text_style(const Statement& statement) const {
  TextStyle style;
  style.name = ChangeName(statement.label());
  if (const auto fields = comment_fields("DXF:ST", 10); !fields.empty()) {
    style.flags = leading_integer(fields[2]);
    style.height = parse_number(fields[4]).value_or(0);
    style.width_factor = parse_number(fields[5]).value_or(1);
    style.oblique_deg = parse_number(fields[6]).value_or(0);
    if (fields[8] != "?") style.font_file = fields[8].substr(0, kLongestFontFile);
  }
  return style;
}

Layer ModelReader::layer(const Statement& statement) const {
  Layer layer;
  layer.name = ChangeName(statement.label());
  layer.line_type = statement.word(0);
  if (statement.given(2)) layer.colour = ChangeColor(statement.word(2));
  if (const auto fields = comment_fields("DXF:LA", 5); !fields.empty())
    layer.flags = leading_integer(fields[2]);
  return layer;
}

void ModelReader::open_block(const Statement& statement) {
  Block block;
  block.name = statement.label();
  block.layer = ChangeName(statement.word(0));
  block.base = statement.unit() * statement.vector(1);
  const auto old = std::ranges::find(drawing.blocks, block.name, &Block::name);
  block_ = old == drawing.blocks.end() ? &drawing.blocks.emplace_back(std::move(block)) : &*old;
}

void ModelReader::take_feature(const Statement& statement) {
  Entity common;
  if (statement.given(kCadLayer)) common.layer = ChangeName(statement.word(kCadLayer));
  if (statement.given(kCadColour)) common.colour = ChangeColor(statement.word(kCadColour));
  if (const auto fields = comment_fields("DXF:EN", 9); !fields.empty() && fields[3] != "0")
    common.line_type = fields[3];
  Shapes shapes(statement, common, block_ != nullptr);
  if (!shapes.make()) return;
  if (block_)
    pending_ = std::move(shapes.made);
  else
    std::ranges::move(shapes.made, std::back_inserter(drawing.entities));
}

void ModelReader::ProcessCommand(const Statement& statement) {
  switch (statement.code()) {
    case op::kCadtableLine:
      add_entry(drawing.line_types, line_type(statement));
      break;
    case op::kCadtableText:
      add_entry(drawing.styles, text_style(statement));
      break;
    case op::kCadtableLayer:
      add_entry(drawing.layers, layer(statement));
      break;
    case op::kCadtableBlock:
      open_block(statement);
      break;
    case op::kCadmanComment:
      comment_ = statement.text(0);
      break;
    case op::kCadLink:
      for (Entity& entity : std::exchange(pending_, {}))
        block_->entities.push_back(std::move(entity));
      break;
    default:
      take_feature(statement);
  }
}

void warn_of_empty_parts(const Drawing& drawing) {
  const std::pair<const char*, bool> parts[] = {{"ltypes", drawing.line_types.empty()},
                                                {"layers", drawing.layers.empty()},
                                                {"styles", drawing.styles.empty()},
                                                {"blocks", drawing.blocks.empty()},
                                                {"entities", drawing.entities.empty()}};
  for (const auto& [name, empty] : parts)
    if (empty) std::printf("WARNING: there are no %s to write!\n", name);
}

}  // namespace

int LLFToDXF(const TranslatorOptions& options, const ConversionPaths& paths) {
  const std::vector<std::string> head = origin_comments(paths.drawing, paths.other);
  ModelReader model;
  if (const int bad =
          read_model(paths.other, model.drawing.inches, [&](const Statement& statement) {
            model.ProcessCommand(statement);
            return kOk;
          }))
    return bad;
  if (!model.drawing.inches && options.has_units) model.drawing.inches = options.ScanUnits != 0;
  warn_of_empty_parts(model.drawing);
  const int count = static_cast<int>(model.drawing.entities.size());
  const int written = write_output(
      paths.drawing, drawing_text(model.drawing, head), paths.other, "Could not open DXF file ",
      format_text("Error writing DXF file %s:%d", options.DXFName.c_str(), count));
  return written == kOk ? count : written;
}

}  // namespace qt7::dxf
