// Who answers in a test for the folders above the one under test.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/operator.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/link/move_consent.h"
#include "qt7/link/running_program.h"
#include "qt7/store/roles/language.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/output.h"
#include "qt7/store/roles/scan_recorder.h"
#include "qt7/store/roles/sheet_metal.h"

namespace qt7 {

class NoLanguage : public Language {
 public:
  int expr(std::string_view, double&) override { return kErrExpression; }
  int GetExtValue(double&, const FeatureRec&, std::string_view) override { return kErrExtension; }
  int FindStringFeature(std::string_view, std::string_view, std::string&) override {
    return kErrNoFeature;
  }
  int BranchLoop(std::string_view, int64_t&) override { return 0; }
  int BuildRand(std::string_view, std::string_view, int32_t, int) override { return kErrNoHandler; }
};

class NoScanRecorder : public ScanRecorder {
 public:
  int AppendScanPoint(const SetPoint&, int32_t, bool) override { return 1; }
  int AppendMeasuredPoint(const SetPoint&, int32_t, int) override { return 1; }
  int ScanBufferCommand(bool) override { return kOk; }
  bool ScanAssocWithDONE() override { return false; }
};

class NoMeasuring : public Measuring {
 public:
  void close_program() override {}
  void begin_program() override {}
  void UpdatePlane() override {}
  int StartErrorRecovery(int) override { return kOk; }
  bool FakeDCCInLearn() override { return false; }
  bool ForceDccIn321() override { return false; }
  bool ArgState(int, int) override { return true; }
  int CheckAutoCo(Co&, int&, int) override { return kErrArgumentEmpty; }
  void ResetMDP() override {}
  int AdjustMDP(SetPoint&) override { return kOk; }
  int RecallForMDP(SetPoint&, std::string_view) override { return kOk; }
  int AdjustMEASUREMDP(double*) override { return kOk; }
  int CompensateHit(SetPoint&) override { return kOk; }
  void SetProbeCompInfo(FeatureRec&, const SetPoint&, bool) override {}
};

class NoOutput : public Output {
 public:
  void load_report_tables() override {}
  int AutoReport(const FeatureRec&) override { return kOk; }
  void InitPrinterSettings() override {}
  bool HavePrinter(int) override { return false; }
  int SendToPrinter(int, std::string_view) override { return kErrSystem; }
  int SendFormFeeds(int, bool, int) override { return kOk; }
  void ResetPrinterRedirection() override {}
};

class NoRunningProgram : public RunningProgram {
 public:
  bool ProgramRuns() override { return false; }
  int aerror(const char*, int code) override { return code; }
  int tool_changer_port() override { return -1; }
};

class NoRunDisplay : public RunDisplay {
 public:
  int InitExecDisplay() override { return kOk; }
  void ReleaseExecDisplay(bool) override {}
  void x_down(const char*) override {}
  void UpdateText(std::string_view) override {}
  void UpdateTextControl() override {}
  int UpdateTextWrite(const Co&) override { return 1; }
  int UpdateSummary(int, std::string_view text) override { return UpdateText(text), kOk; }
  int UpdatePPV(std::string_view, std::string_view text) override { return UpdateText(text), kOk; }
  int DisplayFile(std::string_view, std::string_view) override { return kOk; }
  int UpdatePause(std::string_view) override { return kOk; }
  int UpdatePrompt(const Co&, std::string&) override { return kErrAborted; }
  int UpdateKeyboard(std::string&) override { return kErrEndOfFile; }
  int UpdateHeader(std::string_view, int) override { return kErrNotOffered; }
  void HistUpdateUI(const Co&) override {}
  void HIST_reset() override {}
  int x_delay(const char*, int, std::string_view) override { return 1; }
};

class FreeMoves : public MoveConsent {
 public:
  int consent(const MoveQuestion&, const Co&, int, int) override { return kOk; }
  void SetPromptForDCC(int, int) override {}
  void PromptForDCC(bool) override {}
  int UpdateExternalTable(double) override { return kOk; }
};

class AgreeingTester : public Operator {
 public:
  bool PrteAskOk(std::string_view, std::string_view) override { return true; }
  bool MsgeConfirm(std::string_view, std::string_view) override { return true; }
  void MsgeWarning(std::string_view, std::string_view) override {}
  int DoFileConfirm(int question, std::string_view name, std::string_view path) override {
    return ask_about_file(question, name, path);
  }
  void BusyCursor(bool) override {}
};

class NoSheetMetal : public SheetMetal {
 public:
  void sm_init() override {}
  int CheckSM_Overhang(double) override { return kOk; }
};

}  // namespace qt7
