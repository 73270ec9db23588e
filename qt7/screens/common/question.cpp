#include "qt7/screens/common/question.h"

#include <utility>
#include <vector>

#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"

namespace qt7 {
namespace {

constexpr uint32_t kAllButtons = ~0u;

std::vector<Question*> open_questions;  // a counter level's value is its question's place here

}  // namespace

Question::Action Question::command(uint32_t bit, const char* name, Action action) {
  return [this, bit, name, action = std::move(action)] {
    run_command(buttons, bit, name, [&] {
      action();
      return wait_level_ != 0;
    });
  };
}

Question::Action Question::help(uint32_t bit, const char* name, const char* topic) {
  return command(bit, name, [topic] { help_entry(topic); });
}

int Question::ask(std::string_view text, const std::function<int()>& show) {
  // Presses and keys that come while the screen comes up were not meant for it.
  CmdsSensitive(buttons, kAllButtons, 0);
  close_windows_above();
  int result = show();
  const int below = counter_level();
  if (result == 0)
    result = push_counter(take_event, static_cast<int>(open_questions.size()), mode_, name_);
  if (result == 0) {
    open_questions.push_back(this);
    wait_level_ = wait_level() + 1;
    CmdsSensitive(buttons, kAllButtons, kAllButtons);
    question_came_up();
    journal_question(name_, text);
    result = WaitLoop(name_, false);
    wait_level_ = 0;
    CmdsSensitive(buttons, kAllButtons, 0);
    open_questions.pop_back();
  }
  discard_doneresp(true);  // one that is still due would answer the next question
  clear_counter(below);
  return result;
}

void Question::answer(int result) {
  question_answered();
  if (wait_level_) end_wait(std::exchange(wait_level_, 0), name_, result);
}

int Question::take_event(int event, CounterLevel& level) {
  if (static_cast<std::size_t>(level.value) >= open_questions.size()) return 0;
  const Question& question = *open_questions[level.value];
  if (event != kPrintButton && event != kDoneButton)
    return question.other_event ? question.other_event(event, level) : event != kNewPosition;
  if (const Action& key = event == kPrintButton ? question.print_key : question.done_key) key();
  return 1;
}

}  // namespace qt7
