// The text of a program level that is being learned: how it is written when the level is left, and
// insert mode.
//
// In insert mode the level works on a scratch copy of the program's head, stored form and text
// alike, while the tail waits in a scratch file. The real program is touched only by the join, so a
// kill leaves it whole.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

bool binsert_on();       // at the current level
std::string bTmpTail();  // where its tail waits
// What is learned from now on stands between the two texts. After an error nothing has changed.
[[nodiscard]] int begin_insert(std::string head, std::string tail);
// Learning goes on in a program that still has its end: a subroutine's, one with a label, or one in
// front of routines. Insert mode begins there, so that the new commands run.
[[nodiscard]] int insert_before_end();
// Between these the next level's subroutine is learned, and its text is still the former one. It
// begins before the stored program is emptied.
[[nodiscard]] int subroutine_begins(const Co& start);
void subroutine_ends(int level);

struct LostLines {
  std::string program;      // path of its text
  std::string kept_in;      // another text with what was learned, since the program's own stays
  bool is_damaged = false;  // by a power cut: only the readable lines are left
  bool ends_early = false;  // a subroutine that has what was learned; kept_in has its former text
};
// What a killed insert mode has left becomes the text of its program, whichever is open now and
// wherever its part was moved or copied to, unless that was changed since or a power cut has
// damaged the lines. A subroutine that was being learned gets its end, since all parts may call it.
// Each is told before the scratch files go, so that a kill can't keep it from the operator.
using TellLoss = std::function<int(const LostLines&)>;
[[nodiscard]] int recover_lost_levels(const TellLoss& tell);
// Ends such an insert mode when jumps can lead into its tail.
[[nodiscard]] int join_for_run();

// Writes the current level's text. In insert mode that is head, learned lines and tail; the level
// then holds the whole program again. After an error it is still in insert mode.
[[nodiscard]] int bBuildAscii(const char* reason);

// For the ways out that no end command leads to: each level that is being learned gets its text,
// with an end line, and is closed, except the main program. A text that was edited since it was
// compiled stays. The first error; insert mode is over anyway.
[[nodiscard]] int write_learned_levels();

// A subroutine whose learning is given up becomes what its text says. False: it has no text with an
// end, so it was never finished.
bool restore_finished_subroutine();

// The current level's lines, without the end command that closes them.
[[nodiscard]] int lines_before_end(std::string& lines);
// Those of the stored program, also when somebody has changed its text since.
[[nodiscard]] int stored_lines_before_end(std::string& lines);
// The first of ".001", ".002" and so on that is free, behind the path, or has this text already.
std::string name_for_former_text(const std::string& path, std::string_view text = {});

}  // namespace qt7
