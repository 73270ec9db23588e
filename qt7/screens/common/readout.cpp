#include "qt7/screens/common/readout.h"

#include <algorithm>
#include <string>

#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7 {

void PositionReadout::attach(Widget form) {
  form_ = form;
  const std::span<Widget> children = p_GetChildren(form);
  for (std::size_t i = 0; i < std::min(children.size(), labels_.size()); ++i)
    SetLabelFGBG(labels_[i] = children[i], "Counters", kAddLabel, kWhite, kBlack);
}

bool PositionReadout::show(CounterLevel& level) {
  // More often nobody could read it.
  const auto now = std::chrono::steady_clock::now();
  if (now < next_) return true;
  if (!WindowIsViewable(form_)) return false;
  next_ = now + std::chrono::milliseconds(100);
  const FittedAxes fitted{HW.bWrist != 0, HW.bTable != 0};
  std::string text;
  for (int i = 0; i < kPositionLabels && labels_[i]; ++i)
    if (position_text(static_cast<PositionLabel>(i), new_counter(), level.shown, fitted, text))
      LabelSetString(labels_[i], text);
  return true;
}

void show_hit_count(Widget label, int hits) { LabelSetString(label, std::to_string(hits)); }

}  // namespace qt7
