// Programs of the installation that a part program starts: beside it, in a terminal window, or
// through the shell. Where the installation asks for it, a helper of the message server starts them
// in the measuring program's place.
#pragma once
#include <span>
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

enum StartMode { kInBackground = 0, kInTerminal = 1, kInShell = 2, kAsEditor = 3 };

// What becomes of a program when the run is stopped that waits for its end.
enum class WhenStopped { kGoesOn, kEnds };

int N_9202(Co& co, int done = 0);  // EXEC/EXTERNAL
// The same with these words, of any length, in place of the arguments from the third on.
[[nodiscard]] int run_external(Co& co, std::span<const std::string> words,
                               WhenStopped when_stopped = WhenStopped::kGoesOn);

int Loadspawnhelp();    // 0 when the helper isn't asked for or has started
int Unloadspawnhelp();  // 0 when it wasn't loaded or has been stopped
// Whether the helper has run the program to its end. If not, the caller starts it itself. For the
// editor the words are the file's name alone.
bool Usespawnhelp(StartMode mode, std::span<const std::string> words);

void register_external_programs();

}  // namespace qt7
