#include "qyd/windows/status_window.h"

#include <cstdlib>
#include <ctime>
#include <utility>

#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qyd/station/labels.h"
#include "qyd/station/server_link.h"
#include "qyd/station/state.h"
#include "qyd/windows/dialogs.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kTitle = 59,
  kOnLine = 120,
  kNothingLoaded = 194,
  kRunning = 196,
  kPaused = 215,
  kLoadedAndIdle = 216,
  kDate = 291,
  kTime,
  kMode,
  kState,
  kVersionName,
  kStationName,
  kController,
  kHint = 383
};

std::string local_time(const char* format) {
  const std::time_t now = std::time(nullptr);
  char text[50];
  return {text, std::strftime(text, sizeof text, format, std::localtime(&now))};
}

std::string version() {
  constexpr std::size_t kLongest = 78;
  std::string text;
  if (read_file("/u/qt7/database/VERSION", text)) return format_text("%1.2lf/NT", kVersion);
  return text.substr(0, std::min(text.find_first_of("\r\n"), kLongest));
}

}  // namespace

std::string run_state_text() {
  const SlotState status = measuring().status();
  return GetLabText(status == SlotState::kRunning  ? kRunning
                    : status == SlotState::kPaused ? kPaused
                    : status == SlotState::kIdle   ? kLoadedAndIdle
                                                   : kNothingLoaded);
}

void open_status_window() {
  constexpr const char* kKinds[] = {"", "Kerrow", "Morlix", "Varel"};
  const char* station = std::getenv("NETNAME");
  const std::pair<int, std::string> lines[] = {
      {kDate, local_time("%A, %B %d, %Y")},
      {kTime, local_time("%I:%M:%S %p %Z")},
      {kVersionName, version()},
      {kController, kKinds[state().SERVO.kind]},
      {kMode, GetLabText(GetOnOff() ? +kOnLine : +kOffLine)},
      {kState, run_state_text()},
      {kStationName, station ? station : ""},
  };
  WorkWindow& window = open_window("status", kTitle, kHint);
  int row = 0;
  for (const auto& [name, value] : lines) window.add_line(row++, GetLabText(name), value);
  window.add_merge_line(row);
  window.add_cancel(close_window);
  window.add_help(kReadMe);
  window.show();
}

}  // namespace qt7::qyd
