// Where a running part program shows its texts and asks its questions.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

class RunDisplay {
 public:
  virtual ~RunDisplay() = default;

  virtual int InitExecDisplay() = 0;
  virtual void ReleaseExecDisplay(bool for_good) = 0;
  virtual void x_down(const char* reason) = 0;

  virtual void UpdateText(std::string_view text) = 0;
  // Empties the text area at a page break.
  virtual void UpdateTextControl() = 0;
  // Shows a text block; 1: not shown, its lines are to go through UpdateText.
  virtual int UpdateTextWrite(const Co& co) = 0;
  // Position 0 replaces the summary, 1 appends and shows it, 2 appends.
  virtual int UpdateSummary(int position, std::string_view text) = 0;
  // A reported feature.
  virtual int UpdatePPV(std::string_view feature, std::string_view text) = 0;
  virtual int DisplayFile(std::string_view path, std::string_view name) = 0;

  virtual int UpdatePause(std::string_view text) = 0;
  // The answer to the question that a prompt command keeps as its text block.
  virtual int UpdatePrompt(const Co& co, std::string& answer) = 0;
  virtual int UpdateKeyboard(std::string& line) = 0;
  virtual int UpdateHeader(std::string_view path, int device) = 0;

  virtual void HistUpdateUI(const Co& co) = 0;
  // The newest command has failed, and the program has gone on at a label.
  virtual void HistoryError(std::string_view error) = 0;
  virtual void HIST_reset() = 0;
  // Shows a command for some seconds.
  virtual int x_delay(const char* caller, int seconds, std::string_view text) = 0;
};
RunDisplay& the_run_display();  // defined in each program's wiring.cpp

}  // namespace qt7
