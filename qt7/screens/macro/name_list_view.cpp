#include "qt7/screens/macro/name_list_view.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <climits>

#include "qt7/foundation/language/recall_lists.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/plot_colours.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/plot/language/plot_fonts.h"
#include "qt7/screens/display/feature_text.h"

namespace qt7 {
namespace {

void show_in_font(Widget label, std::string_view name, std::string_view font) {
  std::string pattern = plot::x_font_name(plot::GetPFIindex(font));
  XmFontListEntry entry = XmFontListEntryLoad(XtDisplay(label), pattern.data(), XmFONT_IS_FONT,
                                              const_cast<char*>(XmFONTLIST_DEFAULT_TAG));
  show_fitted(label, name, kFixed14);
  if (!entry) return;
  XmFontList fonts = XmFontListAppendEntry(nullptr, entry);
  XtVaSetValues(label, XmNfontList, fonts, nullptr);
  XmFontListEntryFree(&entry);
  XmFontListFree(fonts);
}

}  // namespace

int list_recall_types(std::string_view types, NameList& list) {
  return ListItems(types, INT_MAX, list);
}

int ListKeyRecall(std::string_view types, NameList& list) {
  list = {};
  for (const unsigned char type : types) {
    NameList part;
    if (ListItemIndex(type, INT_MAX, part) == 0) continue;
    if (part.kind == 0 || (list.kind && list.kind != part.kind))
      return list_recall_types(types, list);
    list.kind = part.kind;
    for (int group = 0; group < kFeatureGroups; ++group)
      if (part.group_starts[group] >= 0 && list.group_starts[group] < 0)
        list.group_starts[group] = part.group_starts[group] + static_cast<int>(list.items.size());
    list.items.insert(list.items.end(), part.items.begin(), part.items.end());
  }
  return static_cast<int>(list.items.size());
}

NameListView::NameListView(Widget list, Widget data, bool narrow)
    : list_(list), data_(data), narrow_(narrow) {
  list_vFatter(list);
  list_vColor(list, "SBRecallList", kWhite, kCyan);
}

void NameListView::fill(const NameList& list, int kind) {
  std::vector<std::string> names;
  for (const NameRecord& item : list.items) names.push_back(item.name.str());
  if (names != names_) ListAddItems(list_, names, 0);
  names_ = std::move(names);
  kind_ = kind;
  tell_about("");
}

std::size_t NameListView::place_of(std::string_view name) const {
  const auto found = std::ranges::find(names_, name);
  return found == names_.end() ? 0 : found - names_.begin();
}

const std::string& NameListView::choose(std::size_t place) {
  ListSelectPos(list_, static_cast<int>(place) + 1, false);
  tell_about(names_[place]);
  return names_[place];
}

void NameListView::tell_about(std::string_view name) const {
  SetLabelFGBG(data_, "RecallInfo", kReplaceLabel, kBlack, kGray);
  if (!name.empty() && (kind_ == kTextTableList || kind_ == kPlotFontList))
    return show_in_font(data_, name, kind_ == kTextTableList ? RecallListFont(name) : name);
  if (!name.empty() && kind_ == kColourList)
    XtVaSetValues(data_, XmNbackground, GetPlotColorPixel(name), nullptr);
  const char* who = narrow_ ? "InputRecallBrowse" : "RecallBrowse";
  show_fitted(data_, ExpandFeatureInfo(who, kind_, name), kFixed14);
}

std::vector<std::string> NameListView::chosen() const {
  int* places = nullptr;
  int count = 0;
  XtVaGetValues(list_, XmNselectedPositions, &places, XmNselectedPositionCount, &count, nullptr);
  std::vector<std::string> names;
  for (int i = 0; i < count; ++i) names.push_back(names_.at(places[i] - 1));
  return names;
}

}  // namespace qt7
