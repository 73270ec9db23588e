// The widgets of the argument screen's fields. They are made once; each record takes what it needs.
#pragma once
#include <array>
#include <functional>
#include <string>
#include <vector>

#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/screens/arguments/fields.h"

namespace qt7 {

class FieldWidgets {
 public:
  // The buttons act only while `may_act` says so. `on_return` gets the field's place on the screen.
  void fd_create(const Form& form, std::function<bool()> may_act,
                 std::function<void(std::size_t)> on_return);

  // Gives the record its fields. They show its values; 0 or an error.
  [[nodiscard]] int ManageValidFd(const pcd& record);
  // After the record has changed behind the fields, as by measuring.
  void show_changed_values(const pcd& record);
  // Places them, with room for the errors when these are shown. Answers the height they take.
  int fd_Manage(const pcd& record, bool with_errors);
  void show_errors(bool on);  // in place of the prompts of the arguments that are wrong

  // An untouched field leaves its argument as it is. 0, or the error of the first that is refused.
  [[nodiscard]] int pcd_fdget(pcd& record);

  const std::vector<Field>& fields() const { return fields_; }
  Widget focus_widget(std::size_t place) const;

 private:
  struct Line {
    std::string value;     // of the record, when the field was last set or read
    std::string as_shown;  // what the field gave at that time
    int error = 0;
    bool shows_error = false;
  };
  struct ChoiceBox {
    Widget box = nullptr;
    std::vector<Widget> toggles;
  };

  Widget make_text(const std::string& name, int longest);
  ChoiceBox make_box(const std::string& name, bool one_of_many, int toggles);
  void take_return(Widget input, Widget pressed_in);
  const ChoiceBox& box_of(const Field&) const;
  Widget input_of(const Field&) const;
  std::string read(const Field&) const;
  void fd_setswitchoption(const Field&, const std::string& value);
  void set_value(const pcd& record, std::size_t place);
  int place_input(const Field&, int y, int prompt_height);
  void fd_dispprompt(std::size_t place);
  void arg_prompt_toggle(std::size_t place);
  void fd_ListArg(std::size_t place);

  Widget work_ = nullptr, text_window_ = nullptr, text_ = nullptr;
  std::function<bool()> may_act_;
  std::function<void(std::size_t)> on_return_;
  std::array<Widget, kMostFields> prompts_ = {}, arrows_ = {};
  std::vector<Widget> keyins_, quoted_;
  std::vector<ChoiceBox> switches_, letters_;
  std::vector<Field> fields_;
  std::vector<Line> lines_;
};

}  // namespace qt7
