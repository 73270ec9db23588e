#include "qt7/screens/execute/preview_screen.h"

#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/core/counter_stack.h"
#include "qt7/gui/core/program_values.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/labels.h"
#include "qt7/gui/motif/texts_lists.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/help_window.h"
#include "qt7/gui/window/screen_stack.h"
#include "qt7/link/controller.h"
#include "qt7/link/wait_loop.h"
#include "qt7/screens/execute/window.h"

namespace qt7 {
namespace {

enum PreviewButton { kHelp = 2, kOkButton = 4 };

constexpr WidgetStyle kParts[] = {
    {"xresLLFframe", "ExecReportTitle"},
    {"xresLLFframe.xresLLF", "ExecReportTitle"},
    {"xresFDSCREENframe", "ExecReport"},
    {"xresFDSCREENframe.xresFDSCREEN", "ExecReport"},
    {"xresFDSCREENframe.xresFDSCREEN.xresAXES", "ExecReport", nullptr, kBlack},
    {"xresFDSCREENframe.xresFDSCREEN.xresFORMAT", "ExecReport", nullptr, kBlack},
    {"xresFDSCREENframe.xresFDSCREEN.xresTOLERANCE", "ExecReport", nullptr, kBlack},
    {"xresFDSCREENframe.xresFDSCREEN.xresSTDPLANE", "ExecReport", nullptr, kBlack},
    {"xresFORMERRframe", "PPVResults"},
    {"xresFORMERRframe.xresFORMERRform", "PPVResults"},
    {"xresVIEWform", "ExecReportOutput"},
    {"xresVIEWform.xresVIEWSW", "ExecReportOutput"},
    {"xresVIEWform.xresVIEWSW.xresVIEW", "ExecReportOutput", nullptr, kBlack, kWhite},
    {"xresCMDS", "Toolbar"},
    {"xresCMDS.xresHELP", "Help", "HELP.ICN"},
    {"xresCMDS.xresOK", "OK", "OK.ICN"},
};

// Of the form-error frame, from top to bottom, with the texts they are created with.
constexpr struct {
  const char* name;
  int text;
} kFormErrorLabels[] = {
    {"formerrFORM", 4308}, {"formerrMIN", 4309}, {"formerrMAX", 4310}, {"formerrSDEV", 4311}};

struct PreviewForm {
  Widget form = nullptr, report = nullptr, help = nullptr, ok = nullptr;
  Widget form_errors = nullptr, form_error_labels[4] = {};
  ButtonGroup buttons;
} screen;

Widget value_label(const char* name) {
  return need_widget(screen.form, (std::string("xresFDSCREENframe.xresFDSCREEN.") + name).c_str());
}

void xppvdisplay_buttons(bool on) {
  manage(screen.help, on);
  manage(screen.ok, on);
}

void xresformerr(const PreviewRecord& record, const PreviewLines& lines) {
  manage(screen.form_errors, record.has_form_error);
  if (!record.has_form_error) return;
  const std::string* const texts[] = {&lines.form_error, &lines.minimum, &lines.maximum,
                                      &lines.deviation};
  for (int i = 0; i < 4; ++i) LabelSetString(screen.form_error_labels[i], *texts[i]);
  // Without a limit nothing is out of it.
  const bool outside = form_error_limit > 0 && record.form_error > form_error_limit;
  SetLabelFGBG(screen.form_error_labels[0], outside ? "PPVFormOUT" : "PPVFormIN", kReplaceLabel,
               outside ? kWhite : kBlack, outside ? kRed : kGray);
}

void ok_pressed() {
  run_command(screen.buttons, kOkButton, "xppvcmds_ok", [] {
    xppvdisplay_buttons(false);
    WaitSet("xppvcmds_ok", 0, true);
    return false;
  });
}

int PPV_counter(int event, CounterLevel&) {
  if (event == kNewPosition) return 0;
  if (event == kPrintButton || event == kDoneButton) ok_pressed();
  return 1;
}

}  // namespace

void PPV_create(Widget execute_form) {
  screen.form = need_widget(execute_form, "xresFORM");
  SetLabelFGBG(screen.form, "ExecReport", 1, kBlack, kGray);
  style_widgets(screen.form, kParts);
  screen.form_errors = need_widget(screen.form, "xresFORMERRframe");
  Widget labels = need_widget(screen.form_errors, "xresFORMERRform");
  for (int i = 0; i < 4; ++i) {
    Widget label = screen.form_error_labels[i] = need_widget(labels, kFormErrorLabels[i].name);
    SetLabelFGBG(label, "PPVFormIN", kAddLabel, kBlack, kGray);
    LabelSetString(label, GetSID(kFormErrorLabels[i].text));
  }
  screen.report = need_widget(screen.form, "xresVIEWform.xresVIEWSW.xresVIEW");
  text_vColor(screen.report, "SBExecReportOutput", kGray, kWhite);
  text_hColor(screen.report, "SBExecReportOutput", kGray, kWhite);
  AdjustXmTextColumns("xresVIEW", screen.report, 80);
  screen.help = need_widget(screen.form, "xresCMDS.xresHELP");
  screen.ok = need_widget(screen.form, "xresCMDS.xresOK");
  on_activate(
      screen.ok, [](Widget, void*, void*) { ok_pressed(); }, nullptr);
  const auto help = [](Widget, void*, void*) {
    run_command(screen.buttons, kHelp, "xppvcmds_help", [] {
      help_entry("XRESULT");
      return true;
    });
  };
  on_activate(screen.help, help, nullptr);
}

int PPVScreen(const PreviewRecord& record) {
  mp(3, "%s: %s %s\n", "PPVScreen", record.name.c_str(), record.report.c_str());
  const PreviewLines lines = preview_lines(record);
  LabelSetString(need_widget(screen.form, "xresLLFframe.xresLLF"), lines.title);
  LabelSetString(value_label("xresAXES"), lines.axes);
  LabelSetString(value_label("xresFORMAT"), lines.format);
  LabelSetString(value_label("xresTOLERANCE"), lines.tolerance);
  LabelSetString(value_label("xresSTDPLANE"), lines.standard_plane);
  xresformerr(record, lines);
  text_set(screen.report, record.report);
  set_counter(PPV_counter, 0, kMeasuringOff, "PPV_counter");
  // A press that comes before the wait has begun would end another one.
  CmdsSensitive(screen.buttons, ~0u, 0);
  x_up(screen.form);
  xppvdisplay_buttons(true);
  widget_warppointer(screen.ok, 20, 20);
  CmdsSensitive(screen.buttons, ~0u, ~0u);
  return WaitLoop("PPVScreen", false);
}

}  // namespace qt7
