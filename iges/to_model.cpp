// An IGES file becomes the statements of a CAD model, one for each entity that the model can hold.
#include <algorithm>
#include <map>

#include "iges/conversions.h"
#include "iges/library/listing.h"
#include "iges/source_file.h"
#include "qt7/foundation/files/file_kinds.h"
#include "xeq/translate/model_text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/program_reader.h"

namespace qt7::iges {
namespace {

constexpr std::size_t kMostLineTables = 199, kMostLayers = 49;
constexpr char kDefaultLayerName[] = "NOMLAYER";
constexpr double kLeastArcDegrees = 0.0001;  // an arc whose ends are nearer is a circle

std::string LineString(int32_t pattern) {
  return pattern == 2 || pattern == 4 ? "DASHED" : pattern == 5 ? "DOTTED" : "SOLID";
}

std::string GetColor(const IgesDeField& color) {
  const bool standard = color.value >= 1 && color.value <= std::ssize(kColorNames);
  return std::string(kColorNames[standard ? color.value - 1 : 0]);
}

class ModelText {
 public:
  explicit ModelText(SourceFile& source) : source_(source) {}

  void add_unit();
  void add_remark(std::string line);
  int LSTent(const IgesEntity& entity, const Placement& placement);
  std::string take() { return std::move(text_); }

 private:
  void LST100(const IgesEntity& entity, const Placement& placement);
  void LST108(const IgesEntity& entity, const Placement& placement);
  void LST154(const IgesEntity& entity, const Placement& placement);
  void LST156(const IgesEntity& entity, const Placement& placement);
  void LST212(const IgesEntity& entity, const Placement& placement);

  // Both declare their table when it is new.
  std::string line_table(const IgesEntity& entity);
  std::string layer(const IgesDeField& level);
  std::string LFW(const IgesEntity& entity);  // layer and line table, as two fields

  // Writes the comment that goes before the statement, and gives the statement's beginning.
  std::string begin(const IgesEntity& entity, const char* name, const char* option,
                    const std::string& tables);
  void add(const IgesEntity& entity, const char* name, const char* option,
           const std::string& values);
  void add_statement(const std::string& line);
  std::string number(double value);
  std::string length(double in_file) { return number(unit_ * in_file); }
  std::string numbers(const Vec3& v) {
    return number(v[0]) + ", " + number(v[1]) + ", " + number(v[2]);
  }

  std::string point(const Vec3& in_file) { return numbers(unit_ * in_file); }

  SourceFile& source_;
  double unit_ = 1;  // of the file, in the model's
  std::string text_;
  const char* fault_ = nullptr;
  std::map<std::pair<int32_t, int>, std::string> ftab_;  // by pattern and width
  std::map<int32_t, std::string> ltab_;                  // by level
  int labelCntr_ = 1;                                    // counts both kinds of table
  std::map<std::string_view, int> features_;             // how many of each name
};

// What CAD/READ finds behind a line end, or behind its longest line, it takes for a statement.
void ModelText::add_remark(std::string line) {
  std::ranges::replace_if(
      line, [](unsigned char c) { return c < ' ' || c == 0x7f; }, '_');
  text_ += line.substr(0, kLongestModelLine) + '\n';
}

// Without it CAD/READ takes the unit that the operator chooses.
void ModelText::add_unit() {
  const Units units = source_.units();
  unit_ = units.Umult;
  if (!units.system.empty()) text_ += "CADMAN/UNITS; " + std::string(units.system) + ", DEGREES\n";
}

std::string ModelText::line_table(const IgesEntity& entity) {
  const int32_t pattern = entity.font.blank ? 1 : entity.font.value;
  const int width =
      std::max(1, static_cast<int>(entity.weight.value / source_.global().max_weight() + 0.5));
  if (const auto known = ftab_.find({pattern, width}); known != ftab_.end()) return known->second;
  if (ftab_.size() == kMostLineTables) return "";
  const std::string name = "LINETAB" + std::to_string(labelCntr_++);
  text_ += name + " = CADTABLE/LINE; " + LineString(pattern) + ", " + std::to_string(width) +
           ", POINT, NO, 1.5\n";
  return ftab_[{pattern, width}] = name;
}

std::string ModelText::layer(const IgesDeField& level) {
  // A negative level points to a list of several, and would give no valid name.
  if (level.blank || level.value < 0) return kDefaultLayerName;
  if (const auto known = ltab_.find(level.value); known != ltab_.end()) return known->second;
  if (ltab_.size() == kMostLayers) return kDefaultLayerName;
  const std::string name = "LAYERTAB" + std::to_string(level.value);
  text_ += name + " = CADTABLE/LAYER; , , NONE\n";
  ++labelCntr_;
  return ltab_[level.value] = name;
}

std::string ModelText::LFW(const IgesEntity& entity) {
  const std::string table = line_table(entity);
  return layer(entity.level) + ", " + table;
}

std::string ModelText::begin(const IgesEntity& entity, const char* name, const char* option,
                             const std::string& tables) {
  text_ += "CADMAN/COMMENT; \"DE " + std::to_string(entity.de) + "\"\n";
  return name + std::to_string(++features_[name]) + " = CAD/" + option + "; BYLAYER, " + tables +
         ", " + GetColor(entity.color) + ", ";
}

void ModelText::add(const IgesEntity& entity, const char* name, const char* option,
                    const std::string& values) {
  add_statement(begin(entity, name, option, LFW(entity)) + values + '\n');
}

void ModelText::add_statement(const std::string& line) {
  if (line.size() > kLongestModelLine + 1) fault_ = "its values are too large";
  text_ += line;
}

std::string ModelText::number(double value) {
  std::string text = fixed_number(value);
  if (!is_argument(text)) fault_ = "its values are too large";
  return text;
}

void ModelText::LST100(const IgesEntity& entity, const Placement& placement) {
  Arc arc(entity, placement);
  const double sweep_deg = arc.sweep_rad() * RADI;
  const bool circle = sweep_deg < kLeastArcDegrees || sweep_deg > 360 - kLeastArcDegrees;
  Vec3 normal = arc.frame.normal();
  if (circle) {
    arc.end_rad = arc.start_rad;
    if (std::abs(normal[0]) < D_EN10 && std::abs(normal[1]) < D_EN10) normal[2] = 1;
  }
  add(entity, circle ? "CIRC" : "ARC", "ARCV",
      point(arc.centre) + ", " + length(2 * arc.radius) + ", " + numbers(normal) + ", " +
          number(arc.start_rad * RADI) + ", " + number(arc.end_rad * RADI) + ", NO");
}

// A x + B y + C z = D. The location is only where its symbol is shown, and may lie beside it.
void ModelText::LST108(const IgesEntity& entity, const Placement& placement) {
  const Vec3 abc = vector_at(entity, 0), normal = unit(abc), location = vector_at(entity, 5);
  const double height = dot(normal, location) - entity.real(3) / dot(normal, abc);
  const bool bounded = entity.form.value != 0;
  add_statement(begin(entity, "PLNE", "PLANEV", bounded ? LFW(entity) : ", ") +
                point(placement.RotTrans(location - height * normal)) + ", " +
                numbers(unit(placement.turn(normal))) + '\n');
  if (qt7::length(normal) == 0) fault_ = "the plane's normal has no length";
}

// Of a cylinder or a cone, whose height is the first parameter. An axis left empty is the z axis.
std::pair<Vec3, Vec3> face_centres(const IgesEntity& solid, std::size_t centre_at,
                                   const Placement& placement) {
  Vec3 axis = vector_at(solid, centre_at + 3);
  if (!solid.at<IgesReal>(centre_at + 5).given() && length(axis) == 0) axis = {0, 0, 1};
  const Vec3 first = placement.RotTrans(vector_at(solid, centre_at));
  return {first, first + solid.real(0) * placement.turn(axis)};
}

void ModelText::LST154(const IgesEntity& entity, const Placement& placement) {
  const auto [first, second] = face_centres(entity, 2, placement);
  add(entity, "CYL", "CYL2PTS",
      point(first) + ", " + length(2 * entity.real(1)) + ", " + point(second) + ", 0,0,NO");
}

void ModelText::LST156(const IgesEntity& entity, const Placement& placement) {
  const auto [first, second] = face_centres(entity, 3, placement);
  add(entity, "CONE", "CONE2PTS",
      length(first[0]) + "," + length(first[1]) + ", " + length(first[2]) + ", " +
          length(2 * entity.real(1)) + ", " + point(second) + ", " + length(2 * entity.real(2)) +
          ", 0,0,NO");
}

void ModelText::LST212(const IgesEntity& entity, const Placement& placement) {
  line_table(entity);
  const std::string tables = layer(entity.level) + ", ";
  for (std::size_t at = 1; at < entity.params.size(); at += kNoteFields) {
    const std::string quoted = PRNttext(entity.at<IgesText>(at + kNoteText));
    if (quoted.empty()) continue;
    const Vec3 start = placement.RotTrans(vector_at(entity, at + kNoteStart));
    add_statement(line_with_text(begin(entity, "TXT", "TEXT", tables) + point(start) + ", ",
                                 quoted.substr(1, quoted.size() - 2)));
  }
}

int ModelText::LSTent(const IgesEntity& entity, const Placement& placement) {
  const auto point_at = [&](std::size_t first) {
    return point(placement.RotTrans(vector_at(entity, first)));
  };
  switch (entity.type) {
    case kCircularArc:
      LST100(entity, placement);
      break;
    case kPlane:
      LST108(entity, placement);
      break;
    case kLine:
      add(entity, "LINE", "LINE2PTS", point_at(0) + ", " + point_at(3));
      break;
    case kPoint:
      if (entity.blank.value == 0) add(entity, "PNT", "POINT", point_at(0));
      break;
    case kCylinder:
      LST154(entity, placement);
      break;
    case kConeFrustum:
      LST156(entity, placement);
      break;
    case kSphere:
      add(entity, "SPHERE", "SPHERE",
          point_at(1) + ", " + length(2 * entity.real(0)) + ", 0, 0, NO");
      break;
    case kGeneralNote:
      LST212(entity, placement);
      break;
  }
  return fault_ ? source_.refuse(entity.de, fault_) : 0;
}

}  // namespace

int iges_to_model(const Options& options) {
  constexpr int32_t kTypes[] = {kCircularArc, kPlane,       kLine,   kPoint,
                                kCylinder,    kConeFrustum, kSphere, kGeneralNote};
  SourceFile source;
  std::string path;
  if (const int bad = source.open(options)) return bad;
  if (const int bad = part_file(options.part, options.program, kCadFile, path)) return bad;

  ModelText model(source);
  model.add_remark("! IGES CAD Translator Version 0.1");
  model.add_remark("! Input file name: " + options.path);
  model.add_remark("! " + source.made_from());
  const bool has_unit = !source.units().system.empty();
  for (const std::string& line : PRTglobal(source.global()))
    if (has_unit || !line.starts_with(kUnitRemark)) model.add_remark(line);
  model.add_remark("");
  model.add_unit();
  if (const int bad = source.each_entity(kTypes, std::bind_front(&ModelText::LSTent, &model)))
    return bad;
  if (const int bad = write_output(path, model.take(), source.path(), "Unable to open: "))
    return bad;
  source.tell_left_out();
  return 0;
}

}  // namespace qt7::iges
