// The table of passwords and access levels as the editor holds it, with the layout of its pages.
#pragma once
#include <string>
#include <vector>

#include "qt7/foundation/settings/access_table.h"
#include "qt7/gui/editor/texts.h"

namespace qt7::editor {

struct AccessRow {
  enum Kind : char { kPassword = 'T', kLevel = 'S', kYesNo = 'Y', kCaption = 'L', kEmpty = 'X' };
  static constexpr int kServiceOnly = -1;  // no button stands for it

  int page = 0, line = 0;
  int index = 0;  // of the password or the function
  char kind = kEmpty;
  std::string text;

  FieldText password;
  int level = 0;  // 0 nobody is asked, 1 operator, 2 programmer, 3 manager
  bool every_time = false;
};

class AccessModel {
 public:
  static constexpr int kPages = 7, kLines = 11;
  enum PageText { kHeadings = 10, kYes = 16, kNo };  // titles of the pages come first

  [[nodiscard]] std::string InitPwadmin(int language);  // empty, or what is wrong
  bool damaged() const { return damaged_; }

  [[nodiscard]] std::string collect();  // empty, or the message for a refused password
  [[nodiscard]] bool save() const { return WritePWfile(table_) == 0; }

  Lines page_texts;
  std::vector<AccessRow> rows;

 private:
  void fill(AccessRow& row) const;

  PWbin table_;
  bool damaged_ = false;
};

}  // namespace qt7::editor
