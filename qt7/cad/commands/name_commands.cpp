// CADNAME: which features show their names, where and how.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/cad/view/labels.h"
#include "qt7/store/proposed_values.h"

namespace qt7::cad {
namespace {

bool all_given(const Co& co, int slot, int count) {
  for (int i = slot; i < slot + count; ++i)
    if (!given(co, i)) return false;
  return true;
}

// CADNAME/LAYER
int N_1960(Co& co, int) {
  bool changed = false;
  std::string last_name;
  const int result = visit_features([&](const CadFeatureRec& record) {
    const std::string_view name = without_prefix(record.name);
    if (std::exchange(last_name, name) == name) return kOk;
    for (int slot = 0; slot < co.num_args_act; slot += 2) {
      if (!all_given(co, slot, 2) || word(co, slot) != without_prefix(record.layer)) continue;
      const int changes = CadUpdateDisplayName(record, choice(co, slot + 1), false);
      if (changes < 0) return changes;
      changed |= changes > 0;
    }
    return kOk;
  });
  return result == kOk && changed ? CadRedraw(false) : result;
}

// CADNAME/FEATURE
int N_1961(Co& co, int) {
  bool changed = false;
  for (int slot = 1; slot < co.num_args_act; slot += 2) {
    if (!all_given(co, slot, 2)) continue;
    CadFeatureRec record;
    if (const int error = read_feature(co, slot, kAnyKind, record)) return error;
    const int changes = CadUpdateDisplayName(record, choice(co, slot + 1), true);
    if (changes < 0) return changes;
    changed |= changes > 0;
  }
  return changed && choice(co, 0) ? CadRedraw(false) : kOk;
}

int place_label(Co& co, int slot) {
  CadFeatureRec record, label;
  if (const int error = read_feature(co, slot, kAnyKind, record)) return error;
  if (load(label_name(record), label) == kOk) erase(label);
  label = InitPlotFeatureName(record, CadCo2Stored(co, slot + 1, kAsPoint));
  CadDisplayFeature(label);
  return store(label);
}

// CADNAME/SPECIFIC
int N_1962(Co& co, int) {
  int result = kOk;
  for (int slot = 1; slot < co.num_args_act && result == kOk; slot += 4)
    if (all_given(co, slot, 4)) result = place_label(co, slot);
  const int drawn = choice(co, 0) ? CadRedraw(false) : kOk;
  return result != kOk ? result : drawn;
}

// CADNAME/SETUP
int N_1963(Co& co, int) {
  FixedText<25> text_table(" ");
  if (const int error = read_table_name(co, 1, kCadTextTable, text_table)) return error;
  Labels& labels = state().labels;
  labels.CadNameTEXT = text_table.str();
  state().CadDefaultCreate.labels = choice(co, 0, state().CadDefaultCreate.labels);
  labels.colour = choice(co, 2, labels.colour);
  if (given(co, 3)) labels.CadNameRandom = length_mm(co, 3);
  labels.pick = {choice(co, 4, labels.pick.highlight), choice(co, 5, labels.pick.selected)};
  proposed_values().label_text = word(co, 1);
  proposed_values().label_distance = labels.CadNameRandom;
  return kOk;
}

}  // namespace

void register_name_commands() {
  static constexpr HandlerRow kRows[] = {{op::kCadnameLayer, N_1960},
                                         {op::kCadnameFeature, N_1961},
                                         {op::kCadnameSpecific, N_1962},
                                         {op::kCadnameSetup, N_1963}};
  add_handlers(kRows);
}

}  // namespace qt7::cad
