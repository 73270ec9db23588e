// What learned commands ask of the measuring commands, the macro language and the learn screens.
// Part of the calls that go upwards; the defaults suit a program without them.
#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

namespace qt7 {

struct Co;
struct pcd;

struct LearnCalls {
  // The measuring commands
  std::function<bool(int state, int argument_record)> ArgState = [](int, int) { return true; };
  std::function<bool(int32_t code)> AutoState = [](int32_t) { return false; };
  std::function<int(int32_t code)> AutoPoints = [](int32_t) { return 0; };
  std::function<int(int32_t code)> GeomPoints = [](int32_t) { return 0; };
  std::function<int(std::span<const std::string>)> PutUserPoint = [](std::span<const std::string>) {
    return 0;
  };
  std::function<int(double* xyzijk)> AdjustMEASUREMDP = [](double*) { return 0; };

  // The machine's state, in a body of kMachineStateSize bytes. SaveNewState tells whether it
  // changed.
  std::function<bool(void* body)> SaveNewState = [](void*) { return false; };
  std::function<int(const void* body, std::string& differences)> CheckOldState =
      [](const void*, std::string&) { return 0; };
  std::function<int(const void* body, int use_controller)> RestoreOldState = [](const void*, int) {
    return 0;
  };

  // The macro language. The running macro's frame keeps the first command that it added to the
  // command buffer; null when no macro runs. Variables are written %NAME.
  std::function<void**()> macro_first_command = []() -> void** { return nullptr; };
  std::function<int(int more)> NumFeat = [](int) { return 0; };
  std::function<int(std::string_view word, std::string& value)> vartab_get =
      [](std::string_view word, std::string& value) { return value = word, -267; };
  std::function<int(std::string_view name, std::string_view value)> vartab_put =
      [](std::string_view, std::string_view) { return -267; };
  std::function<int(std::string& name, std::string_view value)> vartab_putlabel =
      [](std::string&, std::string_view) { return -267; };
  std::function<void(const pcd&, int code)> merr_set_pcd = [](const pcd&, int) {};

  // The learn screens
  std::function<int(pcd&)> pcd_fdget = [](pcd&) { return 0; };  // 1: nothing more to run
  std::function<void(const char* title, const pcd&, int code)> MsgeWarningPCD =
      [](const char*, const pcd&, int) {};
  std::function<int(int code)> TestFatal = [](int code) { return code; };
  std::function<void(bool on)> SetInDCC = [](bool) {};
  std::function<void(const pcd&, bool on)> AutoWait = [](const pcd&, bool) {};
  std::function<void()> dcc_manual = [] {};
  std::function<void()> EEtip_set = [] {};
  std::function<void()> EEstatus_set = [] {};
  std::function<void(int x, int y)> meas_IconArrow = [](int, int) {};
  std::function<int()> auto_disppoints = [] { return 0; };

  // Scans being learned
  std::function<bool()> IsAcqOk = [] { return false; };
  std::function<bool()> IsSCANNominalActive = [] { return false; };
  std::function<int()> GetDoSync = [] { return 0; };
  std::function<void(int state)> SetDoSync = [](int) {};
  // The next command that the interpreter generated beside the last one; 0: no further one.
  std::function<int(Co&, int& command)> GetAdditionalCo = [](Co&, int&) { return 0; };
};

}  // namespace qt7
