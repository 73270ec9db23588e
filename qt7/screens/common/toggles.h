// Check boxes and radio buttons of one look, for boxes that are filled from a table.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// A radio button where the box has radio behaviour. `changed` gets the state after a click.
Widget add_toggle(Widget box, const std::string& name, std::string_view color_class,
                  std::string_view text, std::function<void(bool on)> changed);

}  // namespace qt7
