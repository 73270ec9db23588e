#include "iges/parameter_space.h"

#include <algorithm>
#include <cstdlib>
#include <map>

namespace qt7::iges {
namespace {

enum Space : uint8_t { kModelSpace = 1, kParameterSpace = 2 };

struct Composite {
  std::vector<std::size_t> members;
  int holders = 0;  // composites that list it and haven't passed their spaces on yet
};

struct Curves {
  std::vector<uint8_t> spaces;  // of each entity
  std::map<std::size_t, Composite> composites;

  static std::size_t place(int32_t pointer) {
    return static_cast<std::size_t>(std::abs(pointer) / 2);
  }
  void mark(int32_t pointer, Space space) {
    if (pointer != 0) spaces[place(pointer)] |= space;
  }
};

void note_pointers(const IgesEntity& entity, Curves& curves) {
  if (entity.type == kCurveOnSurface) {
    curves.mark(entity.integer(2), kParameterSpace);
    curves.mark(entity.integer(3), kModelSpace);
  } else if (entity.type == kBoundary) {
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
  } else {
    auto& members = curves.composites[Curves::place(entity.de)].members;
    for (std::size_t at = 1; at < entity.params.size(); ++at)
      if (entity.integer(at) != 0) members.push_back(Curves::place(entity.integer(at)));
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
    const uint8_t spaces = curves.spaces[place] ? curves.spaces[place] : uint8_t{kModelSpace};
    for (const std::size_t member : composites[place].members) {
      curves.spaces[member] |= spaces;
      if (composites.contains(member) && --composites[member].holders == 0) ready.push_back(member);
    }
  }
}

}  // namespace

int find_parameter_space(IgesReader& file, std::vector<bool>& only_there) {
  Curves curves;
  curves.spaces.resize(Curves::place(file.last_de()) + 1);
  constexpr int32_t kTypes[] = {kCompositeCurve, kBoundary, kCurveOnSurface, kLoop};
  IgesEntity entity;
  for (int32_t de = 1; de <= file.last_de(); de += 2) {
    if (!std::ranges::count(kTypes, file.type_of(de))) continue;
    if (const int bad = file.getent(de, entity)) return bad;
    note_pointers(entity, curves);
  }

  pass_on_to_members(curves);
  for (const auto& [place, composite] : curves.composites)
    if (composite.holders > 0)
      return file.refuse(static_cast<int32_t>(2 * place + 1), "composite curves form a ring");

  only_there.clear();
  for (const uint8_t spaces : curves.spaces) only_there.push_back(spaces == kParameterSpace);
  return 0;
}

}  // namespace qt7::iges
