// Labels and buttons that screens set by a text. A macro button runs a macro, or an action that is
// built in; its text names the macro or the icon, or switches the button on or off.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/button_group.h"

namespace qt7 {

class WidgetObject {
 public:
  explicit WidgetObject(std::string name = {}) : name_(std::move(name)) {}
  virtual ~WidgetObject() = default;

  void attach(Widget);  // an object without a name takes the widget's
  virtual int set(std::string_view text);
  virtual void manage(bool on);
  const std::string& name() const { return name_; }
  Widget widget() const { return widget_; }

 protected:
  std::string name_;
  Widget widget_ = nullptr;
};

class MacroButton : public WidgetObject {
 public:
  using WidgetObject::WidgetObject;
  using Action = std::function<void(const std::string& name)>;

  void attach(Widget, ButtonGroup&, uint32_t bit);
  int set(std::string_view text) override;  // 0 or kErrIcon
  void manage(bool on) override;
  int set_icon(std::string_view icon);
  void set_action(Action action);  // in place of a macro
  void press();
  bool enabled() const { return enabled_; }
  const std::string& macro() const { return macro_; }

 private:
  bool enabled_ = true;
  std::string macro_, icon_;
  Pixmap picture_ = 0;
  Action action_;
  ButtonGroup* group_ = nullptr;
  uint32_t bit_ = 0;
};

}  // namespace qt7
