#include "qt7/gui/macro/language/statement.h"

#include <algorithm>
#include <unordered_map>

#include "qt7/foundation/log.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/macro_frames.h"

namespace qt7 {
namespace {

// A word that is no keyword is a label: it does nothing and has no arguments.
constexpr StatementRow kLabel = {"LABEL", ""};

const StatementRow& find_statement(std::string_view keyword) {
  static const auto mcmd = [] {
    std::unordered_map<std::string_view, const StatementRow*> table;
    for (const auto rows :
         {flow_statements(), input_statements(), picking_statements(), menu_statements()})
      for (const StatementRow& row : rows) table[row.keyword] = &row;
    return table;
  }();
  const auto found = mcmd.find(keyword);
  return found == mcmd.end() ? kLabel : *found->second;
}

}  // namespace

std::string iscmd(std::string_view line, std::string_view* rest) {
  if (!line.starts_with('#')) return {};
  const std::size_t end = std::min(line.find_first_of(" \t(,:!"), line.size());
  if (rest) {
    *rest = line.substr(end);
    if (rest->starts_with(',') || rest->starts_with(':')) rest->remove_prefix(1);
  }
  return upper(line.substr(1, end - 1));
}

int macro_docmd(std::string_view line) {
  std::string_view arguments;
  const StatementRow& row = find_statement(iscmd(line, &arguments));
  Statement statement;
  if (const int error = macrocmd_parse(row, arguments, statement)) {
    mp(3, "macro_docmd:<error> %d\n", error);
    return error;
  }
  return row.handler ? row.handler(statement) : 0;
}

std::string macrocmd_skip(std::initializer_list<std::string_view> keywords) {
  while (const char* line = bline_next(top_frame()->lines.get()))
    if (std::string word = iscmd(line); !word.empty() && std::ranges::count(keywords, word))
      return word;
  return {};
}

}  // namespace qt7
