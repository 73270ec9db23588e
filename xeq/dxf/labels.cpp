#include "xeq/dxf/labels.h"

#include "qt7/foundation/language/command_db.h"

namespace qt7::dxf {

std::string Labels::next(int kind) {
  Row& row = rows_[kind];
  if (row.prefix.empty() && kind == kArcLabel) row.prefix = "ARC";
  if (row.prefix.empty() && (GetDefName(kind, row.prefix) != 0 || row.prefix.empty()))
    row.prefix = "AAAA";
  return row.prefix + std::to_string(++row.count);
}

}  // namespace qt7::dxf
