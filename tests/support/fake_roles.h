// For the tests' wiring: a role whose answers a test can replace through fakes(), and Base's
// otherwise.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/operator.h"
#include "qt7/foundation/program.h"
#include "qt7/geometry/tips/tip_machine.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/interpreter/roles/learning.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/roles/stepping.h"
#include "qt7/ipc/station.h"
#include "qt7/link/frame.h"
#include "qt7/link/move_consent.h"
#include "qt7/store/roles/cad_model.h"
#include "qt7/store/roles/language.h"
#include "qt7/store/roles/measure_display.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/output.h"
#include "qt7/store/roles/program_view.h"
#include "qt7/store/roles/scan_recorder.h"
#include "qt7/store/roles/sheet_metal.h"
#include "tests/support/fakes.h"

namespace qt7 {

namespace test {

#define FAKED(name, ...) fakes().name ? fakes().name(__VA_ARGS__) : Base::name(__VA_ARGS__)

template <class Base>
struct FakeProgram : Base {
  void main_exit(int status) override { return FAKED(main_exit, status); }
};

template <class Base>
struct FakeOperator : Base {
  bool PrteAskOk(std::string_view title, std::string_view question) override {
    return FAKED(PrteAskOk, title, question);
  }
  bool MsgeConfirm(std::string_view help, std::string_view question) override {
    return FAKED(MsgeConfirm, help, question);
  }
  void MsgeWarning(std::string_view help, std::string_view text) override {
    return FAKED(MsgeWarning, help, text);
  }
  int DoFileConfirm(int question, std::string_view name, std::string_view path) override {
    return FAKED(DoFileConfirm, question, name, path);
  }
};

template <class Base>
struct FakeStation : Base {
  int CheckForAction(const char* caller) override { return FAKED(CheckForAction, caller); }
  int CheckCtllinkError() override { return FAKED(CheckCtllinkError); }
  int dovolcomp(const double point[3], double table_angle, const double probe_offset[3],
                int towards_machine, double corrected[3]) override {
    return FAKED(dovolcomp, point, table_angle, probe_offset, towards_machine, corrected);
  }
};

template <class Base>
struct FakeLanguage : Base {
  int expr(std::string_view text, double& value) override { return FAKED(expr, text, value); }
  int GetExtValue(double& value, const FeatureRec& feature, std::string_view extension) override {
    return FAKED(GetExtValue, value, feature, extension);
  }
  int FindStringFeature(std::string_view name, std::string_view extension,
                        std::string& value) override {
    return FAKED(FindStringFeature, name, extension, value);
  }
  int BuildRand(std::string_view name, std::string_view text_path, int32_t type,
                int library) override {
    return FAKED(BuildRand, name, text_path, type, library);
  }
};

template <class Base>
struct FakeScanRecorder : Base {
  int AppendScanPoint(const SetPoint& hit, int32_t code, bool new_line) override {
    return FAKED(AppendScanPoint, hit, code, new_line);
  }
  int AppendMeasuredPoint(const SetPoint& hit, int32_t code, int targets) override {
    return FAKED(AppendMeasuredPoint, hit, code, targets);
  }
};

template <class Base>
struct FakeMeasuring : Base {
  int StartErrorRecovery(int flags) override { return FAKED(StartErrorRecovery, flags); }
  bool ForceDccIn321() override { return FAKED(ForceDccIn321); }
  bool ArgState(int flags, int argument_record) override {
    return FAKED(ArgState, flags, argument_record);
  }
};

template <class Base>
struct FakeProgramView : Base {
  int AddBlock(const BlockInfo& info, std::string_view text) override {
    return FAKED(AddBlock, info, text);
  }
  int DeleteAllBlocks() override { return FAKED(DeleteAllBlocks); }
};

template <class Base>
struct FakeMeasureDisplay : Base {
  int UpdateManual(int hits) override { return FAKED(UpdateManual, hits); }
};

template <class Base>
struct FakeOutput : Base {
  int AutoReport(const FeatureRec& feature) override { return FAKED(AutoReport, feature); }
  int SendToPrinter(int request, std::string_view text) override {
    return FAKED(SendToPrinter, request, text);
  }
};

template <class Base>
struct FakeCadModel : Base {
  int QT7FeatToCad(const FeatureRec& feature) override { return FAKED(QT7FeatToCad, feature); }
};

template <class Base>
struct FakeTipMachine : Base {
  int wrist_in_use() override { return FAKED(wrist_in_use); }
};

template <class Base>
struct FakeSheetMetal : Base {
  int CheckSM_Overhang(double overhang) override { return FAKED(CheckSM_Overhang, overhang); }
};

template <class Base>
struct FakeMoveConsent : Base {
  int consent(const MoveQuestion& move, const Co& co, int first, int skip) override {
    return FAKED(consent, move, co, first, skip);
  }
  void SetPromptForDCC(int move_class, int setting) override {
    return FAKED(SetPromptForDCC, move_class, setting);
  }
};

template <class Base>
struct FakeFrame : Base {
  bool ServeDisplay() override { return FAKED(ServeDisplay); }
  void ServeIdleTurn(bool polling) override { return FAKED(ServeIdleTurn, polling); }
  void qt7_execute() override { return FAKED(qt7_execute); }
  void qt7_learn() override { return FAKED(qt7_learn); }
  void qt7_append() override { return FAKED(qt7_append); }
  void qt7_terminate() override { return FAKED(qt7_terminate); }
  void qt7_kill() override { return FAKED(qt7_kill); }
  void DisplayPauseScreen(std::string_view text) override {
    return FAKED(DisplayPauseScreen, text);
  }
};

template <class Base>
struct FakeRunDisplay : Base {
  void UpdateText(std::string_view text) override { return FAKED(UpdateText, text); }
  int UpdatePause(std::string_view text) override { return FAKED(UpdatePause, text); }
  int UpdatePrompt(const Co& co, std::string& answer) override {
    return FAKED(UpdatePrompt, co, answer);
  }
  int UpdateKeyboard(std::string& line) override { return FAKED(UpdateKeyboard, line); }
};

template <class Base>
struct FakeStepping : Base {
  int xstep_up(const char* caller, const Co& co, std::string_view next) override {
    return FAKED(xstep_up, caller, co, next);
  }
};

template <class Base>
struct FakeLearning : Base {
  void InsertNomCo(const Co& co, std::string_view line, int command) override {
    return FAKED(InsertNomCo, co, line, command);
  }
};

template <class Base>
struct FakeStatistics : Base {
  int TS_axes(std::string_view feature, char axis, const double values[4]) override {
    return FAKED(TS_axes, feature, axis, values);
  }
};

template <class Base>
struct FakeMacros : Base {
  int run_macro(const std::string& name, bool output, bool clear, bool now) override {
    return FAKED(run_macro, name, output, clear, now);
  }
  void** macro_first_command() override { return FAKED(macro_first_command); }
  int vartab_get(std::string_view word, std::string& value) override {
    return FAKED(vartab_get, word, value);
  }
  int vartab_putlabel(std::string& name, std::string_view value) override {
    return FAKED(vartab_putlabel, name, value);
  }
};

template <class Base>
struct FakeLearnScreens : Base {
  int pcd_fdget(pcd& record) override { return FAKED(pcd_fdget, record); }
  void MsgeWarningPCD(const char* title, const pcd& record, int code) override {
    return FAKED(MsgeWarningPCD, title, record, code);
  }
  void arg_repeat() override { return FAKED(arg_repeat); }
  int show_points(ShownPoints kind) override { return FAKED(show_points, kind); }
  bool IsAcqOk() override { return FAKED(IsAcqOk); }
};

template <class Base>
struct FakeRunningProgram : Base {
  int tool_changer_port() override { return FAKED(tool_changer_port); }
};

}  // namespace test

}  // namespace qt7
