#include "qt7/screens/scan/scan_error.h"

#include <sstream>
#include <string>

#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/popups/boxes.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"

namespace qt7 {
namespace {

constexpr int kRestartAdvice = 257;

constexpr struct {
  ScanRecovery choice;
  int text;
  bool names_profile;
} kRows[] = {{kRestartProfile, 250, true}, {kRestartScan, 251, false}, {kRetryCommand, 252, false},
             {kNextCommand, 253, false},   {kEndScan, 254, false},     {kAbortScan, 255, false},
             {kAbortProfile, 256, true}};

int ScanRecScreen(const std::string& error, int valid) {
  constexpr int kWidth = 480, kHeight = 294, kTextWidth = kWidth - 40, kConfirmed = 1024;
  SelectionBox box("SCAN");
  box.box.min_width = kWidth;
  box.box.min_height = kHeight;
  box.spacing = 4;
  box.font = 3;
  const auto explain = [&](const std::string& text) {
    std::istringstream lines(wrap_to_width(text, window_font(box.font), scaled(kTextWidth)));
    for (std::string line; std::getline(lines, line);) box.items.push_back({line, 0, kRed, kGray});
  };
  explain(error);
  for (const auto& row : kRows) {
    if (!(valid & row.choice)) continue;
    const std::string profile = row.names_profile ? ' ' + GetProfType() : "";
    box.items.push_back({GetTextPtr(kText20, row.text) + profile, row.choice, kBlack, kGray});
  }
  explain(GetTextPtr(kText20, kRestartAdvice));
  // What goes on elsewhere may lead straight through the part.
  for (const ScanRecovery choice : {kAbortProfile, kAbortScan, kRetryCommand})
    if (valid & choice) box.default_value = choice;
  box.commands.items = {{"OK", -1, kConfirmed, kWhite, kGreen}};
  box.commands.default_value = kConfirmed;
  box.escape_answer = 0;
  const int answer = box.popup("ScanE");
  return answer < 0 ? 0 : answer & ~kConfirmed;
}

}  // namespace

int GetDoSync() {
  if (GetScanMode() == kNotActive) return 0;
  if (const int error = DoSync(gm->co, 0)) mp(3, "GetDoSync: the machine answers %d\n", error);
  dcc_manual();  // the screen that is up gets its hits and keys back
  return ScanErrRecOptions();
}

int SetDoSync(int choice) { return DoSync(gm->co, choice); }

int GetScanErrOption() {
  int code = 0;
  LastError(code);
  const std::string error = explained_error(code);
  const int valid = GetDoSync();
  if (valid == 0) return 0;
  return valid & kAbortToArguments ? kAbortToArguments : ScanRecScreen(error, valid);
}

}  // namespace qt7
