// The IGES file of a conversion, as the entities that lie in the model and their places.
#pragma once
#include <functional>
#include <map>
#include <span>
#include <unordered_map>

#include "iges/geometry.h"
#include "iges/library/reader.h"
#include "iges/options.h"

namespace qt7::iges {

// Fails as translators do: see xeq/translate/reply.h.
class SourceFile {
 public:
  [[nodiscard]] int open(const Options& options);
  const std::string& path() const { return file_.iges_ifn(); }
  const std::string& made_from() const { return made_from_; }  // for the head of what it becomes
  const IgesGlobal& global() const { return file_.global(); }
  // As the file says it. Without a system, and with the factor 1, where that can't be relied on.
  Units units() const;

  // In the order of the file, until a visit fails. A fault in the parameters of other types stops
  // nothing, unless they tell which curves lie in the model.
  using Visit = std::function<int(const IgesEntity&, const Placement&)>;
  [[nodiscard]] int each_entity(std::span<const int32_t> types, const Visit& visit);
  [[nodiscard]] int refuse(int32_t de, const std::string& fault);
  // One WARNING in the reply for each kind of shape that the visits left out.
  void tell_left_out() const;

 private:
  int TransForm(const IgesEntity& entity, Placement& placement);
  void note_left_out(int32_t de, bool only_supports);
  int damaged() const;

  IgesReader file_;
  std::string made_from_;
  std::unordered_map<int32_t, Placement> placements_;  // of the matrices met so far
  std::map<std::string_view, int> left_out_;
};

}  // namespace qt7::iges
