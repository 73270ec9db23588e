// A DXF file is a row of groups, two lines each: a code and a value. Code 0 begins a record.
#include <algorithm>
#include <charconv>
#include <climits>
#include <cstdio>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "xeq/dxf/drawing.h"
#include "xeq/translate/entity_frame.h"
#include "xeq/translate/reply.h"
#include "xeq/translate/text_lines.h"

namespace qt7::dxf {
namespace {

constexpr int kComment = 999;

struct Group {
  int code;
  int line;  // of the value
  std::string_view value;
};

std::string_view trimmed(std::string_view text) { return StripTrailing(StripLeading(text)); }

// The Latin-1 letter for a Unicode character, or for what is drawn like it; 0: none.
char latin1_letter(unsigned character) {
  constexpr std::pair<unsigned, char> kAlike[] = {
      {0x2205, '\xd8'}, {0x2300, '\xd8'}, {0x3bc, '\xb5'}, {0x2013, '-'}, {0x2014, '-'},
      {0x2212, '-'},    {0x2018, '\''},   {0x2019, '\''},  {0x201c, '"'}, {0x201d, '"'}};
  if (character >= 0x80 && character < 0x100) return static_cast<char>(character);
  const auto row = std::ranges::find(kAlike, character, [](auto& r) { return r.first; });
  return row == std::end(kAlike) ? 0 : row->second;
}

// Newer drawings spell it with two or three bytes, which make no sense in Latin-1 itself, and older
// ones write \U+00B0. 0: the text doesn't begin so.
std::size_t take_character(std::string_view text, unsigned& character) {
  constexpr std::string_view kEscape = "\\U+";
  if (text.starts_with(kEscape)) {
    const std::string_view digits = text.substr(kEscape.size(), 4);
    const auto [end, error] =
        std::from_chars(digits.data(), digits.data() + digits.size(), character, 16);
    return error == std::errc() && end == digits.data() + 4 ? kEscape.size() + 4 : 0;
  }
  const unsigned char first = text[0];
  const std::size_t bytes = (first & 0xe0) == 0xc0 ? 2 : (first & 0xf0) == 0xe0 ? 3 : 0;
  if (bytes == 0 || text.size() < bytes) return 0;
  character = first & (bytes == 2 ? 0x1f : 0x0f);
  for (const unsigned char byte : text.substr(1, bytes - 1)) {
    if ((byte & 0xc0) != 0x80) return 0;
    character = character << 6 | (byte & 0x3f);
  }
  return bytes;
}

std::string in_latin1(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    unsigned character = 0;
    const std::size_t length = take_character(text, character);
    const char letter = length > 0 ? latin1_letter(character) : 0;
    plain += letter ? letter : text[0];
    text.remove_prefix(letter ? length : 1);
  }
  return plain;
}

// Hands out one record after the other. The first fault ends the reading.
class Records {
 public:
  explicit Records(std::string_view text) : lines_(text) { read_groups(); }

  // False after the last record, and after a fault.
  bool next() {
    if (!following_ || !fault_.empty()) return false;
    kind_ = *following_;
    groups_.clear();
    following_.reset();
    if (kind_ != "EOF") read_groups();
    return fault_.empty();
  }
  std::string_view kind() const { return kind_; }
  bool are_ours() const { return are_ours_; }
  const std::vector<Group>& groups() const { return groups_; }

  // Each leaves the value as it is when the record has no such group.
  void get(int code, std::string& text) const {
    if (const Group* group = find(code))
      text = in_latin1(code == 1 ? group->value : trimmed(group->value));
  }
  void get(int code, double& value) {
    if (const Group* group = find(code)) value = number(*group);
  }
  void get(int code, int& value) {
    if (const Group* group = find(code))
      value = static_cast<int>(std::clamp<double>(number(*group), -INT_MAX, INT_MAX));
  }
  void get(int code, Vec3& point) {
    for (int axis = 0; axis < 3; ++axis) get(code + 10 * axis, point[axis]);
  }
  double number(const Group& group) {
    const std::optional<double> value = parse_number(group.value);
    if (!value) refuse("not a number", group.line);
    return value.value_or(0);
  }

  void refuse(const char* what, int line = 0) {
    if (fault_.empty()) fault_ = format_text(", line %d: %s", line ? line : lines_.number(), what);
  }
  const std::string& fault() const { return fault_; }

 private:
  const Group* find(int code) const {
    const auto found = std::ranges::find(groups_, code, &Group::code);
    return found == groups_.end() ? nullptr : &*found;
  }

  // Up to the beginning of the next record.
  void read_groups() {
    std::string_view code_line, value;
    while (lines_.next(code_line) && lines_.next(value)) {
      const std::optional<long long> code = parse_integer(code_line);
      if (!code || *code < SHRT_MIN || *code > SHRT_MAX)
        return refuse("not a group code", lines_.number() - 1);
      if (*code == 0) return void(following_ = trimmed(value));
      if (*code != kComment)
        groups_.push_back({static_cast<int>(*code), lines_.number(), value});
      else
        are_ours_ = are_ours_ || value.starts_with(kOurMark);
    }
  }

  TextLines lines_;
  std::string_view kind_;
  std::optional<std::string_view> following_;
  std::vector<Group> groups_;
  bool are_ours_ = false;
  std::string fault_;
};

// Our drawings name nothing but their unit. Others often name that of the template that they were
// drawn on.
void read_unit(Records& header, Drawing& drawing) {
  std::string variable;
  int code = 0;
  header.get(9, variable);
  if (!header.are_ours() || variable != "$INSUNITS") return;
  header.get(70, code);
  if (code == kInches || code == kMillimetres) drawing.inches = code == kInches;
}

void read_table_entry(Records& record, Drawing& drawing) {
  if (record.kind() == "LTYPE") {
    LineType& entry = drawing.line_types.emplace_back();
    record.get(2, entry.name);
    record.get(3, entry.description);
    record.get(70, entry.flags);
    record.get(72, entry.alignment);
    record.get(73, entry.dashes);
    record.get(40, entry.pattern_length);
  } else if (record.kind() == "LAYER") {
    Layer& entry = drawing.layers.emplace_back();
    record.get(2, entry.name);
    record.get(6, entry.line_type);
    record.get(70, entry.flags);
    record.get(62, entry.colour);
  } else if (record.kind() == "STYLE") {
    TextStyle& entry = drawing.styles.emplace_back();
    record.get(2, entry.name);
    record.get(3, entry.font_file);
    record.get(4, entry.big_font_file);
    record.get(70, entry.flags);
    record.get(71, entry.generation);
    record.get(40, entry.height);
    record.get(41, entry.width_factor);
    record.get(42, entry.last_height);
    record.get(50, entry.oblique_deg);
  }
}

Block read_block_head(Records& record) {
  Block block;
  record.get(2, block.name);
  record.get(3, block.other_name);
  record.get(8, block.layer);
  record.get(70, block.flags);
  record.get(10, block.base);
  return block;
}

Entity read_common_groups(Records& record, Type type) {
  Entity entity;
  entity.type = type;
  record.get(5, entity.handle);
  record.get(8, entity.layer);
  if (entity.layer.empty()) entity.layer = "0";
  record.get(6, entity.line_type);
  if (upper(entity.line_type) == "BYLAYER") entity.line_type.clear();
  record.get(62, entity.colour);
  record.get(39, entity.thickness);
  record.get(210, entity.extrusion);
  if (length(entity.extrusion) < D_EN12) entity.extrusion = {0, 0, 1};
  record.get(10, entity.point);
  return entity;
}

// A light polyline holds its vertices itself; each begins with its x.
void read_light_vertices(Records& record, Entity& polyline) {
  double elevation = 0;
  record.get(38, elevation);
  std::vector<Vertex>& vertices = polyline.vertices;
  for (const Group& group : record.groups()) {
    if (group.code == 10) vertices.push_back({{record.number(group), 0, elevation}});
    if (group.code == 20 && !vertices.empty()) vertices.back().point[1] = record.number(group);
    if (group.code == 42 && !vertices.empty()) vertices.back().bulge = record.number(group);
  }
  const EntityFrame frame(polyline.extrusion);
  for (Vertex& vertex : vertices) vertex.point = frame.to_world(vertex.point);
}

void read_vertex(Records& record, Entity& polyline) {
  Vertex vertex;
  record.get(10, vertex.point);
  record.get(70, vertex.flags);
  if (vertex.flags & kSplineFrame) return;  // it stands beside the curve
  // The other records of such a mesh are its faces.
  if ((polyline.flags & kFaceMesh) && !(vertex.flags & kMeshVertex)) return;
  if (!(polyline.flags & (kInSpace | kMesh | kFaceMesh))) {
    record.get(42, vertex.bulge);
    if (polyline.point[2] != 0) vertex.point[2] = polyline.point[2];  // its elevation
    vertex.point = EntityFrame(polyline.extrusion).to_world(vertex.point);
  }
  polyline.vertices.push_back(vertex);
}

std::optional<Entity> read_entity(Records& record) {
  constexpr std::pair<std::string_view, Type> kTypes[] = {
      {"POINT", Type::kPoint},       {"LINE", Type::kLine},
      {"3DLINE", Type::k3dLine},     {"CIRCLE", Type::kCircle},
      {"ARC", Type::kArc},           {"TEXT", Type::kText},
      {"POLYLINE", Type::kPolyline}, {"LWPOLYLINE", Type::kPolyline}};
  const auto row = std::ranges::find(kTypes, record.kind(), [](auto& r) { return r.first; });
  if (row == std::end(kTypes)) return {};
  int on_sheet = 0;  // the border and notes of a printed sheet, in its own coordinates
  record.get(67, on_sheet);
  if (on_sheet) return {};
  Entity entity = read_common_groups(record, row->second);
  switch (entity.type) {
    case Type::kPoint:
      break;
    case Type::kLine:
    case Type::k3dLine:
      record.get(11, entity.end);
      break;
    case Type::kArc:
      record.get(50, entity.start_deg);
      record.get(51, entity.end_deg);
      [[fallthrough]];
    case Type::kCircle:
      record.get(40, entity.radius);
      if (entity.radius <= 0) return {};
      entity.point = EntityFrame(entity.extrusion).to_world(entity.point);
      break;
    case Type::kText:
      record.get(1, entity.text);
      record.get(7, entity.style);
      entity.point = EntityFrame(entity.extrusion).to_world(entity.point);
      break;
    case Type::kPolyline:
      record.get(70, entity.flags);
      if (record.kind() == "LWPOLYLINE") read_light_vertices(record, entity);
      break;
  }
  return entity;
}

bool is_shape_left_out(Records& record) {
  constexpr std::string_view kKinds[] = {"SPLINE", "ELLIPSE", "INSERT", "REGION", "MLINE",
                                         "3DFACE", "3DSOLID", "BODY",   "SURFACE"};
  int on_sheet = 0;
  record.get(67, on_sheet);
  return !on_sheet && std::ranges::count(kKinds, record.kind()) > 0;
}

void read_section(Records& records, std::string_view name, Drawing& drawing) {
  Entities* list = name == "ENTITIES" ? &drawing.entities : nullptr;
  Entity* polyline = nullptr;  // whose vertices follow
  while (records.next()) {
    const std::string_view kind = records.kind();
    if (kind == "ENDSEC") return;
    if (kind == "SECTION" || kind == "EOF") break;
    if (kind != "VERTEX") polyline = nullptr;
    if (polyline) {
      read_vertex(records, *polyline);
    } else if (name == "TABLES") {
      read_table_entry(records, drawing);
    } else if (name == "BLOCKS" && kind == "BLOCK") {
      list = &drawing.blocks.emplace_back(read_block_head(records)).entities;
    } else if (name == "BLOCKS" && kind == "ENDBLK") {
      list = nullptr;
    } else if (std::optional<Entity> entity = list ? read_entity(records) : std::nullopt) {
      list->push_back(std::move(*entity));
      if (kind == "POLYLINE") polyline = &list->back();
    } else if (list == &drawing.entities && is_shape_left_out(records)) {
      ++drawing.left_out[std::string(kind)];
    }
  }
  records.refuse("cut off inside a section");
}

void read_sections(Records& records, Drawing& drawing) {
  bool complete = false;
  while (records.next()) {
    std::string name;
    if (records.kind() == "SECTION") {
      records.get(2, name);
      if (name == "HEADER") read_unit(records, drawing);
      read_section(records, name, drawing);
    }
    complete = complete || name == "ENTITIES" || records.kind() == "EOF";
  }
  if (!complete) records.refuse("ends before its entities");
}

}  // namespace

int read_drawing(const std::string& path, std::string_view refusal, Drawing& drawing) {
  const std::string message = std::string(refusal) + path;
  std::string text;
  if (read_file(path, text) != kOk) return failure(message + system_reason());
  constexpr std::size_t kHeadOfBinary = 32;  // which ends with a NUL
  if (text.find('\0') < kHeadOfBinary) return failure(message + ": it is binary");
  Records records(text);
  read_sections(records, drawing);
  if (!records.fault().empty()) return failure(message + records.fault());
  // Entries without a name stand for the symbols of line types.
  std::erase_if(drawing.styles, [](const TextStyle& style) { return style.name.empty(); });
  return kOk;
}

int read_drawing_in(bool inches, const std::string& path, std::string_view refusal,
                    Drawing& drawing) {
  if (const int bad = read_drawing(path, refusal, drawing)) return bad;
  if (drawing.inches.value_or(inches) == inches) return kOk;
  const double unit = inches ? 1 / kMmPerInch : kMmPerInch;
  for (Entity& entity : drawing.entities) {
    entity.point = unit * entity.point;
    entity.end = unit * entity.end;
    entity.radius *= unit;
    for (Vertex& vertex : entity.vertices) vertex.point = unit * vertex.point;
  }
  drawing.inches = inches;
  return kOk;
}

bool tell_left_out(const Drawing& drawing) {
  for (const auto& [kind, count] : drawing.left_out)
    std::printf("WARNING: %d %s\n", count, kind.c_str());
  return !drawing.left_out.empty();
}

}  // namespace qt7::dxf
