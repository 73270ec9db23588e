// Waiting in levels: each wait of a screen, a command or a request serves windows, messages and
// keys until something ends its level with a result.
#pragma once

namespace qt7 {

inline constexpr int kNoEvent = -1307;

// polling: looks once, and takes over a result left for the level below.
int WaitLoop(const char* name, bool polling);
int WaitSet(const char* name, int result, bool ends);  // of the innermost level
int WaitGet();

}  // namespace qt7
