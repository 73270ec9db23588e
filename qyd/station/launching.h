// Starts the other programs of the station. The window is served while one is awaited.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qt7::qyd {

using Arguments = std::vector<std::string>;

// Its exit status; -1 when it can't be started or was killed. The arguments begin with its name.
int run_and_wait(const std::string& path, const Arguments& arguments);

std::string literal(std::string_view word);  // quoted, as one word of a command line
int SYSTEM(const std::string& command);      // the exit status

// Waits for a tool or script, and ends it when the system ends. One that is missing is named in a
// message. A command without a folder is one of the shop's scripts.
enum class Launch { kDirectly, kInTerminal, kByShell, kByStarter };
bool FORKEXEC(Launch mode, const std::string& command, const Arguments& rows);
// The same with its exit status; none when it did not start.
std::optional<int> launch(Launch mode, const std::string& command, const Arguments& rows);
bool Wordpad(const std::string& file);  // the text editor; false, with a message, when it failed

// Children that nobody waits for are asked for their end from time to time.
void adopt_child(int pid);
void reap_children();
void end_children();  // for when the server, which would tell them, is gone

}  // namespace qt7::qyd
