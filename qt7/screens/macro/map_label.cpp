#include "qt7/screens/macro/map_label.h"

#include <utility>

#include "qt7/foundation/text/text.h"
#include "qt7/gui/macro/language/variables.h"

namespace qt7 {

MapLabel mapLabelNew(Widget widget, std::string_view variable, MapLabel::Value value) {
  MapLabel label;
  label.attach(widget);
  label.variable = upper(variable);
  label.value = std::move(value);
  if (!label.value) label.value = [](const std::string& name) { return vartab_map(name); };
  return label;
}

}  // namespace qt7
