// CADMAN: what is shown and how, and its way to paper.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/store/proposed_values.h"

namespace qt7::cad {
namespace {

constexpr int kLeaveLayers = 4, kLeaveFeatures = 5;

// What the pairs of name and display from that slot on want for a name.
int wanted_by_pairs(const Co& co, int first_slot, std::string_view name, int otherwise) {
  for (int slot = first_slot; slot < co.num_args_act; slot += 2) {
    const std::string_view named = word(co, slot);
    const bool marked = named.starts_with(name.starts_with(kNominalPrefix) ? '\'' : '`');
    if (named.substr(marked) == without_prefix(name)) otherwise = choice(co, slot + 1, otherwise);
  }
  return otherwise;
}

// A window that was opened again is still empty.
int draw_anew(bool changed) {
  const bool is_empty = !state().window_shows_model && has_model();
  return changed || is_empty ? CadDisplayAllFeatures() : kOk;
}

int show_layers(int all, const Co& pairs, bool& changed) {
  bool has_layers = false;
  const int result = visit_tables(kCadLayerTable, [&](CadTableRec& entry) {
    has_layers = true;
    const int wanted =
        wanted_by_pairs(pairs, 1, entry.name, all == kLeaveLayers ? entry.layer.display : all);
    if (std::exchange(entry.layer.display, wanted) == wanted) return kOk;
    changed = true;
    return store(entry);
  });
  if (result != kOk) return result;
  if (const int stop = draw_anew(changed)) return stop;
  if (has_layers && all != kLeaveLayers) state().CadNomAct = all;
  return kOk;
}

// CADMAN/LAYER
int N_1901(Co& co, int) {
  bool changed = false;
  return show_layers(choice(co, 0), co, changed);
}

int set_display(CadFeatureRec& record, int display, bool draw) {
  const int before = std::exchange(record.display, static_cast<uint16_t>(display));
  if (draw) CadHideOrDisplayToggle(record, before != kCadHidden);
  return store(record);
}

int show_named_features(Co& co) {
  for (int slot = 2; slot < co.num_args_act; slot += 2) {
    if (!given(co, slot) || !given(co, slot + 1)) continue;
    CadFeatureRec record;
    if (const int error = read_feature(co, slot, kAnyKind, record)) return error;
    if (const int error = set_display(record, choice(co, slot + 1), true)) return error;
  }
  return kOk;
}

// CADMAN/FEATURE
int N_1902(Co& co, int) {
  const int all = choice(co, 0);
  const bool redraw_at_end = choice(co, 1);
  if (all == kLeaveFeatures && !redraw_at_end) return show_named_features(co);
  bool changed = false;
  int result = visit_features([&](CadFeatureRec& record) {
    const int wanted =
        wanted_by_pairs(co, 2, record.name, all == kLeaveFeatures ? record.display : all);
    if (!record.block.empty() || wanted == record.display) return kOk;
    changed = true;
    return set_display(record, wanted, !redraw_at_end);
  });
  if (result == kOk && redraw_at_end) result = draw_anew(changed);
  if (result == kOk && all < kCadByLayer) state().CadNomAct = all;
  return result;
}

// Three lines, then their three letters.
int build_axes(Co& co, std::array<CadFeatureRec, 6>& symbol) {
  constexpr int kOriginSlot = 2, kLengthSlot = 5, kColourSlot = 6;
  for (int slot = kOriginSlot; slot < kColourSlot + 3; ++slot)
    if (!given(co, slot)) return set_status(co, slot, kErrAutoArgumentEmpty);
  const Vec3 origin = CadCo2Stored(co, kOriginSlot, kAsPoint);
  for (int axis = 0; axis < 3; ++axis) {
    CadFeatureRec &line = symbol[axis], &letter = symbol[3 + axis];
    if (const int error = read_table_name(co, 0, kCadLineTable, line.table)) return error;
    if (const int error = read_table_name(co, 1, kCadTextTable, letter.table)) return error;
    line.colour = letter.colour = static_cast<int16_t>(choice(co, kColourSlot + axis));
    Vec3 along;
    along[axis] = length_mm(co, kLengthSlot);
    line.id = kCadLine;
    line.comm_opt_num = op::kCadLine2pts;
    set_point(line, kFirst, origin);
    set_point(line, kSecond, origin + MapFromDisplayed(along, kAsDirection));
    letter.id = kCadText;
    block(line, kSecond).copy_to(letter.text.position);
    letter.text.text = std::string_view("XYZ").substr(axis, 1);
  }
  return kOk;
}

// CADMAN/AXES: without arguments they go.
int N_1903(Co& co, int) {
  std::optional<std::array<CadFeatureRec, 6>> symbol;
  if (co.num_args_act > 0)
    if (const int error = build_axes(co, symbol.emplace())) return error;
  if (const auto before = std::exchange(state().AlignSymbol, symbol))
    for (const CadFeatureRec& part : *before) erase(part, kAlways);
  if (symbol)
    for (const CadFeatureRec& part : *symbol) CadDisplayFeature(part, kAlways);
  return kOk;
}

// CADMAN/REDRAW
int N_1904(Co&, int) { return has_model() ? CadRedraw(false) : kOk; }

int copy_plot(std::string_view name) {
  std::string path;
  if (const int error = f_MakeName(name, kPlotFile, path)) return error;
  return plot::current_plot().CadCopyPlot(path);
}

// CADMAN/PRINT
int N_1909(Co& co, int) {
  // Single features that were drawn into the window are in no plot file yet.
  if (!activity().has_plot)
    if (const int stop = draw_anew(false)) return stop;
  if (!activity().has_plot) return kErrNotOpen;
  const std::string& drawn = plot::current_plot().CadGetPlotName();
  if (given(co, 1))
    if (const int error = copy_plot(word(co, 1))) return set_status(co, 1, error);
  const int printer = choice(co, 0);
  return printer ? plot::print_plot("N_1909", drawn, plot::kFirstPrinterDevice + printer - 1) : kOk;
}

// CADMAN/DEFAULTS and MEASURED
int N_1910(Co& co, int) {
  for (const int slot : {1, 2})
    if (word(co, slot).size() > kLongestName) return set_status(co, slot, kErrIndexExpression);
  const bool of_nominals = co.comm_opt_num == op::kCadmanDefaults;
  Defaults& usual = defaults_of(of_nominals ? kNominalPrefix : kMeasuredPrefix);
  usual.appearance = read_appearance(co, 0);
  usual.appearance.display = choice(co, 0, Appearance::kByLayer);
  usual.pick = {choice(co, 4, usual.pick.highlight), choice(co, 5, usual.pick.selected)};
  usual.measuring = choice(co, 6, usual.measuring);
  usual.measured = choice(co, 7, usual.measured);

  ProposedValues& proposed = proposed_values();
  (of_nominals ? proposed.cad_switch : proposed.measured_switch) =
      GetSwitch(kDisplayWords + *usual.appearance.display);
  (of_nominals ? proposed.cad_names : proposed.measured_names) = {usual.appearance.layer,
                                                                  usual.appearance.table};
  return kOk;
}

// CADMAN/SETUP
int N_1912(Co& co, int) {
  State& model = state();
  model.CadDefaultCreate = {choice(co, 0) != 0, choice(co, 1) != 0, choice(co, 2) != 0,
                            choice(co, 7, model.CadDefaultCreate.labels) != 0};
  const int background = choice(co, 4, model.CadBackgroundColor);
  const bool new_background = std::exchange(model.CadBackgroundColor, background) != background;
  proposed_values().cad_delay_ms = model.CadFPDelay = choice(co, 5);
  model.CadHiLiName = choice(co, 6, model.CadHiLiName);
  bool redrawn = false;
  if (choice(co, 3) != kLeaveLayers)
    if (const int error = show_layers(choice(co, 3), Co(), redrawn)) return error;
  return new_background && !redrawn ? CadRedraw(false) : kOk;
}

// CADMAN/PROMPT
int N_1915(Co& co, int) {
  std::string text;
  if (const int error = read_text(co, 1, text)) return error;
  if (const int error = DoPrintf(0, text, co)) return error;
  the_plot_view().UpdatePWPrompt(choice(co, 0), text);
  return kOk;
}

}  // namespace

void register_show_commands() {
  static constexpr HandlerRow kRows[] = {
      {op::kCadmanLayer, N_1901},    {op::kCadmanFeature, N_1902}, {op::kCadmanAxes, N_1903},
      {op::kCadmanRedraw, N_1904},   {op::kCadmanPrint, N_1909},   {op::kCadmanDefaults, N_1910},
      {op::kCadmanMeasured, N_1910}, {op::kCadmanSetup, N_1912},   {op::kCadmanPrompt, N_1915}};
  add_handlers(kRows);
}

}  // namespace qt7::cad
