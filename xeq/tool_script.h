// Scripts of dot commands, which several console tools run line by line.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

// The words of a line. Each one taken counts for the report of a failure.
class ScriptWords {
 public:
  explicit ScriptWords(std::string_view line);
  bool next(std::string& word);  // false at the end of the line or where a comment begins
  int taken() const { return taken_; }

 private:
  std::vector<std::string> words_;
  int taken_ = 0;
};

struct ScriptCommand {
  char letter;  // the second character of the line's first word
  int (*run)(std::string_view command, ScriptWords& words);
};

struct ScriptPlace {
  std::string script;
  int line = 0;  // from 1
  int argument = 0;
  std::string text;  // the line as it stands
};

struct ScriptTool {
  const char* name;  // upper case
  std::span<const ScriptCommand> commands;
  void (*begin_script)();
  void (*report)(int code, const ScriptPlace* place);  // null when it is no script's fault
};

// Runs the scripts that the command line names, up to the first failure. Gives main's result.
int run_tool(const ScriptTool& tool, int argc, char** argv);

// Calls with each program name of the line until one fails. type: of the programs, for the message
// when there is none.
int each_program(ScriptWords& words, int32_t type, int (*action)(const std::string& name));

// The command that switches the trace on or off.
int switch_trace(std::string_view command, ScriptWords& words);

}  // namespace qt7
