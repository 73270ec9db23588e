// A drawing becomes a plot, and a list of its lines and arcs from which the operator can pick.
#include <initializer_list>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/plot/language/plot_file.h"
#include "xeq/dxf/conversions.h"
#include "xeq/dxf/curves.h"
#include "xeq/dxf/labels.h"
#include "xeq/translate/entity_frame.h"
#include "xeq/translate/model_text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/plot_text.h"

namespace qt7::dxf {
namespace {

constexpr double kDotRadiusInches = 0.05;  // on the paper
constexpr double kNoEndAngle = 9999;

// A record of the list, in the plot's coordinates.
struct Nom {
  std::string name;
  int code = 0;
  Vec3 first, second;  // ends of a line; an arc's centre, in the plot and in its own system
  double max_distance = 0;
  double width = 0, height = 0, diameter = 0;
  double start_deg = 0, end_deg = 0;
  // For an arc that lies askew, and is drawn from its own system.
  Vec3 normal;
  double own_start_deg = 0, own_end_deg = 0;
  int view = 0;
  bool tilted = false;
};

Extents extents_of(const Entities& entities) {
  Extents extents;
  for (const Entity& entity : entities) {
    if (entity.type == Type::kCircle || entity.type == Type::kArc) {
      for (const Vec3& point : round_piece(entity).extremes()) extents.widen(point);
    } else if (entity.type == Type::kPolyline) {
      for (const Vec3& point : points_along(entity)) extents.widen(point);
    } else {
      extents.widen(entity.point);
      extents.widen(entity.end);
    }
  }
  return extents;
}

// From 0 to below 360; rounded, so that what lies on the x axis has 0.
double direction_deg(const Vec3& plotted) {
  const double angle = std::round(std::atan2(plotted[1], plotted[0]) * RADI * 1e9) / 1e9;
  return angle < 0 ? angle + D_360 : angle;
}

Entity arc_of(const Piece& side, const Entity& polyline) {
  Entity arc;
  arc.type = Type::kArc;
  arc.extrusion = polyline.extrusion;
  arc.point = side.origin;
  arc.radius = length(side.u);
  const EntityFrame frame(arc.extrusion);
  const bool clockwise = dot(cross(side.u, side.v), frame.normal()) < 0;
  const auto angle_deg = [&](bool at_end) {
    return direction_deg(frame.from_world(side.at(at_end) - side.origin));
  };
  arc.start_deg = angle_deg(clockwise), arc.end_deg = angle_deg(!clockwise);
  return arc;
}

double ComputeArcAngles(double start_deg, double end_deg) {
  return end_deg - start_deg + (end_deg < start_deg ? D_360 : 0);
}

class Plotter {
 public:
  Plotter(const TranslatorOptions& options, const Extents& extents)
      : sheet(options, extents), options_(options) {}

  void draw(const Entity& entity);

  PlotText sheet;
  std::string list;

 private:
  void WriteNomAsAscii(const Nom& nom);
  void list_line(int label_kind, int code, const Vec3& from, const Vec3& to);
  void draw_polyline(const Entity& polyline);
  Nom round_record(const Entity& entity, int label_kind);
  void draw_circle(const Entity& circle);
  void draw_arc(const Entity& arc);

  const TranslatorOptions& options_;
  Labels labels_;
};

void Plotter::WriteNomAsAscii(const Nom& nom) {
  const auto put = [&](std::initializer_list<double> values) {
    for (const double value : values) {
      if (value == 0)  // as most are
        list += '0';
      else
        list += short_number(value, options_.DecRes);
      list += ' ';
    }
    list.back() = '\n';
  };
  list += nom.name + ' ' + std::to_string(nom.code) + " 0 0\n";  // no colour or style of its own
  for (const Vec3& v : {nom.first, nom.second, Vec3(), Vec3(), Vec3()}) put({v[0], v[1], v[2]});
  put({nom.max_distance, 0, nom.width, nom.height});
  put({nom.diameter, 0, nom.start_deg, nom.end_deg});
  put({nom.normal[0], nom.normal[1], nom.normal[2]});
  put({nom.own_start_deg, nom.own_end_deg, double(nom.view), double(nom.tilted)});
}

void Plotter::list_line(int label_kind, int code, const Vec3& from, const Vec3& to) {
  Nom nom;
  nom.name = labels_.next(label_kind);
  nom.code = code;
  nom.first = sheet.plotted(from);
  nom.second = sheet.plotted(to);
  nom.max_distance = options_.MaxDistance;
  WriteNomAsAscii(nom);
}

void Plotter::draw_polyline(const Entity& polyline) {
  const std::vector<Vertex>& vertices = polyline.vertices;
  if (vertices.empty()) return;
  const Curve sides = curve_of(polyline);  // none of a mesh
  sheet.move_to(vertices[0].point);
  const bool closes = polyline.is_closed() && vertices.size() > 1;
  for (std::size_t i = 1; i < vertices.size() + closes; ++i) {
    const Vec3& to = vertices[i % vertices.size()].point;
    if (i <= sides.size() && sides[i - 1].sweep_rad != 0) {
      draw_arc(arc_of(sides[i - 1], polyline));
      sheet.move_to(to);
      continue;
    }
    list_line(op::kGeom2dLine, op::kGeom2dLine, vertices[i - 1].point, to);
    sheet.line_to(to);
  }
}

Nom Plotter::round_record(const Entity& entity, int label_kind) {
  Nom nom;
  nom.name = labels_.next(label_kind);
  nom.code = op::kGeomCircle;
  nom.first = sheet.plotted(entity.point);
  nom.diameter = options_.DXFToScanUnits(2 * entity.radius);
  nom.end_deg = kNoEndAngle;
  return nom;
}

void Plotter::draw_circle(const Entity& circle) {
  Nom nom = round_record(circle, op::kGeomCircle);
  const Piece round = round_piece(circle);
  const Vec3 u = sheet.plotted(round.u), v = sheet.plotted(round.v);
  nom.width = 2 * std::hypot(u[0], v[0]);
  nom.height = 2 * std::hypot(u[1], v[1]);
  WriteNomAsAscii(nom);
  sheet.add(plot::Ellipse{nom.first[0], nom.first[1], nom.width, nom.height, 0, D_360, 0});
}

void Plotter::draw_arc(const Entity& arc) {
  Nom nom = round_record(arc, kArcLabel);
  const EntityFrame frame(arc.extrusion);
  const Vec3 x = sheet.plotted(frame.to_world({arc.radius, 0, 0}));
  const Vec3 y = sheet.plotted(frame.to_world({0, arc.radius, 0}));
  nom.width = 2 * std::max(std::abs(x[0]), std::abs(y[0]));
  nom.height = 2 * std::max(std::abs(x[1]), std::abs(y[1]));

  double sweep = D_360;
  if (!is_full_circle(arc)) {
    const Piece round = round_piece(arc);
    const auto direction = [&](double t) {
      return direction_deg(sheet.plotted(round.at(t) - arc.point));
    };
    nom.start_deg = direction(0), nom.end_deg = direction(1);
    // Seen from behind it runs clockwise.
    if (ComputeArcAngles(nom.start_deg, direction(0.5)) >
        ComputeArcAngles(nom.start_deg, nom.end_deg))
      std::swap(nom.start_deg, nom.end_deg);
    sweep = ComputeArcAngles(nom.start_deg, nom.end_deg);
  }

  nom.second = options_.DXFToScanUnits(frame.from_world(arc.point));
  nom.normal = arc.extrusion;
  nom.own_start_deg = reduced_deg(arc.start_deg), nom.own_end_deg = reduced_deg(arc.end_deg);
  nom.view = sheet.view();
  const double along_view = std::abs(frame.normal()[nom.view]);
  nom.tilted = along_view != 0 && along_view != 1;
  WriteNomAsAscii(nom);
  if (nom.tilted)
    sheet.add(plot::EntityArc{nom.second[0], nom.second[1], nom.second[2], nom.diameter / 2,
                              nom.own_start_deg, nom.own_end_deg, nom.normal[0], nom.normal[1],
                              nom.normal[2], nom.view});
  else
    sheet.add(
        plot::Ellipse{nom.first[0], nom.first[1], nom.width, nom.height, nom.start_deg, sweep, 0});
}

void Plotter::draw(const Entity& entity) {
  switch (entity.type) {
    case Type::kPoint:
      return sheet.dot(entity.point, sheet.inches(kDotRadiusInches) / sheet.scale());
    case Type::kLine:
    case Type::k3dLine:
      list_line(op::kCadLine2pts, entity.type == Type::kLine ? op::kGeom2dLine : op::kGeom3dLine,
                entity.point, entity.end);
      sheet.move_to(entity.point);
      return sheet.line_to(entity.end);
    case Type::kCircle:
      return draw_circle(entity);
    case Type::kArc:
      return draw_arc(entity);
    case Type::kPolyline:
      return draw_polyline(entity);
    case Type::kText:
      constexpr std::size_t kRoomBesideText = 46;  // for S(x,y,"")
      return sheet.text(entity.point,
                        clean_text(entity.text).substr(0, kLongestModelLine - kRoomBesideText));
  }
}

}  // namespace

int DXFToPlot(const TranslatorOptions& options, const ConversionPaths& paths) {
  Drawing drawing;
  if (const int bad = read_drawing_in(options.DXFUnits != 0, paths.drawing,
                                      "Could not read DXF file: ", drawing))
    return bad;
  Plotter plotter(options, extents_of(drawing.entities));
  for (const Entity& entity : drawing.entities) plotter.draw(entity);

  std::vector<Output> outputs(2);
  outputs[0].path = paths.other;
  if (const int bad = std::move(plotter.sheet).finish(paths.drawing, outputs[0].bytes)) return bad;
  if (const int bad = part_file(options.PartName, plot::pick_list_name(options.ScanName), kInfoFile,
                                outputs[1].path))
    return bad;
  outputs[1].bytes = std::move(plotter.list);
  return write_outputs(outputs, paths.drawing, "Could not create SCAN file: ");
}

}  // namespace qt7::dxf
