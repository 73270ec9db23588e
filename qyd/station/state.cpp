#include "qyd/station/state.h"

#include <cstdio>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings.h"
#include "qyd/station/labels.h"
#include "qyd/station/parts.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text { kNoSettings = 202, kDefaultsCopied = 213 };

constexpr const char* kSettings = "/u/qt7/sys_data/files/sysconfed.bin";
constexpr const char* kDefaultSettings = "/u/qt7/sys_data/files/Dsysconfed.bin";

std::string text_setting(int item, const char* otherwise) {
  const char* text = TextConf(item);
  return text ? text : otherwise;
}

}  // namespace

ShellState& state() {
  static ShellState one;
  return one;
}

void Panel::allow(std::initializer_list<MainButton> buttons, bool on) {
  for (const MainButton button : buttons) usable[button] = on;
}

void Panel::allow_only_pause() {
  usable = {};
  usable[kPauseButton] = true;
}

bool InitOpMode() {
  const bool missing = InitConfigure() != 0;
  if (missing) {
    std::fprintf(stderr, "could not find sysconfed.bin, copying defaults\n");
    if (copy_file(kSettings, kDefaultSettings) || InitConfigure()) std::perror(kDefaultSettings);
  }
  OperatingMode& mode = state().mode;
  const int language_before = mode.SysLang;
  mode = {.SysLang = IntConf(setting::kLanguage),
          .OpMode = IntConf(setting::kMachineUse),
          .LogoName = text_setting(setting::kLogoIcon, ""),
          .RTable = IntConf(setting::kRotaryTable) == 1,
          .Ph9 = IntConf(setting::kMotorWrist),
          .Merge = IntConf(setting::kSeveralStations),
          .ColorFileName = text_setting(setting::kColourFile, "colors.QT7")};
  if (mode.SysLang != language_before) InitQyd(mode.SysLang);
  return missing;
}

void tell_of_default_settings() {
  tell(GetLabText(kNoSettings) + " \n" + GetLabText(kDefaultsCopied) + " ");
}

int GetOpMode() { return state().mode.OpMode; }

int GetToolChanger() { return IntConf(setting::kToolRack); }

bool GetOnOff() { return GetOpMode() == 0 || GetOpMode() < -1; }

int MergeStatus() { return state().mode.Merge == 1 ? file_exists("/u/qt7/xeq/netwatch") : -1; }

void FixButtons() {
  const Servo& servo = state().SERVO;
  Panel& panel = state().panel;
  const bool ready = ValidPart() && servo.power && servo.homed;
  panel.usable.fill(true);
  panel.usable[kPowerButton] = !servo.power;
  panel.usable[kInitButton] = panel.lamp[kPowerButton] = servo.power;
  panel.usable[kLoadButton] = panel.lamp[kInitButton] = servo.homed;
  panel.usable[kExecuteButton] = panel.lamp[kLoadButton] = ready;
}

}  // namespace qt7::qyd
