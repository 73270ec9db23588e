// The logic of the screens, without their windows.

#include "qt7/foundation/wiring.h"
#include "qt7/screens/display/display_roles.h"
#include "tests/screens/fake_screens.h"
#include "tests/support/fake_roles.h"
#include "tests/support/stand_ins.h"

namespace qt7 {

namespace {

class Window : public RunWindow {
 public:
  void AddCall(const char* name, std::function<void()> call) override {
    if (fake_screens().AddCall) fake_screens().AddCall(name, call);
  }
  void busy(const char*, bool) override {}
  void main_fatal(int) override {}
  void qt7_idle() override {
    if (fake_screens().qt7_idle) fake_screens().qt7_idle();
  }
  void qt7_up(bool) override {}
  void show(const char* tag) override {
    if (fake_screens().show) fake_screens().show(tag);
  }
  void take_down(const char* tag) override {
    if (fake_screens().take_down) fake_screens().take_down(tag);
  }
  void x_down(const char*) override {}
  void xset_func(int, int) override {}
  void TextScreen(std::string_view) override {}
  void flush_events() override {}
  int ErrorRecScreen(const Co& co, const std::string& line, int error, int valid) override {
    return fake_screens().ErrorRecScreen ? fake_screens().ErrorRecScreen(co, line, error, valid)
                                         : kErrAborted;
  }
  int jump2line_entry(int64_t& position, int suggested_line) override {
    return fake_screens().jump2line_entry ? fake_screens().jump2line_entry(position, suggested_line)
                                          : kOk;
  }
  int EditScreen(std::string_view path, std::string_view line, const char* caller) override {
    return fake_screens().EditScreen ? fake_screens().EditScreen(path, line, caller) : kOk;
  }
  bool Password(int) override { return true; }
  void var_initarg(int, int, bool) override {}
};

class Display : public DisplayScreens {
 public:
  int TextScreen(std::string_view text) override {
    return fake_screens().TextScreen ? fake_screens().TextScreen(text) : kOk;
  }
  int append_text(std::string_view text) override {
    return fake_screens().append_text ? fake_screens().append_text(text) : kOk;
  }
  int PauseScreen(std::string_view text) override {
    return fake_screens().PauseScreen ? fake_screens().PauseScreen(text) : kOk;
  }
  int PromptScreenReply(int code, const PromptSetup& setup, std::string_view text,
                        std::string& reply) override {
    return fake_screens().PromptScreenReply
               ? fake_screens().PromptScreenReply(code, setup, text, reply)
               : kErrAborted;
  }
  int PPVScreen(const PreviewRecord& record) override { return append_text(record.report); }
  bool ask_large(std::string_view) override { return true; }
  bool ask_done(std::string_view) override { return true; }
  int MeasureScreen(MEASSCREEN& screen) override {
    return fake_screens().MeasureScreen ? fake_screens().MeasureScreen(screen) : kOk;
  }
  void MeasureScreenClear() override {
    if (fake_screens().MeasureScreenClear) fake_screens().MeasureScreenClear();
  }
  int FormErrScreen(double) override { return kOk; }
  int HeaderScreenReply(std::string_view, std::string&) override { return kErrNotOffered; }
  int DisplayFile(std::string_view, std::string_view) override { return kErrNotOffered; }
  void x_down(const char*) override {}
  int x_delay(const char*, int, std::string_view) override { return 1; }
  void HIST_reset() override {}
};

class CorrectionScreens : public Corrections {
 public:
  int block_entry(const char* purpose, const char* caller) override {
    return fake_screens().block_entry ? fake_screens().block_entry(purpose, caller) : kOk;
  }
  int arg_entry(pcd& record, int mode, const char* tag) override {
    return fake_screens().arg_entry ? fake_screens().arg_entry(record, mode, tag) : kErrNotOffered;
  }
  void close_arguments() override {}
  void a_entry(RunRequest& request) override {
    if (fake_screens().a_entry) fake_screens().a_entry(request);
  }
  void a_loop(RunRequest&) override {}
};

class Scans : public NoScanScreens {
 public:
  int GetScanErrOption() override {
    return fake_screens().GetScanErrOption ? fake_screens().GetScanErrOption() : kOk;
  }
  int SetDoSync(int option) override {
    if (fake_screens().set_scan_recovery) fake_screens().set_scan_recovery(option);
    return kOk;
  }
  void ExecAcqNext(int action) override {
    if (fake_screens().ExecAcqNext) fake_screens().ExecAcqNext(action);
  }
  int xscan_entry(std::string_view) override { return kErrNotOffered; }
};

}  // namespace

FakeScreens& fake_screens() { return only<FakeScreens>(); }
RunDisplay& the_run_display() { return only<test::FakeRunDisplay<ScreenDisplay>>(); }
MeasureDisplay& the_measure_display() {
  return only<test::FakeMeasureDisplay<ScreenMeasureDisplay>>();
}
MoveConsent& the_move_consent() { return only<test::FakeMoveConsent<AskedMoves>>(); }
ArgumentDefaults& the_argument_defaults() { return only<RememberedDefaults>(); }
ProgramView& the_program_view() { return only<test::FakeProgramView<BlockListView>>(); }
RunWindow& run_window() { return only<Window>(); }
DisplayScreens& display_screens() { return only<Display>(); }
Corrections& the_corrections() { return only<CorrectionScreens>(); }
ScanScreens& the_scan_screens() { return only<Scans>(); }

}  // namespace qt7
