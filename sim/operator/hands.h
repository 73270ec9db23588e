// An operator's mouse and keyboard in the windows of another program. Windows are found by the
// names of their widgets ("msg/BigOK": within another); all but `sees` answer whether there was
// such a window in view.
#pragma once
#include <string_view>

typedef struct _XDisplay Display;

namespace qt7::sim {

class Hands {
 public:
  Hands();  // on the display of DISPLAY
  ~Hands();
  Hands(const Hands&) = delete;

  bool sees(std::string_view name) const;
  bool is_on_top(std::string_view name) const;  // no other program window lies over its own
  int height_of(std::string_view name) const;   // in pixels; 0 when it isn't seen
  bool press(std::string_view button) { return press_at(button, 10, 10); }
  bool press_at(std::string_view name, int x, int y);        // on whatever part of it lies there
  bool type(std::string_view field, std::string_view line);  // in place of its text, then Return
  bool fill(std::string_view field, std::string_view line);  // the same without Return
  bool strike_key(std::string_view name, const char* key);   // "Escape", "F1", "Return"
  bool ask_to_close(std::string_view part);                  // its window, as a window manager does

 private:
  Display* display_;
};

}  // namespace qt7::sim
