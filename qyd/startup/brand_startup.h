// The start-up of the brand controller, which speaks words, and the upload of its constants.
#pragma once
#include "qyd/startup/serial_controller.h"

namespace qt7::qyd {

class BrandStartup : public SerialController {
 public:
  bool ServoReadValues() override;

  enum Upload { kCopied = 0, kStopped = -1, kNothingCame = -2 };
  Upload GetCONSTANT_ASC();  // ends the measuring program first

 private:
  Reply parse(const std::string& line, Tag awaited) override;
  void wake_up() override;
  void drop_commands() override {}
  void clear_errors() override { send("\x03"); }
  void ask_status(bool) override { send("\x02"); }
  int ask_homed() override;
  bool has_parameters() override { return true; }  // it keeps its own
  void commandsforservo() override;
  std::optional<std::vector<std::string>> error_texts(bool before_homing) override;
  void begin_homing() override;
  int CancelHoming() override;

  void send(const std::string& command);
  bool ask(const std::string& command, Tag tag);
  Upload upload();
  int receive_constants(FILE* file);

  bool showvalue_ = false;    // ENABLED or ONLIN
  std::string statusstring_;  // the error line since the latest homed query
};

}  // namespace qt7::qyd
