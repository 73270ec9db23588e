// The editor's dialogs: a title, rows of a caption and a value, and Cancel and OK.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7::cedit {

class Dialog {
 public:
  Dialog(const char* shell_name, const char* form_name, std::string_view title, int width = 460);
  ~Dialog();
  Dialog(const Dialog&) = delete;

  // Each adds a row.
  void add_message(std::string_view text, const char* color_class = "InfoMessage");
  void add_value(int caption, std::string_view value, bool usable = true);
  // Return in a field goes on to the next one while that is empty, else it is OK.
  Widget add_field(int caption, const char* name, std::string_view text = {});
  struct Toggle {
    const char* name;
    int caption;
  };
  Widget add_choice(int caption, const char* name, Toggle first, Toggle second, bool second_is_set);
  void add_part(Widget child_of_form, int height);
  Widget form() const { return form_; }

  enum Offer { kOfferAccept, kOfferEscape, kOnlyAccept };  // the button that gets the pointer
  // Waits until Cancel, or until OK finds `accept` content. Whether it was OK.
  bool ask(
      const std::function<bool()>& accept = [] { return true; }, Offer = kOfferAccept);
  void focus_on(Widget field) { focused_field_ = field; }  // else the first one
  void press_accept() { end(true); }
  void show();  // without buttons, and without waiting

 private:
  void add_caption(int caption, bool usable = true);
  void end(bool accepted);

  Widget shell_, form_, focused_field_ = nullptr;
  std::vector<Widget> fields_;
  int width_, height_ = 0;
  int level_ = 0;  // of its wait
  bool shown_ = false;
};

bool second_is_set(Widget choice);

// A label in one of the colour file's classes.
Widget make_label(Widget parent, const char* name, std::string_view text, const char* color_class,
                  XmFontList font);

void contourpad_err(std::string_view message);
void file_err(std::string_view path, int system_error);

}  // namespace qt7::cedit
