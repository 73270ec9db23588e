// The window with a question: its heading, what happened, and the answers with what each will do.
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"
#include "qyd/prtalert/questions.h"

namespace qt7::alert {

class AlertWindow {
 public:
  explicit AlertWindow(const std::vector<Answer>& answers);
  AlertWindow(const AlertWindow&) = delete;

  // The operator's answer; none as soon as still_wanted, asked several times a second, says no.
  std::optional<ServerCode> ShowError(const Question& question,
                                      const std::function<bool()>& still_wanted);

 private:
  struct Row {
    Widget button, effect;
  };

  Widget add_label(const char* name, const char* color_class, int alignment);
  Widget lay_out(const Question& question);

  Widget shell_, form_, heading_, detail_;
  std::vector<Row> rows_;
  std::optional<std::size_t> pressed_;
};

}  // namespace qt7::alert
