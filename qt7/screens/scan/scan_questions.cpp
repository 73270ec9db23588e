#include "qt7/screens/scan/scan_questions.h"

#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/popups/boxes.h"
#include "qt7/interpreter/scan/scan_files.h"

namespace qt7 {
namespace {

enum MessageAnswer { kEsc = 2, kOkAnswer = 4, kExecYes = 8, kExecNo = 16 };

int MsgScreen(const char* name, int answers, int usual) {
  const CommandItem pool[] = {{"ESC", 1, kEsc, kWhite, kRed},
                              {"OK", -1, kOkAnswer, kWhite, kGreen},
                              {"EXEC_YES", -1, kExecYes, kWhite, kGreen},
                              {"EXEC_NO", -2, kExecNo, kWhite, kRed}};
  MessageBox box(name);
  box.box.min_width = 400;
  box.box.min_height = 200;
  box.box.margin_width = 20;
  box.message.text = "Press The Print Button To\nStart Scanning";
  box.message.font = 5;
  for (const CommandItem& item : pool)
    if (item.value & answers) box.commands.items.push_back(item);
  box.commands.default_value = usual;
  box.escape_answer = kEsc;
  return box.popup("ScanS");
}

}  // namespace

bool ScanExecStart() {
  return MsgScreen("ScanExecStart", kEsc | kOkAnswer, kOkAnswer) == kOkAnswer;
}

ProfileRun ask_how_to_run() {
  const int answer = MsgScreen("ProExecStart", kEsc | kExecYes | kExecNo, kExecYes);
  if (answer == kExecYes) return ProfileRun::kWithMoves;
  return answer == kExecNo ? ProfileRun::kWithoutMoves : ProfileRun::kEscape;
}

ProfileChoice ProScreen() {
  enum { kExecute = 1, kAppend = 2, kOverwrite = 4, kEscape = 256, kChosen = 512 };
  SelectionBox box(GetProfType());
  box.items = {{GetProfType() + ' ' + ScanInfo.nominal_name.str(), 0, kWhite, kBlue},
               {"EXECUTE", kExecute, kBlack, kGray},
               {"APPEND", kAppend, kBlack, kGray},
               {"OVERWRITE", kOverwrite, kBlack, kGray}};
  box.spacing = 25;
  box.margin_width = 100;
  box.commands.items = {{"ESC", 1, kEscape, kWhite, kRed}, {"OK", -1, kChosen, kWhite, kGreen}};
  box.commands.default_value = kChosen;
  switch (box.popup("ScanL")) {
    case kChosen | kExecute:
      return ProfileChoice::kExecute;
    case kChosen | kAppend:
      return ProfileChoice::kAppend;
    case kChosen | kOverwrite:
      return ProfileChoice::kOverwrite;
    default:
      return ProfileChoice::kEscape;
  }
}

}  // namespace qt7
