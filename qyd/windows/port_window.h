// The editor of the port table.
#pragma once

namespace qt7::qyd {

void UartWidgets();

}  // namespace qt7::qyd
