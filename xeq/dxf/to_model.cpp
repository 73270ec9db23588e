// A drawing becomes the statements of a CAD model. What a statement can't hold stands in a comment
// before it, for the way back.
#include <algorithm>
#include <initializer_list>
#include <set>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/file_kinds.h"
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
constexpr std::size_t kLongestCommentWord = 39, kLongestArgument = 24;
constexpr std::size_t kPointFileDigits = 3;

std::string joined(std::initializer_list<std::string_view> words, std::string_view between) {
  std::size_t size = 0;
  for (const std::string_view word : words) size += word.size() + between.size();
  std::string text;
  text.reserve(size);
  for (const std::string_view& word : words)
    text.append(&word == words.begin() ? "" : between).append(word);
  return text;
}

std::string S0(double value) { return short_number(value); }

std::string numbers(const Vec3& v, std::string_view between, int decimals = kDefaultDecimals) {
  return joined(
      {short_number(v[0], decimals), short_number(v[1], decimals), short_number(v[2], decimals)},
      between);
}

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
  explicit ModelWriter(const TranslatorOptions& options) : options_(options) {}

  int write(const Drawing& drawing, const ConversionPaths& paths);

 private:
  void reserve_names(const Drawing& drawing);
  void DumpTables(const Drawing& drawing);
  void put_layer(const Layer& layer);
  void put_block(const Block& block);
  std::string WriteQT7Cmd(
      const Entity& entity);  // answers its label; empty when it has no statement
  std::string put_polyline(const Entity& polyline);
  std::string begin_entity(const Entity& entity, const std::string& label, std::string_view word);

  void put_comment(std::initializer_list<std::string_view> words) {
    text_ += line_with_text("CADMAN/COMMENT; ", "DXF:" + joined(words, " "));
  }
  void put(std::string_view head, std::initializer_list<std::string_view> arguments) {
    text_.append(head).append(joined(arguments, ", ")).push_back('\n');
  }
  std::string S1(double value) const { return short_number(value, options_.DecRes); }
  std::string S1(const Vec3& point) const { return numbers(point, ", ", options_.DecRes); }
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
  std::vector<Output> outputs_ = {{}};  // the model, then its point files
  int status_ = kOk;
};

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
    put(label + " = CADTABLE/LINE; ", {MapLTYPEdxf2qt7(type.name), "1", "POINT", "NO", S1(1.5)});
  }
  if (!drawing.styles.empty()) text_ += '\n';
  for (const TextStyle& style : drawing.styles) {
    put_comment({"ST 3", names_.name(style.name), to_string(style.flags),
                 to_string(style.generation), S0(style.height), S0(style.width_factor),
                 S0(style.oblique_deg), S0(style.last_height), comment_word(style.font_file),
                 comment_word(style.big_font_file)});
    put(names_.label(style.name) + " = CADTABLE/TEXT; ", {"\"F6X10\""});
  }
  if (!drawing.layers.empty()) text_ += '\n';
  for (const Layer& layer : drawing.layers) put_layer(layer);
  text_ += '\n';
}

void ModelWriter::put_layer(const Layer& layer) {
  const std::string label = names_.label(layer.name), line_type = label_if_named(layer.line_type);
  put_comment({"LA 2", names_.name(layer.name), to_string(layer.flags), comment_word(line_type),
               to_string(layer.colour)});
  put(label + " = CADTABLE/LAYER; ", {line_type, "", colour_name(layer.colour)});
  declared_layers_.insert(label);
}

// Writes the comment; answers the statement up to its values.
std::string ModelWriter::begin_entity(const Entity& entity, const std::string& label,
                                      std::string_view word) {
  const bool has_colour = entity.colour != kColourByLayer;
  const std::string line_type = label_if_named(entity.line_type);
  put_comment({"EN", to_string(static_cast<int>(entity.type)), comment_word(entity.handle),
               names_.name(entity.layer), line_type.empty() ? "0" : line_type, S0(entity.thickness),
               to_string(has_colour ? entity.colour : kColourByLayerInComment),
               numbers(entity.extrusion, " ")});
  return label + " = CAD/" + std::string(word) + "; " +
         joined({"BYLAYER", names_.label(entity.layer),
                 entity.type == Type::kText ? label_if_named(entity.style) : line_type,
                 has_colour ? colour_name(entity.colour) : "", ""},
                ", ");
}

std::string ModelWriter::put_polyline(const Entity& polyline) {
  if (polyline.vertices.empty()) return "";
  const std::string label = labels_.next(op::kCadPolyline);
  if (polyline.vertices.size() == 1) return "";

  std::string number = to_string(labels_.count(op::kCadPolyline));
  number.insert(0, kPointFileDigits - std::min(kPointFileDigits, number.size()), '0');
  const std::string& drawing = options_.DXFName;
  const std::string name = drawing.substr(0, drawing.size() - kPointFileDigits) + number;
  Output& file = outputs_.emplace_back();
  if (drawing.size() < kPointFileDigits || name.size() > kLongestArgument ||
      f_MakeName(name, kCadFile, file.path) != kOk)
    status_ =
        failure("The name " + drawing + " has no room for the number of point file " + number);

  for (const Vertex& vertex : polyline.vertices)
    file.bytes += numbers(vertex.point, " ", options_.DecRes) + '\n';
  if (polyline.is_closed()) file.bytes += file.bytes.substr(0, file.bytes.find('\n') + 1);
  put(begin_entity(polyline, label, "POLYLINE"), {name});
  return label;
}

std::string ModelWriter::WriteQT7Cmd(const Entity& entity) {
  std::string label;
  const auto begin = [&](int kind, std::string_view word) {
    return begin_entity(entity, label = labels_.next(kind), word);
  };
  const bool is_arc = entity.type == Type::kArc;
  switch (entity.type) {
    case Type::kPoint:
      put(begin(op::kCadPoint, "POINT"), {S1(entity.point)});
      break;
    case Type::kLine:
    case Type::k3dLine:
      put(begin(op::kCadLine2pts, "LINE2PTS"), {S1(entity.point), S1(entity.end)});
      break;
    case Type::kCircle:
    case Type::kArc:
      put(begin(is_arc ? kArcLabel : op::kGeomCircle, "ARCV"),
          {S1(entity.point), S1(2 * entity.radius), S1(entity.extrusion),
           S1(reduced_deg(entity.start_deg)), is_arc ? S1(reduced_deg(entity.end_deg)) : ""});
      break;
    case Type::kText:
      if (entity.text.empty()) break;  // CAD/TEXT needs one
      text_ += line_with_text(begin(op::kCadText, "TEXT") + S1(entity.point) + ", ", entity.text);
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
  put_comment({"BL", label, to_string(block.flags), word_for(block.layer),
               word_for(block.other_name), numbers(block.base, " ")});
  put(label + " = CADTABLE/BLOCK; ", {names_.label(layer.name), numbers(block.base, ", ")});
  for (const Entity& entity : block.entities)
    if (const std::string member = WriteQT7Cmd(entity); !member.empty())
      put("CAD/LINK; ", {label, member});
}

int ModelWriter::write(const Drawing& drawing, const ConversionPaths& paths) {
  for (const std::string& comment : origin_comments(paths.drawing)) text_ += "! " + comment + '\n';
  reserve_names(drawing);
  DumpTables(drawing);
  for (const Entity& entity : drawing.entities) WriteQT7Cmd(entity);
  for (const Block& block : drawing.blocks) put_block(block);
  if (status_ != kOk) return status_;
  outputs_[0] = {paths.other, std::move(text_)};
  return write_outputs(outputs_, paths.drawing, "Could not create SCAN file: ");
}

}  // namespace

std::vector<std::string> origin_comments(const std::string& drawing_path) {
  return {"Tovin & Kerrow - Quantora IV V5.020000", "DXF CAD Translator V1.000000",
          "File " + drawing_path + " converted " + BuildTimeString()};
}

int DXFToLLF(const TranslatorOptions& options, const ConversionPaths& paths) {
  Drawing drawing;
  if (const int bad = read_drawing(paths.drawing, "Could not read DXF file: ", drawing)) return bad;
  return ModelWriter(options).write(drawing, paths);
}

}  // namespace qt7::dxf
