// Every text of the shell is a line of one file for each language; data/station/labels.txt has the
// English ones. A number that only one file uses is named there.
#pragma once
#include <string>

namespace qt7::qyd {

void InitQyd(int language);
std::string GetLabText(int n);  // from 1; empty when there is none

enum CommonText {
  kClearTheMachine = 1,
  kAreYouSure = 64,
  kNoProgramYet = 99,
  kPressOk = 100,
  kControllerError = 104,
  kOffLine = 118,
  kDoesNotExist = 155,
  kOkOrCancel = 172,
  kStartFailed = 300,
  kCannotWrite = 350,
};

inline constexpr const char* kStars = " ************************* \n";

// The name in quotes, a blank line and the text.
std::string about(const std::string& name, int text);

}  // namespace qt7::qyd
