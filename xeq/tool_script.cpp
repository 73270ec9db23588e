#include "xeq/tool_script.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/text.h"
#include "qt7/store/program/program_set.h"
#include "xeq/tool_driver.h"

namespace qt7 {
namespace {

int run_line(const ScriptTool& tool, std::string_view line, int& argument) {
  ScriptWords words(line);
  std::string command;
  if (!words.next(command)) return kOk;
  const char letter = static_cast<char>(TKtoupper(command.size() > 1 ? command[1] : 0));
  const auto row = std::find_if(tool.commands.begin(), tool.commands.end(),
                                [&](const ScriptCommand& c) { return c.letter == letter; });
  const int result = row == tool.commands.end() ? kOk : row->run(command, words);
  argument = words.taken();
  return result;
}

int run_script(const ScriptTool& tool, ScriptPlace& place) {
  if (ldebug) lprintf(0, "FILE: %s\n", place.script.c_str());
  std::string text;
  if (read_file(place.script, text) != kOk) return kErrFileMissing;
  if (const int bad = ResetLibGT()) return bad;
  tool.begin_script();
  for (std::size_t begin = 0; begin < text.size();) {
    const std::size_t end = std::min(text.find('\n', begin), text.size() - 1) + 1;
    place.text = text.substr(begin, end - begin);
    ++place.line;
    begin = end;
    if (const int bad = run_line(tool, place.text, place.argument)) return bad;
  }
  return kOk;
}

int run_scripts(const ScriptTool& tool, std::span<char*> scripts) {
  if (scripts.empty()) {
    tool.report(kErrNoScript, nullptr);
    return kErrNoScript;
  }
  for (const char* script : scripts) {
    ScriptPlace place;
    place.script = script;
    if (const int bad = run_script(tool, place)) {
      tool.report(bad, &place);
      return bad;
    }
  }
  return kOk;
}

}  // namespace

ScriptWords::ScriptWords(std::string_view line) {
  std::string word;
  const auto finish = [&] {
    if (!word.empty()) words_.push_back(word);
    word.clear();
  };
  for (const char c : line) {
    if (c == ' ' || c == '\t' || c == '\n')
      finish();
    else if (c != '\r')
      word += c;
  }
  finish();
}

bool ScriptWords::next(std::string& word) {
  if (taken_ >= static_cast<int>(words_.size()) || words_[taken_][0] == '!') return false;
  word = words_[taken_++];
  return true;
}

int run_tool(const ScriptTool& tool, int argc, char** argv) {
  int result = InitToolGen(tool.name);
  if (result != kOk)
    tool.report(result, nullptr);
  else
    result = run_scripts(tool, std::span(argv, argc).subspan(std::min(argc, 1)));
  CloseToolGen();
  return exit_status(result);
}

int each_program(ScriptWords& words, int32_t type, int (*action)(const std::string& name)) {
  std::string name;
  if (!words.next(name)) return SOSErrorTextRTL(type, kErrNoProgramName, 98);
  do {
    if (name.size() > decltype(LookUp::name)::capacity()) return kErrNameTooLong;
    if (const int bad = action(name)) return bad;
  } while (words.next(name));
  return kOk;
}

int switch_trace(std::string_view, ScriptWords&) {
  ldebug = !ldebug;
  debuglevel = ldebug ? 1 : 0;
  return kOk;
}

}  // namespace qt7
