// What an error code can't say: which name was unknown, which argument was wrong.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// The name or file that an error is about. Only the latest one is kept.
struct ErrorSubject {
  int code = 0;
  std::string name;
};
ErrorSubject& error_subject();
// Notes the subject and hands the code on:  return error_about(kErrNoLabel, name);
int error_about(int code, std::string_view name);

// The whole message for the command that failed last, until the next command begins.
void set_explanation(int code, std::string text);
bool is_explained(int code);
void forget_explanation();  // and the subject

// What the operator reads: the explanation when it is for this code, else GetError.
std::string explained_error(int code);

// What is tried out while it lives explains nothing.
class KeptExplanation {
 public:
  KeptExplanation();
  ~KeptExplanation();
  KeptExplanation(const KeptExplanation&) = delete;

 private:
  ErrorSubject subject_;
  int code_;
  std::string text_;
};

}  // namespace qt7
