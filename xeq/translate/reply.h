// A translator's reply on standard output: a count, or a negative status and its message.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// Answers kErrWithOwnText, whose text (GetError) the message becomes.
[[nodiscard]] int failure(std::string message);
// The same for "PATH, line N: WHAT".
[[nodiscard]] int failure_in_line(std::string_view path, int line, std::string_view what);
// A status that has a text of its own stays, and the text learns the place. (Where the text shows a
// detail of the moment, the answer is kErrWithOwnText.) Line 0: the whole file.
[[nodiscard]] int failure_at(int status, std::string_view path, int line = 0);
// " (No space left on device)", as errno says it, for the end of a message. Set errno to 0 before
// calls that can also fail without the system.
std::string system_reason();

// The two lines that end the reply of a conversion that failed.
void print_failure(int status, std::string_view message);

// "31-Dec-99/23:59:59", for the heads of written files.
std::string BuildTimeString();

}  // namespace qt7
