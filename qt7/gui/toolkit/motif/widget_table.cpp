#include "qt7/gui/toolkit/motif/widget_table.h"

#include <X11/Intrinsic.h>

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"

namespace qt7 {
namespace {

constexpr Look kFrame{kWhite, kGray}, kPlain{kBlack, kGray}, kPaper{kBlack, kWhite};
constexpr Look kNotice{kWhite, kBlack}, kAction{kWhite, kBlue};
constexpr Look kYes{kWhite, kGreen}, kNo{kWhite, kRed};

// The main window

constexpr WidgetRow kMain[] = {
    {"", "MainWindow", kFrame},
    {"mainFORM", "MainWindow", kFrame},
    {"mainFORM.mainMENUBAR", "MainMenuBar", kFrame},
    {"mainFORM.mainMENUBAR.mainLOGO", "TKLogo", kAction, "LOGO.ICN"},
    {"mainFORM.mainMODE", "MainModeB", kAction, "B_MODE.ICN"},
    {"mainFORM.mainHELP", "Help", kAction, "HELP.ICN"},
    {"mainFORM.mainWORK", "MainWindow", kFrame},
    {"mainFORM.mainWORK.mainKEY", "MainKey", kAction, "C_MODE.ICN"},
    {"mainFORM.mainWORK.mainINSERT", "BlockInsert", {kBlack, kYellow}, "BLOCKMOVER_INSERT.ICN"},
    {"mainFORM.mainWORK.mainWAIT", "MainWait", kPlain},
    {"mainFORM.mainWORK.keyFORM"},
    {"mainFORM.mainWORK.pageFORM"},
    {"mainFORM.mainLLFframe", "SmallHint", kPlain},
    {"mainFORM.mainLLFframe.mainLLF", "SmallHint", kPlain},
    {"mainFORM.mainHINTframe", "LargeHint", kPlain},
    {"mainFORM.mainHINTframe.mainHINT", "LargeHint", kPlain},
    {"mFORM", "MainWindow", kFrame},
    {"mFORM.xFORM"},
};

// Popups. Buttons without a picture get theirs with each question.

constexpr WidgetRow kMessage[] = {
    {"", "MessageBG", kFrame},
    {"msgeMSGframe", "InfoMessage", kNotice},
    {"msgeMSGframe.msgeMSG", "InfoMessage", kNotice},
    {"msgeCMDS", "Toolbar", kFrame},
    {"msgeCMDS.msgeESC"},
    {"msgeCMDS.msgeHELP", "Help", kAction, "HELP.ICN"},
    {"msgeCMDS.msgeAUX"},
    {"msgeCMDS.msgeOK"},
};
constexpr WidgetRow kMessageScreen[] = {
    {"", "MessageBG", kFrame},
    {"msgICON", "StateIconMsg", kAction, "HELP.ICN"},
    {"msgLABELframe", "MessageTitle", kAction},
    {"msgLABELframe.msgLABEL", "MessageTitle", kAction},
    {"msgMSGframe", "MessageList", kNotice},
    {"msgMSGframe.msgMSG", "MessageList", kNotice},
    {"msgCMDS", "Toolbar", kFrame},
    {"msgCMDS.msgESC"},
    {"msgCMDS.msgHELP", "Help", kAction, "HELP.ICN"},
    {"msgCMDS.msgBUX"},
    {"msgCMDS.msgAUX"},
    {"msgCMDS.msgOK"},
};
constexpr WidgetRow kQuestion[] = {
    {"", "MessageBG", kFrame},
    {"prterrMSGframe", "ErrorMessage", kNo},
    {"prterrMSGframe.prterrMSG", "ErrorMessage", kNo},
    {"prterrCMDS", "Toolbar", kFrame},
    {"prterrCMDS.prterrESC"},
    {"prterrCMDS.prterrHELP", "Help", kAction, "HELP.ICN"},
    {"prterrCMDS.prterrAUX"},
    {"prterrCMDS.prterrOK"},
};
constexpr WidgetRow kPausePopup[] = {
    {"", "MessageBG", kFrame},
    {"PauseMSGframe", "PauseMessage", kNotice},
    {"PauseMSGframe.PauseMSG", "PauseMessage", kNotice},
    {"PauseCMDS", "Toolbar", kFrame},
    {"PauseCMDS.PauseESC"},
    {"PauseCMDS.PauseHELP", "Help", kAction, "HELP.ICN"},
    {"PauseCMDS.PauseOK"},
};
constexpr WidgetRow kHelp[] = {
    {"", "MessageBG", kFrame},
    {"helpTOPICframe", "MessageBG", kFrame},
    {"helpTOPICframe.helpTOPICSW", "MessageBG", kFrame},
    {"helpTOPICframe.helpTOPICSW.helpTOPIC", "HelpTopics", kPaper},
    {"helpTEXTframe", "MessageBG", kFrame},
    {"helpTEXTframe.helpTEXTSW", "MessageBG", kFrame},
    {"helpTEXTframe.helpTEXTSW.helpTEXT", "HelpText", kPaper},
    {"helpCMDS", "Toolbar", kFrame},
    {"helpCMDS.helpPREVIOUS", "HelpMove", kAction, "HELP_PREV.ICN"},
    {"helpCMDS.helpNEXT", "HelpMove", kAction, "HELP_NEXT.ICN"},
    {"helpCMDS.helpLESS", "HelpMove", kAction, "HELP_LESS.ICN"},
    {"helpCMDS.helpMORE", "HelpMove", kAction, "HELP_MORE.ICN"},
    {"helpCMDS.helpOK", "OK", kYes, "OK.ICN"},
};

// The execute window with its screens and popups

constexpr WidgetRow kExecute[] = {
    {"", "ExecScreen", kPlain},
    {"xMENUframe", "MainMenuBar", kFrame},
    {"xMENUframe.xMENU", "MainMenuBar", kFrame},
    {"xMENUframe.xMENU.xLOGO", "TKLogo", kAction, "LOGO.ICN"},
    {"xMENUframe.xMENU.xUSERABORT", "ExecPausePB", kAction, "SM_PAUSE.ICN"},
    {"xMENUframe.xMENU.xSTATUS", "ExecStepOFF", kAction, "SM_STATUS.ICN"},
    {"xMENUframe.xMENU.xVIEW", "ExecViewPB", kAction, "VIEWBLOCK.ICN"},
    {"xMENUframe.xMENU.xHISTORY", "ExecHistoryPB", kAction, "HISTORY.ICN"},
    {"xTEXTframe", "ExecScreen", kPlain},
    {"xTEXTframe.xTEXTSW", "ExecScreen", kPlain},
    {"xTEXTframe.xTEXTSW.xTEXT", "ExecText", kPaper},
    {"xSCREENform", "ExecScreen", kPlain},
    {"xSCREENform.xerrFORM"},
    {"xSCREENform.xpauseFORM"},
    {"xSCREENform.xpromptFORM"},
    {"xSCREENform.xstatwinFORM"},
    {"xSCREENform.xresFORM"},
    {"xSCREENform.xoptFORM"},
    {"xSCREENform.xmeasFORM"},
    {"xSCREENform.xjumpFORM"},
};
constexpr WidgetRow kRecovery[] = {
    {"", "ErrorScreen", kPlain},
    {"xerrERRMSG", "Errors", kNo},
    {"xerrLLF", "ErrorLLFLine", kPaper},
    {"xerrHELP", "Help", kAction, "HELP.ICN"},
    {"xerrCMDS", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrRESTART", "DoRestart", kAction, "RESTART.ICN"},
    {"xerrCMDS.xerrRESTARTMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrRETRYFEAT", "DoRetry", kAction, "RETRY.ICN"},
    {"xerrCMDS.xerrRETRYFEATMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrJUMP2BLOCK", "DoJ2B", kAction, "J2B.ICN"},
    {"xerrCMDS.xerrJUMP2LINE", "DoJ2L", kAction, "J2L.ICN"},
    {"xerrCMDS.xerrJUMP2LINEMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrEDITBLOCK", "DoEditBlock", kAction, "E2B.ICN"},
    {"xerrCMDS.xerrEDIT", "DoEditText", kAction, "E2L.ICN"},
    {"xerrCMDS.xerrEDITMSG", "ErrorScreen", kPlain},
    {"xerrCMDS.xerrABORT", "Escape", kNo, "ESC.ICN"},
    {"xerrCMDS.xerrABORTMSG", "ErrorScreen", kPlain},
};
constexpr WidgetRow kPauseScreen[] = {
    {"", "ExecScreen", kPlain},
    {"xpauseMSG", "ExecPause", kPlain},
    {"xpauseCMDS", "Toolbar", kFrame},
    {"xpauseCMDS.xpauseHELP", "Help", kAction, "HELP.ICN"},
    {"xpauseCMDS.xpauseOK", "OK", kYes, "OK.ICN"},
};
constexpr WidgetRow kPrompt[] = {
    {"", "ExecScreen", kPlain},
    {"xpromptTEXTframe", "ExecScreen", kPlain},
    {"xpromptTEXTframe.xpromptTEXTSW", "ExecScreen", kPlain},
    {"xpromptTEXTframe.xpromptTEXTSW.xpromptTEXT", "ExecPrompt", kPaper},
    {"xpromptPROMPT", "ExecScreen", kPlain},
    {"xpromptREPLY", "KeyinField", kPaper},
    {"xpromptCMDS", "Toolbar", kFrame},
    {"xpromptCMDS.xpromptHELP", "Help", kAction, "HELP.ICN"},
    {"xpromptCMDS.xpromptOK", "OK", kYes, "OK.ICN"},
};
constexpr WidgetRow kStatus[] = {
    {"", "ExecScreen", kPlain},
    {"xstatwinTEXTframe", "ExecScreen", kPlain},
    {"xstatwinTEXTframe.xstatwinTEXTSW", "ExecScreen", kPlain},
    {"xstatwinTEXTframe.xstatwinTEXTSW.xstatwinTEXT", "ExecPrompt", kPaper},
};
constexpr WidgetRow kPreview[] = {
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
constexpr WidgetRow kOptions[] = {
    {"", "ExecScreen", kPlain},
    {"xoptLLF"},
    {"xoptOPTBOX"},
    {"xoptCMDS.xoptERRMSG"},
};
constexpr WidgetRow kMeasure[] = {
    {"", "MeasScreen", kPlain},
    {"xmeasTITLEframe", "MeasTitle", kAction},
    {"xmeasTITLEframe.xmeasTITLE", "MeasTitle", kAction},
    {"xmeasICON"},
    {"xmeasLABEL", "MeasIconLabel", kPlain},
    {"xmeasTIP", "MeasScreen", kPlain},
    {"xmeasTOOL", "MeasScreen", kPlain},
    {"xmeasDISP", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM.dispINSTRUCTframe", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM.dispINSTRUCTframe.xmeasINSTRUCT", "MeasInstruction", kPlain},
    {"xmeasDISP.dispFORM.dispTAKENframe.xmeasTAKEN", "MeasPointCt", kNotice},
    {"xmeasDISP.dispFORM.dispREQUIREDframe.xmeasREQUIRED", "MeasPointCt", kNotice},
    {"xmeasDISP.dispFORM.xdispTAKENLABEL", "MeasWorkArea", kPlain},
    {"xmeasDISP.dispFORM.xdispREQUIREDLABEL", "MeasWorkArea", kPlain},
    {"xmeasCOUNTERframe", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform.xmeasCOUNTERX", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform.xmeasCOUNTERY", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform.xmeasCOUNTERZ", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform.xmeasCOUNTERA", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform.xmeasCOUNTERB", "Counters", kNotice},
    {"xmeasCOUNTERframe.xmeasCOUNTERform.xmeasCOUNTERW", "Counters", kNotice},
    {"xmeasCMDS", "Toolbar", kFrame},
    {"xmeasCMDS.xmeasHELP", "Help", kAction, "HELP.ICN"},
    {"xmeasCMDS.xmeasCLEAR", "MeasClear", kAction, "MEAS_CLEAR.ICN"},
    {"xmeasCMDS.xmeasHIT", "MeasHit", kAction, "MEAS_HIT.ICN"},
    {"xmeasCMDS.xmeasOK", "OK", kYes, "OK.ICN"},
    {"xformFORM", "FormScreen", kPlain},
    {"xformFORM.xformMSG", "FormMessage", kPlain},
    {"xmeasCMDS.xformHELP", "Help", kAction, "HELP.ICN"},
    {"xmeasCMDS.xformRETRY", "FormRetry", kAction, "RESET.ICN"},
    {"xmeasCMDS.xformOK", "OK", kYes, "OK.ICN"},
};
constexpr WidgetRow kJump[] = {
    {"", "JumpScreen", kPlain},
    {"xjumpSEARCHLABEL", "JumpScreen", kPlain},
    {"xjumpSEARCHTEXT", "KeyinField", kPaper},
    {"xjumpSEARCH", "JumpSearch", kAction, "SEARCH.ICN"},
    {"xjumpLISTSW", "JumpScreen", kPlain},
    {"xjumpLISTSW.xjumpLIST", "JumpList", kPaper},
    {"xjumpCMDS", "Toolbar", kFrame},
    {"xjumpCMDS.xjumpESC", "Escape", kNo, "ESC.ICN"},
    {"xjumpCMDS.xjumpHELP", "Help", kAction, "HELP.ICN"},
    {"xjumpCMDS.xjumpOK", "OK", kYes, "OK.ICN"},
};
constexpr WidgetRow kDelay[] = {
    {"", "MessageBG", kFrame},
    {"delayMSGframe", "MessageBG", kFrame},
    {"delayMSGframe.delayMSGform", "StepTimeMessage", kPlain},
    {"delayMSGframe.delayMSGform.delayMSG", "StepTimeMessage", kPlain},
    {"delayMSGframe.delayMSGform.delayLEFT", "StepTimeMessage", kPlain},
    {"delayCMDS", "Toolbar", kFrame},
    {"delayCMDS.delayESC", "Escape", kNo, "ESC.ICN"},
    {"delayCMDS.delayOK", "OK", kYes, "OK.ICN"},
};
constexpr WidgetRow kHistory[] = {
    {"", "MainWindow", kPlain},
    {"xhistFrameLABEL", "HistoryLabel", kPlain},
    {"xhistFrameLABEL.xhistLABEL", "HistoryLabel", kPlain},
    {"xhistFrameLIST", "MainWindow", kPlain},
    {"xhistFrameLIST.xhistLISTSW", "MainWindow", kPlain},
    {"xhistFrameLIST.xhistLISTSW.xhistLIST", "HistoryList", kPaper},
    {"xhistCMDS", "Toolbar", kFrame},
    {"xhistCMDS.xhistHELP", "Help", kAction, "HELP.ICN"},
    {"xhistCMDS.xhistOK", "OK", kYes, "OK.ICN"},
};

// A form stands behind the one that it is inside.
constexpr FormRow kForms[] = {
    {"mainwin", nullptr, kMain},           {"msge_form", nullptr, kMessage},
    {"msgFORM", nullptr, kMessageScreen},  {"prterr_form", nullptr, kQuestion},
    {"Pause_form", nullptr, kPausePopup},  {"help_FORM", nullptr, kHelp},
    {"xFORM", "mainwin", kExecute},        {"xerrFORM", "xFORM", kRecovery},
    {"xpauseFORM", "xFORM", kPauseScreen}, {"xpromptFORM", "xFORM", kPrompt},
    {"xstatwinFORM", "xFORM", kStatus},    {"xresFORM", "xFORM", kPreview},
    {"xoptFORM", "xFORM", kOptions},       {"xmeasFORM", "xFORM", kMeasure},
    {"xjumpFORM", "xFORM", kJump},         {"delay_form", nullptr, kDelay},
    {"xhistFORM", nullptr, kHistory},
};

// With their names on the display, windows can be found by inspection tools and test operators.
void name_window(Widget widget, XtPointer, XEvent*, Boolean*) {
  XStoreName(XtDisplay(widget), XtWindow(widget), XtName(widget));
  XtRemoveEventHandler(widget, StructureNotifyMask, False, name_window, nullptr);
}

void dress(Widget widget, const WidgetRow& row) {
  const auto [foreground, background] = row.look;
  if (row.icon)
    SetPixmapFGBG(widget, row.color_class, row.icon, kIconStandard, foreground, background);
  else if (row.color_class)
    SetLabelFGBG(widget, row.color_class, kAddLabel, foreground, background);
  if (XtWindow(widget))
    name_window(widget, nullptr, nullptr, nullptr);
  else
    XtAddEventHandler(widget, StructureNotifyMask, False, name_window, nullptr);
}

}  // namespace

std::span<const FormRow> widget_table() { return kForms; }

Form::Form(Widget form) : form_(form) {
  const std::string_view name = XtName(form);
  const auto found = std::ranges::find(kForms, name, &FormRow::name);
  if (found == std::end(kForms)) main_error(name, kErrInterface);
  for (const WidgetRow& row : found->parts) {
    parts_.push_back(row.path[0] ? need_widget(form, row.path) : form);
    dress(parts_.back(), row);
  }
}

Widget Form::operator[](std::string_view name) const {
  for (Widget part : parts_)
    if (name == XtName(part)) return part;
  main_error(name, kErrInterface);
}

}  // namespace qt7
