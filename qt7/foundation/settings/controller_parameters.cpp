#include "qt7/foundation/settings/controller_parameters.h"

#include <cstdio>
#include <cstring>

#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

constexpr int kBrandKind = 3;
constexpr const char* kParameterText = "/u/qt7/sys_data/files/syspar.asc";
constexpr std::size_t kLongestLabel = 159;

std::string_view without_line_end(std::string_view line) {
  return line.substr(0, line.find_first_of("\r\n"));
}

std::vector<std::string> read_labels(char letter) {
  std::string text;
  std::vector<std::string> labels;
  for (const char tried : {letter, 'e'})
    if (read_file(format_text("/u/qt7/database/%cctlparmed.data", tried), text) == 0) break;
  for (const std::string_view line : split_lines(text))
    labels.emplace_back(without_line_end(line).substr(0, kLongestLabel));
  return labels;
}

bool has_line(const CtlParamDef& definition) {
  return definition.type == 'D' || definition.type == 'I' || definition.type == 'H';
}

int write_whole(const char* path, std::string_view bytes) {
  if (replace_file(path, bytes) == 0) return 1;
  std::fprintf(stderr, "unable to write %s\n", path);
  return 0;
}

}  // namespace

std::string ControllerParameters::load(int kind, char language_letter) {
  *this = {};
  kind_ = kind;
  labels_ = read_labels(kind == kBrandKind ? 'e' : language_letter);
  std::string bytes;
  if (read_file(kParameterDefinitions, bytes))
    return format_text("unable to read %s", kParameterDefinitions);
  const auto read = whole_records<CtlParamDef>(bytes);
  for (const CtlParamDef& definition : read) {
    const bool slot_fits = definition.slot >= 0 && definition.slot < std::ssize(read);
    const bool choices_fit =
        definition.type != 'T' ||
        (definition.choices >= 0 && definition.choices <= std::ssize(definition.choice));
    if (!slot_fits || !choices_fit)
      return format_text("%s: definition %d (%s) has %s %d", kParameterDefinitions,
                         static_cast<int>(&definition - read.data()), label_of(definition).c_str(),
                         slot_fits ? "the number of choices" : "the slot",
                         slot_fits ? definition.choices : definition.slot);
  }
  definitions = read;
  slots.resize(read.size());
  return {};
}

std::string ControllerParameters::label_of(const CtlParamDef& definition) const {
  const bool known = definition.label >= 0 && definition.label < std::ssize(labels_);
  return known ? labels_[definition.label] : "---";
}

int ControllerParameters::ReadSysParamFile() {
  slots.assign(definitions.size(), {});
  displines = 0;
  const char* path = kind_ == kBrandKind ? kBrandConstants : kParameterWords;
  std::string bytes;
  const bool read = read_file(path, bytes) == 0;
  if (!read) {
    if (file_exists(path)) std::fprintf(stderr, "unable to read %s\n", path);
  } else if (kind_ == kBrandKind) {
    read_constants(bytes);
  } else {
    const auto words = whole_records<int32_t>(bytes);
    for (std::size_t n = 0; n < words.size() && n < slots.size(); ++n) slots[n].whole = words[n];
    displines = static_cast<int>(definitions.size());
  }
  FillParam();
  return read;
}

void ControllerParameters::read_constants(const std::string& text) {
  const auto lines = split_lines(text);
  auto line = lines.begin();
  for (const CtlParamDef& definition : definitions) {
    if (!has_line(definition) || line == lines.end()) continue;
    ParameterSlot& slot = slots[definition.slot];
    const std::string_view value = without_line_end(*line++).substr(0, slot.text.capacity());
    if (definition.type == 'D') slot.real = leading_number(value);
    if (definition.type == 'I') slot.whole = leading_integer(value);
    if (definition.type == 'H') slot.text = value;
    displines += definition.type != 'H';
  }
}

void ControllerParameters::FillParam() {
  for (CtlParamDef& definition : definitions) {
    ParameterSlot& slot = slots[definition.slot];
    if (definition.type == 'A') slot = {};
    std::memset(definition.value, 0, sizeof definition.value);
    if (definition.type == 'D')
      std::memcpy(definition.value, &slot.real, sizeof slot.real);
    else
      std::memcpy(definition.value, &slot.whole, sizeof slot.whole);
  }
}

std::string ControllerParameters::constants_text() const {
  std::string text;
  for (const CtlParamDef& definition : definitions) {
    const ParameterSlot& slot = slots[definition.slot];
    if (definition.type == 'D') text += format_text("%.14E\n", slot.real);
    if (definition.type == 'I') text += format_text("%d\n", slot.whole);
    if (definition.type == 'H') text += slot.text.str() + "\n";
  }
  return text;
}

int ControllerParameters::WriteSysParamFile() const {
  if (kind_ < 1 || kind_ > kBrandKind) return 1;
  if (definitions.empty()) return 0;
  if (kind_ == kBrandKind) return write_whole(kBrandConstants, constants_text());
  std::vector<int32_t> words;
  for (const ParameterSlot& slot : slots) words.push_back(slot.whole);
  for (const CtlParamDef& definition : definitions)
    if (definition.type == 'A') words[definition.slot] = 0;
  std::string text;
  for (const int32_t word : words) text += format_text("%d\n", word);
  const std::string_view bytes(reinterpret_cast<char*>(words.data()),
                               words.size() * sizeof words[0]);
  return write_whole(kParameterWords, bytes) && write_whole(kParameterText, text);
}

}  // namespace qt7
