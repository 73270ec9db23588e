// The controller's parameters as the editor holds them.
#pragma once
#include <string>
#include <vector>

#include "qt7/foundation/settings/controller_parameters.h"
#include "qt7/gui/editor/texts.h"

namespace qt7::editor {

inline constexpr int kBrandController = 3;

// Rows are the definitions, hidden ones too.
class ParametersModel {
 public:
  [[nodiscard]] std::string InitCtlparmed(int controller, int language);  // empty, or what is wrong
  const char* path() const;
  bool unreadable() const { return unreadable_; }
  // The brand controller's constants have the lines that the definitions expect. Others would be
  // ruined by saving.
  bool fits() const { return fits_; }

  int rows() const { return static_cast<int>(file_.definitions.size()); }
  char type(int row) const { return file_.definitions[row].type; }
  std::string label(int row) const { return file_.label_of(file_.definitions[row]); }
  std::vector<std::string> choices(int row) const;
  int32_t& choice(int row) { return slot(row).whole; }
  std::string& text(int row) { return fields_[row].typed; }

  [[nodiscard]] std::string collect();  // empty, or the message for the first faulty field
  std::string printout();
  [[nodiscard]] bool save() const { return fits_ && file_.WriteSysParamFile(); }

 private:
  ParameterSlot& slot(int row) { return file_.slots[file_.definitions[row].slot]; }
  bool constants_fit() const;
  bool take(int row);

  int controller_ = 0;
  bool unreadable_ = false, fits_ = true;
  ControllerParameters file_;
  std::vector<FieldText> fields_;
};

}  // namespace qt7::editor
