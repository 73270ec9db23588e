#include "qt7/screens/execute/preview_screen.h"

#include <X11/Intrinsic.h>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/units.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/plot/report/star_field.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/execute/window.h"
#include "qt7/store/report_settings.h"

namespace qt7 {
namespace {

enum PreviewButton { kHelp = 2, kOkButton = 4 };

constexpr WidgetRow kParts[] = {
    {"", "ExecReport", kPlain},
    {"xresLLFframe", "ExecReportTitle", kAction},
    {"xresLLFframe.xresLLF", "ExecReportTitle", kAction},
    {"xresFDSCREENframe", "ExecReport", kPlain},
    {"xresFDSCREENframe.xresFDSCREEN", "ExecReport", kPlain},
    {"xresFDSCREENframe.xresFDSCREEN.xresAXES", "ExecReport", kPlain},
    {"xresFDSCREENframe.xresFDSCREEN.xresFORMAT", "ExecReport", kPlain},
    {"xresFDSCREENframe.xresFDSCREEN.xresTOLERANCE", "ExecReport", kPlain},
    {"xresFDSCREENframe.xresFDSCREEN.xresSTDPLANE", "ExecReport", kPlain},
    {"xresFORMERRframe", "PPVResults", kPlain},
    {"xresFORMERRframe.xresFORMERRform", "PPVResults", kPlain},
    {"xresFORMERRframe.xresFORMERRform.formerrFORM", "PPVFormIN", kPlain},
    {"xresFORMERRframe.xresFORMERRform.formerrMIN", "PPVFormIN", kPlain},
    {"xresFORMERRframe.xresFORMERRform.formerrMAX", "PPVFormIN", kPlain},
    {"xresFORMERRframe.xresFORMERRform.formerrSDEV", "PPVFormIN", kPlain},
    {"xresVIEWform", "ExecReportOutput", kPaper},
    {"xresVIEWform.xresVIEWSW", "ExecReport", kPlain},
    {"xresVIEWform.xresVIEWSW.xresVIEW", "ExecReportOutput", kPaper},
    {"xresCMDS", "Toolbar", kFrame},
    {"xresCMDS.xresHELP", "Help", kAction, "HELP.ICN"},
    {"xresCMDS.xresOK", "OK", kYes, "OK.ICN"},
};

constexpr struct {
  const char* name;
  std::string PreviewLines::*line;
  int first_text = 0;  // until there is a report
} kLabels[] = {{"xresLLF", &PreviewLines::title},
               {"xresAXES", &PreviewLines::axes},
               {"xresFORMAT", &PreviewLines::format},
               {"xresTOLERANCE", &PreviewLines::tolerance},
               {"xresSTDPLANE", &PreviewLines::standard_plane},
               {"formerrFORM", &PreviewLines::form_error, 4308},
               {"formerrMIN", &PreviewLines::minimum, 4309},
               {"formerrMAX", &PreviewLines::maximum, 4310},
               {"formerrSDEV", &PreviewLines::deviation, 4311}};

Form form;
Question question("PPVScreen");

void xppvdisplay_buttons(bool on) {
  manage(form["xresHELP"], on);
  manage(form["xresOK"], on);
}

void xresformerr(const PreviewRecord& record) {
  manage(form["xresFORMERRframe"], record.has_form_error);
  // Without a limit nothing is out of it.
  double form_error_mm = record.form_error;
  SystemAxis(kLength, form_error_mm);
  const bool outside = form_error_limit > 0 && form_error_mm > form_error_limit;
  SetLabelFGBG(form["formerrFORM"], outside ? "PPVFormOUT" : "PPVFormIN", kReplaceLabel,
               outside ? kWhite : kBlack, outside ? kRed : kGray);
}

}  // namespace

void PPV_create() {
  form = x_screen("xresFORM", kParts);
  for (const auto& row : kLabels)
    if (row.first_text) LabelSetString(form[row.name], GetSID(row.first_text));
  Widget report = form["xresVIEW"];
  text_vColor(report, "SBExecReportOutput", kGray, kWhite);
  text_hColor(report, "SBExecReportOutput", kGray, kWhite);
  XtUninstallTranslations(report);  // nothing is chosen in it
  const auto ok = question.command(kOkButton, "xppvcmds_ok", [] { question.answer(0); });
  question.print_key = question.done_key = ok;
  on_press(form["xresOK"], ok);
  on_press(form["xresHELP"], question.help(kHelp, "xppvcmds_help", "XRESULT"));
}

int PPVScreen(const PreviewRecord& record) {
  mp(3, "%s: %s %s\n", "PPVScreen", record.name.c_str(), record.report.c_str());
  const PreviewLines lines = preview_lines(record);
  for (const auto& row : kLabels) LabelSetString(form[row.name], lines.*row.line);
  xresformerr(record);
  ListShowText(form["xresVIEW"], record.report, [&](std::string_view line) {
    return record.format != kByUserFormat && is_line_outside(line);
  });
  const int result = question.ask(record.report, [] {
    xppvdisplay_buttons(true);
    x_up(form.widget());
    offer_button(form["xresOK"]);
    return 0;
  });
  xppvdisplay_buttons(false);  // the report stays until another screen takes its place
  return result;
}

}  // namespace qt7
