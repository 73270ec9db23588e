// The buttons by which a stopped program goes on, each with the words beside it. The recovery
// screen and the append screen are two tables of them.
#pragma once
#include <functional>
#include <span>

#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/screens/common/question.h"

namespace qt7 {

struct WayRow {
  int button;  // a RecoveryButton
  const char* name;
  const char* label = nullptr;
  int text_id = 0;
  const char* help = "";  // the help button's page, or that of the question which a button asks
};

class WaysOn {
 public:
  WaysOn(const char* name, std::span<const WayRow> rows) : question(name), rows_(rows) {}

  // `chosen` gets the button once its question has been confirmed.
  void create(const Form& form, const char* caller, std::function<void(int button)> chosen);
  void offer(int usable_buttons);

  Question question;

 private:
  void press(const WayRow& row) const;

  std::span<const WayRow> rows_;
  Form form_;
  std::function<void(int)> chosen_;
};

}  // namespace qt7
