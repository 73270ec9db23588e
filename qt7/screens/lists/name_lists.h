// The names that selection lists offer: features, files, records, labels, devices, switch words.
#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/foundation/text/text.h"

namespace qt7 {

// Kind of the list that was built last, for what is said about its items.
extern int RecallListType;

inline constexpr int kFeatureGroups = 32;

struct NameList {
  std::vector<NameRecord> items;
  std::array<int, kFeatureGroups> group_starts;  // of kinds of feature; -1: the list has none
  int kind = 0;  // 1 measured features, 2 CAD tables, 3 CAD features
  NameList() { group_starts.fill(-1); }
};

// All of them append up to `maximum` names and answer how many there are, or an error. Names that
// are too long for an argument are left out. with_planes: the standard features, too.
int ListFeatureId(int selector, bool with_planes, int maximum, NameList& list);
int SortListStdFeature(int selector, int maximum, NameList& list);  // only the standard ones
int ListFeatureArg(int argument_record, int maximum, NameList& list);
int ListItemArg(int argument_record, int maximum, NameList& list);
int ListItemIndex(int list_kind, int maximum, NameList& list);
// What the file holds that the argument before this one names.
int ListItemPrecArg(int argument_record, std::string_view preceding, int maximum, NameList& list);
int ListItems(std::string_view list_kinds, int maximum, NameList& list);  // a character each
int ListRecFile(std::string_view file, int file_kind, int maximum, NameList& list);

// The font in which a list shows a plot font or a CAD text table.
std::string RecallListFont(std::string_view name);

// The prefix with the first free number behind it.
int GetDefNameItem(std::string_view prefix, int list_kind, std::string& next);

}  // namespace qt7
