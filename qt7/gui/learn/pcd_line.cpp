#include "qt7/gui/learn/pcd_line.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/store/feature_db.h"
#include "qt7/store/line_writer.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

constexpr std::size_t kLabelColumn = 11, kCommandColumn = 13;

std::string label_part(const std::string& label, bool padded) {
  if (label.empty()) return padded ? std::string(kCommandColumn, ' ') : " ";
  std::string part = label + " ";
  if (padded && part.size() < kLabelColumn) part.resize(kLabelColumn, ' ');
  return part + "= ";
}

std::string arguments_text(const pcd& p, const OptionFields& option) {
  std::string text;
  for (int i = first_argument(p); i < p.nargs; ++i) {
    const char type = option.fields[i].type;
    if (in_use(p, i) && type == 'T') {
      text += "{}";
      continue;
    }
    if (in_use(p, i))
      text += type == 'Q' ? bind_qstr(varlate_get(p, i)) : bind_exp(slot_text(p, i));
    text += ',';
  }
  text.erase(text.find_last_not_of(',') + 1);
  return text;
}

}  // namespace

int pcd_llf(const pcd& p, std::string& line) {
  line.clear();
  const OptionFields option = fields_of(p);
  if (static_cast<int>(option.fields.size()) < p.nargs) return kErrOptionNumber;
  const std::string label = is_labelled(p) ? varlate_get(p, 0) : "";
  const std::string command = p.type & kAssignment
                                  ? bind_exp(slot_text(p, 1))
                                  : command_text(p.major, p.minor) + arguments_text(p, option);
  std::string text = label_part(label, true) + command;
  if (text.size() > kLongestWrittenLine) text = label_part(label, false) + command;
  if (text.size() > kLongestWrittenLine) return kErrTooLong;
  line = text;
  return kOk;
}

std::string pcd_manual(int hits) {
  return label_part("", true) + command_text(cmd::kManual, op::kManualHits) + std::to_string(hits);
}

std::string pcd_title(const pcd& p) {
  std::string line;
  (void)pcd_llf(p, line);
  const std::size_t equals = line.find('=');
  return equals == std::string::npos ? line : line.substr(equals + 1);
}

std::string bind_exp(std::string_view text) {
  constexpr std::string_view kBetweenWords = " \t+-*/^()[]!,<>=?:&|";
  std::string bound;
  while (!text.empty()) {
    const std::size_t end = text.find_first_of(kBetweenWords);
    const std::string_view word = text.substr(0, end);
    std::string value;
    if (!word.empty() && the_macros().vartab_get(upper(word), value) == 0) {
      mp(1, "%s: %s\n   : %s, %s\n", "bind_exp", std::string(text).c_str(),
         std::string(word).c_str(), value.c_str());
      bound += value;
    } else {
      bound += word;
    }
    if (end == std::string_view::npos) break;
    bound += text[end];
    text.remove_prefix(end + 1);
  }
  return bound;
}

std::string bind_qstr(std::string_view text) {
  if (text.empty()) return "";
  if (IsItQStr(text) == 1) return std::string(text);
  std::string quoted(text);
  if (!quoted.starts_with('"')) quoted.insert(0, 1, '"');
  if (quoted.size() == 1 || !quoted.ends_with('"')) quoted += '"';
  return quoted;
}

int bind_args(pcd& p) {
  for (int i = 0; i < p.nargs; ++i) {
    mp(1, "%s: p->ArgError[%d] = %d; ISHIDE = %d;\n", "bind_args", i, p.ArgError[i], !in_use(p, i));
    if (!in_use(p, i) || i == p.argtext) continue;
    const std::string bound = bind_exp(slot_text(p, i));
    if (bound.size() >= p.argsize[i]) return kErrTooLong;
    set_slot_text(p, i, bound);
  }
  return kOk;
}

}  // namespace qt7
