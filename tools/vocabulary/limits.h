// Numbers that argument records name by their place in the table of limits.
#pragma once

namespace qt7::vocabulary {

// -1 when the table of limits has no such value.
int limit_entry(double value);

// Range entry of the kinds of feature that an argument accepts: any, plane, circle ... -1: unknown.
int feature_kinds_entry(const char* name);

}  // namespace qt7::vocabulary
