// What a running part program shows and asks: texts, prompts, pauses, reports, the measure screen,
// and whether the machine may move. The screens themselves are reached through DisplayScreens, so
// that all of this runs without a display.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/screens/display/preview_lines.h"
#include "qt7/screens/display/prompt_reply.h"
#include "qt7/store/records.h"

namespace qt7 {

enum MeasureScreenType : int { kScanScreen = 1, kFeatureScreen = 2, kAnalogScan = 4 };

// What the measure screen shows. A flag says that its field has changed since it was shown last.
struct MEASSCREEN {
  bool TitleFlag = false;
  std::string Title;
  bool IconFlag = false;
  std::string Icon;       // path
  int Arrow[2] = {0, 0};  // over the icon; -1: none
  bool TipFlag = false;
  std::string Tip;
  bool ToolFlag = false;
  std::string Tool;
  bool LabelFlag = false;  // also of Instruct
  std::string Label;
  std::string Instruct;
  int Required = 0, Taken = 0;
  int ScreenType = 0;        // MeasureScreenType bits
  bool FlushPoints = false;  // hits go to the set-point file in batches
};

// An empty one isn't there.
struct DisplayScreens {
  std::function<int(std::string_view text)> TextScreen = [](std::string_view) { return 0; };
  std::function<int(std::string_view text)> append_text = [](std::string_view) { return 0; };
  std::function<int(std::string_view text)> PauseScreen = [](std::string_view) { return 0; };
  std::function<int(int code, const PromptSetup&, std::string_view text, std::string& reply)>
      PromptScreenReply;
  std::function<int(const PreviewRecord&)> PPVScreen;
  std::function<bool(std::string_view text)> ask_large = [](std::string_view) { return true; };
  // The prompt line of the graphics window.
  std::function<void(bool bell, std::string_view text)> UpdatePWPrompt = [](bool,
                                                                            std::string_view) {};
  std::function<void(int taken, int required)> UpdatePWPromptPts = [](int, int) {};
  std::function<int(MEASSCREEN&)> MeasureScreen;
  std::function<int(std::string_view title)> xscan_entry;  // a scan with an analog probe
  std::function<void()> MeasureScreenClear = [] {};
  std::function<int(double form_error)> FormErrScreen;  // 1: measure again
  // What a 3-2-1 alignment that is being learned asks before it is made.
  std::function<std::string()> Text321InLearn;
  // Has the operator fill the fields of a part header.
  std::function<int(std::string_view path, std::string& text)> HeaderScreenReply;
};
DisplayScreens& display_screens();

int InitExecDisplay();
void ReleaseExecDisplay(bool for_good);

// Moves under computer control: see the calls of the same names in upcalls.h.
void SetPromptForDCC(int move_class, int setting);
void PromptForDCC(bool ask);
void IgnoreOkayToDoDCC(const char* who, bool ignore);
int OkayToDoDCC(int question, const Co& co, int first, int skip);

void UpdateMeasure(const Co& co);
void UpdateMeasureScan(const Co& co);
int UpdateManual(int required);
int ReMeasure(const FeatureRec& feature, const Co& co);
void UpdateMacro(bool on);
void UpdateTitle(std::string_view text);
void UpdateIcon(std::string_view path);
void UpdateIconArrow(int first, int second);
void DumpMEASSCREEN(const char* where, const MEASSCREEN& screen);
const MEASSCREEN& measure_screen();

int UpdateText(std::string_view text);
int UpdateTextControl(bool keep);
int UpdateSummary(int mode, std::string_view text);
int UpdateTextWrite(const Co& co);
int UpdatePrompt(const Co& co, std::string& reply);
int UpdatePause(std::string_view text);
int UpdateExternalTable(double degrees);
int UpdatePPV(std::string_view feature, std::string_view text);
int UpdateHeader(std::string_view path, int device);

int DoFileConfirm(int question, std::string_view name, std::string_view path);
int DoPrompt(int text1, std::string_view with1, int text2, std::string_view with2, bool ask);
// What the argument screen asks before it executes a command.
std::string ExecuteMsg(const Co& co);

// The interpreter and the measuring commands reach all of it from now on.
void connect_display_services();

}  // namespace qt7
