// A run without windows: standard output and input are its display, operator and printer.
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/operator.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/roles/stepping.h"
#include "qt7/link/move_consent.h"
#include "qt7/measure/align321/display.h"

namespace qt7 {

void write_on_console(std::string_view text);
void tell_on_console(std::string_view text);  // as a line of its own
int print_content(std::string_view path);
void print_on_console();  // what goes to a printer, from now on

int read_answer(std::string& answer);  // one line, without its end
bool ask_on_console(std::string_view question);
int prompt_on_console(const Co& co, std::string& answer);
int header_on_console(std::string_view path, int device);  // a line of the input for each field
int pause_on_console(std::string_view text);               // waits only for somebody at a terminal
int have_table_turned(double degrees);

// A question is printed and its reply read. The end of the input is no.
class ConsoleOperator : public Operator {
 public:
  bool PrteAskOk(std::string_view, std::string_view question) override {
    return ask_on_console(question);
  }
  bool MsgeConfirm(std::string_view, std::string_view question) override {
    return ask_on_console(question);
  }
  void MsgeWarning(std::string_view, std::string_view text) override { tell_on_console(text); }
  int DoFileConfirm(int question, std::string_view name, std::string_view path) override {
    return ask_about_file(question, name, path);
  }
  void BusyCursor(bool) override {}
};

// Whoever starts a program on the console has agreed to its moves. Only a table that is turned by
// hand needs him.
class UnaskedMoves : public MoveConsent {
 public:
  int consent(const MoveQuestion&, const Co&, int, int) override { return kOk; }
  void SetPromptForDCC(int, int) override {}
  void PromptForDCC(bool) override {}
  int UpdateExternalTable(double degrees) override { return have_table_turned(degrees); }
};

// Every stop is answered "run".
class UnattendedStepping : public Stepping {
 public:
  int xstep_up(const char*, const Co&, std::string_view) override { return 0; }
  void STEP_resetUI(const char*) override {}
  void STEP_toggle(const char*, int) override {}
  void arg_SkipArgScreen(const char*) override {}
};

class ConsoleDisplay : public RunDisplay {
 public:
  int InitExecDisplay() override { return kOk; }
  void ReleaseExecDisplay(bool) override {}
  void x_down(const char*) override {}
  void UpdateText(std::string_view text) override { write_on_console(text); }
  void UpdateTextControl() override {}
  int UpdateTextWrite(const Co&) override { return 1; }
  int UpdateSummary(int, std::string_view text) override { return UpdateText(text), kOk; }
  int UpdatePPV(std::string_view, std::string_view text) override { return UpdateText(text), kOk; }
  int DisplayFile(std::string_view path, std::string_view) override { return print_content(path); }
  int UpdatePause(std::string_view text) override { return pause_on_console(text); }
  int UpdatePrompt(const Co& co, std::string& answer) override {
    return prompt_on_console(co, answer);
  }
  int UpdateKeyboard(std::string& line) override { return read_answer(line); }
  int UpdateHeader(std::string_view path, int device) override {
    return header_on_console(path, device);
  }
  void HistUpdateUI(const Co&) override {}
  void HistoryError(std::string_view) override {}
  void HIST_reset() override {}
  int x_delay(const char*, int, std::string_view) override { return 0; }
};

// A choice is made by its number. The end of the input gives up.
class ConsoleAlignment : public AlignmentDisplay {
 public:
  void StatWinDisplay(std::string_view status) override { write_on_console(status); }
  int choose(std::string_view text, std::string_view title,
             std::span<const std::string> choices) override;
};

}  // namespace qt7
