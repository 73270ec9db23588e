// CAD: the statements that define features, and those that stand between them in a model text.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/commands/plot_printf.h"
#include "qt7/store/features/feature_db.h"

namespace qt7::cad {
namespace {

constexpr int kFirstOwnSlot = 4;  // after display, layer, table and colour
constexpr int kTextSlot = 7;

int16_t read_fill(const Co& co, int slot) { return static_cast<int16_t>(choice(co, slot, -1)); }

void SaveCadFeatureAngles(const Co& co, int slot, CadShape& shape) {
  shape.SA = given(co, slot) ? co.ar[slot].u.d : 0;
  shape.EA = given(co, slot + 1) ? co.ar[slot + 1].u.d : shape.SA;
  shape.fill = read_fill(co, slot + 2);
}

int read_placed_text(Co& co, CadText& placed) {
  CadCo2Stored(co, kFirstOwnSlot, kAsPoint).copy_to(placed.position);
  std::string text;
  if (const int error = read_text(co, kTextSlot, text)) return error;
  // A model text holds what was expanded when it was written.
  const bool literal = activity().DisplayOfFeatureOverride && co.num_args_act <= kTextSlot + 1;
  if (!literal)
    if (const int error = plot::DoPlotPrintf(std::string(text), co, placed.text.capacity(), text))
      return error;
  placed.text = text;
  return kOk;
}

int read_point_file(Co& co, CadPolyline& polyline) {
  polyline.file = word(co, kFirstOwnSlot);
  std::string path;
  int result = f_MakeName(polyline.file, kCadFile, path);
  if (result == kOk && path.size() > polyline.path.capacity()) result = kErrNameTooLong;
  polyline.path = path;
  polyline.unit =
      state().CadPolyUnits.value_or(cv()->inch) ? CadPolyline::kInch : CadPolyline::kMetric;
  polyline.frame = state().CadAlign;
  return set_status(co, kFirstOwnSlot, result);
}

int read_fields(Co& co, std::string_view fields, CadFeatureRec& record) {
  int next = kFirstOwnSlot;
  const auto take = [&](int slots) { return std::exchange(next, next + slots); };
  for (const char field : fields) {
    switch (static_cast<Field>(field)) {
      case kFirstPoint:
      case kSecondPoint:
        set_point(record, field == kFirstPoint ? kFirst : kSecond,
                  CadCo2Stored(co, take(3), kAsPoint));
        break;
      case kDirection:
        set_direction(record, CadCo2Stored(co, take(3), kAsDirection));
        break;
      case kFirstSize:
      case kSecondSize:
        (field == kFirstSize ? record.shape.D1 : record.shape.D2) = length_mm(co, take(1));
        break;
      case kConeAngle:
        record.shape.D1 = co.ar[take(1)].u.d;
        break;
      case kAnglesAndFill:
        SaveCadFeatureAngles(co, take(3), record.shape);
        break;
      case kOwnArgument:
        take(1);
        break;
      case kPlacedText:
        return read_placed_text(co, record.text);
      case kPointFile:
        return read_point_file(co, record.polyline);
    }
  }
  return kOk;
}

// The feature names the plane that it lies in; an arc also takes its direction.
int lay_in_plane(Co& co, int name_block, CadFeatureRec& record) {
  CadFeatureRec plane;
  if (const int error = read_feature(co, kFirstOwnSlot, kCadPlane, plane)) return error;
  set_reference(record, name_block, plane.name);
  if (record.id == kCadArc) set_direction(record, block(plane, kAxis));
  return kOk;
}

void read_slot_style(const Co& co, int slot, CadShape& shape) {
  shape.slot_method = static_cast<int16_t>(choice(co, slot));
  shape.fill = read_fill(co, slot + 1);
}

int slot_between_ends(Co& co, CadFeatureRec& slot) {
  CadFeatureRec end;
  const int32_t kind = FindCadFeature(co.ar[4].arg, kCadArc, end) == kOk ? kCadArc : kCadLine;
  for (const int i : {0, 1}) {
    if (const int error = read_feature(co, kFirstOwnSlot + i, kind, end)) return error;
    set_reference(slot, i, end.name);
  }
  read_slot_style(co, 6, slot.shape);
  return kOk;
}

// The first or second end of a cone or cylinder.
int stand_on_arc(Co& co, int end, CadFeatureRec& record) {
  constexpr int kFirstNameBlock = 3;
  CadFeatureRec arc;
  if (const int error = read_feature(co, kFirstOwnSlot + end, kCadArc, arc)) return error;
  set_point(record, end == 0 ? kFirst : kSecond, block(arc, kFirst));
  (end == 0 ? record.shape.D1 : record.shape.D2) = arc.shape.D1;
  if (end == 0 && record.id == kCadCylinder) set_direction(record, block(arc, kAxis));
  set_reference(record, kFirstNameBlock + end, arc.name);
  return kOk;
}

void extend_by_length(CadFeatureRec& cylinder) {
  set_point(cylinder, kSecond, block(cylinder, kFirst) + cylinder.shape.D2 * axis_of(cylinder));
}

SetPoint hit_at(const Vec3& point, const Vec3& probing = {}) {
  SetPoint hit;
  point.copy_to(hit.xyz);
  probing.copy_to(hit.ijk);
  hit.tip_address = -1;
  return hit;
}

// The plane faces the side from which its first directed point is probed. Fewer than three points
// need such a one.
int fit_plane(std::span<SetPoint> hits, CadFeatureRec& plane) {
  if (hits.empty()) return kErrNoPlaneDirection;
  Vec3 point = 0.5 * (Vec3(hits.front().xyz) + hits.back().xyz);
  const auto probed =
      std::ranges::find_if(hits, [](const SetPoint& hit) { return length(hit.ijk) > 0; });
  Vec3 normal = probed == hits.end() ? Vec3() : -Vec3(probed->ijk);
  if (hits.size() >= 3) {
    FeatureRec fitted;
    BuildFeature("ABC123", fitted);
    if (const int error = plane_meas(false, false, hits, fitted)) return error;
    point = fitted.xyz;
    normal = (dot(normal, fitted.ijk) < 0 ? -1 : 1) * Vec3(fitted.ijk);
  }
  if (length(normal) == 0) return kErrNoPlaneDirection;
  set_point(plane, kFirst, point);
  set_direction(plane, normal);
  return kOk;
}

int plane_through_features(Co& co, CadFeatureRec& plane) {
  std::vector<SetPoint> hits;
  for (int slot = kFirstOwnSlot; given(co, slot); ++slot) {
    CadFeatureRec feature;
    if (const int error = read_feature(co, slot, kAnyKind, feature)) return error;
    const Kind& kind = kind_of(feature.id);
    if (!kind.has(Kind::kHasShape) || kind.points == 0)
      return set_status(co, slot, kErrFeatureKind);
    const bool has_normal = kind.points == 1;
    hits.push_back(hit_at(block(feature, kFirst), has_normal ? -axis_of(feature) : Vec3()));
    if (feature.id == kCadLine && feature.shape.sw[kSecond] == CadShape::kPoint)
      hits.push_back(hit_at(block(feature, kSecond)));
  }
  return fit_plane(hits, plane);
}

int plane_through_corners(Co& co, CadFeatureRec& plane) {
  const std::string_view side = word(co, kFirstOwnSlot);
  if (side.size() != 2 || side[1] < 'X' || side[1] > 'Z')
    return set_status(co, kFirstOwnSlot, kErrNoSuchValue);
  Vec3 probing;
  probing[side[1] - 'X'] = side[0] == '-' ? 1 : -1;
  std::vector<SetPoint> hits;
  for (const int slot : {5, 8, 11, 14})
    hits.push_back(
        hit_at(CadCo2Stored(co, slot, kAsPoint), MapFromDisplayed(probing, kAsDirection)));
  return fit_plane(hits, plane);
}

// What doesn't stand in the statement as numbers.
int complete(Co& co, CadFeatureRec& record) {
  switch (co.comm_opt_num) {
    case op::kCadSlotrp:
      read_slot_style(co, 13, record.shape);
      return lay_in_plane(co, 2, record);
    case op::kCadSlot2f:
      return slot_between_ends(co, record);
    case op::kCadLinerp:
      return lay_in_plane(co, 3, record);
    case op::kCadArcrp:
      return lay_in_plane(co, 2, record);
    case op::kCadCone2f:
    case op::kCadCyl2f:
      for (const int end : {0, 1})
        if (const int error = stand_on_arc(co, end, record)) return error;
      if (record.id == kCadCone) follow_ends(record);
      return kOk;
    case op::kCadLine2pts:
    case op::kCadCone2pts:
    case op::kCadCyl2pts:
      follow_ends(record);
      return kOk;
    case op::kCadCyldelta:
      if (const int error = stand_on_arc(co, 0, record)) return error;
      [[fallthrough]];
    case op::kCadCylv:
      extend_by_length(record);
      return kOk;
    case op::kCadPlanef:
      return plane_through_features(co, record);
    case op::kCadPlane4pts:
      return plane_through_corners(co, record);
    default:
      return kOk;
  }
}

int define_feature(Co& co, int) {
  const Statement& statement = *statement_of(co.comm_opt_num);
  const char prefix = WhichCadPrefix() == kMeasuredPrefix ? kMeasuredPrefix : kNominalPrefix;
  std::string name;
  if (const int error = read_label(co, name)) return error;
  CadFeatureRec record;
  if (const int error =
          begin_feature(co, 0, {name, prefix, statement.id, statement.code, {}}, record))
    return error;
  if (const int error = read_fields(co, statement.fields, record)) return error;
  if (const int error = complete(co, record)) return error;
  if (statement.fields.find(kAnglesAndFill) != statement.fields.npos) angles_from_displayed(record);
  if (record.id == kCadPoint || record.id == kCadPlane) CadUpdatePlaneSymbol(record);
  if (CadFeatureRec before; has_window() && load(record.name, before) == kOk) erase(before);
  CadDisplayFeature(record);
  return store(record);
}

// CAD/LINK: names that don't exist are passed over.
int N_1735(Co& co, int) {
  FixedText<25> block_name;
  if (const int error = read_table_name(co, 0, kCadBlockTable, block_name)) return error;
  for (int slot = 1; given(co, slot); ++slot) {
    CadFeatureRec member;
    if (FindCadFeature(co.ar[slot].arg, kAnyKind, member) != kOk) continue;
    member.block = block_name;
    if (const int error = store(member)) return set_status(co, slot, error);
  }
  return kOk;
}

// CAD/SURFACE and CAD/CURVE stand in older models, and have never made a record.
int N_1737(Co&, int) { return kOk; }

// CADMAN/COMMENT
int N_1890(Co& co, int) {
  std::string comment;
  if (const int error = read_text(co, 0, comment)) return error;
  state().CadTransComment = comment;
  return kOk;
}

// CADMAN/UNITS
int N_1891(Co& co, int) {
  state().CadPolyUnits = state().CadUnits = choice(co, 0);
  return kOk;
}

}  // namespace

void register_feature_commands() {
  std::vector<HandlerRow> rows = {{op::kCadLink, N_1735},
                                  {op::kCadSurface, N_1737},
                                  {op::kCadCurve, N_1737},
                                  {op::kCadmanComment, N_1890},
                                  {op::kCadmanUnits, N_1891}};
  for (const Statement& statement : kStatements) rows.push_back({statement.code, define_feature});
  add_handlers(rows);
}

}  // namespace qt7::cad
