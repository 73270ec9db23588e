#include "qt7/gui/learn/pcd_line.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

constexpr std::size_t kLabelColumn = 11, kCommandColumn = 13;

std::string label_part(const std::string& label, bool padded) {
  if (label.empty()) return std::string(padded ? kCommandColumn : 0, ' ');
  std::string part = label + " ";
  if (padded && part.size() < kLabelColumn) part.resize(kLabelColumn, ' ');
  return part + "= ";
}

constexpr std::size_t kLongestArgument = 24;

// Inner quotes get a backslash, so that they don't end the text. One at the text's end would keep
// it open, so a blank follows it.
std::string in_quotes(std::string_view text) {
  const bool opens = text.starts_with('"');
  if (opens) text.remove_prefix(1);
  const bool has_one_quote = text.find('"') + 1 == text.size();
  if (text.ends_with('"') && (!text.ends_with("\\\"") || (opens && has_one_quote)))
    text.remove_suffix(1);
  std::string quoted = "\"";
  for (const char c : text) {
    if (c == '"' && !quoted.ends_with('\\')) quoted += '\\';
    quoted += c;
  }
  return quoted + (quoted.ends_with('\\') ? " \"" : "\"");
}

// A program line's blanks are dropped, which would make 125 of "12 5".
bool has_split_number(std::string_view text) {
  constexpr std::string_view kOfNumbers = "0123456789.", kBlanks = " \t";
  for (std::size_t at = 1; (at = text.find_first_of(kBlanks, at)) != std::string_view::npos; ++at) {
    const std::size_t next = text.find_first_not_of(kBlanks, at);
    if (next < text.size() && kOfNumbers.find(text[at - 1]) != std::string_view::npos &&
        kOfNumbers.find(text[next]) != std::string_view::npos)
      return true;
  }
  return false;
}

// Gives the first error of check_one_argument among the values.
int bind_words(std::string_view text, std::string& bound) {
  constexpr std::string_view kBetweenWords = " \t+-*/^()[]!,<>=?:&|";
  int result = kOk;
  while (!text.empty()) {
    const std::size_t end = text.find_first_of(kBetweenWords);
    const std::string_view word = text.substr(0, end);
    std::string value;
    if (!word.empty() && the_macros().vartab_get(upper(word), value) == 0) {
      mp(1, "%s: %s\n   : %s, %s\n", "bind_exp", std::string(text).c_str(),
         std::string(word).c_str(), value.c_str());
      if (result == kOk) result = check_one_argument(value);
      bound += value;
    } else {
      bound += word;
    }
    if (end == std::string_view::npos) break;
    bound += text[end];
    text.remove_prefix(end + 1);
  }
  return result;
}

bool is_free_text(const pcd& p, int i) {
  return i == first_argument(p) &&
         (p.minor == op::kTextAssignment || p.minor == op::kComment || p.minor == op::kKeptLine);
}

int bind_argument(const pcd& p, int i, std::string& bound) {
  if (has_saved_text(p, i)) return buf_get_text(p, i, bound);
  const std::string_view text = slot_text(p, i);
  bound.clear();
  if (is_free_text(p, i)) return bound = bind_exp(text), kOk;
  if (text.starts_with('"'))
    return bound = text.ends_with("\\\"") ? in_quotes(text) : std::string(text), kOk;
  if (field_type(p, i) == 'Q') return bound = bind_exp(text), kOk;
  if (const int bad = bind_words(text, bound)) return bad;
  bound = std::string(with_fewer_decimals(bound, kLongestArgument));
  return kOk;
}

int label_text(const pcd& p, std::string& label) {
  label = is_labelled(p) ? varlate_get(p, 0) : std::string(jump_label(p));
  if (label.find_first_of("=;") != std::string::npos) return error_about(kErrTextForNumber, label);
  return check_one_argument(label);
}

int arguments_text(const pcd& p, const OptionFields& option, std::string& text) {
  for (int i = first_argument(p); i < p.nargs; ++i) {
    const char type = in_use(p, i) ? option.fields[i].type : ' ';
    if (type == 'T') {
      text += "{}";
      continue;
    }
    std::string bound;
    if (type == 'Q' && !has_saved_text(p, i))
      bound = bind_qstr(varlate_get(p, i));
    else if (const int bad = bind_argument(p, i, bound))
      return bad;
    if (bound.ends_with("\\\"")) return error_about(kErrTextForNumber, bound);  // would stay open
    text += bound + ',';
  }
  text.erase(text.find_last_not_of(',') + 1);
  return kOk;
}

int command_part(const pcd& p, const OptionFields& option, std::string& text) {
  const int first = first_argument(p);
  if (!(p.type & kAssignment) && !is_free_text(p, first)) {
    text = command_text(p.major, p.minor);
    return arguments_text(p, option, text);
  }
  const int result = bind_argument(p, first, text);
  if (p.minor == op::kTextAssignment) text = in_quotes(text);
  return result;
}

}  // namespace

int pcd_llf(const pcd& p, std::string& line) {
  line.clear();
  const OptionFields option = fields_of(p);
  if (static_cast<int>(option.fields.size()) < p.nargs) return kErrOptionNumber;
  std::string label, command;
  if (const int bad = label_text(p, label)) return bad;
  if (const int bad = command_part(p, option, command)) return bad;
  std::string text = label_part(label, true) + command;
  if (text.size() > kLongestWrittenLine) text = label_part(label, false) + command;
  if (text.size() > kLongestWrittenLine) return kErrTooLong;
  line = text + '\n';
  return kOk;
}

std::string pcd_manual(int hits) {
  return label_part("", true) + command_text(cmd::kManual, op::kManualHits) + std::to_string(hits) +
         '\n';
}

std::string pcd_title(const pcd& p) {
  std::string line;
  if (pcd_llf(p, line) == kOk) line.pop_back();
  const std::size_t equals = line.find('=');
  return equals == std::string::npos ? line : line.substr(equals + 1);
}

std::string bind_exp(std::string_view text) {
  std::string bound;
  (void)bind_words(text, bound);
  return bound;
}

int check_one_argument(std::string_view value) {
  const bool quoted = value.size() > 1 && value.starts_with('"') &&
                      value.find('"', 1) == value.size() - 1 && !value.ends_with("\\\"");
  const bool ends_early = value.find_first_of(",;!{\"\n") != std::string_view::npos;
  if (quoted || !(ends_early || has_split_number(value))) return kOk;
  return error_about(kErrTextForNumber, value);
}

std::string_view with_fewer_decimals(std::string_view text, std::size_t longest) {
  return StrIsNum(text) && text.find('.') < longest ? text.substr(0, longest) : text;
}

std::string bind_qstr(std::string_view text) {
  if (text.empty()) return "";
  return IsItQStr(text) == 1 ? std::string(text) : in_quotes(text);
}

int bind_args(pcd& p) {
  for (int i = 0; i < p.nargs; ++i) {
    mp(1, "%s: p->ArgError[%d] = %d; ISHIDE = %d;\n", "bind_args", i, p.ArgError[i], !in_use(p, i));
    if (!in_use(p, i) || i == p.argtext || has_saved_text(p, i)) continue;
    std::string bound;
    if (const int bad = bind_argument(p, i, bound)) return bad;
    if (const int bad = put_slot_text(p, i, bound)) return bad;
  }
  return kOk;
}

}  // namespace qt7
