// The numbers of CAD features and table entries.
#include <limits>

#include "qt7/cad/model/shapes.h"
#include "qt7/cad/values/values.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/store/features/number_rows.h"

namespace qt7::cad {
namespace {

// Without a subscript X, I and D have rows of their own.
int CadAxisRemapCommon(int index) {
  if (index >= number::i && index < number::i + 3) return index - number::i + number::nth_i;
  if (index >= number::plain_x && index < number::plain_x + 3)
    return index - number::plain_x + number::nth_x;
  return index == number::diameter ? number::nth_diameter : index;
}

bool is_coordinate(int index) { return index >= number::nth_x && index < number::nth_i; }
bool is_direction(int index) { return index >= number::nth_i && index < number::nth_diameter; }
bool is_of_line_table(int index) {
  return index == number::line_width || index == number::line_size;
}

template <typename Whole>
int put_whole(double value, Whole& field) {
  if (!(value >= std::numeric_limits<Whole>::min())) return kErrBelowRange;
  if (value > std::numeric_limits<Whole>::max()) return kErrAboveRange;
  field = static_cast<Whole>(value);
  return kOk;
}

template <typename Record>
bool get_head(int index, const Record& record, double& value) {
  if (index == number::kind) value = record.id >> 24;
  if (index == number::time) value = record.time;
  if (index == number::command) value = record.comm_opt_num;
  return index == number::kind || index == number::time || index == number::command;
}

template <typename Record>
std::optional<int> put_head(int index, int32_t flag, double value, Record& record) {
  if (index == number::time) return put_whole(value, record.time);
  if (index == number::command) return put_whole(value, record.comm_opt_num);
  if (index != number::kind) return std::nullopt;
  int8_t number = 0;
  if (const int error = value < 1 ? kErrBelowRange : put_whole(value, number)) return error;
  record.id = number << 24 | flag;
  return kOk;
}

// which counts from 0.
bool has_value(const CadFeatureRec& record, int index, int which) {
  const Kind& kind = kind_of(record.id);
  if (is_coordinate(index)) return which < kind.points;
  if (is_direction(index)) return which == 0 && kind.points > 0 && kind.has(Kind::kHasShape);
  if (index == number::nth_diameter) return which < kind.diameters;
  if (index == number::fill) return kind.has(Kind::kFill);
  return (index == number::start_angle || index == number::end_angle) && kind.has(Kind::kAngles) &&
         kind.points > 0;
}

// A cone that is given by its angle keeps that where others keep a diameter.
double size_unit(const CadFeatureRec& record) {
  return record.comm_opt_num == op::kCadConev ? 1 : CadDisplayed2Store1(1);
}

Vec3 displayed_point(const CadFeatureRec& record, int which) {
  if (is_text(record.id)) return CadStored2Display3(record.text.position, kAsPoint);
  Tables tables;
  return CadStored2Display3(which == 0 ? block(record, kFirst) : second_point(record, tables),
                            kAsPoint);
}

Vec3 displayed_direction(const CadFeatureRec& record) {
  return record.comm_opt_num == op::kCadPoint ? Vec3()
                                              : MapToDisplayed(block(record, kAxis), kAsDirection);
}

// A vertex, or the direction of the segment that starts there.
int get_of_polyline(int index, const CadFeatureRec& polyline, std::size_t which, double& value) {
  if (!is_coordinate(index) && !is_direction(index)) return kErrNoSuchValue;
  std::vector<Vec3> vertices;
  const int error = read_vertices(polyline, vertices);
  if (which + is_direction(index) >= vertices.size()) return error ? error : kErrNoSuchValue;
  value = is_coordinate(index)
              ? CadStored2Display3(vertices[which], kAsPoint)[index - number::nth_x]
              : MapToDisplayed(unit(vertices[which + 1] - vertices[which]),
                               kAsDirection)[index - number::nth_i];
  return kOk;
}

double get_of_shape(int index, const CadFeatureRec& record, int which) {
  if (is_coordinate(index)) return displayed_point(record, which)[index - number::nth_x];
  if (is_direction(index)) return displayed_direction(record)[index - number::nth_i];
  if (index == number::nth_diameter)
    return (which == 0 ? record.shape.D1 : record.shape.D2) / size_unit(record);
  if (index == number::fill) return record.shape.fill;
  std::array<double, 2> angles;
  static_cast<void>(CadCalcAngles(record, false, angles));
  return angles[index - number::start_angle];
}

// With a second point the feature is one between two points.
void put_coordinate(int axis, int which, double value, CadFeatureRec& record) {
  Vec3 point = displayed_point(record, which);
  point[axis] = value;
  point = CadDisplayed2Store3(point, kAsPoint);
  if (is_text(record.id)) return point.copy_to(record.text.position);
  set_point(record, which == 0 ? kFirst : kSecond, point);
  if (which == 1)
    record.comm_opt_num = record.id == kCadLine   ? op::kCadLine2pts
                          : record.id == kCadCone ? op::kCadCone2pts
                                                  : op::kCadCyl2pts;
  if (record.comm_opt_num == op::kCadLine2pts || second_ring(record)) follow_ends(record);
}

int put_of_shape(int index, int which, double value, CadFeatureRec& record) {
  CadShape& shape = record.shape;
  if (index == number::fill) return put_whole(value, shape.fill);
  if (is_coordinate(index)) {
    put_coordinate(index - number::nth_x, which, value, record);
  } else if (is_direction(index)) {
    Vec3 direction = displayed_direction(record);
    direction[index - number::nth_i] = value;
    set_direction(record, MapFromDisplayed(direction, kAsDirection));
    if (record.id == kCadPoint) record.comm_opt_num = op::kCadPointv;
  } else if (index == number::nth_diameter) {
    (which == 0 ? shape.D1 : shape.D2) = value * size_unit(record);
    if (record.id == kCadCone && second_ring(record)) follow_ends(record);
  } else {
    put_angle(record, index - number::start_angle, value);
  }
  return kOk;
}

}  // namespace

int table_of(const CadFeatureRec& record, int32_t kind, CadTableRec& entry) {
  const bool has_own = !record.table.empty() && (kind == kCadLineTable || is_text(record.id));
  if (kind != kCadLayerTable && has_own) return load(record.table, entry);
  if (load(record.layer, entry) != kOk) return kErrExtension;
  if (kind == kCadLayerTable) return kOk;
  const std::string name =
      (kind == kCadLineTable ? entry.layer.line_table : entry.layer.text_table).str();
  return name.empty() ? kErrExtension : load(name, entry);
}

int UpdateCadTable(CadTableRec& entry) {
  if (const int error = store(entry)) return error;
  return CadRedraw(false);
}

int CadGetFeatAxisValue(int index, const CadFeatureRec& record, int subscript, double& value) {
  value = 0;
  index = CadAxisRemapCommon(index);
  const int which = std::max(subscript - 1, 0);
  if (get_head(index, record, value)) return kOk;
  if (index == number::display || index == number::colour)
    return value = index == number::display ? record.display : record.colour, kOk;
  if (is_of_line_table(index)) {
    CadTableRec entry;
    if (const int error = table_of(record, kCadLineTable, entry)) return error;
    return CadGetTableAxisValue(index, entry, value);
  }
  if (record.id == kCadPolyline) return get_of_polyline(index, record, which, value);
  if (!has_value(record, index, which)) return kErrNoSuchValue;
  value = get_of_shape(index, record, which);
  return kOk;
}

int CadPutFeatAxisValue(int index, CadFeatureRec& record, int subscript, double value) {
  index = CadAxisRemapCommon(index);
  const int which = std::max(subscript - 1, 0);
  if (const std::optional<int> result = put_head(index, kCadFeature, value, record)) return *result;
  if (index == number::display) return put_whole(value, record.display);
  if (index == number::colour) return put_whole(value, record.colour);
  if (is_of_line_table(index)) {
    CadTableRec entry;
    if (const int error = table_of(record, kCadLineTable, entry)) return error;
    if (const int error = CadPutTableAxisValue(index, entry, value)) return error;
    return UpdateCadTable(entry);
  }
  return has_value(record, index, which) ? put_of_shape(index, which, value, record)
                                         : kErrNoSuchValue;
}

int CadGetTableAxisValue(int index, const CadTableRec& entry, double& value) {
  if (get_head(index, entry, value)) return kOk;
  if (!is_of_line_table(index) || entry.id != kCadLineTable) return kErrExtension;
  value = index == number::line_width ? entry.line.width : CadStored2Display1(entry.line.size);
  return kOk;
}

int CadPutTableAxisValue(int index, CadTableRec& entry, double value) {
  if (const std::optional<int> result = put_head(index, kCadTable, value, entry)) return *result;
  if (!is_of_line_table(index) || entry.id != kCadLineTable) return kErrExtension;
  if (index == number::line_width) return put_whole(value, entry.line.width);
  entry.line.size = CadDisplayed2Store1(value);
  return kOk;
}

}  // namespace qt7::cad
