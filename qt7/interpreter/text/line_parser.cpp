#include "qt7/interpreter/text/line_parser.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/keywords.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/label_name.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr std::size_t npos = std::string_view::npos;

std::string_view without_line_end(std::string_view text) {
  while (text.ends_with('\n') || text.ends_with('\r')) text.remove_suffix(1);
  return text;
}

std::size_t skip_blanks(std::string_view line, std::size_t at) {
  return std::min(line.find_first_not_of(' ', at), line.size());
}

bool is_letter_or_digit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

// The closing quote of a quoted text whose first character stands at `at`: the next quote that no
// backslash protects. A line's last character closes a text without other quotes all the same: that
// text ends in a backslash.
std::size_t closing_quote(std::string_view line, std::size_t at) {
  const std::size_t first = line.find('"', at);
  for (std::size_t quote = first; quote != npos; quote = line.find('"', quote + 1))
    if (quote == at || line[quote - 1] != '\\') return quote;
  return first != npos && skip_blanks(line, first + 1) == line.size() ? first : npos;
}

// Calls visit for each character outside quotes.
template <typename Text, typename Visit>
void for_each_unquoted(Text& line, Visit visit) {
  bool quoted = false;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '"')
      quoted = !quoted || (line[i - 1] == '\\');
    else if (!quoted)
      visit(i);
  }
}

void MakeUpper(std::string& line) {
  for_each_unquoted(line, [&](std::size_t i) {
    line[i] = static_cast<char>(TKtoupper(static_cast<unsigned char>(line[i])));
  });
}

// The first of each outside quotes; npos when absent.
struct Separators {
  std::size_t equals = npos, slash = npos, semicolon = npos;
  bool command() const { return slash != npos && semicolon != npos; }
};

Separators FindSeps(std::string_view line) {
  Separators seps;
  int brackets = 0;
  std::size_t slash_in_index = npos;  // P[I/2] = MEAS/CIRCLE;
  for_each_unquoted(line, [&](std::size_t i) {
    const char c = line[i];
    if (c == '[') ++brackets;
    if (c == ']') --brackets;
    if (c == '/' && seps.equals == npos && brackets > 0) {
      slash_in_index = std::min(slash_in_index, i);
    } else if (c == '/' && seps.slash == npos) {
      seps.slash = i;
    } else if (c == ';' && seps.semicolon == npos) {
      seps.semicolon = i;
    } else if (c == '=' && seps.equals == npos) {
      seps.equals = i;
    }
  });
  if (seps.slash == npos) seps.slash = slash_in_index;
  // In a command the label's "=" comes first; a later one belongs to an argument.
  if (seps.command() && seps.equals != npos && seps.equals > seps.slash) seps.equals = npos;
  return seps;
}

bool only_checks = false;

int store_text(std::string_view text, int64_t& position) {
  if (only_checks) return 0;
  return WriteTextRTL(true, std::string(text) + '\n', position);
}

int AddLabel(std::string_view line, std::size_t equals, Co& co) {
  error_details().label_letter = '\0';
  co.Label = "";
  if (equals == npos) return 0;

  std::string label;
  int brackets = 0;
  std::size_t at = skip_blanks(line, 0);
  for (; at < equals; ++at) {
    const char c = line[at];
    if (c == '[') ++brackets;
    if (c == ']' && --brackets < 0) return kErrLabelCharacter;
    if (c == ' ' && brackets == 0) break;
    if (c != ' ') label += c;
  }
  co.Label = label;
  if (label.size() > co.Label.capacity()) return kErrTooLong;
  if (brackets > 0 || skip_blanks(line, at) != equals) return kErrLabelCharacter;

  if (label.empty()) return IsLabelValid(label);

  const std::string element = GetElementName(label);
  if (IsItRsvName(element) || IsItMath(element) || standard_feature_index(element) >= 0)
    return kErrStandardFeature;
  return IsLabelValid(label);
}

// Command and option word, and the code that the vocabulary has for the two.
int BuildCommStruct(std::string_view line, const Separators& seps, Co& co) {
  const std::size_t start = skip_blanks(line, seps.equals == npos ? 0 : seps.equals + 1);
  if (start >= seps.slash) return kErrSyntax;
  co.Command = line.substr(start, std::min(line.find(' ', start), seps.slash) - start);

  const std::size_t option_start = std::min(skip_blanks(line, seps.slash + 1), seps.semicolon);
  const std::size_t option_end = std::min(line.find(' ', option_start), seps.semicolon);
  const std::string_view option_word = line.substr(option_start, option_end - option_start);

  int remembered = 0;
  for (int n = 0;; ++n) {
    const CommandRec* command = GetComNameCount(co.Command, n);
    if (!command || command->option_count == 0) {
      if (remembered) return remembered;
      return dberr ? dberr : kErrNoCommand;
    }
    if (command->option_count < 0) return kErrSyntax;
    co.Option = option_word;
    const OptionRec* option = option_word.empty() ? GetFirstOpt(command->number)
                                                  : GetOptRec(command->number, option_word);
    if (option && (!option_word.empty() || option->name.view().starts_with('*'))) {
      co.comm_opt_num = option->code;
      co.num_args_req = std::clamp<int>(option->argument_count, 0, kMaxArguments);
      return 0;
    }
    remembered = kErrNoOption;
  }
}

// "1 1/2" would be 5.5 without its blank.
bool has_mixed_fraction(std::string_view text) {
  const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
  const auto is_blank = [](char c) { return c == ' ' || c == '\t'; };
  for (std::size_t slash = text.find('/'); slash != npos; slash = text.find('/', slash + 1)) {
    std::size_t at = slash;
    const auto go_back_over = [&](auto is) {
      const std::size_t from = at;
      while (at > 0 && is(text[at - 1])) --at;
      return at < from;
    };
    go_back_over(is_blank);
    if (go_back_over(is_digit) && go_back_over(is_blank) && at > 0 && is_digit(text[at - 1]))
      return true;
  }
  return false;
}

struct ArgumentReader {
  std::string_view line;
  std::size_t at;
  bool more = true;  // the last argument ended with a separator

  // Reads one argument. counts is false when nothing stood there.
  int MoveArg(CoArg& slot, bool& counts);

 private:
  int read_block(CoArg& slot);
  int read_quoted(CoArg& slot);
};

int ArgumentReader::MoveArg(CoArg& slot, bool& counts) {
  slot = CoArg();
  counts = true;
  more = false;
  const std::size_t start = at;
  const bool after_comma = line[at - 1] == ',';
  std::string text;
  for (; at < line.size(); ++at) {
    const char c = line[at];
    if (c == ',') {
      ++at;
      more = true;
      break;
    }
    if (c == '{') return text.empty() ? read_block(slot) : kErrSyntax;
    if (c == '"' && text.empty()) return read_quoted(slot);
    if (c != ' ') text += static_cast<char>(TKtoupper(static_cast<unsigned char>(c)));
    if (text.size() > 24) return kErrTooLong;
  }
  if (has_mixed_fraction(line.substr(start, at - start))) return kErrExpression;
  slot.arg = text;
  if (!more && text.empty()) counts = after_comma;
  return 0;
}

int ArgumentReader::read_block(CoArg& slot) {
  slot.ArgKind = kBlockArgument;
  at = skip_blanks(line, at + 1);
  if (at == line.size()) return kErrAwaitsMoreLines;
  return line[at] == '}' ? 0 : kErrSyntax;
}

int ArgumentReader::read_quoted(CoArg& slot) {
  const std::size_t start = at + 1;
  if (line.find('"', start) == npos) return kErrTextForNumber;
  const std::size_t end = std::min(closing_quote(line, start), line.size());
  slot.ArgKind = kQuotedArgument;
  if (const int result = store_text(line.substr(start, end - start), slot.u.position))
    return result;
  at = skip_blanks(line, end + 1);
  more = at < line.size();
  if (more) ++at;
  return 0;
}

int BuildArgs(std::string_view line, std::size_t semicolon, Co& co) {
  ArgumentReader reader{line, semicolon + 1};
  int result = 0;
  int count = 0;
  while (reader.more && count < kMaxArguments && result == 0) {
    bool counts = true;
    CoArg& slot = co.ar[count];
    result = reader.MoveArg(slot, counts);
    if (result && result != kErrAwaitsMoreLines) slot.ArgError = static_cast<int16_t>(result);
    if (counts) ++count;
  }
  co.num_args_act = count;
  if (result == 0 && reader.more && skip_blanks(line, reader.at) < line.size())
    result = kErrTooManyArguments;
  // Surplus arguments are refused when the command runs; until then its line stays as it was.
  co.num_args_req = std::max(co.num_args_req, count);
  return result;
}

int BuildAssignStruct(std::string_view line, std::size_t equals, Co& co) {
  const std::string_view value = line.substr(equals + 1);
  const std::size_t quote = skip_blanks(value, 0);
  if (quote == value.size() || value[quote] != '"')
    return SetCoForText(co, op::kNumberAssignment, value);
  const std::size_t end = closing_quote(value, quote + 1);
  if (end == npos) return kErrTextForNumber;
  return SetCoForText(co, op::kTextAssignment, value.substr(quote + 1, end - quote - 1));
}

// Arguments are taken as written: each turns to upper case by itself when it isn't quoted.
int build_command(std::string_view line, std::string_view as_written, const Separators& seps,
                  Co& co) {
  if (const int result = BuildCommStruct(line, seps, co)) {
    if (debuglevel & trace::kPass)
      lprintf(trace::kPass, "BuildCommStruct Error = %s\n", GetError(result).c_str());
    return result;
  }
  const int label_result = AddLabel(line, seps.equals, co);
  co.LabelStatus = static_cast<int16_t>(label_result);
  const int result = BuildArgs(as_written, seps.semicolon, co);
  return label_result ? label_result : result;
}

// A stored command must fit a line of text again.
bool fits_a_line(const Co& co) {
  std::string line;
  const bool block_follows = BuildFullCmdNoPad(co, line);
  return line.size() + (block_follows ? 1 : 0) <= kLongestWrittenLine;
}

}  // namespace

int SetCoForText(Co& co, int32_t code, std::string_view text) {
  co.comm_opt_num = code;
  co.Command = "";
  co.Option = "";
  co.num_args_req = 0;
  co.num_args_act = 0;
  co.NumLines = 1;
  return store_text(text, co.txt);
}

int32_t option_of_line(std::string_view text) {
  std::string line(without_line_end(text));
  std::replace(line.begin(), line.end(), '\t', ' ');
  MakeUpper(line);
  const Separators seps = FindSeps(line);
  if (!seps.command()) return 0;
  const int command = COMM_ID;
  Co co;
  const bool known = BuildCommStruct(line, seps, co) == 0;
  COMM_ID = command;
  return known ? co.comm_opt_num : 0;
}

JoinedNumbers joined_numbers(std::string_view text) {
  std::string line(without_line_end(text));
  std::replace(line.begin(), line.end(), '\t', ' ');
  const auto in_number = [&](std::size_t at) {
    return line[at] == '.' || (line[at] >= '0' && line[at] <= '9');
  };
  const Separators seps = FindSeps(line);
  if (!seps.command()) return {};
  JoinedNumbers joined;
  std::size_t begin = seps.semicolon + 1;
  int slot = 0;
  for_each_unquoted(line, [&](std::size_t i) {
    if (i < begin || !joined.text.empty()) return;
    if (line[i] == ',') ++slot, begin = i + 1;
    if (!in_number(i) || line[i - 1] != ' ') return;
    const std::size_t before = line.find_last_not_of(' ', i - 1);
    if (before < begin || !in_number(before)) return;
    const std::size_t first = skip_blanks(line, begin),
                      end = std::min(line.find(',', i), line.size());
    joined = {slot, line.substr(first, end - first)};
  });
  return joined;
}

std::string as_program_line(std::string text) {
  bool quoted = false;
  for (char& c : text) {
    if (c == '\'') {
      c = '"';
      quoted = !quoted;
    } else if (!quoted) {
      c = static_cast<char>(TKtoupper(static_cast<unsigned char>(c)));
    }
  }
  return text;
}

bool opens_text_block(std::string_view text) {
  if (text.find('{') == npos) return false;
  std::string line(without_line_end(text));
  std::replace(line.begin(), line.end(), '\t', ' ');
  MakeUpper(line);
  const Separators seps = FindSeps(line);
  std::size_t brace = npos;
  for_each_unquoted(line, [&](std::size_t i) {
    if (line[i] == '{') brace = std::min(brace, i);
  });
  if (!seps.command() || brace == npos || brace < seps.semicolon) return false;
  const std::size_t behind = skip_blanks(line, brace + 1);
  if (behind < line.size() && line[behind] != '}') return false;
  return option_of_line(text) != 0;
}

int check_line(std::string_view line, Co& co) {
  const int command = COMM_ID;
  only_checks = true;
  const int result = BuildStruct(line, co = Co());
  only_checks = false;
  COMM_ID = command;
  const bool no_command = result == 0 && co.comm_opt_num == op::kKeptLine;
  return result == kErrAwaitsMoreLines || no_command ? kErrSyntax : result;
}

int BuildStruct(std::string_view text, Co& co) {
  COMM_ID = -1;
  std::string line(without_line_end(text));
  std::replace(line.begin(), line.end(), '\0', ' ');  // both would end a text when it is read back
  std::replace(line.begin(), line.end(), '\r', ' ');
  const auto first = std::find_if(line.begin(), line.end(), [](char c) {
    return is_letter_or_digit(c) || c == '!' || c == '?';
  });
  if (first == line.end()) return SetCoForText(co, op::kComment, line);
  if (*first == '!' || *first == '?')
    return SetCoForText(co, *first == '!' ? op::kComment : op::kKeptLine,
                        std::string_view(line).substr(first - line.begin()));

  std::replace(line.begin(), line.end(), '\t', ' ');
  const std::string as_written = line;
  MakeUpper(line);
  const Separators seps = FindSeps(line);
  int result = kErrSyntax;
  if (seps.command()) {
    result = build_command(line, as_written, seps, co);
  } else if (seps.equals != npos && seps.equals > 0 &&
             (seps.semicolon == npos || seps.semicolon == 0)) {
    result = BuildAssignStruct(line, seps.equals, co);
    if (result == 0) result = AddLabel(line, seps.equals, co);
  }
  if ((result == 0 || result == kErrAwaitsMoreLines) && line.size() >= kLongestWrittenLine &&
      !fits_a_line(co))
    return kErrTooLong;
  return result;
}

}  // namespace qt7
