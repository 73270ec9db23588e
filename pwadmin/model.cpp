#include "pwadmin/model.h"

#include <algorithm>
#include <cstdio>

namespace qt7::editor {
namespace {

constexpr std::size_t kMostRows = 70, kNumberColumns = 3;
constexpr int kManagerButton = kManagerLevel + 1;

// Without comments, and without what stands in front of each line.
std::optional<Lines> read_rows(const std::string& name, std::size_t skipped) {
  std::optional<Lines> read = read_lines(name);
  if (!read) return {};
  std::erase_if(read->lines, [](const std::string& line) { return line.starts_with('#'); });
  for (std::string& line : read->lines) line.erase(0, skipped);
  read->lines.resize(std::min(read->lines.size(), kMostRows));
  return read;
}

bool parse_row(const std::string& line, const Lines& texts, AccessRow& row) {
  int text = 0;
  if (line.empty()) return true;
  if (std::sscanf(line.c_str(), "%9d,%9d,%9d,%9d,%c", &row.page, &row.line, &text, &row.index,
                  &row.kind) != 5)
    return false;
  if (row.kind == AccessRow::kEmpty) return true;
  const auto below = [](int value, int limit) { return value >= 0 && value < limit; };
  row.text = texts[text];
  const int indexes =
      row.kind == AccessRow::kPassword ? std::ssize(PWbin().password) : kGuardedFunctions;
  return below(row.page, AccessModel::kPages) && below(row.line, AccessModel::kLines) &&
         below(text, kMostRows) && below(row.index, indexes);
}

}  // namespace

std::string AccessModel::InitPwadmin(int language) {
  const std::string letter(1, letter_of(has_language_file(language, "pwhead.txt") ? language : 0));
  const std::string names[] = {letter + "pwhead.txt", letter + "pwtext.txt", "pw.txt"};
  const std::optional<Lines> files[] = {read_rows(names[0], kNumberColumns),
                                        read_rows(names[1], kNumberColumns),
                                        read_rows(names[2], 0)};
  for (int n = 0; n < std::ssize(files); ++n)
    if (!files[n]) return "pwadmin error: could not open </u/qt7/database/" + names[n] + ">";
  if (!load_messages(language)) return "unable to open misc files";
  const auto& [heads, texts, layout] = files;
  page_texts = *heads;
  damaged_ = ReadPWfile(table_) == TableState::kDamaged;
  for (const std::string& line : layout->lines) {
    AccessRow row;
    if (!parse_row(line, *texts, row)) return message(kFaultyDefinition, "pw.txt: " + line);
    if (row.kind == AccessRow::kEmpty) continue;
    fill(row);
    rows.push_back(row);
  }
  return {};
}

void AccessModel::fill(AccessRow& row) const {
  if (row.kind == AccessRow::kPassword) return row.password.show(table_.password[row.index].str());
  const int32_t bits = table_.levels[row.index];
  for (int level = kOperatorLevel; level <= kManagerLevel; ++level)
    if (bits & 1 << level) row.level = level + 1;
  if (row.kind == AccessRow::kYesNo && row.level != kManagerButton) row.level = 0;
  if (bits & 1 << kServiceLevel) row.level = AccessRow::kServiceOnly;
  row.every_time = row.kind == AccessRow::kYesNo || table_.ask_mode[row.index] & kAlwaysAsk;
}

std::string AccessModel::collect() {
  const auto is_plain = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
  };
  for (AccessRow& row : rows) {
    if (row.kind == AccessRow::kPassword && row.password.edited()) {
      if (!std::ranges::all_of(row.password.typed, is_plain))
        return message(kOnlyLettersAndDigits, row.text);
      table_.password[row.index] = row.password.shown = row.password.typed;
    }
    if (row.kind != AccessRow::kLevel && row.kind != AccessRow::kYesNo) continue;
    if (row.level != AccessRow::kServiceOnly) table_.levels[row.index] = (1 << row.level) >> 1;
    table_.ask_mode[row.index] = row.every_time ? kAlwaysAsk : kAskOnce;
  }
  return {};
}

}  // namespace qt7::editor
