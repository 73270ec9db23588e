#include "qt7/foundation/upcalls.h"

namespace qt7 {

Upcalls& upcalls() {
  static Upcalls calls;
  return calls;
}

}  // namespace qt7
