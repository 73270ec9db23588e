// The two ways into a writer that turn pointers into numbers of the output: keys and copies.
#include <cstdlib>
#include <deque>

#include "iges/library/layouts.h"
#include "iges/library/writer.h"

namespace qt7::iges {
namespace {

// A pointer's place in an entity. A negated one stays negated.
struct Link {
  int32_t* value;

  int32_t target() const { return std::abs(*value); }
  void point_to(int32_t de) const { *value = *value < 0 ? -de : de; }
};

std::vector<Link> links_of_entry(IgesEntity& entity) {
  if (entity.type == kView) entity.assoc.clear();  // they would pull in all that it shows
  std::vector<Link> links;
  for (IgesDeField* field : {&entity.structure, &entity.font, &entity.level})
    if (field->value < 0) links.push_back({&field->value});
  for (IgesDeField* field : {&entity.view, &entity.matrix, &entity.labeldisp})
    if (field->value != 0) links.push_back({&field->value});
  if (entity.color.value < 0) links.push_back({&entity.color.value});
  for (auto* list : {&entity.assoc, &entity.prop})
    for (IgesInt& pointer : *list)
      if (pointer.value != 0) links.push_back({&pointer.value});
  return links;
}

bool add_links_of_parameters(IgesEntity& entity, std::vector<Link>& links) {
  return walk_layout(entity, SIZE_MAX, [&](Slot slot, std::size_t index) {
    if (slot != Slot::kPointer && slot != Slot::kNegatedPointer) return true;
    int32_t& value = std::get<IgesInt>(entity.params[index]).value;
    if (slot == Slot::kPointer ? value != 0 : value < 0) links.push_back({&value});
    return true;
  });
}

// An entity that waits for those that it points to.
struct Copy {
  IgesEntity entity;
  std::vector<Link> links;
  std::size_t links_done = 0;
};

}  // namespace

bool IgesWriter::is_left_out(const IgesEntity& entity) const {
  return nodims_ && entity.type >= 201 && entity.type <= 298;
}

int IgesWriter::AddEnt(int32_t key, IgesEntity entity) {
  if (key == 0) return 0;
  if (is_left_out(entity)) return delist_[key] = 0;
  if (const auto known = delist_.find(key); known != delist_.end()) return known->second;
  for (const Link& link : links_of_entry(entity)) {
    const auto known = delist_.find(link.target());
    if (known == delist_.end())
      return refuse(kDamaged, "No entity has the key " + std::to_string(link.target()));
    link.point_to(known->second);
  }
  const int de = putent(std::move(entity));
  if (de > 0) delist_[key] = de;
  return de;
}

// With a stack of its own: a file may chain its entities to any depth.
int IgesWriter::addent(IgesReader& source, int32_t de) {
  if (de == 0) return 0;
  std::deque<Copy> under_way;
  const auto begin_copy = [&](int32_t number) {
    if (delist_.contains(number)) return 0;
    Copy& copy = under_way.emplace_back();
    if (source.getent(number, copy.entity) != 0) return refuse(kDamaged, source.problem());
    delist_[number] = 0;  // what a pointer gets that leads back here
    if (is_left_out(copy.entity)) {
      under_way.pop_back();
      return 0;
    }
    if (!is_known_type(copy.entity.type)) copy.entity.type = kNull;
    copy.links = links_of_entry(copy.entity);
    return add_links_of_parameters(copy.entity, copy.links) ? 0 : int{kDamaged};
  };

  int status = begin_copy(de);
  while (status >= 0 && !under_way.empty()) {
    Copy& copy = under_way.back();
    if (copy.links_done == copy.links.size()) {
      const int32_t number = copy.entity.de;
      status = putent(std::move(copy.entity));
      if (status < 0) break;
      delist_[number] = status;
      under_way.pop_back();
    } else if (const Link link = copy.links[copy.links_done]; delist_.contains(link.target())) {
      link.point_to(delist_[link.target()]);
      ++copy.links_done;
    } else {
      status = begin_copy(link.target());
    }
  }
  for (const Copy& given_up : under_way) delist_.erase(given_up.entity.de);
  return status < 0 ? status : delist_[de];
}

}  // namespace qt7::iges
