#include "qyd/windows/options.h"

#include <cstdlib>
#include <string>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/controller_parameters.h"
#include "qt7/foundation/settings/fonts_locale.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/popups/password.h"
#include "qt7/gui/toolkit/window/keyboard.h"
#include "qyd/startup/brand_startup.h"
#include "qyd/startup/machine.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/parts.h"
#include "qyd/station/server_link.h"
#include "qyd/station/state.h"
#include "qyd/windows/actions.h"
#include "qyd/windows/dialogs.h"
#include "qyd/windows/files/file_window.h"
#include "qyd/windows/files/media_windows.h"
#include "qyd/windows/main_window.h"
#include "qyd/windows/menus.h"
#include "qyd/windows/port_window.h"
#include "qyd/windows/servo_terminal.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kNoPart = 26,
  kNotHomedText = 27,
  kAskPartName = 72,
  kEndTheSystem = 90,
  kHasProgram = 96,
  kLearningReplacesIt = 97,
  kNotPrinted = 186,
  kNotOffered = 275,
  kPrintConstants = 341,
  kNoUpload = 343,
  kOpenOldConstants = 344,
  kFetchConstants = 345,
  kCheckingController = 371,
  kToolIsOpen = 380,
};

constexpr const char* kParameterEditor = "/u/qt7/xeq/ctlparmed.exe";
constexpr const char* kSettingsEditor = "/u/qt7/xeq/sysconfed.exe";
constexpr const char* kPasswordEditor = "/u/qt7/xeq/pwadmin.exe";
constexpr int kStatisticsTag = 111;

int kind() { return state().SERVO.kind; }
bool refuse(int text) { return ShowError(GetLabText(text)), false; }
bool confirm(const std::string& text) {
  return ShowError(text + "\n \n" + GetLabText(kOkOrCancel));
}

// Runs

bool nothing_runs() { return !measuring().AnyBodyRunning() && !measuring().LoadingQT7(); }
bool can_run_part() { return nothing_runs() && !state().Selection.empty(); }
bool has_program() { return program_size() > 0 || refuse(kNoProgramYet); }

bool is_ready() {
  if (state().Selection.empty()) return refuse(kNoPart);
  return state().SERVO.homed || refuse(kNotHomedText);
}

bool may_learn() {
  return is_ready() && (program_size() < 0 ||
                        ask_first(GetLabText(kHasProgram) + "\n" + GetLabText(kLearningReplacesIt) +
                                  "\n" + GetLabText(kAreYouSure)));
}

bool may_append() { return is_ready() && has_program(); }

template <Run run>
void start() {
  CheckDirs();
  measuring().StartDalvo(run);
}

void end_system() {
  if (ShowError(" \n" + GetLabText(kEndTheSystem))) request_end();
}

void new_part() {
  std::string name = GetResponse(GetLabText(kAskPartName), "");
  if (name.empty()) return;
  std::erase(name, ' ');
  if (!make_part(name)) return;
  FixButtons();
  close_window();
  open_menu(Menu::kProgram);
}

bool has_statistics() { return file_exists("/u/qt7/xeq/tallyset"); }

bool has_dmis() {
  const char* file = std::getenv("DMIS");
  return file && *file && file_exists(file);
}

// Settings

void run_tool(Launch mode, const std::string& tool, const Arguments& arguments) {
  const ButtonMessage plate(GetLabText(kToolIsOpen));
  leave_keyboard();
  FORKEXEC(mode, tool, arguments);
  raise_shell();
}

Arguments family_option() {
  constexpr const char* kFamilies[] = {"-KERROW", "-MORLIX", "-VAREL"};
  return kind() >= kOwnServo && kind() <= kVarel ? Arguments{kFamilies[kind() - 1]} : Arguments{};
}

bool fetch_constants() {
  const ButtonMessage plate(GetLabText(kCheckingController));
  const BrandStartup::Upload result = BrandStartup().GetCONSTANT_ASC();
  if (!state().SERVO.on_line) ShowOffline();
  if (result != BrandStartup::kNothingCame) return result == BrandStartup::kCopied;
  return confirm(GetLabText(kNoUpload) + "\n " + GetLabText(kOpenOldConstants));
}

void edit_parameters() {
  if (kind() != kVarel) return run_tool(Launch::kDirectly, kParameterEditor, family_option());
  if (confirm(GetLabText(kFetchConstants)) && !fetch_constants()) return;
  if (const ButtonMessage plate(GetLabText(kToolIsOpen));
      end_requested() || !Wordpad(kBrandConstants))
    return;
  if (confirm(GetLabText(kPrintConstants)) && !print_file(kBrandConstants))
    tell(GetLabText(kNotPrinted));
}

void reload_passwords() { PasswordInit("qyd", state().mode.SysLang); }

void edit_settings() {
  const OperatingMode before = state().mode, &now = state().mode;
  run_tool(Launch::kDirectly, kSettingsEditor, family_option());
  if (InitOpMode()) tell_of_default_settings();
  if (now == before) return;
  if (now.SysLang != before.SysLang) {
    toolkit().language = now.SysLang;
    ReloadFontDesc();
    ResourceFontCreate();
    reload_passwords();
    repaint_texts();
    close_window();
    open_menu(Menu::kUtilities);
  }
  if (now.ColorFileName != before.ColorFileName) ResourcePaletteCreate(), UpdateQT7Colors();
  if (measuring().QT7Loaded()) end_program_or_tell(Run::kLearn);
  if (now.OpMode == before.OpMode) return;
  const ButtonMessage plate(GetLabText(kCheckingController));
  MachineState();
  FixButtons();
}

void edit_passwords() {
  run_tool(Launch::kDirectly, kPasswordEditor, {});
  reload_passwords();
}

void not_offered() { refuse(kNotOffered); }

// Service

bool has_serial_controller() {
  return state().SERVO.on_line && (kind() == kOwnServo || kind() == kVarel);
}

void test_servo() {
  if (!RemoveQT7()) return;
  if (kind() == kOwnServo) return StestWidgets();
  ShowError(
      "This function is not available in NT. \n Please use testsoft in Hyperterminal instead.");
}

void run_script(const char* name) {
  if (RemoveQT7()) run_tool(Launch::kByStarter, name, {kind() == kVarel ? "-VAREL" : "-KERROW"});
}

// Files

template <std::unique_ptr<FileUtility> (*utility)()>
void open() {
  open_file_window(utility());
}

using enum Menu;
using namespace right;
constexpr int kToolbar = Option::kInToolbar;

// clang-format off
constexpr Option kOptions[] = {
  {Menu::kExecute, "QydExecute", 1, 3,  9, right::kExecute, start<Run::kContinuous>, nothing_runs, has_program},
  {Menu::kExecute, "QydStep",    5, 3, 10, kExecuteInSteps, start<Run::kInSteps>,    nothing_runs, has_program},

  {kPause, "QydExit", 3, 3, 75, kEndSystem, end_system},

  {kProgram, "QydLearn",    1, 3,  22, kLearn,   start<Run::kLearn>,   can_run_part, may_learn,  true},
  {kProgram, "QydAppend",   3, 3,  23, kAppend,  start<Run::kAppend>,  can_run_part, may_append, true},
  {kProgram, "QydInspect",  5, 3, 112, kInspect, start<Run::kInspect>, can_run_part, is_ready,   true},
  {kProgram, "QydMakePart", 3, kToolbar, 73, kMakePart, new_part, nothing_runs},
  {kProgram, "QydTallyset", 3, 5, 102, kStatistics, [] { LoadTallyset(1, kStatisticsTag); },
   nullptr, nullptr, false, has_statistics},
  {kProgram, "QydDMIS",     5, 5, 212, kFree, [] {}, nullptr, nullptr, false, has_dmis},

  {kUtilities, "QydCtlparmed",  1, 1,  15, kControllerParameters, edit_parameters},
  {kUtilities, "QydSysconfed",  3, 1,  24, kSystemConfiguration,  edit_settings},
  {kUtilities, "QydPortConfig", 5, 1,  17, kPortTable,            UartWidgets},
  {kUtilities, "QydPwadmin",    1, 3, 225, kPasswords,            edit_passwords},
  {kUtilities, "QydMedia",      5, 3,  18, kBackupMedia,          MediaWidgets},
  {kUtilities, "QydRestore",    1, 5, 193, kFree,                 not_offered},
  {kUtilities, "QydDalvoQT7",   5, 5, 319, kFree,                 not_offered},
  {kUtilities, "QydService",    3, kToolbar, 16, kFree,           [] { open_menu(kService); }},

  {kService, "QydStest",       3, 1, 35, kServoTest,     test_servo, has_serial_controller},
  {kService, "QydSave",        1, 3, 19, kSystemBackup,  [] { run_script("SYS.BACKUP"); }},
  {kService, "QydRestore",     5, 3, 20, kSystemRestore, [] { run_script("SYS.RESTORE"); }},
  {kService, "QydServiceMenu", 3, 5, 16, kServiceScript, [] { run_script("SYS.SERVICE"); }},

  {kFiles, "QydFileCopy",    1, 1, 134, kCopyFiles,    open<FileCopy>},
  {kFiles, "QydFilePrint",   3, 1, 176, kPrintFiles,   open<FilePrint>},
  {kFiles, "QydFileDelete",  5, 1, 135, kDeleteFiles,  open<FileDel>},
  {kFiles, "QydBlockEdit",   1, 3, 178, kEditBlocks,   open<FileBlockEdit>},
  {kFiles, "QydTextEdit",    3, 3, 180, kEditText,     open<FileEdit>},
  {kFiles, "QydContourEdit", 5, 3, 131, kFree,         open<FileContourEdit>},
  {kFiles, "QydFileBackup",  1, 5, 136, kBackUpFiles,  open<FileBack>},
  {kFiles, "QydFileRestore", 5, 5, 137, kRestoreFiles, open<FileRest>},
};
// clang-format on

}  // namespace

std::span<const Option> all_options() { return kOptions; }

}  // namespace qt7::qyd
