// A drawing becomes the statements of a CAD model. What a statement can't hold stands in a comment
// before it, for the way back.
#include <algorithm>
#include <cstdio>
#include <initializer_list>
#include <set>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/made_from.h"
#include "qt7/foundation/option_codes.h"
#include "xeq/dxf/colours.h"
#include "xeq/dxf/conversions.h"
#include "xeq/dxf/curves.h"
#include "xeq/dxf/labels.h"
#include "xeq/translate/model_text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/reply.h"

namespace qt7::dxf {
namespace {

using std::to_string;

constexpr int kColourByLayerInComment = 100;
constexpr std::size_t kLongestCommentWord = 39;
constexpr std::size_t kPointFileDigits = 3;
constexpr std::size_t kUsualBytesOfEntity = 200;

using Words = std::initializer_list<std::string_view>;

void append(std::string& text, Words words, std::string_view between = "") {
  for (const std::string_view& word : words) {
    if (&word != words.begin() && !between.empty()) text += between;
    text += word;
  }
}

std::string S0(double value) { return short_number(value); }

// Comments are read back word by word.
std::string comment_word(std::string_view text) {
  std::string word(text.empty() ? "?" : text.substr(0, kLongestCommentWord));
  std::ranges::replace(word, ' ', '_');
  return word;
}

const char* MapLTYPEdxf2qt7(std::string_view name) {
  if (name == "DASHED" || name == "HIDDEN") return "DASHED";
  return name == "DOTX2" || name == "DASHDOT" ? "DOTTED" : "SOLID";
}

class ModelWriter {
 public:
  ModelWriter(const TranslatorOptions& options, std::string head)
      : options_(options), text_(std::move(head)) {}

  int write(const Drawing& drawing, const ConversionPaths& paths);

 private:
  void reserve_names(const Drawing& drawing);
  void DumpTables(const Drawing& drawing);
  void put_layer(const Layer& layer);
  void put_block(const Block& block);
  // Both answer its label; empty when it has no statement.
  std::string WriteQT7Cmd(const Entity& entity);
  std::string put_polyline(const Entity& polyline);

  void put_comment(Words words);
  void put_table(std::string_view label, std::string_view word, Words arguments);
  // A statement is begun, gets its values, and is ended.
  void begin_entity(const Entity& entity, const std::string& label, std::string_view word);
  void add_value(std::string_view word) { append(line_, {", ", word}); }
  void add_value(double value) { add_value(argument(value, options_.DecRes)); }
  void add_value(const Vec3& point) {
    for (const double coordinate : point.v) add_value(coordinate);
  }
  void end_statement(const auto&... values) {
    (add_value(values), ...);
    put_line(line_ += '\n');
  }
  void put_line(std::string_view line);
  std::string argument(double value, int decimals);

  const char* colour_name(int number) const {
    return GetColorName(options_.FGColor > 0 ? options_.FGColor : number);
  }
  std::string label_if_named(const std::string& name) {
    return name.empty() ? "" : names_.label(name);
  }

  const TranslatorOptions& options_;
  ModelNames names_;
  Labels labels_;
  std::set<std::string> declared_layers_;
  std::string text_;
  std::string line_;  // the statement in the making
  bool numbers_fit_ = true;
  std::string too_large_;               // label of the first statement that can't hold its values
  std::vector<Output> outputs_ = {{}};  // the model, then its point files
  int status_ = kOk;
};

void ModelWriter::put_comment(Words words) {
  line_ = "DXF:";
  append(line_, words, " ");
  text_ += line_with_text("CADMAN/COMMENT; ", line_);
}

void ModelWriter::put_table(std::string_view label, std::string_view word, Words arguments) {
  line_.clear();
  append(line_, {label, " = CADTABLE/", word, "; "});
  append(line_, arguments, ", ");
  end_statement();
}

// What stands behind the longest line, CAD/READ takes for a statement of its own.
void ModelWriter::put_line(std::string_view line) {
  const bool fits = line.size() <= kLongestModelLine + 1 && numbers_fit_;
  if (!fits && too_large_.empty()) too_large_ = line.substr(0, line.find(' '));
  text_ += line;
}

std::string ModelWriter::argument(double value, int decimals) {
  std::string text = short_number(value, decimals);
  numbers_fit_ = numbers_fit_ && is_argument(text);
  return text;
}

void ModelWriter::reserve_names(const Drawing& drawing) {
  const auto reserve = [&](const auto& entries) {
    for (const auto& entry : entries) names_.reserve(entry.name);
  };
  reserve(drawing.layers), reserve(drawing.line_types), reserve(drawing.styles),
      reserve(drawing.blocks);
  for (const Entity& entity : drawing.entities) names_.reserve(entity.layer);
}

void ModelWriter::DumpTables(const Drawing& drawing) {
  if (!drawing.line_types.empty()) text_ += '\n';
  for (const LineType& type : drawing.line_types) {
    const std::string label = names_.label(type.name);
    put_comment({"LT 1", label, to_string(type.flags), to_string(type.alignment),
                 to_string(type.dashes), S0(type.pattern_length)});
    put_table(label, "LINE",
              {MapLTYPEdxf2qt7(type.name), "1", "POINT", "NO", short_number(1.5, options_.DecRes)});
  }
  if (!drawing.styles.empty()) text_ += '\n';
  for (const TextStyle& style : drawing.styles) {
    put_comment({"ST 3", names_.name(style.name), to_string(style.flags),
                 to_string(style.generation), S0(style.height), S0(style.width_factor),
                 S0(style.oblique_deg), S0(style.last_height), comment_word(style.font_file),
                 comment_word(style.big_font_file)});
    put_table(names_.label(style.name), "TEXT", {"\"F6X10\""});
  }
  if (!drawing.layers.empty()) text_ += '\n';
  for (const Layer& layer : drawing.layers) put_layer(layer);
  text_ += '\n';
}

void ModelWriter::put_layer(const Layer& layer) {
  const std::string label = names_.label(layer.name), line_type = label_if_named(layer.line_type);
  put_comment({"LA 2", names_.name(layer.name), to_string(layer.flags), comment_word(line_type),
               to_string(layer.colour)});
  put_table(label, "LAYER", {line_type, "", colour_name(layer.colour)});
  declared_layers_.insert(label);
}

void ModelWriter::begin_entity(const Entity& entity, const std::string& label,
                               std::string_view word) {
  const bool has_colour = entity.colour != kColourByLayer;
  const std::string line_type = label_if_named(entity.line_type);
  put_comment({"EN", to_string(static_cast<int>(entity.type)), comment_word(entity.handle),
               names_.name(entity.layer), line_type.empty() ? "0" : line_type, S0(entity.thickness),
               to_string(has_colour ? entity.colour : kColourByLayerInComment),
               S0(entity.extrusion[0]), S0(entity.extrusion[1]), S0(entity.extrusion[2])});
  line_.clear();
  append(line_, {label, " = CAD/", word, "; BYLAYER"});
  add_value(names_.label(entity.layer));
  add_value(entity.type == Type::kText ? label_if_named(entity.style) : line_type);
  add_value(has_colour ? colour_name(entity.colour) : "");
}

std::string ModelWriter::put_polyline(const Entity& polyline) {
  if (polyline.vertices.empty()) return "";
  const std::string label = labels_.next(op::kCadPolyline);
  if (polyline.vertices.size() == 1) return "";

  std::string number = to_string(labels_.count(op::kCadPolyline));
  number.insert(0, kPointFileDigits - std::min(kPointFileDigits, number.size()), '0');
  const std::string& drawing = options_.DXFName;
  // Only an extension gives way to the number: PART002 must not write over a drawing PART001.
  const std::size_t stem = drawing.size() - kPointFileDigits;
  const bool has_extension = drawing.size() > kPointFileDigits && drawing[stem - 1] == '.';
  const std::string name = (has_extension ? drawing.substr(0, stem) : drawing + ".") + number;
  Output& file = outputs_.emplace_back();
  if (drawing.size() < kPointFileDigits || name.size() > kLongestArgument ||
      f_MakeName(name, kCadFile, file.path) != kOk)
    status_ =
        failure("The name " + drawing + " has no room for the number of point file " + number);

  for (const Vec3& point : points_along(polyline)) {
    for (const double coordinate : point.v)
      append(file.bytes, {argument(coordinate, options_.DecRes), " "});
    file.bytes.back() = '\n';
  }
  begin_entity(polyline, label, "POLYLINE");
  end_statement(name);
  return label;
}

std::string ModelWriter::WriteQT7Cmd(const Entity& entity) {
  std::string label;
  const auto begin = [&](int kind, std::string_view word) {
    begin_entity(entity, label = labels_.next(kind), word);
  };
  switch (entity.type) {
    case Type::kPoint:
      begin(op::kCadPoint, "POINT");
      end_statement(entity.point);
      break;
    case Type::kLine:
    case Type::k3dLine:
      begin(op::kCadLine2pts, "LINE2PTS");
      end_statement(entity.point, entity.end);
      break;
    case Type::kCircle:
      begin(op::kGeomCircle, "ARCV");
      end_statement(entity.point, 2 * entity.radius, entity.extrusion, "0", "");
      break;
    case Type::kArc:
      begin(kArcLabel, "ARCV");
      end_statement(entity.point, 2 * entity.radius, entity.extrusion,
                    reduced_deg(entity.start_deg), reduced_deg(entity.end_deg));
      break;
    case Type::kText:
      if (entity.text.empty()) break;  // CAD/TEXT needs one
      begin(op::kCadText, "TEXT");
      add_value(entity.point);
      put_line(line_with_text(line_ + ", ", entity.text));
      break;
    case Type::kPolyline:
      return put_polyline(entity);
  }
  return label;
}

void ModelWriter::put_block(const Block& block) {
  text_ += '\n';
  // Features may name a layer that doesn't exist; a block may not.
  Layer layer;
  layer.name = block.layer.empty() ? "0" : block.layer;
  if (!declared_layers_.contains(names_.label(layer.name))) put_layer(layer);

  const std::string label = names_.label(block.name);
  const auto word_for = [&](const std::string& name) {
    return name.empty() ? "?" : names_.name(name);
  };
  const auto base = [&](int axis) { return argument(block.base[axis], kDefaultDecimals); };
  put_comment({"BL", label, to_string(block.flags), word_for(block.layer),
               word_for(block.other_name), base(0), base(1), base(2)});
  put_table(label, "BLOCK", {names_.label(layer.name), base(0), base(1), base(2)});
  for (const Entity& entity : block.entities)
    if (const std::string member = WriteQT7Cmd(entity); !member.empty())
      append(text_, {"CAD/LINK; ", label, ", ", member, "\n"});
}

int ModelWriter::write(const Drawing& drawing, const ConversionPaths& paths) {
  if (drawing.inches)
    text_ += std::string("CADMAN/UNITS; ") + SUnits[*drawing.inches] + ", DEGREES\n";
  text_.reserve(kUsualBytesOfEntity * drawing.entities.size());
  reserve_names(drawing);
  DumpTables(drawing);
  for (const Entity& entity : drawing.entities) WriteQT7Cmd(entity);
  for (const Block& block : drawing.blocks) put_block(block);
  if (status_ != kOk) return status_;
  if (!too_large_.empty())
    return failure("The values of " + too_large_ + " are too large for a model: " + paths.drawing);
  outputs_[0] = {paths.other, std::move(text_)};
  return write_outputs(outputs_, paths.drawing, "Could not create SCAN file: ");
}

}  // namespace

std::vector<std::string> origin_comments(const std::string& drawing, const std::string& source) {
  return {"Tovin & Kerrow - Quantora IV V5.020000", std::string(kOurMark) + " V1.000000",
          "File " + drawing + " converted " + BuildTimeString(), made_from(source)};
}

int DXFToLLF(const TranslatorOptions& options, const ConversionPaths& paths) {
  std::string head;
  for (const std::string& comment : origin_comments(paths.drawing, paths.drawing))
    head += "! " + comment + '\n';
  Drawing drawing;
  if (const int bad = read_drawing(paths.drawing, "Could not read DXF file: ", drawing)) return bad;
  if (const int bad = ModelWriter(options, std::move(head)).write(drawing, paths)) return bad;
  // A reply that isn't empty ends with its status.
  if (tell_left_out(drawing)) std::puts("0");
  return kOk;
}

}  // namespace qt7::dxf
