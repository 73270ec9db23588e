// A label that shows the value of a macro variable.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/frame/macro_button.h"

namespace qt7 {

struct MapLabel : WidgetObject {
  using Value = std::function<std::string(const std::string& variable)>;

  void refresh() { set(value(variable)); }

  std::string variable;
  Value value;
};

// Without a value operation the label shows the variable as it is.
MapLabel mapLabelNew(Widget, std::string_view variable, MapLabel::Value value = {});

}  // namespace qt7
