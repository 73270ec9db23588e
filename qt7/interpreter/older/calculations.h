// The older language's arithmetic, which becomes assignments.
#pragma once

namespace qt7::older {

void register_calculations();

}  // namespace qt7::older
