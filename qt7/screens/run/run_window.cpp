#include "qt7/screens/run/run_window.h"

namespace qt7 {

RunWindow& run_window() {
  static RunWindow window;
  return window;
}

}  // namespace qt7
