// What the two controllers on a serial line share: the order of their start-up, and the waits for
// replies. They differ in their words.
#pragma once
#include <string_view>
#include <vector>

#include "qyd/startup/serial_line.h"
#include "qyd/startup/startup_controller.h"

namespace qt7::qyd {

// What a command is about, and so what answers it.
enum Tag : int {
  kNoTag = 0,
  kBusyTag = -1,
  kStatusTag = 0xF1,
  kHomedTag = 0xF2,
  kErrorStatusTag = 0xF3,
  kErrorWordsTag = 0xF4,
  kParameterTag = 0xF8,
  kRelaysTag = 0xF9,
  kFileTag = 0xFA,
};

enum class Download { kParameters, kHoming };

class SerialController : public StartupController {
 public:
  bool OpenServo() override;
  void CloseServo() override { line_.close(); }
  int ServoPowerOn() override;
  int ServoHomed(bool quick) override;
  void initialise(bool& homed) override;

  int InitServo(Download what);  // a HomeStatus

 protected:
  struct Reply {
    int tag = kNoTag;
    bool unsolicited = false;  // an error report
  };
  enum WaitRule { kPlainWait, kBusyAnswers, kToTheEnd };  // the last one can't be called off

  // True when the tag or an error report came; reply_ is then that line's.
  bool waitfortag(double seconds, Tag tag, WaitRule rule = kPlainWait);
  int purgeservo(double seconds);  // 0, kErrorReported or kNoAnswer
  int homing_status() override;

  virtual Reply parse(const std::string& line, Tag awaited) = 0;
  virtual void wake_up() = 0;
  virtual void drop_commands() = 0;
  virtual void clear_errors() = 0;
  virtual void ask_status(bool at_once) = 0;  // else behind the commands before it
  virtual int ask_homed() = 0;
  virtual bool has_parameters() = 0;  // else the operator has been told
  virtual void commandsforservo() = 0;
  // None: no error is pending.
  virtual std::optional<std::vector<std::string>> error_texts(bool before_homing) = 0;

  SerialLine line_;
  Reply reply_;

 private:
  int download(Download what);
  bool settle();
  std::optional<bool> showerrorhoming(bool before_homing);  // none: no error; else whether to retry
};

}  // namespace qt7::qyd
