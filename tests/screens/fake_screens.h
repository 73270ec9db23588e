// The windows of the logic under test. An empty function does nothing, and is not offered.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/screens/display/display_screens.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/run_window.h"
#include "qt7/screens/run/scan_screens.h"

namespace qt7 {

struct FakeScreens {
  // RunWindow
  std::function<void(const char*, std::function<void()>)> AddCall;
  std::function<void()> qt7_idle;
  std::function<void(const char*)> show;
  std::function<void(const char*)> take_down;
  std::function<int(const Co&, const std::string&, int, int)> ErrorRecScreen;
  std::function<int(int64_t&, int)> jump2line_entry;
  std::function<int(std::string_view, std::string_view, const char*)> EditScreen;

  // DisplayScreens
  std::function<int(std::string_view)> TextScreen;
  std::function<int(std::string_view)> append_text;
  std::function<int(std::string_view)> PauseScreen;
  std::function<int(int, const PromptSetup&, std::string_view, std::string&)> PromptScreenReply;
  std::function<int(MEASSCREEN&)> MeasureScreen;
  std::function<void()> MeasureScreenClear;

  // Corrections
  std::function<int(const char*, const char*)> block_entry;
  std::function<int(pcd&, int, const char*)> arg_entry;
  std::function<void(RunRequest&)> a_entry;

  // ScanScreens
  std::function<int()> GetScanErrOption;
  std::function<void(int)> set_scan_recovery;
  std::function<void(int)> ExecAcqNext;
};
FakeScreens& fake_screens();

}  // namespace qt7
