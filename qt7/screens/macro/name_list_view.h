// A list of names with a field that tells about the chosen one: its values, its font or its colour.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"
#include "qt7/screens/lists/name_lists.h"

namespace qt7 {

int list_recall_types(std::string_view types, NameList& list);  // all of them, however many
// The same for the recall screen: lists of features keep their groups, which its locators find.
int ListKeyRecall(std::string_view types, NameList& list);

class NameListView {
 public:
  NameListView() = default;
  NameListView(Widget list, Widget data, bool narrow);

  Widget list() const { return list_; }
  // kind: of the list, for what is told. The same names keep their selection.
  void fill(const NameList&, int kind);
  bool empty() const { return names_.empty(); }
  std::size_t place_of(std::string_view name) const;  // 0 when it isn't there
  const std::string& choose(std::size_t place);       // without the list's callbacks
  void tell_about(std::string_view name) const;
  std::vector<std::string> chosen() const;

 private:
  Widget list_ = nullptr, data_ = nullptr;
  bool narrow_ = false;
  int kind_ = 0;
  std::vector<std::string> names_;
};

}  // namespace qt7
