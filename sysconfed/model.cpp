#include "sysconfed/model.h"

#include <algorithm>
#include <array>
#include <initializer_list>

#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/gui/editor/printing.h"
#include "qt7/plot/printers/printer_files.h"

namespace qt7::editor {
namespace {

constexpr int kMostChoices = 10;
const std::string kIcons = "/u/qt7/def_data/icon/", kLogo = "LOGO.ICN";
const std::string kColours = "/u/qt7/def_data/misc/", kPrinterFiles = "/u/qt7/def_data/printers/";

bool is_sound(const SysConfDef& definition, int items) {
  const int32_t choices = value_at<int32_t>(definition.maximum);
  return definition.item >= 0 && definition.item < items && definition.group >= 1 &&
         definition.group <= SettingsModel::kGroups && definition.page >= 1 &&
         (definition.type != 's' || (choices >= 1 && choices <= kMostChoices));
}

bool is_file_of(std::initializer_list<std::string_view> folders, const std::string& name) {
  return !name.empty() && name.find('/') == name.npos && name[0] != '.' &&
         std::ranges::any_of(folders, [&](std::string_view folder) {
           return file_size(std::string(folder) + name) > 0;
         });
}

// The first words of a file that describes screens or papers.
bool is_listed(std::string_view file, std::string_view name) {
  const auto lines = OPENDATAFILE("sysconfed", file);
  return lines && std::ranges::any_of(*lines, [&](const std::string& line) {
           const auto words = split_words(line);
           return !words.empty() && words[0] == name;
         });
}

// Whether what the text names is there.
bool is_there(int item, const std::string& text) {
  switch (item) {
    case setting::kLogoIcon:
      return text.empty() || is_file_of({kIcons}, text);
    case setting::kColourFile:
      return is_file_of({"/u/qt7/usr_data/misc/", kColours}, text);
    case setting::kScreenType:
      return is_listed("SCREEN", text);
    case setting::kPaper:
    case setting::of_printer(setting::kPaper, 1):
    case setting::of_printer(setting::kPaper, 2):
      return is_listed("PAPER", text);
    default:
      return true;
  }
}

bool has_texts(int language) {
  return std::ranges::all_of(std::array{"head.data", "sysconfed.data", "misc.txt"},
                             [&](const char* name) { return has_language_file(language, name); });
}

}  // namespace

std::string SettingsModel::InitSysconfed(int controller) {
  controller_ = controller;
  if (file_.InitSysconfed(controller) < 0 || rows() <= setting::kInch)
    return "unable to read /u/qt7/database/sysconfed.data";
  // An older installation has fewer settings, but whole ones.
  const int64_t size = file_size(kSettingsPath);
  unreadable_ = size >= 0 && (!file_.ReadSysConfigFile(controller) || size == 0 ||
                              size % std::ssize(SysConfEntry().bytes) != 0);
  stored_unit_ = file_.conf[setting::kInch].whole();
  if (!has_texts(file_.conf[setting::kLanguage].whole())) file_.conf[setting::kLanguage].set(0);
  const int language = file_.conf[setting::kLanguage].whole();
  if (!load_texts(language)) return "unable to open text files";
  if (!load_messages(language)) return "unable to open misc files";
  for (int row = 0; row < rows(); ++row)
    if (!is_sound(definition(row), rows()))
      return message(kFaultyDefinition, format_text("sysconfed.data, %d: ", row + 1) + label(row));
  fields_.resize(rows());
  for (int row = 0; row < rows(); ++row) show(row);
  return {};
}

bool SettingsModel::load_texts(int language) {
  const std::string letter(1, letter_of(has_language_file(language, "head.data") ? language : 0));
  const auto titles = read_lines(letter + "head.data"),
             labels = read_lines(letter + "sysconfed.data");
  if (!titles || !labels) return false;
  headlines_ = *titles;
  lablines_ = *labels;
  return true;
}

double SettingsModel::shown_per_stored(int row) const {
  return definition(row).is_length && file_.conf[setting::kInch].whole() ? 1 / kMmPerInch : 1;
}

std::string SettingsModel::unit(int row) const {
  if (!definition(row).is_length) return {};
  return shown_per_stored(row) == 1 ? " mm" : " inch";
}

void SettingsModel::show(int row) {
  const char type = definition(row).type;
  if (type == 'i') fields_[row].show(std::to_string(entry(row).whole()));
  if (type == 'r')
    fields_[row].show(format_text("%.5lf", entry(row).real() * shown_per_stored(row)));
  if (type == 't') fields_[row].show(std::string(entry(row).text()));
}

std::string SettingsModel::range(int row) const {
  const SysConfDef& d = definition(row);
  if (d.type == 'i')
    return format_text("[%d, %d]", value_at<int32_t>(d.minimum), value_at<int32_t>(d.maximum));
  if (d.type != 'r') return {};
  const double scale = shown_per_stored(row);
  return format_text("[%.5lf, %.5lf]", value_at<double>(d.minimum) * scale,
                     value_at<double>(d.maximum) * scale) +
         unit(row);
}

std::vector<std::string> SettingsModel::choices(int row) const {
  const SysConfDef& d = definition(row);
  std::vector<std::string> words;
  for (int n = 0; d.type == 's' && n < value_at<int32_t>(d.maximum); ++n)
    words.push_back(d.item == setting::kLanguage && !has_texts(n)
                        ? ""
                        : GetSwitchANY(value_at<int32_t>(d.minimum) + n));
  return words;
}

bool SettingsModel::store(int row) {
  const std::string& text = fields_[row].typed;
  const SysConfDef& d = definition(row);
  if (d.type == 'i') {
    const auto value = whole_value(text);
    return value && (entry(row).set(*value), true);
  }
  if (d.type == 'r') {
    const auto value = real_value(text);
    return value && (entry(row).set(*value * (shown_per_stored(row) == 1 ? 1 : kMmPerInch)), true);
  }
  if (!is_there(d.item, text)) return false;
  if (d.item == setting::kLogoIcon) new_logo_ = text;
  entry(row).set(std::string_view(text));
  return true;
}

bool SettingsModel::take(int row) {
  if (!fields_[row].edited()) return true;
  const SysConfEntry before = entry(row);
  if (!store(row) || file_.check_value(row)) {
    entry(row) = before;
    return false;
  }
  fields_[row].shown = fields_[row].typed;
  return true;
}

void SettingsModel::choose(int row, int choice) {
  const int item = definition(row).item;
  if (item == setting::kLanguage && !has_texts(choice)) choice = 0;
  const bool new_unit = item == setting::kInch && (choice != 0) != (this->choice(row) != 0);
  const auto is_length = [&](int other) {
    return definition(other).type == 'r' && definition(other).is_length;
  };
  for (int other = 0; new_unit && other < rows(); ++other)
    if (is_length(other)) (void)take(other);  // it was typed in the old unit; a faulty one goes
  entry(row).set(choice);
  for (int other = 0; new_unit && other < rows(); ++other)
    if (is_length(other)) show(other);
  if (item == setting::kLanguage && load_texts(choice)) load_messages(choice);
}

std::string SettingsModel::GetWidgetValues() {
  for (int row = 0; row < rows(); ++row) {
    // A long text that came from elsewhere may stay.
    if (take(row) && (definition(row).type == 't' || !file_.check_value(row))) continue;
    return refusal(row);
  }
  return {};
}

std::string SettingsModel::refusal(int row) const {
  const std::string& text = fields_[row].typed;
  const auto not_listed = [&](const std::string& file) {
    return label(row) + ": " + text + '\n' + message(kNotListed, kPrinterFiles + file);
  };
  switch (definition(row).item) {
    case setting::kLogoIcon:
      return message(kNoSuchLogo, kIcons + text);
    case setting::kColourFile:
      return message(kNoSuchColours, kColours + text);
    case setting::kScreenType:
      return not_listed("SCREEN");
    case setting::kPaper:
    case setting::of_printer(setting::kPaper, 1):
    case setting::of_printer(setting::kPaper, 2):
      return not_listed("PAPER");
    default:
      return message(kNotAllowed, label(row));
  }
}

std::string SettingsModel::printout() const {
  std::string text = dated_heading("System Configuration");
  for (int row = 0; row < rows(); ++row) {
    const SysConfEntry& value = entry(row);
    const char type = definition(row).type;
    if (std::string_view("irst").find(type) == std::string_view::npos) continue;
    text += format_text("%3d.  %-45.45s = ", row + 1, label(row).c_str());
    if (type == 'i') text += format_text("%10d\n", value.whole());
    if (type == 'r')
      text += format_text("%10.6lf", value.real() * shown_per_stored(row)) + unit(row) + '\n';
    if (type == 's') text += format_text("%10.10s\n", choices(row).at(value.whole()).c_str());
    if (type == 't') text += '"' + std::string(value.text()) + "\"\n";
  }
  return text;
}

std::string SettingsModel::unit_warning() const {
  return file_.conf[setting::kInch].whole() == stored_unit_ ? "" : message(kNewUnit);
}

std::string SettingsModel::radians_warning() const {
  const auto is_radians = [&](int item) { return item < rows() && file_.conf[item].whole() == 0; };
  const bool angles = is_radians(setting::kAngleFormat),
             table = is_radians(setting::kTableAngleFormat);
  if (!angles && !table) return {};
  return std::string("WARNING: RADIANS are the default ANGLE UNITS") +
         (!table    ? "\nfor the starting angles, etc."
          : !angles ? "\nfor the Rotary Table"
                    : "");
}

// A picture may have a finer twin, which would be shown in its place.
bool SettingsModel::install_logo() {
  if (new_logo_.empty() || new_logo_ == kLogo) return true;
  const std::string fine = kIcons + "fine/";
  return copy_file(kIcons + kLogo, kIcons + new_logo_) == 0 &&
         (file_exists(fine + new_logo_) ? copy_file(fine + kLogo, fine + new_logo_)
                                        : remove_file(fine + kLogo)) == 0;
}

bool SettingsModel::save() { return install_logo() && file_.WriteSysConfigFile(controller_); }

}  // namespace qt7::editor
