// The older language's reports: it has one set of axes and one format for all devices.
#pragma once

namespace qt7::older {

void register_listing();
void reset_listing();  // when a program is closed

}  // namespace qt7::older
