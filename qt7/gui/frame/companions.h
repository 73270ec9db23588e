// What stands beside the main window's work area: palette and block view.
#pragma once

namespace qt7 {

class Companions {
 public:
  virtual ~Companions() = default;

  virtual void pal_up() = 0;
  virtual void pal_down() = 0;
  virtual void destroy_palette() = 0;
  virtual void view_up() = 0;
  virtual void view_down() = 0;
  virtual void block_edit_manage(const char* mode) = 0;
};
Companions& the_companions();  // defined in each program's wiring.cpp

}  // namespace qt7
