#include "sim/machine/part/part_file.h"

#include <algorithm>
#include <cmath>

#include "sim/machine/part/words.h"

namespace qt7::sim {
namespace {

using Values = const Numbers&;
using MaybeSolid = std::optional<Solid>;

constexpr double kMillionth = 1e-6, kSteel = 11.5, kStandardCelsius = 20;

bool is_direction(const Vec3& v) { return length(v) > D_EN06; }
bool has_volume(Values v) { return v[0] != v[3] && v[1] != v[4] && v[2] != v[5]; }

MaybeSolid cone_of(Values v, double end_radius, double height, double form) {
  if (!is_direction(v.triple(3)) || std::min(v[6], end_radius) < 0 || v[6] + end_radius <= 0 ||
      height <= 0)
    return {};
  return cone(v.triple(0), v.triple(3), v[6], end_radius, height, form);
}

MaybeSolid cam_of(Values v, double second_radius, double height) {
  const double span = length(cross(unit(v.triple(6)), v.triple(3) - v.triple(0)));
  if (std::min({v[9], second_radius, height}) <= 0 || span <= std::abs(v[9] - second_radius))
    return {};
  return cam(v.triple(0), v.triple(3), v.triple(6), v[9], second_radius, height);
}

MaybeSolid sphere_of(Values v) { return v[3] > 0 ? sphere(v.triple(0), v[3], v[4]) : MaybeSolid(); }

MaybeSolid sheet_of(Values v) {
  if (!has_volume(v) || std::abs(v[7]) > D_180 || v[8] < 0) return {};
  return bent_sheet(v.triple(0), v.triple(3), v[6], v[7], v[8], v[9]);
}

// Shapes that can be joined or cut. Nothing is made of numbers that mean no such shape.
constexpr struct {
  std::string_view word, form;
  MaybeSolid (*make)(Values);
} kShapes[] = {
    {"block", "X Y Z X2 Y2 Z2 [FORM]",
     [](Values v) { return has_volume(v) ? block(v.triple(0), v.triple(3), v[6]) : MaybeSolid(); }},
    {"cylinder", "X Y Z I J K R LENGTH [FORM]",
     [](Values v) { return cone_of(v, v[6], v[7], v[8]); }},
    {"cone", "X Y Z I J K R R2 LENGTH [FORM]",
     [](Values v) { return cone_of(v, v[7], v[8], v[9]); }},
    {"sphere", "X Y Z R [FORM]", sphere_of},
    {"slot", "X Y Z X2 Y2 Z2 I J K R LENGTH", [](Values v) { return cam_of(v, v[9], v[10]); }},
    {"cam", "X Y Z X2 Y2 Z2 I J K R R2 LENGTH", [](Values v) { return cam_of(v, v[10], v[11]); }},
    {"curved", "X Y Z X2 Y2 Z2 RX RY [FORM]",
     [](Values v) {
       return has_volume(v) ? curved_block(v.triple(0), v.triple(3), v[6], v[7], v[8])
                            : MaybeSolid();
     }},
    {"sheet", "X Y Z X2 Y2 Z2 [BEND_X ANGLE R] [FORM]", sheet_of},
};

bool add_plane(Values v, Scene& scene) {
  if (!is_direction(v.triple(3))) return false;
  scene.part.add_plane(half_space(v.triple(0), v.triple(3), v[6]));
  return true;
}

bool add_bore(Values v, Scene& scene) {
  MaybeSolid bore = cone_of(v, v[6], v[7] > 0 ? v[7] : kFar, v[8]);
  if (!bore) return false;
  bore->low[2] = -kFar;
  scene.part.cut(*bore);
  return true;
}

bool add_reference(Values v, Scene& scene) {
  const MaybeSolid ball = sphere_of(v);
  if (ball) scene.fixtures.push_back(*ball);
  return ball.has_value();
}

bool set_table(Values v, Scene& scene) {
  const Vec3 direction = v.size() > 3 ? v.triple(3) : Vec3(0, 0, 1);
  if (is_direction(direction)) scene.table = {v.triple(0), unit(direction)};
  return is_direction(direction);
}

bool set_probe(Values v, Scene& scene) {
  if (v[0] > 0) scene.probe = {v[0], v.triple(1)};
  return v[0] > 0;
}

bool set_shaft(Values v, Scene& scene) {
  const Vec3 direction = v.size() > 2 ? v.triple(2) : Vec3(0, 0, 1);
  constexpr double kThinnest = 0.1;
  if (v[0] < kThinnest || v[1] <= 0 || !is_direction(direction)) return false;
  scene.probe.shaft_diameter = v[0];
  scene.probe.shaft_length = v[1];
  scene.probe.shaft_direction = unit(direction);
  return true;
}

bool set_warmth(Values v, Scene& scene) {
  const double growth = 1 + (v.size() > 1 ? v[1] : kSteel) * kMillionth * (v[0] - kStandardCelsius);
  if (growth > 0) scene.growth = growth;
  return growth > 0;
}

// All other lines. false: the numbers mean nothing.
constexpr struct {
  std::string_view word, form;
  bool (*apply)(Values, Scene&);
} kSettings[] = {
    {"plane", "X Y Z I J K [FORM]", add_plane},
    {"bore", "X Y Z I J K R [DEPTH] [FORM]", add_bore},
    {"reference", "X Y Z R [FORM]", add_reference},
    {"place", "X Y Z [ABOUT_Z] [ABOUT_Y] [ABOUT_X]",
     [](Values v, Scene& s) {
       return s.shift = v.triple(0), s.turn_deg = {v[5], v[4], v[3]}, true;
     }},
    {"table", "X Y Z [I J K]", set_table},
    {"deadzone", "FROM TO",
     [](Values v, Scene& s) { return s.dead_zone_deg[0] = v[0], s.dead_zone_deg[1] = v[1], true; }},
    {"probe", "DIAMETER [X Y Z]", set_probe},
    {"shaft", "DIAMETER LENGTH [I J K]", set_shaft},
    {"wrist", "X Y Z", [](Values v, Scene& s) { return s.pivot = v.triple(0), true; }},
    {"station", "X Y Z",
     [](Values v, Scene& s) {
       if (s.probe.ball_diameter > 0) s.rack.push_back({v.triple(0), s.probe});
       return s.probe.ball_diameter > 0;
     }},
    {"scale", "X Y Z",
     [](Values v, Scene& s) { return s.scale_error = kMillionth * v.triple(0), true; }},
    {"warm", "CELSIUS [EXPANSION]", set_warmth},
};

std::string needs(std::string_view word, std::string_view form) {
  return std::string(word) + " needs the numbers " + std::string(form);
}

std::string impossible(std::string_view word) {
  return "there can be no such " + std::string(word);
}

}  // namespace

std::string read_part_line(std::string_view line, Scene& scene) {
  const bool cuts = take_if(line, "cut"), joins = !cuts && take_if(line, "join");
  const std::string_view word = take_word(line);
  for (const auto& shape : kShapes) {
    if (word != shape.word) continue;
    const std::optional<Numbers> numbers = Numbers::read(line, shape.form);
    if (!numbers) return needs(word, shape.form);
    const MaybeSolid solid = shape.make(*numbers);
    if (!solid) return impossible(word);
    if (cuts)
      scene.part.cut(*solid);
    else if (word == "sphere" && !joins)
      scene.part.join_uncut(*solid);
    else
      scene.part.join(*solid);
    return {};
  }
  if (cuts || joins) return "\"" + std::string(word) + "\" is no shape";
  for (const auto& setting : kSettings) {
    if (word != setting.word) continue;
    const std::optional<Numbers> numbers = Numbers::read(line, setting.form);
    if (!numbers) return needs(word, setting.form);
    return setting.apply(*numbers, scene) ? "" : impossible(word);
  }
  return "the machine doesn't know the word \"" + std::string(word) + "\"";
}

std::string read_part_text(std::string_view text, std::string_view name, Scene& scene) {
  return for_lines(text, name, [&](std::string_view line) { return read_part_line(line, scene); });
}

}  // namespace qt7::sim
