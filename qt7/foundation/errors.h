// Error texts and the history of the last four errors.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

int InitErrorDb();
void FreeErrorDb();
void DumpError();

std::string GetError(int code);
// Replaces the text of a code: before the database text with order 98, else after it.
void SetErrorDb(std::string_view text, int code, int order);

// Live details that some error texts show.
struct ErrorDetails {
  std::string servo_error;   // -128, -139
  std::string sub_exit;      // -349
  std::string error_text;    // -357
  int system_error = 0;      // -113: errno of the call that failed
  int contour_number = 0;    // -322 to -329
  char label_letter = '\0';  // -6
};
ErrorDetails& error_details();

void BuildErrorStr(int code, std::string_view text = {});
void ResetError();
int ReturnErrorPos();
std::string LastError(int& code);
std::string PopAllErrors();

}  // namespace qt7
