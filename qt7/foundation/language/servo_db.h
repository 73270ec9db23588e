// Servo errors: display and process codes, and what the operator reads.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

int InitServoErrorDb();
void FreeServoErrorDb();
int GetServoError(int n, bool manual, int& process_code, int& display_code, std::string& text);
int SetServoError(int n, std::string_view text);
int current_servo_error();
void GetServoErrorText(int n, std::string& text);
void DumpServoError();

}  // namespace qt7
