#include "qt7/gui/macro/input_block.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/variables.h"

namespace qt7 {

InputBlock MI;

namespace {

constexpr std::size_t kMostEntries = 16;

struct Needs {
  int prompts = 0, fields = 0, selects = 0, lists = 0;
};

Needs needs_of(const InputEntry& entry) {
  const auto items = static_cast<int>(entry.items.size());
  const auto named = static_cast<int>(std::ranges::count_if(
      entry.items, [](const InputItem& item) { return !item.variable.empty(); }));
  switch (entry.kind) {
    case InputKind::kKeyin:
    case InputKind::kKeyRecall:
      return {.prompts = 1, .fields = 1};
    case InputKind::kGetCounter:
      return entry.in_two_rows() ? Needs{2, kCounterItems} : Needs{named, named};
    case InputKind::kSelect:
      return {.prompts = 1, .selects = 1};
    default:
      return {.prompts = items, .lists = 1};
  }
}

}  // namespace

int MI_input(InputEntry entry) {
  Needs all = needs_of(entry);
  for (const InputEntry& other : MI.entries) {
    const Needs more = needs_of(other);
    all = {all.prompts + more.prompts, all.fields + more.fields, all.selects + more.selects,
           all.lists + more.lists};
  }
  if (MI.entries.size() >= kMostEntries || all.prompts > kInputPrompts ||
      all.fields > kInputFields || all.selects > kInputSelects || all.lists > 1)
    return kErrInputNotOffered;
  MI.entries.push_back(std::move(entry));
  return kOk;
}

InputEntry* exclusive_entry() {
  for (InputEntry& entry : MI.entries)
    if (needs_of(entry).lists) return &entry;
  return nullptr;
}

void choose_value(const std::string& variable, std::string_view value) {
  const int attributes = vartab_put(variable, value);
  // A reserved variable may refuse it.
  if (attributes < 0) MI.error = GetError(attributes) + ": " + std::string(value);
  if (attributes > 0 && (attributes & (kLinked | kSynchronised))) macrocmd_dosync(attributes);
}

void choose_option(InputEntry& select, std::size_t option) {
  if (option != select.current) MI.error.clear();
  select.current = option;
  choose_value(select.items[0].variable, text_of(select.options[option]));
}

int macrocmd_dosync(int attributes) {
  const MacroFrame* frame = top_frame();
  if (me.syncState || !frame) return 0;
  mp(3, "macrocmd_dosync: %d %d\n", attributes, frame->syncLine);
  me.syncState = attributes;
  bline_jumplineno(frame->lines.get(), frame->syncLine);
  resume_macro(0);
  return kMacroWaits;
}

int RVRecallMany(Names& names) {
  const InputEntry* entry = exclusive_entry();
  if (!entry || entry->kind != InputKind::kRecallMany) return kErrNoMultipleChoice;
  names = entry->chosen;
  return kOk;
}

}  // namespace qt7
