// Labels to which a part program goes on when a command fails.
#pragma once
#include <cstdint>
#include <string>

namespace qt7 {

int InitErrorStacks();
void ReleaseErrors();
void PopOnErrorCurrLevel();
int ResetON_ERROR(int scope, int error_class);

// Routes one error: kJumped when execution goes on at a handler, the code itself when no handler
// may take it, 0 when none does. values_have_ended: nothing more comes from a file, a port or the
// operator.
int aerror(const char* caller, int code, bool values_have_ended = false);
std::string handler_label(int code);  // where the error would lead; empty: nowhere
bool RecoverableError(int code);
bool stops_machine(int code);  // amid its moves: a servo error, or the operator
bool may_pass(int code);       // without a change of the program or its values
bool is_obstacle(int code);    // a servo error, but not a missed touch
void handler_goes_well();      // a command has succeeded
int CheckOutTol();             // -88 when more results are out of tolerance than the program allows

extern int32_t SystemErrNo;  // what a handler took last
extern std::string SystemErrMsg;

void register_error_handlers();

}  // namespace qt7
