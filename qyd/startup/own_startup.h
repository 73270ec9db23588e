// The start-up of the own servo controller, which speaks tagged hexadecimal lines.
#pragma once
#include <initializer_list>

#include "qyd/startup/own_parameters.h"
#include "qyd/startup/serial_controller.h"

namespace qt7::qyd {

class OwnStartup : public SerialController {
 public:
  bool ServoReadValues() override;

 private:
  Reply parse(const std::string& line, Tag awaited) override;
  void wake_up() override;
  void drop_commands() override { send({"NF6m42"}); }
  void clear_errors() override { send({"NFFm95"}); }
  void ask_status(bool at_once) override { send({at_once ? "NF1m80" : "NF1M80"}); }
  int ask_homed() override;
  bool has_parameters() override;
  void commandsforservo() override;
  std::optional<std::vector<std::string>> error_texts(bool before_homing) override;
  void begin_homing() override;
  int homing_status() override;
  int CancelHoming() override;

  void send(std::initializer_list<std::string_view> lines);
  uint64_t ask_for_status(const std::string& request, Tag tag);

  std::optional<ServoParameters> parameters_;
  uint64_t status_ = 0;  // of the latest reply
};

}  // namespace qt7::qyd
