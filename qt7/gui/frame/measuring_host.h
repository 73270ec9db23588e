// The measuring program as the toolkit's host: popups hear the jog box through the counter stack,
// and every end goes through the modules' hooks.
#pragma once
#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {

class MeasuringHost final : public ToolkitHost {
 public:
  void end_if_interrupted() override;
  void drop_other_events() override;
  void take_jog_keys(std::string_view name, JogKeyHandler, bool deaf) override;
  void give_back_jog_keys(JogKeyHandler) override;
  void question_asked(std::string_view popup, std::string_view text) override;
  void busy_changed(bool busy) override;
  std::string_view main_help_topic() override;
  void end_with_error(std::string_view text, int code) override;
  void end_after_toolkit_error() override;
  void end_without_display() override;
};

// An event of the controller while a popup is open. 0: it goes on to the screens below.
int offer_to_popup(int event, JogKeyHandler);

}  // namespace qt7
