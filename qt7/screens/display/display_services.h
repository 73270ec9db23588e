// What a running part program shows and asks: texts, prompts, pauses, reports, the measure screen,
// and whether the machine may move. The screens themselves are reached through DisplayScreens, so
// that all of this runs without a display.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/link/controller/move_check.h"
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
  std::vector<std::string> Places;  // of a scan's hits, where they were when it was learned
  int Required = 0, Taken = 0;
  int ScreenType = 0;        // MeasureScreenType bits
  bool FlushPoints = false;  // hits go to the set-point file in batches
};

int InitExecDisplay();
void ReleaseExecDisplay(bool for_good);

// Moves under computer control: see MoveConsent.
void SetPromptForDCC(int move_class, int setting);
void PromptForDCC(bool ask);
bool asks_whether_to_move();  // the pause screen does, now
// Lines with the angles of a head that isn't hanging down, and of a turned table.
std::string turned_text(bool wrist = true, bool table = true);
std::string angles_now();  // of table and head, as far as the machine has them
int ask_before_move(const MoveQuestion& move, const Co& co, int first, int skip);

void UpdateMeasure(const Co& co);
void UpdateMeasureScan(const Co& co);
void note_tool_in_use();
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

// What the argument screen asks before it executes a command.
std::string ExecuteMsg(const Co& co);

}  // namespace qt7
