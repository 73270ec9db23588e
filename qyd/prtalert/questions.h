// The spooler's questions in the operator's words: what happened, and what each answer will do.
#pragma once
#include <string>
#include <vector>

#include "qt7/ipc/messages/server_message.h"

namespace qt7::alert {

struct Answer {
  ServerCode code;   // kFlush, kRetry or kGoOn
  const char* name;  // of its button, whatever the language
  std::string label;
  std::string effect = "";  // none: this question can't be answered so
};

struct Question {
  std::string heading, detail;
  std::vector<Answer> answers;  // always the same three
  ServerCode usual_answer;      // loses nothing
};

// The three answers with their labels in the installation's language.
std::vector<Answer> ReadTextLines();
Question question_of(const ServerMessage& message, std::vector<Answer> answers);

}  // namespace qt7::alert
