// The features of a CAD model, or the points of a scan program, become an IGES file.
#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <map>

#include "iges/conversions.h"
#include "iges/library/writer.h"
#include "iges/new_entities.h"
#include "iges/scan_lines.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/made_from.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/program_reader.h"
#include "xeq/translate/reply.h"

namespace qt7::iges {
namespace {

constexpr std::size_t kMostTables = 99;  // of each kind
constexpr int32_t kLargestField = 99'999'999;
constexpr double kLengthOfEndlessLine = 10;
constexpr int kScanWritten = 3;  // the reply

// Each entity's key is its number in the file.
int32_t next_key(const IgesWriter& file) { return 2 * file.entities() + 1; }

int add(IgesWriter& file, IgesEntity entity, const Statement& statement) {
  return file.AddEnt(next_key(file), std::move(entity)) < 0 ? statement.refuse(file.problem()) : 0;
}

// The entities of solids have no angles.
void warn_of_angles(const Statement& solid, int angle_slot) {
  if (solid.is_partial(angle_slot)) solid.warn("becomes whole");
}

class ModelExport {
 public:
  explicit ModelExport(IgesWriter& file) : file_(file) {}
  int operator()(const Statement& statement);

 private:
  struct LineTable {
    int32_t weight, pattern;
  };
  void AddLtab(const Statement& statement);
  void AddLayer(std::string_view name);
  int add_feature(IgesEntity entity, const Statement& statement);
  int add_arc(const Statement& statement);
  int add_polyline(const Statement& statement);
  int add_solid(const Statement& statement);

  IgesWriter& file_;
  std::map<std::string, LineTable, std::less<>> lita_;
  std::map<std::string, int32_t, std::less<>> lata_;  // levels
};

void ModelExport::AddLtab(const Statement& statement) {
  constexpr int32_t kPatterns[] = {0, 5, 2};  // SOLID, DOTTED, DASHED
  const std::string name(statement.label());
  if (lita_.size() == kMostTables && !lita_.contains(name)) return;
  const int style = statement.choice(0);
  lita_[name] = {std::clamp(leading_integer(statement.word(1)), 0, kLargestField),
                 style >= 0 && style < std::ssize(kPatterns) ? kPatterns[style] : 0};
}

// The layers of a model that came from an IGES file have their levels in their names.
void ModelExport::AddLayer(std::string_view name) {
  constexpr std::size_t kDigitsAt = std::string_view("LAYERTAB").size();
  if (lata_.size() == kMostTables) return;
  const int level = leading_integer(name.substr(std::min(kDigitsAt, name.size())));
  lata_.emplace(name, std::clamp(level, 0, kLargestField));
}

int ModelExport::add_feature(IgesEntity entity, const Statement& statement) {
  const auto* color = std::ranges::find(kColorNames, statement.word(kCadColour));
  if (color != std::end(kColorNames)) entity.color = static_cast<int32_t>(color - kColorNames) + 1;
  if (const auto table = lita_.find(statement.word(kCadStyle)); table != lita_.end()) {
    entity.weight = table->second.weight;
    entity.font = table->second.pattern;
  }
  if (const auto layer = lata_.find(statement.word(kCadLayer)); layer != lata_.end())
    entity.level = layer->second;
  return add(file_, std::move(entity), statement);
}

int ModelExport::add_arc(const Statement& statement) {
  constexpr int kDiameter = 7, kNormal = 8, kStart = 11, kEnd = 12;
  const Vec3 normal = statement.vector(kNormal);
  if (length(normal) == 0) return statement.refuse("The arc's normal has no length");
  Arc arc(statement.point(kCadValues), statement.length(kDiameter) / 2, normal);
  arc.start_rad = statement.number(kStart) / RADI;
  // Without an end the model shows a circle.
  arc.end_rad = statement.given(kEnd) ? statement.number(kEnd) / RADI : arc.start_rad;

  PlacedArc placed = arc_entities(arc);
  placed.arc.matrix = next_key(file_);
  if (const int bad = add(file_, std::move(placed.matrix), statement)) return bad;
  return add_feature(std::move(placed.arc), statement);
}

// As lines, which every reader takes, ours included.
int ModelExport::add_polyline(const Statement& statement) {
  const std::vector<Vec3> points = statement.point_file(kCadValues);
  if (points.empty())
    return statement.refuse("No points in file " + std::string(statement.word(kCadValues)));
  for (std::size_t i = 1; i < points.size(); ++i) {
    if (length(points[i] - points[i - 1]) == 0) continue;
    if (const int bad = add_feature(line_entity(points[i - 1], points[i]), statement)) return bad;
  }
  return 0;
}

int ModelExport::add_solid(const Statement& statement) {
  const bool cone = statement.code() == op::kCadCone2pts;
  const Face first{statement.point(kCadValues), statement.length(7)};
  const Vec3 second = statement.point(8);
  if (length(second - first.centre) == 0) return statement.refuse("The axis has no length");
  warn_of_angles(statement, cone ? 12 : 11);
  return add_feature(
      cone ? cone_entity(first, {second, statement.length(11)}) : cylinder_entity(first, second),
      statement);
}

int ModelExport::operator()(const Statement& s) {
  constexpr int kBehindPoint = kCadValues + 3;
  const auto point = [&] { return s.point(kCadValues); };
  if (s.in_block()) return 0;
  switch (s.code()) {
    case op::kCadtableLine:
      AddLtab(s);
      return 0;
    case op::kCadtableLayer:
      AddLayer(s.label());
      return 0;
    case op::kCadPoint:
    case op::kCadPointv:
      return add_feature(point_entity(point()), s);
    case op::kCadText:
      return add_feature(note_entity(point(), s.text(kBehindPoint)), s);
    case op::kCadLinev:
      return add_feature(
          line_entity(point(), point() + kLengthOfEndlessLine * s.vector(kBehindPoint)), s);
    case op::kCadLine2pts:
      return add_feature(line_entity(point(), s.point(kBehindPoint)), s);
    case op::kCadPolyline:
      return add_polyline(s);
    case op::kCadArcv:
      return add_arc(s);
    case op::kCadCone2pts:
    case op::kCadCyl2pts:
      return add_solid(s);
    case op::kCadSphere:
      warn_of_angles(s, 8);
      return add_feature(sphere_entity(point(), s.length(kBehindPoint) / 2), s);
    case op::kCadPlanev:
      if (length(s.vector(kBehindPoint)) == 0) return s.refuse("The plane's normal has no length");
      return add_feature(plane_entity(point(), s.vector(kBehindPoint)), s);
    default:
      if (s.code() >= op::kCadSlotrp && s.code() < op::kCadSphere && s.code() != op::kCadLink)
        s.warn("is left out");
      return 0;
  }
}

int export_points(const std::string& scan, IgesWriter& file, bool& inches) {
  return read_scan_and_unit(scan, inches, [&](const Statement& statement) {
    const auto measured = statement.measured();
    return measured ? add(file, point_entity(measured->point), statement) : 0;
  });
}

// Whatever stands between two points ends the line.
int export_lines(const std::string& scan, double max_angle_rad, IgesWriter& file, bool& inches) {
  std::optional<ScanLines> lines;  // speaks when it is made, so not before the scan is compiled
  const auto add_line = [&](const std::optional<ScanLines::Line>& line) {
    const bool failed =
        line && file.AddEnt(next_key(file), line_entity(line->start, line->last)) < 0;
    return failed ? failure(file.problem()) : 0;
  };
  const int status = read_scan_and_unit(scan, inches, [&](const Statement& statement) {
    if (!lines) lines.emplace(max_angle_rad);
    const auto measured = statement.measured();
    return add_line(measured ? lines->add(measured->point) : lines->flush());
  });
  return status == 0 && lines ? add_line(lines->flush()) : status;
}

int export_program(const std::string& program, const Options& options, IgesWriter& file,
                   bool& inches) {
  switch (options.conversion) {
    case Conversion::SCANTOPOINT:
      return export_points(program, file, inches);
    case Conversion::SCANTOLINE:
      return export_lines(program, options.MaxAngleLine, file, inches);
    default: {
      std::optional<bool> said;
      const int status = read_model(program, said, ModelExport(file));
      inches = said.value_or(inches);
      return status;
    }
  }
}

IgesGlobal fixglobal(const std::string& path, bool inches) {
  IgesGlobal g;
  g.glbl04 = upper(path);
  g.glbl03 = g.glbl12 = upper(path.substr(0, path.find('.')));
  g.glbl06 = std::string(kOurVersion);
  g.glbl07 = 32;
  g.glbl08 = 38;
  g.glbl09 = 6;
  g.glbl10 = 99;
  g.glbl11 = 15;
  g.glbl13 = 1.0;
  g.glbl14 = inches ? 1 : 2;
  g.glbl15 = std::string(inches ? "INCH" : "MM");
  g.glbl16 = 32767;
  g.glbl17 = 32.767;
  g.glbl18 = g.glbl25 = igesdate();
  g.glbl19 = 5.46e-07;
  g.glbl20 = 546.0;
  g.glbl21 = g.glbl22 = std::string(kOurName);
  g.glbl23 = 11;
  g.glbl24 = 0;
  return g;
}

}  // namespace

int LLFToIGES(const Options& options) {
  const bool from_scan = options.conversion != Conversion::LLFTOIGES;
  std::string program, path;
  if (const int bad =
          part_file(options.part, options.program, from_scan ? kScanFile : kCadFile, program))
    return bad;
  if (const int bad = part_file(options.part, options.iges_name, kCadFile, path)) return bad;
  if (std::error_code none; std::filesystem::equivalent(real_path(path), real_path(program), none))
    return failure("The output is the input: " + path);

  IgesWriter file;
  file.set_start(made_from(program));
  file.set_tidy();
  bool inches = options.scan.ScanUnits != 0;
  if (const int bad = export_program(program, options, file, inches)) {
    if (bad != kErrWithOwnText) std::printf("error: ProcessFileGT: %d\n", bad);
    return bad;
  }
  if (from_scan && file.entities() == 0) return failure("No data in file " + program);

  file.global() = fixglobal(path, inches);
  errno = 0;
  if (file.outfclose(path) != 0) return failure(file.problem() + system_reason());
  return from_scan ? kScanWritten : 0;
}

}  // namespace qt7::iges
