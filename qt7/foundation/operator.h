// Questions to whoever runs this program.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"

namespace qt7 {

class Operator {
 public:
  virtual ~Operator() = default;

  virtual bool PrteAskOk(std::string_view title, std::string_view question) = 0;
  // help: key of the help page, or empty.
  virtual bool MsgeConfirm(std::string_view help, std::string_view question) = 0;
  virtual void MsgeWarning(std::string_view help, std::string_view text) = 0;
  // Before a file is replaced or deleted: 0 for yes, else kErrRefused.
  virtual int DoFileConfirm(int question, std::string_view name, std::string_view path) = 0;
  virtual void BusyCursor(bool on) = 0;
};
Operator& the_operator();  // defined in each program's wiring.cpp

// The questions in the operator's language, for those who ask through PrteAskOk.
int ask_about_file(int question, std::string_view name, std::string_view path);
// Two texts by their numbers, each with a word behind it. 0 or kErrAborted.
int DoPrompt(int text1, std::string_view with1, int text2, std::string_view with2, bool ask);

// Nobody is there, so nothing is agreed to.
class NoOperator : public Operator {
 public:
  bool PrteAskOk(std::string_view, std::string_view) override { return false; }
  bool MsgeConfirm(std::string_view, std::string_view) override { return false; }
  void MsgeWarning(std::string_view, std::string_view) override {}
  int DoFileConfirm(int, std::string_view, std::string_view) override { return kErrRefused; }
  void BusyCursor(bool) override {}
};

}  // namespace qt7
