// A line that begins with "#": its keyword, and its arguments with their values.
#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/macro/language/values.h"

namespace qt7 {

struct Statement {
  std::vector<MacroValue> args;
  std::size_t size() const { return args.size(); }
  std::string text(std::size_t i) const { return i < size() ? text_of(args[i]) : ""; }
};

// A shape has a letter for each argument; in the line, commas stand between them.
//   W a word as it is written      E an expression      e one that may be left out
//   C a condition                  T terms joined by "+", which become one list of names
//   P "W , E", or "," for two empty arguments
//   I "W / [W] ;" and three texts  B "W ," and three texts; missing texts are empty
//   D the assignment of a double variable, which is made at once
struct StatementRow {
  std::string_view keyword;
  std::string_view shape;
  // 0 go on, above 0 wait for a screen, or an error that ends the frame. Null: nothing to do.
  int (*handler)(const Statement&) = nullptr;
  std::string_view repeated = {};  // may follow any number of times
  std::size_t most_arguments = 20;
};

std::span<const StatementRow> flow_statements();
std::span<const StatementRow> input_statements();
std::span<const StatementRow> picking_statements();
std::span<const StatementRow> menu_statements();

// The word behind "#", in upper case, and what follows it. Empty for other lines.
std::string iscmd(std::string_view line, std::string_view* rest = nullptr);
// Reads the arguments and computes their values. 0, kErrSyntax, kErrTooLong, kErrTooManyArguments.
[[nodiscard]] int macrocmd_parse(const StatementRow&, std::string_view arguments, Statement&);
int macro_docmd(std::string_view line);  // reads and runs it

// Passes over the top frame's lines up to and with the next statement of one of these keywords,
// which is the answer; empty at the end of the file. Blocks don't nest.
std::string macrocmd_skip(std::initializer_list<std::string_view> keywords);

}  // namespace qt7
