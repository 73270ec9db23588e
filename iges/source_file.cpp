#include "iges/source_file.h"

#include <algorithm>
#include <cstdio>

#include "iges/conversions.h"
#include "iges/curve_uses.h"
#include "iges/library/names.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/made_from.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/reply.h"

namespace qt7::iges {
namespace {

constexpr int32_t kParametricUse = 5;
constexpr int32_t kPhysicallyDependent = 1;  // a bit of the subordinate switch

bool may_be_mislabelled(const IgesGlobal& global) {
  constexpr int32_t kMillimetres = 2;
  return global.glbl21.value == kOurName && global.glbl06.value.empty() &&
         global.glbl14.value == kMillimetres;
}

bool says_it_is_parametric(const IgesEntity& entity) {
  constexpr int32_t kCurves[] = {kLine, kCircularArc, kConicArc, kPoint};
  return entity.use.value == kParametricUse && std::ranges::count(kCurves, entity.type);
}

// What may be left out of a conversion: curves, and surfaces, solids and inserted subfigures.
bool is_other_curve(int32_t type) {
  constexpr int32_t kTypes[] = {kConicArc, kCopiousData, 112, 126, 130};
  return std::ranges::count(kTypes, type) > 0;
}

bool is_other_body(int32_t type) {
  constexpr int32_t kTypes[] = {114, 118, 120, 122, 128, 140, 143, 144, 150, 152, 160, 162, 164,
                                168, 180, 184, 186, 190, 192, 194, 196, 198, 408, 412, 414, 430};
  return std::ranges::count(kTypes, type) > 0;
}

}  // namespace

int SourceFile::open(const Options& options) {
  std::string path;
  if (const int bad = part_file(options.part, options.iges_name, kCadFile, path)) return bad;
  made_from_ = qt7::made_from(path);
  switch (file_.openiges(path)) {
    case kCannotOpen:
      return failure("Cannot open file: " + path +
                     (file_.sizes().term_s > 0 ? " (it has no entities)" : system_reason()));
    case kNoStartSection:
      return failure("file is not a regular ASCII format IGES file (" + path + ")");
    case kNoTerminateSection:
      return failure("Cannot find Terminate Section (" + path + ")");
    case kDamaged:
      return damaged();
    default:
      return 0;
  }
}

Units SourceFile::units() const {
  constexpr int32_t kByName = 3;
  constexpr const char* kNames[] = {"",  "IN", "MM",  "",   "FT", "MI",
                                    "M", "KM", "MIL", "UM", "CM", "UIN"};
  IgesGlobal named = global();
  if (may_be_mislabelled(named)) return {"", 1};
  const int32_t flag = named.glbl14.value;
  if (named.glbl14.given() && flag != kByName)
    named.glbl15 = std::string(flag > 0 && flag < std::ssize(kNames) ? kNames[flag] : "");
  Units units = GetUnits(named);
  if (const double scale = named.glbl13.value; scale > 0) units.Umult /= scale;
  return units;
}

int SourceFile::each_entity(std::span<const int32_t> types, const Visit& visit) {
  std::vector<CurveUse> uses;
  if (find_curve_uses(file_, uses) != 0) return damaged();
  IgesEntity entity;
  for (int32_t de = 1; de <= file_.last_de(); de += 2) {
    const CurveUse& use = uses[static_cast<std::size_t>(de / 2)];
    if (use.in_parameter_space) continue;
    if (!std::ranges::count(types, file_.type_of(de))) {
      note_left_out(de, use.only_supports);
      continue;
    }
    if (file_.getent(de, entity) != 0) return damaged();
    const bool dependent = entity.subord.value & kPhysicallyDependent;
    if (says_it_is_parametric(entity) || (dependent && use.only_supports)) continue;
    Placement placement;
    if (const int bad = TransForm(entity, placement)) return bad;
    IgesEntity holder = entity;
    while (holder.subord.value & kPhysicallyDependent) {
      const int32_t next = uses[static_cast<std::size_t>(holder.de / 2)].holder;
      if (next == 0) break;
      if (file_.get_de(next, holder) != 0) return damaged();
      Placement its_placement;
      if (const int bad = TransForm(holder, its_placement)) return bad;
      placement = placement.followed_by(its_placement);
    }
    if (const int bad = visit(entity, placement)) return bad;
  }
  return 0;
}

// Edges count, as those that are lines do; but not the surfaces that a body is made of.
void SourceFile::note_left_out(int32_t de, bool only_supports) {
  constexpr int32_t kFirstAnnotation = 20, kLastAnnotation = 40;  // forms of copious data
  const int32_t type = file_.type_of(de);
  IgesEntity entity;
  if (!(is_other_curve(type) || is_other_body(type)) || file_.get_de(de, entity) != 0) return;
  const bool dependent = entity.subord.value & kPhysicallyDependent;
  const int32_t form = entity.form.value;
  const bool is_note = type == kCopiousData && form >= kFirstAnnotation && form <= kLastAnnotation;
  if (entity.blank.value != 0 || entity.use.value != 0 || is_note) return;
  if (dependent && (only_supports || is_other_body(type))) return;
  ++left_out_[type == kCopiousData ? form_name(type, form) : enum2nam(type)];
}

void SourceFile::tell_left_out() const {
  for (const auto& [kind, count] : left_out_)
    std::printf("WARNING: %d %.*s\n", count, static_cast<int>(kind.size()), kind.data());
}

// A matrix may have a matrix, which is applied after it.
int SourceFile::TransForm(const IgesEntity& entity, Placement& placement) {
  std::vector<std::pair<int32_t, Placement>> chain;
  IgesEntity matrix;
  for (int32_t de = entity.matrix.value; de > 0; de = matrix.matrix.value) {
    if (const auto known = placements_.find(de); known != placements_.end()) {
      placement = known->second;
      break;
    }
    if (!file_.holds_entry(de))
      return refuse(chain.empty() ? entity.de : matrix.de,
                    "there is no directory entry " + std::to_string(de));
    if (file_.type_of(de) != kMatrix) break;
    if (std::ssize(chain) > file_.last_de()) return refuse(de, "matrices form a ring");
    if (file_.getent(de, matrix) != 0) return damaged();
    chain.emplace_back(de, placement_of_matrix(matrix));
  }
  for (auto link = chain.rbegin(); link != chain.rend(); ++link)
    placements_[link->first] = placement = link->second.followed_by(placement);
  return 0;
}

int SourceFile::refuse(int32_t de, const std::string& fault) {
  file_.refuse(de, fault);
  return damaged();
}

// The place comes first: the measuring program shows only the beginning of a long message.
int SourceFile::damaged() const { return failure(file_.problem() + " (" + path() + ")"); }

}  // namespace qt7::iges
