// What the shell knows of the station: its settings, the machine, the current part, and which
// buttons and lamps are on. The main window only shows it.
#pragma once
#include <array>
#include <initializer_list>
#include <string>

#include "qt7/ipc/serial_ports.h"

namespace qt7::qyd {

inline constexpr double kVersion = 5.02;

// A change of any of these ends a loaded measuring program.
struct OperatingMode {
  int SysLang = -1;
  int OpMode = -1;  // 0 on line, above that off line
  std::string LogoName;
  bool RTable = false;
  int Ph9 = 0;
  int Merge = 0;
  std::string ColorFileName = "colors.QT7";

  bool operator==(const OperatingMode&) const = default;
};

struct Servo {
  bool on_line = false, power = false, homed = false;
  int kind = kOwnServo;  // ServoKind; 0 for another device
};

// The first five have a lamp each: power, homed, part selected, executing, at work.
enum MainButton {
  kPowerButton,
  kInitButton,
  kLoadButton,
  kExecuteButton,
  kPauseButton,
  kStatusButton,
  kHelpButton,
  kUtilityButton,
  kFilesButton,
  kProgramButton,
  kMainButtons
};
inline constexpr int kLamps = 5;

struct Panel {
  std::array<bool, kMainButtons> usable = {};
  std::array<bool, kLamps> lamp = {};

  void allow(std::initializer_list<MainButton> buttons, bool on);
  void allow_only_pause();
  bool operator==(const Panel&) const = default;
};

struct ShellState {
  OperatingMode mode;
  Servo SERVO;
  Panel panel;
  std::string Selection;  // the current part; empty: none
};
ShellState& state();

// Reads the settings, and the texts of a new language. True when the defaults had to be copied.
bool InitOpMode();
void tell_of_default_settings();
int GetOpMode();
int GetToolChanger();
bool GetOnOff();
int MergeStatus();  // -1 not configured, else whether the network monitor is installed

void FixButtons();  // as machine and part allow, while nothing runs

}  // namespace qt7::qyd
