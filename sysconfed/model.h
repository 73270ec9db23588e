// The settings as the editor holds them: what is stored, and what stands in the fields.
#pragma once
#include <string>
#include <vector>

#include "qt7/foundation/settings/settings_file.h"
#include "qt7/gui/editor/texts.h"

namespace qt7::editor {

inline constexpr const char* kSettingsPath = "/u/qt7/sys_data/files/sysconfed.bin";

// Rows are the definitions, in the order in which they are shown.
class SettingsModel {
 public:
  static constexpr int kGroups = 7;

  [[nodiscard]] std::string InitSysconfed(int controller);  // empty, or what is wrong
  bool unreadable() const { return unreadable_; }           // so these are the defaults

  int rows() const { return static_cast<int>(file_.sysconfed.size()); }
  const SysConfDef& definition(int row) const { return file_.sysconfed[row]; }
  std::string label(int row) const { return lablines_[row]; }
  std::string title(int group) const { return headlines_[group - 1]; }
  std::string range(int row) const;
  std::vector<std::string> choices(int row) const;
  int choice(int row) const { return entry(row).whole(); }

  std::string& text(int row) { return fields_[row].typed; }
  // Stores the field if it was changed. False when it can't be this setting's value.
  [[nodiscard]] bool take(int row);
  std::string refusal(int row) const;  // why the text of a field isn't taken
  // A language brings other labels, and a unit other texts of lengths.
  void choose(int row, int choice);

  // Takes all fields. Empty, or the message for the first that is refused.
  [[nodiscard]] std::string GetWidgetValues();
  std::string printout() const;
  // Empty: none is needed.
  std::string unit_warning() const;
  std::string radians_warning() const;
  [[nodiscard]] bool save();

 private:
  SysConfEntry& entry(int row) { return file_.conf[file_.FindEntry(row)]; }
  const SysConfEntry& entry(int row) const { return file_.conf[file_.FindEntry(row)]; }
  bool load_texts(int language);
  double shown_per_stored(int row) const;
  std::string unit(int row) const;
  void show(int row);
  bool store(int row);
  bool install_logo();

  int controller_ = 0;
  bool unreadable_ = false;
  int stored_unit_ = 0;
  SettingsFile file_;
  std::vector<FieldText> fields_;
  Lines headlines_, lablines_;
  std::string new_logo_;
};

}  // namespace qt7::editor
