// Statements that ask the operator on the input screen.
#include <algorithm>
#include <cstdint>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/recall_types.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/macro/language/statement.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/macro/macro_screens.h"
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {
namespace {

constexpr std::size_t kShortPrompt = 25, kLongPrompt = 50;

InputEntry entry_of(InputKind kind) {
  InputEntry entry;
  entry.kind = kind;
  return entry;
}

int read_types(const MacroValue& names, std::string& types) {
  for (const std::string& name : std::get<Names>(names))
    if (const int error = parse_recallType(name, types)) return error;
  return kOk;
}

int macrocmd_INPUT(const Statement& s) {
  MI.entries.clear();
  if (me.syncState & kLinked) return kOk;
  vartab_resetattr(kLabelVariable | kMadeGlobal);
  if (me.syncState) return kOk;
  MI.error.clear();
  top_frame()->syncLine = top_frame()->line;
  if (s.size() > 0) MI.title = StripQuote(s.text(0));
  return kOk;
}

// A list chooses its first item as it comes up. That may have the block run again, but only once.
int macrocmd_ENDINPUT(const Statement&) {
  const int rerun = me.syncState;
  MacroScreens& screens = the_macro_screens();
  const int result = rerun & kLinked ? screens.inputscreen_link() : screens.inputscreen_manage();
  if (rerun) me.syncState = 0;
  return result;
}

int macrocmd_LINK(const Statement& s) {
  for (std::size_t i = 0; i < s.size(); ++i)
    if (vartab_setattr(s.text(i), kLinked)) break;
  return kOk;
}

int macrocmd_SYNC(const Statement& s) {
  for (std::size_t i = 0; i < s.size(); ++i) {
    if (isresv(s.text(i))) return error_about(kErrStandardFeature, s.text(i));
    if (const int error = vartab_setattr(s.text(i), kSynchronised)) return error;
  }
  return kOk;
}

int macrocmd_INPUTERROR(const Statement& s) {
  if (!eval_bool(s.args[0])) return kOk;
  if (top_frame()->syncLine == 0) return kErrBaseScreen;  // this macro has asked nothing
  MI.error = s.text(1);
  return macrocmd_dosync(kSynchronised);
}

// Variable, prompt and perhaps types; MULTI has that several times.
template <InputKind kind>
int ask_for_items(const Statement& s) {
  InputEntry entry = entry_of(kind);
  for (std::size_t i = 0; i < s.size(); i += 3) {
    if (entry.items.size() == kMultiItems) return kErrMultiFull;
    InputItem item = {s.text(i + 1).substr(0, kShortPrompt), s.text(i), ""};
    if (const int error = i + 2 < s.size() ? read_types(s.args[i + 2], item.types) : kOk)
      return error;
    if (const int error = vartab_declare(item.variable)) return error;
    entry.items.push_back(item);
  }
  return MI_input(entry);
}

int macrocmd_RECALLMANY(const Statement& s) {
  InputEntry entry = entry_of(InputKind::kRecallMany);
  entry.items = {{s.text(0).substr(0, kLongPrompt), "", ""}};
  if (const int error = read_types(s.args[1], entry.items[0].types)) return error;
  return MI_input(entry);
}

int check_option(const std::string& label) {
  const std::size_t too_long = toolkit().language == kJapaneseInterface ? 40 : 20;
  if (label.size() < too_long) return kOk;
  error_details().error_text = "Label is too long: " + label + "\n";
  return kErrWithOwnText;
}

int macrocmd_SELECT(const Statement& s) {
  InputEntry entry = entry_of(InputKind::kSelect);
  entry.items = {{s.text(1).substr(0, kLongPrompt), s.text(0), ""}};
  entry.options.assign(s.args.begin() + 2, s.args.end());
  if (entry.options.size() > kSelectOptions) return kErrSelectFull;
  Names labels;
  for (const MacroValue& option : entry.options)
    if (const int error = check_option(labels.emplace_back(text_of(option)))) return error;

  const std::string value = vartab_map(s.text(0));
  const auto first = std::ranges::find_if_not(labels, &std::string::empty);
  const auto current = value.empty() ? first : std::ranges::find(labels, value);
  if (first == labels.end()) entry.options.clear();
  if (current != labels.end()) entry.current = current - labels.begin();
  if (const int error = MI_input(entry)) return error;
  return stored(vartab_put(s.text(0), labels[entry.current]));
}

int macrocmd_DISPLAY(const Statement& s) {
  InputEntry entry = entry_of(InputKind::kDisplay);
  entry.items = {{s.text(0).substr(0, kLongPrompt), "", ""}};
  entry.shown = s.args[1];
  if (auto* shown = std::get_if<PlainText>(&entry.shown)) vartab_get(s.text(1), shown->text);
  return MI_input(entry);
}

int macrocmd_GETCOUNTER(const Statement& s) {
  InputEntry entry = entry_of(InputKind::kGetCounter);
  for (std::size_t i = 0; i < std::min(s.size(), 2 * kCounterItems); i += 2) {
    entry.items.push_back({s.text(i + 1).substr(0, kShortPrompt), s.text(i), ""});
    if (s.text(i).empty() || me.syncState) continue;  // what was typed stays when it is asked again
    if (const int error = stored(vartab_put(s.text(i), ""))) return error;
  }
  return MI_input(entry);
}

constexpr std::size_t kOwnLimit = SIZE_MAX;  // the handler says what is too many

constexpr StatementRow kRows[] = {
    {"INPUT", "e", macrocmd_INPUT},
    {"ENDINPUT", "", macrocmd_ENDINPUT},
    {"LINK", "W", macrocmd_LINK, "W"},
    {"SYNC", "W", macrocmd_SYNC, "W"},
    {"INPUTERROR", "CE", macrocmd_INPUTERROR},
    {"KEYIN", "WE", ask_for_items<InputKind::kKeyin>},
    {"KEYRECALL", "WET", ask_for_items<InputKind::kKeyRecall>},
    {"RECALL", "WET", ask_for_items<InputKind::kRecall>},
    {"MULTI", "WET", ask_for_items<InputKind::kMulti>, "WET"},
    {"RECALLMANY", "ET", macrocmd_RECALLMANY},
    {"SELECT", "WEE", macrocmd_SELECT, "E", kOwnLimit},
    {"DISPLAY", "EE", macrocmd_DISPLAY},
    {"GETCOUNTER", "P", macrocmd_GETCOUNTER, "P"},
};

}  // namespace

std::span<const StatementRow> input_statements() { return kRows; }

}  // namespace qt7
