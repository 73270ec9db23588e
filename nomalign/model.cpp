#include "nomalign/model.h"

#include <algorithm>

#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"

namespace qt7::editor {
namespace {

const std::string kFolder = "/u/qt7/usr_data/321nom/";
constexpr std::string_view AxisLabels[] = {"+X", "+Y", "+Z", "-X", "-Y", "-Z"};

}  // namespace

std::string NominalModel::load_texts(int language) {
  const std::optional<Lines> read = read_language_file(language, "nomalign.txt");
  if (!read || read->lines.empty())
    return format_text("could not open language file /u/qt7/database/%cnomalign.txt",
                       letter_of(language));
  txt_.lines.assign(read->lines.begin() + 1, read->lines.end());
  for (std::string& line : txt_.lines) line.erase(0, 3);
  return load_messages(language) ? "" : "unable to open misc files";
}

std::vector<std::string> NominalModel::files() {
  std::vector<std::string> names = list_directory(kFolder);
  std::erase_if(names, [](const std::string& name) {
    return name != upper(name) || file_size(kFolder + name) <= 0;
  });
  return names;
}

std::string NominalModel::check_name() {
  name = upper(StripTrailing(StripLeading(name)));
  return name.find('/') == name.npos ? "" : text(kPlainNameOnly);
}

bool NominalModel::can_be_read() const {
  return !name.empty() && name != read_name_ && file_exists(kFolder + name);
}

std::vector<std::string> NominalModel::values() const {
  std::vector<std::string> all(items.begin(), items.end());
  for (const auto& group : rows)
    for (const Row& row : group) all.insert(all.end(), row.begin(), row.end());
  return all;
}

bool NominalModel::load_loses_values() {
  return check_name().empty() && can_be_read() && values() != kept_values_;
}

std::string NominalModel::load() {
  if (std::string fault = check_name(); !fault.empty()) return fault;
  if (!can_be_read()) return {};
  forget_explanation();
  if (const int error = LocReadNom321(kFolder + name, data_)) return explained_error(error);
  read_name_ = name;
  fill_fields();
  return {};
}

void NominalModel::fill_fields() {
  items = data_.items;
  for (int group = 0; group < kNominalGroups; ++group)
    for (int row = 0; row < kRowsShown[group]; ++row)
      rows[group][row] = data_.groups[group][row].fields;
  kept_values_ = values();
}

int NominalModel::WriteFields() {
  for (int item = kUnitItem; item < kNominalItems; ++item)
    if (const int error = LocSPut321Data(data_, item, items[item])) return error;
  for (int group = 0; group < kNominalGroups; ++group)
    for (int row = 0; row < kRowsShown[group]; ++row)
      for (int field = 0; field < kNominalFields; ++field)
        if (const int error =
                LocSPut321Feat(data_, nominal_address(group, field, row), rows[group][row][field]))
          return error;
  return 0;
}

std::string NominalModel::save() {
  if (std::string fault = check_name(); !fault.empty()) return fault;
  if (name.empty()) return text(kNoName);
  if (name != read_name_ && file_exists(kFolder + name)) return text(kNotRead) + '\n' + name;
  forget_explanation();
  int error = WriteFields();
  if (error == 0) error = LocWriteNom321(kFolder + name, data_);
  if (error) return explained_error(error);
  data_ = {};
  name = read_name_ = "";
  fill_fields();
  return {};
}

int NominalModel::hidden_rows() const {
  int hidden = 0;
  for (int group = 0; group < kNominalGroups; ++group)
    hidden += std::ssize(data_.groups[group]) - kRowsShown[group];
  return hidden;
}

void NominalModel::next_unit() {
  items[kUnitItem] = text(kUnitWords + (items[kUnitItem] == text(kUnitWords)));
}

void NominalModel::next_axis(int group) {
  std::string& axis = items[kAxisItem + group];
  const auto* shown = std::ranges::find(AxisLabels, axis);
  axis = shown >= std::end(AxisLabels) - 1 ? AxisLabels[0] : shown[1];
}

std::string NominalModel::printout() const {
  const auto column = [](const std::string& value, int width) {
    return format_text("%-*.*s", width, width, value.c_str());
  };
  std::string out = text(kHeading) + "\n\n\n";
  for (int n = 0; n < kAxisItem; ++n) out += column(text(kFileCaption + n), 20);
  out += "\n\n" + column(name, 20);
  for (int item = kUnitItem; item < kAxisItem; ++item) out += column(items[item], 20);
  out += "\n\n\n";
  for (int field = 0; field < kNominalFields; ++field)
    out += column(text(kColumnCaptions + field), 11);
  out += '\n';
  for (int group = 0; group < kNominalGroups; ++group) {
    out += (group ? "\n\n" : "\n") + text(kGroupCaptions + group) + ": " +
           items[kAxisItem + group] + "\n\n";
    for (int row = 0; row < kRowsShown[group]; ++row) {
      for (const std::string& field : rows[group][row]) out += column(field, 11);
      out += '\n';
    }
  }
  return out + '\n';
}

}  // namespace qt7::editor
