#include "qt7/cad/view/picking.h"

#include "qt7/cad/view/drawing.h"
#include "qt7/cad/view/nearness.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/operator.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/number_rows.h"

namespace qt7::cad {
namespace {

constexpr std::size_t kMostCandidates = 1000;
constexpr double kTriggerMm = 10;
constexpr int kNothingSelected = 1;
constexpr int kEveryKind = 'F';
constexpr int kFirstTableSelector = '3', kLastTableSelector = '9';

// Selectors that stand for those of several kinds.
constexpr std::pair<char, std::string_view> kGroups[] = {
    {'J', ">@?"}, {'K', ">=A"},    {'L', ">=;@?A"}, {'M', ">=;"}, {'R', ">@?;A"},
    {'S', "?@"},  {'T', ">=@?;A"}, {'U', ";@"},     {'V', "=A"},  {'W', ";A"}};

bool is_asked_for(int32_t id, int selector) {
  if (selector >= kFirstTableSelector && selector <= kLastTableSelector) return false;  // unseen
  for (const auto& [group, members] : kGroups)
    if (group == selector) return members.find(kind_of(id).selector) != members.npos;
  for (const Kind& kind : kKinds)
    if (kind.selector == selector) return kind.id == id;
  return is_model_feature(id);
}

// In a plot in pixels a click counts its rows upwards, but the model is drawn downwards.
plot::Triple displayed_at(const plot::Triple& click) {
  const plot::Transform& transform = plot::current_plot().state().transform;
  plot::Point point = {click[0], click[1]};
  if (!transform.turns_y()) {
    const plot::Dot dot = transform.dot(point);
    point = transform.point({dot.x, transform.bottom_row - dot.y});
  }
  return plot::the_shown_model().MapFromView({point.x, point.y, 0});
}

// A length on the screen. What unit the plot has is its own choice, not the program's.
double in_view(double on_screen_mm) {
  const plot::Transform& transform = plot::current_plot().state().transform;
  const double dots = on_screen_mm * transform.dots_per_unit[plot::kMillimetres].x;
  return dots / std::abs(transform.scale.x * transform.dots_per_unit[transform.unit].x);
}

struct Candidate {
  CadFeatureRec record;
  Target target;
  int click_order = 0;  // 0: not selected
  bool coloured = false;
  Vec3 pick_point = {};
};

int CadClickSaveNext(std::string_view name, const Candidate& picked) {
  constexpr std::size_t kMarkedNameAt = 96;
  FeatureRec click;
  BuildFeature(name, click);
  click.comm_opt_num = op::kCadmanPick;
  click.refplane = without_prefix(picked.record.name);
  put_text_field(click, kMarkedNameAt,
                 with_prefix(prefix_of(picked.record) == kNominalPrefix ? '\'' : '`',
                             without_prefix(picked.record.name)));
  for (int axis = 0; axis < 3; ++axis)
    if (const int error =
            PutNumericAXIS_(kCadPickRecord, number::plain_x + axis, picked.pick_point[axis], click))
      return error;
  return UpdateFeatureFile(click);
}

int CadClickSaveTotal(std::string_view name, std::size_t count) {
  FeatureRec total;
  BuildFeature(name, total);
  total.id = kNumericVariable;
  total.scn[0] = static_cast<double>(count);
  return UpdateFeatureFile(total);
}

class Pick {
 public:
  explicit Pick(const plot::FeatureClick& click) : click_(click) {}

  int collect(const std::vector<std::string>& names) {
    Tables tables;
    const char prefix = WhichCadPrefix();
    return visit_records<CadFeatureRec>(names, [&](const CadFeatureRec& record) {
      const bool addressed =
          record.id == kCadNameLabel || prefix == kAnyPrefix || prefix == prefix_of(record);
      if (candidates_.size() < kMostCandidates && addressed && tables.IsCadFeatureDisplayed(record))
        candidates_.push_back({record, Target(record, tables)});
      return kOk;
    });
  }

  bool has_nothing_to_choose() const { return candidates_.empty(); }

  int one() {
    int answer;
    do answer = wait_for_click();
    while (answer == kOk && !under_cursor_ && !learning());
    Candidate* picked = under_cursor_;
    leave_candidate();
    if (answer != kOk) return answer;
    if (!picked) return kErrAborted;
    picked->pick_point = place_on(*picked);
    return CadClickSaveNext(click_.result_name, *picked);
  }

  int many() {
    int answer, clicks = 0;
    while ((answer = wait_for_click()) == kOk) {
      if (!under_cursor_) continue;
      under_cursor_->click_order = under_cursor_->click_order ? 0 : ++clicks;
      under_cursor_->pick_point = place_on(*under_cursor_);
      show_selection(*under_cursor_);
    }
    leave_candidate();
    std::erase_if(candidates_, [](const Candidate& each) { return each.click_order == 0; });
    std::ranges::sort(candidates_, {}, &Candidate::click_order);
    if (answer > 0) return save_selection();
    for (const Candidate& selected : candidates_) CadDisplayFeature(selected.record, kAlways);
    return answer;
  }

 private:
  int wait_for_click() {
    return plot::BWGetButtonFeature(
        plot::current_plot(), state().CadHiLiName, displayed_at,
        [this](const plot::Triple& position, bool) { return BWCheckPlotFeat(position.data()); });
  }

  std::string BWCheckPlotFeat(const Vec3& displayed) {
    cursor_ = displayed;
    Nearness nearness(MapToView(displayed, kAsPoint), in_view(kTriggerMm),
                      state().fit ? state().fit->front : 0);
    Candidate* best = nullptr;
    for (Candidate& candidate : candidates_)
      if (nearness.is_best_so_far(candidate.target)) best = &candidate;
    if (best != under_cursor_) leave_candidate();
    under_cursor_ = best;
    if (!best) return " ";
    if (!best->coloured) colour(*best, click_.highlight_colour, &PickColours::highlight);
    return best->record.name.str();
  }

  // Seen along an axis, a click gives the two other coordinates rightly. Seen obliquely it gives
  // none without the feature's depth, and a click in a bore would lie outside it.
  Vec3 place_on(const Candidate& candidate) const {
    const Vec3 sight = MapFromView({0, 0, 1}, kAsDirection);
    if (std::abs(sight[largest_component(sight)]) > 1 - D_EN09) return cursor_;
    return MapFromView(candidate.target.meet(MapToView(cursor_, kAsPoint)), kAsPoint);
  }

  void leave_candidate() {
    if (under_cursor_) show_selection(*std::exchange(under_cursor_, nullptr));
  }

  void show_selection(Candidate& candidate) {
    if (candidate.click_order)
      return colour(candidate, click_.selection_colour, &PickColours::selected);
    CadDisplayFeature(candidate.record, kAlways);
    candidate.coloured = false;
  }

  static void colour(Candidate& candidate, std::string_view name, int PickColours::*usual) {
    const char prefix = prefix_of(candidate.record);
    const PickColours& own =
        prefix == kLabelPrefix ? state().labels.pick : defaults_of(prefix).pick;
    draw_in_colour(candidate.record, name.empty() ? own.*usual : PlotColorSwitchOffset(name),
                   kAlways);
    candidate.coloured = true;
  }

  int save_selection() const {
    if (candidates_.empty()) return learning() ? kErrAborted : kNothingSelected;
    for (std::size_t i = 0; i < candidates_.size(); ++i) {
      const std::string name = std::string(click_.result_name) + '[' + std::to_string(i + 1) + ']';
      if (name.size() > FeatureRec().name.capacity()) return kErrIndexExpression;
      if (const int error = CadClickSaveNext(name, candidates_[i])) return error;
    }
    return CadClickSaveTotal(click_.result_name, candidates_.size());
  }

  const plot::FeatureClick& click_;
  std::vector<Candidate> candidates_;
  Candidate* under_cursor_ = nullptr;
  Vec3 cursor_;
};

}  // namespace

int GetFeatureClick(const plot::FeatureClick& click) {
  the_plot_view().MoveDrawBack();
  const std::vector<std::string> names =
      names_in_time_order([&](int32_t id) { return is_asked_for(id, click.pick_type); });
  Pick pick(click);
  if (const int stop = pick.collect(names)) return stop;
  if (pick.has_nothing_to_choose()) {
    the_operator().PrteAskOk("", "No features found");
    const int error = click.many ? CadClickSaveTotal(click.result_name, 0) : kOk;
    return error ? error : kErrAborted;
  }
  const auto window_only = unrecorded();
  return click.many ? pick.many() : pick.one();
}

int WhichCadFilter(int filter) {
  constexpr std::string_view kSelectors = ";<=>?@ABCDE:JKLMQRSTUVW";  // from filter 1 on
  return filter >= 1 && filter <= std::ssize(kSelectors) ? kSelectors[filter - 1] : kEveryKind;
}

}  // namespace qt7::cad
