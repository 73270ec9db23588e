// Who answers in a test for the folders above the one under test.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/operator.h"
#include "qt7/geometry/peers.h"
#include "qt7/gui/frame/companions.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/language/picking.h"
#include "qt7/interpreter/roles/contour_analysis.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/roles/stepping.h"
#include "qt7/link/move_consent.h"
#include "qt7/link/running_program.h"
#include "qt7/measure/align321/display.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/scan_screens.h"
#include "qt7/store/roles/cad_model.h"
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
  void end_program() override {}
  void begin_program() override {}
  void begin_feature() override {}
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
  bool PrintsText(int) override { return false; }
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
  void HistoryError(std::string_view) override {}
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

// A station on its own.
class NoPeers : public Peers {
 public:
  int LoadNetwatch() override { return kOk; }
  void UnloadNetwatch() override {}
  void merge_init(char) override {}
  int MergeNodeRemote() override { return 1; }
  int MergeAlign(bool) override { return kErrNotOffered; }
};

// Neither is there.
class NoCompanions : public Companions {
 public:
  void pal_up() override {}
  void pal_down() override {}
  void destroy_palette() override {}
  void view_up() override {}
  void view_down() override {}
  void block_edit_manage(const char*) override {}
};

// No screen has fields or shows points.
class NoLearnScreens : public LearnScreens {
 public:
  int pcd_fdget(pcd&) override { return kErrNotOffered; }
  void MsgeWarningPCD(const char*, const pcd&, int) override {}
  void AutoWait(const pcd&, bool) override {}
  void arg_repeat() override {}
  void arg_popdown() override {}
  bool arg_scanerr() override { return false; }
  int arg_manage(bool) override { return kErrNotOffered; }
  int pal_activate(int, int32_t) override { return kErrNotOffered; }
  int res_entry(pcd&) override { return kErrNotOffered; }
  int meas_entry(const char*) override { return kErrNotOffered; }
  int CN_on() override { return kErrNotOffered; }
  int go_on(NextStep, pcd&) override { return kErrNotOffered; }
  int meascmds_hit() override { return kErrNotOffered; }
  int meas_recall_features(std::span<const std::string>) override { return kErrNotOffered; }
  int GeomPoints(int32_t) override { return 0; }
  int AutoPoints(int32_t) override { return 0; }
  void refresh_geometry() override {}
  void refresh_acquisition() override {}
  int show_points(ShownPoints) override { return kOk; }
  void EEtip_set() override {}
  void EEstatus_set() override {}
  void meas_IconArrow(int, int) override {}
  std::string PlaneFromUIMeasScreen() override { return {}; }
  bool IsAcqOk() override { return false; }
  int GetDoSync() override { return 0; }
  void SetDoSync(int) override {}
};

// No macro runs, and no variable exists.
class NoMacros : public Macros {
 public:
  int run_macro(const std::string&, bool, bool, bool) override { return kErrNotOffered; }
  void** macro_first_command() override { return nullptr; }
  int NumFeat(int) override { return 0; }
  void merr_set_pcd(const pcd&, int) override {}
  int vartab_get(std::string_view word, std::string& value) override {
    return value = word, kErrNoVariable;
  }
  int vartab_put(std::string_view, std::string_view) override { return kErrNoVariable; }
  int vartab_putlabel(std::string&, std::string_view) override { return kErrNoVariable; }
  bool has_pages() override { return false; }
  std::string_view CpyPageName() override { return {}; }
  void MI_down() override {}
  void SetPageOn(bool) override {}
  void menuab_switch(bool) override {}
  void keyboard_switch(bool) override {}
};

// There is no window to pick in.
class NoPlotPicking : public PlotPicking {
  using Text = std::string_view;

 public:
  int plotMENUgetclick(Text, double*) override { return kErrNotOffered; }
  int plotMENUgetfeatclick(Text, Text, Text, int) override { return kErrNotOffered; }
  int plotMENUgetfeatclickmany(Text, Text, Text, Text, int) override { return kErrNotOffered; }
};

// There is no model to calculate with.
class NoCadCalculations : public CadCalculations {
 public:
  int CalcApproachVector(Texts, double*) override { return kErrNotOffered; }
  int CalcIdOd(Texts, std::string&, double&) override { return kErrNotOffered; }
  int CalcAngles(std::string_view, std::string_view, double*) override { return kErrNotOffered; }
  int GetPlanePoints(std::string_view, double*, std::string&) override { return kErrNotOffered; }
  int PutPtInBuffer(Texts) override { return kErrNotOffered; }
  int RedrawFeature(std::string_view, bool) override { return kErrNotOffered; }
};

// There is no such program.
class NoContourAnalysis : public ContourAnalysis {
 public:
  int RunContourAnalysis(std::string_view) override { return kErrNoContourProgram; }
  void Initialize_com_mat() override {}
};

// There is no package, and nothing is collected.
class NoStatistics : public Statistics {
 public:
  void ResetStat() override {}
  bool SFileEnabled() override { return false; }
  int TS_axes(std::string_view, char, const double*) override { return kOk; }
  int64_t reported() override { return 0; }
  void values_come_again(int64_t) override {}
};

// Nobody can answer a stop.
class NoStepping : public Stepping {
 public:
  int xstep_up(const char*, const Co&, std::string_view) override { return kErrNotOffered; }
  void STEP_resetUI(const char*) override {}
  void STEP_toggle(const char*, int) override {}
  void arg_SkipArgScreen(const char*) override {}
};

// Nobody looks on, and nobody accepts an alignment that doesn't fit.
class NoAlignmentDisplay : public AlignmentDisplay {
 public:
  void StatWinDisplay(std::string_view) override {}
  int choose(std::string_view, std::string_view, std::span<const std::string>) override {
    return kErrAborted;
  }
};

// None is offered.
class NoCorrections : public Corrections {
 public:
  int block_entry(const char*, const char*) override { return kErrNotOffered; }
  int arg_entry(pcd&, int, const char*) override { return kErrNotOffered; }
  void close_arguments() override {}
  void a_entry(RunRequest&) override {}
  void a_loop(RunRequest&) override {}
};

// There are none.
class NoScanScreens : public ScanScreens {
 public:
  bool ScanExecStart() override { return false; }
  int GetScanErrOption() override { return 0; }
  int SetDoSync(int) override { return kErrNotOffered; }
  int LearnScanErrProc(int) override { return kErrNotOffered; }
  void AppendAcqNext(int) override {}
  void ExecAcqNext(int) override {}
  int xscan_entry(std::string_view) override { return kErrNotOffered; }
};

// Without a model there is nothing to follow, and no value to be had.
class NoCadModel : public CadModel {
 public:
  void InitCadData() override {}
  int CadGetFeatAxisValue(int, const FeatureRec&, int, double&) override { return kErrExtension; }
  int CadGetTableAxisValue(int, const FeatureRec&, int, double&) override { return kErrExtension; }
  int CadPutFeatAxisValue(int, FeatureRec&, int, double) override { return kErrExtension; }
  int CadPutTableAxisValue(int, FeatureRec&, int, double) override { return kErrExtension; }
  int StrCadGetFeatAxisValue(int, const FeatureRec&, int, std::string&) override {
    return kErrExtension;
  }
  int StrCadGetTableAxisValue(int, const FeatureRec&, int, std::string&) override {
    return kErrExtension;
  }
  int StrCadPutFeatAxisValue(int, FeatureRec&, int, std::string_view) override {
    return kErrExtension;
  }
  int StrCadPutTableAxisValue(int, FeatureRec&, int, std::string_view) override {
    return kErrExtension;
  }
  int QT7FeatToCad(const FeatureRec&) override { return kOk; }
  void QT7FeatToCadIgnore(bool) override {}
  void CadNominalColor(const Co&, const FeatureRec&) override {}
  int CadRedraw(bool) override { return kOk; }
  int FlyingProbe(const double*, bool, bool) override { return kOk; }
  int CadAlignSave(std::string_view, std::string_view) override { return kOk; }
  int CadAlignRecall(std::string_view, std::string_view) override { return kOk; }
  int CadAlignState(bool) override { return kOk; }
  int CadAlignTranslate(const double*) override { return kOk; }
  int CadAlignRotate(double, const FeatureRec&) override { return kOk; }
  AlignRec CadAlignment() override { return {}; }
  void TakeCadAlignment(const AlignRec&) override {}
};

}  // namespace qt7
