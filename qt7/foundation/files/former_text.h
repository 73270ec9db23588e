// What a program's text was before it was changed stands beside it as "llf.000". A run that shows
// that a new text is worse than the last one leaves it there.
#pragma once
#include <string>

namespace qt7 {

// Another layout, a line that was marked as wrong and an end line are no change.
bool has_same_commands(const std::string& text, const std::string& other);

// 0 or an error. The same commands need no copy.
[[nodiscard]] int keep_former_text(const std::string& path, const std::string& former,
                                   const std::string& next);

// The text as it was before its last change; empty when it never was changed.
[[nodiscard]] std::string former_text(const std::string& path);
// Whether the last change of the text at path brought this line.
[[nodiscard]] bool is_changed_line(const std::string& path, const std::string& line);

// A run or a sitting begins with the text at path; an empty path: with none. The first change that
// it makes keeps that text.
void watch_program_text(const std::string& path);
[[nodiscard]] int keep_watched_text(const std::string& path, const std::string& next);

// Lies beside the text at path while a sitting has put that aside: the part has a program then too.
inline std::string sitting_note(const std::string& path) { return path + ".sitting"; }

}  // namespace qt7
