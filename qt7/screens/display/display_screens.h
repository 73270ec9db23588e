// The screens on which a running program shows and asks.
#pragma once
#include <string>
#include <string_view>

#include "qt7/screens/display/display_services.h"

namespace qt7 {

class DisplayScreens {
 public:
  virtual ~DisplayScreens() = default;

  virtual int TextScreen(std::string_view text) = 0;
  virtual int append_text(std::string_view text) = 0;
  virtual int PauseScreen(std::string_view text) = 0;
  virtual int PromptScreenReply(int code, const PromptSetup& setup, std::string_view text,
                                std::string& reply) = 0;
  // The report stays in the text area.
  virtual int PPVScreen(const PreviewRecord& record) = 0;
  virtual bool ask_large(std::string_view text) = 0;
  virtual bool ask_done(std::string_view text) = 0;  // the text calls the button DONE
  virtual int MeasureScreen(MEASSCREEN& screen) = 0;
  virtual void MeasureScreenClear() = 0;
  // 1: measure again.
  virtual int FormErrScreen(double form_error) = 0;
  // Has the operator fill the fields of a part header.
  virtual int HeaderScreenReply(std::string_view path, std::string& text) = 0;
  virtual int DisplayFile(std::string_view path, std::string_view name) = 0;
  virtual void x_down(const char* reason) = 0;
  virtual int x_delay(const char* caller, int seconds, std::string_view text) = 0;
  virtual void HIST_reset() = 0;
};
DisplayScreens& display_screens();  // defined in each program's wiring.cpp

}  // namespace qt7
