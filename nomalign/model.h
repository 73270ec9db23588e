// A nominal file as the editor holds it. Only the first rows of each group have fields; the others
// are kept.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "qt7/geometry/alignment/nominal_points.h"
#include "qt7/gui/editor/texts.h"

namespace qt7::editor {

// Lines of "nomalign.txt", after its first.
enum NominalText {
  kFileCaption = 0,  // then those of unit, error and passes
  kColumnCaptions = 6,
  kUnitWords = 15,
  kHeading = 20,
  kNoName,
  kNotRead,
  kPlainNameOnly,
  kMoreRows,
  kGroupCaptions = 25,
  kWillBeSaved = 28,
  kWontBeSaved,
  kLeave,
  kAskPasswordAgain,
  kChooseFile,
  kReplaceTyped
};

class NominalModel {
 public:
  static constexpr int kRowsShown[kNominalGroups] = {3, 2, 1};
  using Row = std::array<std::string, kNominalFields>;

  [[nodiscard]] std::string load_texts(int language);  // empty, or what is wrong
  std::string text(int number) const { return txt_[number]; }
  static std::vector<std::string> files();

  // Both answer the message for the operator, empty when all is well. A name that is new keeps the
  // fields. Saving empties everything.
  [[nodiscard]] std::string load();
  [[nodiscard]] std::string save();
  // Whether load would replace values that were typed since. The name can be taken back instead.
  bool load_loses_values();
  void take_name_back() { name = read_name_; }
  std::string printout() const;
  int hidden_rows() const;

  void next_unit();
  void next_axis(int group);

  // The fields
  std::string name;
  std::array<std::string, kNominalItems> items;
  Row rows[kNominalGroups][3];

 private:
  std::string check_name();
  bool can_be_read() const;
  std::vector<std::string> values() const;
  int WriteFields();
  void fill_fields();

  Lines txt_;
  Nom321 data_;
  std::string read_name_;                            // the file that the data came from
  std::vector<std::string> kept_values_ = values();  // as they were read or saved
};

}  // namespace qt7::editor
