#include "iges/curve_uses.h"

#include <algorithm>
#include <cstdlib>
#include <map>

namespace qt7::iges {
namespace {

enum Use : uint8_t { kModelSpace = 1, kParameterSpace = 2, kPlaces = 4, kSwept = 8 };

// The pointers of surfaces and solids to what they are made from: curves that are swept or joined,
// or the axis, centre or point that says where they are.
constexpr struct {
  int32_t type;
  std::size_t parameter;
  Use use;
} kMadeFrom[] = {{118, 0, kSwept},  {118, 1, kSwept},  {120, 0, kPlaces}, {120, 1, kSwept},
                 {122, 0, kSwept},  {162, 0, kSwept},  {164, 0, kSwept},  {190, 0, kPlaces},
                 {192, 0, kPlaces}, {194, 0, kPlaces}, {196, 0, kPlaces}, {198, 0, kPlaces}};

bool names_parameter_space(int32_t type) {
  constexpr int32_t kTypes[] = {kCompositeCurve, kBoundary, kCurveOnSurface, kLoop};
  return std::ranges::count(kTypes, type);
}

bool is_surface(int32_t type) {
  return type == kFace ||
         std::ranges::any_of(kMadeFrom, [&](const auto& row) { return row.type == type; });
}

struct Composite {
  std::vector<std::size_t> members;
  int holders = 0;  // composites that list it and haven't passed their uses on yet
};

struct Curves {
  std::vector<uint8_t> uses;       // of each entity
  std::vector<int32_t> surfaces;   // that are made from it
  std::vector<int32_t> listed_in;  // a composite
  std::vector<bool> trimmed;       // surfaces whose edges are other curves
  std::map<std::size_t, Composite> composites;

  static std::size_t place(int32_t pointer) {
    return static_cast<std::size_t>(std::abs(pointer) / 2);
  }
  void mark(int32_t pointer, Use use) {
    if (pointer != 0) uses[place(pointer)] |= use;
  }
  void trim(int32_t surface) {
    if (surface != 0) trimmed[place(surface)] = true;
  }
};

void note_pointers(const IgesEntity& entity, Curves& curves) {
  if (entity.type == kCurveOnSurface) {
    curves.trim(entity.integer(1));
    curves.mark(entity.integer(2), kParameterSpace);
    curves.mark(entity.integer(3), kModelSpace);
  } else if (entity.type == kFace) {
    curves.trim(entity.integer(0));
  } else if (entity.type == kBoundary) {
    curves.trim(entity.integer(2));
    // Behind the head: a model's curve, its sense, and a counted list of its images.
    for (std::size_t at = 4; at < entity.params.size();) {
      curves.mark(entity.integer(at), kModelSpace);
      const int32_t images = entity.integer(at + 2);
      at += 3;
      for (int32_t i = 0; i < images; ++i) curves.mark(entity.integer(at++), kParameterSpace);
    }
  } else if (entity.type == kLoop) {
    // Each edge has five values, the last of which counts its images; those are pairs.
    for (std::size_t at = 1; at < entity.params.size();) {
      const int32_t images = entity.integer(at + 4);
      at += 5;
      for (int32_t i = 0; i < images; ++i, at += 2)
        curves.mark(entity.integer(at + 1), kParameterSpace);
    }
  } else if (entity.type == kCompositeCurve) {
    auto& members = curves.composites[Curves::place(entity.de)].members;
    for (std::size_t at = 1; at < entity.params.size(); ++at) {
      if (entity.integer(at) == 0) continue;
      members.push_back(Curves::place(entity.integer(at)));
      curves.listed_in[members.back()] = entity.de;
    }
  }
  for (const auto& [type, parameter, use] : kMadeFrom) {
    const int32_t pointer = entity.integer(parameter);
    if (type != entity.type || pointer == 0) continue;
    curves.mark(pointer, use);
    curves.surfaces[Curves::place(pointer)] = entity.de;
  }
}

// From the outermost composites inwards. Those of a ring keep their holders.
void pass_on_to_members(Curves& curves) {
  auto& composites = curves.composites;
  for (const auto& [place, composite] : composites)
    for (const std::size_t member : composite.members)
      if (composites.contains(member)) ++composites[member].holders;
  std::vector<std::size_t> ready;
  for (const auto& [place, composite] : composites)
    if (composite.holders == 0) ready.push_back(place);

  while (!ready.empty()) {
    const std::size_t place = ready.back();
    ready.pop_back();
    const uint8_t uses = curves.uses[place] ? curves.uses[place] : uint8_t{kModelSpace};
    for (const std::size_t member : composites[place].members) {
      curves.uses[member] |= uses;
      if (curves.surfaces[place] != 0) curves.surfaces[member] = curves.surfaces[place];
      if (composites.contains(member) && --composites[member].holders == 0) ready.push_back(member);
    }
  }
}

}  // namespace

int find_curve_uses(IgesReader& file, std::vector<CurveUse>& uses) {
  Curves curves;
  curves.uses.resize(Curves::place(file.last_de()) + 1);
  curves.surfaces.resize(curves.uses.size());
  curves.listed_in.resize(curves.uses.size());
  curves.trimmed.resize(curves.uses.size());
  IgesEntity entity;
  for (int32_t de = 1; de <= file.last_de(); de += 2) {
    const int32_t type = file.type_of(de);
    if (!names_parameter_space(type) && !is_surface(type)) continue;
    const int bad = file.getent(de, entity);
    if (bad == 0)
      note_pointers(entity, curves);
    else if (!is_surface(type))
      return bad;  // else the curves of a damaged surface count as any others
  }

  pass_on_to_members(curves);
  for (const auto& [place, composite] : curves.composites)
    if (composite.holders > 0)
      return file.refuse(static_cast<int32_t>(2 * place + 1), "composite curves form a ring");

  uses.assign(curves.uses.size(), {});
  for (std::size_t place = 0; place < uses.size(); ++place) {
    const uint8_t use = curves.uses[place];
    uses[place].holder = curves.listed_in[place];
    if (use == 0 || use & kModelSpace) continue;
    const int32_t surface = curves.surfaces[place];
    const bool is_edge = use == kSwept && !curves.trimmed[Curves::place(surface)];
    uses[place].in_parameter_space = use & kParameterSpace;
    uses[place].only_supports = !is_edge;
    if (uses[place].holder == 0) uses[place].holder = surface;
  }
  // So that no damaged file leads in a circle.
  for (const int32_t surface : curves.surfaces)
    if (surface != 0) uses[Curves::place(surface)].holder = 0;
  return 0;
}

}  // namespace qt7::iges
