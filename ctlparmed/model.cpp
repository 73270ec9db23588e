#include "ctlparmed/model.h"

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/editor/printing.h"

namespace qt7::editor {

std::string ParametersModel::InitCtlparmed(int controller, int language) {
  controller_ = controller;
  if (controller == kBrandController) language = 0;
  if (!load_messages(language)) return "unable to open misc files";
  if (std::string fault = file_.load(controller, letter_of(language)); !fault.empty()) return fault;
  // Saving would turn what a file lacks into gains and limits of 0.
  const bool is_cut = controller != kBrandController &&
                      file_size(path()) < int64_t{kFirstTableWord * sizeof(int32_t)};
  unreadable_ = (!file_.ReadSysParamFile() || is_cut) && file_exists(path());
  fits_ = controller != kBrandController || constants_fit();
  fields_.resize(rows());
  for (int row = 0; row < rows(); ++row)
    fields_[row].show(type(row) == 'D' ? format_text("%lf", slot(row).real)
                                       : std::to_string(slot(row).whole));
  return {};
}

const char* ParametersModel::path() const {
  return controller_ == kBrandController ? kBrandConstants : kParameterWords;
}

bool ParametersModel::constants_fit() const {
  std::string text;
  if (read_file(kBrandConstants, text)) return false;
  const auto lines = split_lines(text);
  auto line = lines.begin();
  for (int row = 0; row < rows(); ++row) {
    if (std::string_view("DIH").find(type(row)) == std::string_view::npos) continue;
    if (line == lines.end()) return false;
    const std::string_view value = line->substr(0, line->find('\r'));
    ++line;
    if (value.size() > ParameterSlot().text.capacity() ||
        (type(row) == 'D' && !real_value(value)) || (type(row) == 'I' && !whole_value(value)))
      return false;
  }
  return line == lines.end();
}

std::vector<std::string> ParametersModel::choices(int row) const {
  const CtlParamDef& definition = file_.definitions[row];
  std::vector<std::string> texts;
  for (int n = 0; definition.type == 'T' && n < definition.choices; ++n)
    texts.push_back(definition.choice[n].str());
  return texts;
}

bool ParametersModel::take(int row) {
  if (!fields_[row].edited()) return true;
  if (type(row) == 'I') {
    const auto value = whole_value(text(row));
    if (!value) return false;
    slot(row).whole = *value;
  } else if (type(row) == 'D') {
    const auto value = real_value(text(row));
    if (!value) return false;
    slot(row).real = *value;
  }
  fields_[row].shown = text(row);
  return true;
}

std::string ParametersModel::collect() {
  for (int row = 0; row < rows(); ++row)
    if (!take(row)) return message(kNotAllowed, label(row));
  return {};
}

std::string ParametersModel::printout() {
  std::string text = dated_heading("Machine Parameters");
  for (int row = 0; row < rows(); ++row) {
    const int32_t whole = slot(row).whole;
    const std::vector<std::string> words = choices(row);
    std::string value;
    if (type(row) == 'A') value = format_text("%10c", '0');
    if (type(row) == 'D') value = format_text("%10.6lf", slot(row).real);
    if (type(row) == 'I') value = format_text("%10d        %10X", whole, whole);
    if (type(row) == 'T')
      value = whole >= 0 && whole < std::ssize(words) ? format_text("%10.10s", words[whole].c_str())
                                                      : format_text("%10d", whole);
    if (!value.empty())
      text += format_text("%3d.  %-40.40s = %s\n", row + 1, label(row).c_str(), value.c_str());
  }
  return text;
}

}  // namespace qt7::editor
