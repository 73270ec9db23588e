#include "iges/library/reader.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>

#include "iges/library/layouts.h"
#include "iges/library/records.h"
#include "iges/library/tokenizer.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::iges {
namespace {

// A list may end before its last parameters, but no count makes us add more than these.
constexpr std::size_t kMostLeftOut = 1000;

bool is_first_of_section(std::string_view record, char letter) {
  return record.size() == kRecordColumns && record[kDataColumns] == letter && record.back() == '1';
}

// Some old senders still set them. Elsewhere that bit belongs to the signs of a text, such as the
// degree's, but never to the letter and number behind a record.
bool has_parity_bits(std::string_view bytes) {
  const std::string_view number = bytes.substr(std::min<std::size_t>(kDataColumns, bytes.size()),
                                               kRecordColumns - kDataColumns);
  return std::ranges::any_of(number, [](char c) { return (c & 0x80) != 0; });
}

bool is_blank(std::string_view columns) {
  return columns.find_first_not_of(' ') == std::string_view::npos;
}

std::string_view field(std::string_view record, std::size_t number) {
  return record.substr(number * kFieldColumns, kFieldColumns);
}

IgesDeField get_dfld(std::string_view columns) {
  return is_blank(columns) ? IgesDeField() : IgesDeField(leading_integer(columns));
}

template <typename Kind>
Kind next(Tokenizer& tokens) {
  Kind parameter;
  tokens.get(parameter);
  return parameter;
}

IgesVari next(Tokenizer& tokens, Slot slot) {
  switch (slot) {
    case Slot::kCoordinate:
    case Slot::kCoefficient:
    case Slot::kPlacingCoefficient:
      return next<IgesReal>(tokens);
    case Slot::kText:
      return next<IgesText>(tokens);
    case Slot::kSelfTyped:
      return tokens.getunkn();
    default:
      return next<IgesInt>(tokens);
  }
}

bool get_pointer_list(Tokenizer& tokens, std::size_t most, std::vector<IgesInt>& list) {
  const int32_t count = next<IgesInt>(tokens).value;
  if (count < 0 || static_cast<std::size_t>(count) > most) return false;
  list.resize(static_cast<std::size_t>(count));
  for (IgesInt& pointer : list) tokens.get(pointer);
  return true;
}

// The slant follows the font code.
void default_font_and_slant(IgesEntity& entity, std::size_t font_at) {
  auto& font = std::get<IgesInt>(entity.params[font_at]);
  auto& slant = std::get<IgesReal>(entity.params[font_at + 1]);
  if (font.flag == kEmpty) font.value = 1;
  if (slant.flag == kEmpty) slant.value = std::numbers::pi / 2;
}

void apply_defaults(IgesEntity& entity) {
  if (entity.type == kGeneralNote) {
    for (std::size_t at = 1; at < entity.params.size(); at += kNoteFields)
      default_font_and_slant(entity, at + kNoteFont);
  } else if (entity.type == kTextTemplate) {
    default_font_and_slant(entity, 2);
  } else if (entity.type == kView) {
    double& scale = std::get<IgesReal>(entity.params[1]).value;
    if (scale <= 0) scale = 1;
  }
}

}  // namespace

int IgesReader::openiges(const std::string& name) {
  *this = IgesReader();
  name_ = name;
  if (read_file(name_, bytes_) != 0) {
    if (name.find('.') != std::string::npos) return kCannotOpen;
    name_ += ".igs";
    if (read_file(name_, bytes_) != 0) return kCannotOpen;
  }
  if (has_parity_bits(bytes_))
    for (char& c : bytes_) c &= 0x7f;

  if (!is_first_of_section(readiges(0), 'S')) return kNoStartSection;
  rlen_ = std::min(bytes_.find_first_not_of("\r\n", kRecordColumns), bytes_.size());
  if (const int error = read_terminate_section()) return error;
  if (const int error = getglobal()) return error;
  find_parameter_lists();
  return last_de();
}

std::string_view IgesReader::readiges(int64_t index) const {
  return std::string_view(bytes_).substr(static_cast<std::size_t>(index) * rlen_, kRecordColumns);
}

int IgesReader::read_terminate_section() {
  const auto last = static_cast<int64_t>(bytes_.size() / rlen_) - 1;
  const std::string_view record = readiges(last);
  if (!is_first_of_section(record, 'T')) return kNoTerminateSection;

  const auto count = [&](std::size_t n) { return leading_integer(field(record, n).substr(1)); };
  const SectionSizes sizes{count(0), count(1), count(2), count(3)};
  const auto [s, g, d, p] = sizes;
  if (s < 1 || g < 1 || d < 0 || d % 2 != 0 || p < 0 || int64_t{s} + g + d + p != last)
    return refuse_line(last, "the counts of the Terminate Section don't fit the file");
  sizes_ = sizes;
  return 0;
}

int IgesReader::getglobal() {
  std::string text;
  for (int64_t index = sizes_.term_s; index <= de_off(); ++index)
    text += readiges(index).substr(0, kDataColumns);

  Tokenizer tokens(text, {});
  tokens.get_delimiters(global_.glbl01, global_.glbl02);
  each_parameter(global_, [&](int number, auto& parameter) {
    if (number > 2) tokens.get(parameter);
  });
  if (tokens.fault().empty()) return 0;
  const std::size_t place = std::min(tokens.position(), text.size() - 1);
  return refuse_line(sizes_.term_s + static_cast<int64_t>(place / kDataColumns), tokens.fault());
}

// Files are careless with their line counts and back pointers. What tells where a list ends at the
// latest is the beginning of the next one.
void IgesReader::find_parameter_lists() {
  const auto records = static_cast<std::size_t>(sizes_.term_p);
  std::vector<bool> begins_list(records + 1);
  for (int32_t de = 1; de <= last_de(); de += 2) {
    const int32_t pd = leading_integer(field(readiges(de_off() + de), 1));
    if (type_of(de) != kNull && pd >= 1 && pd <= sizes_.term_p)
      begins_list[static_cast<std::size_t>(pd)] = true;
  }
  list_end_.resize(records + 1);
  std::size_t end = records + 1;
  for (std::size_t pd = records; pd > 0; --pd) {
    list_end_[pd] = end;
    if (begins_list[pd]) end = pd;
  }
  parameters_.reserve(records * kParameterColumns);
  for (int64_t pd = 1; pd <= sizes_.term_p; ++pd)
    parameters_ += readiges(de_off() + sizes_.term_d + pd).substr(0, kParameterColumns);
}

std::string_view IgesReader::parameter_text(int32_t pd) const {
  const auto first = static_cast<std::size_t>(pd);
  return std::string_view(parameters_)
      .substr((first - 1) * kParameterColumns, (list_end_[first] - first) * kParameterColumns);
}

int32_t IgesReader::type_of(int32_t de) const {
  return holds_entry(de) ? leading_integer(field(readiges(de_off() + (de | 1)), 0)) : kNull;
}

int IgesReader::get_de(int32_t de, IgesEntity& entity) {
  entity = IgesEntity();
  entity.de = de;
  if (!holds_entry(de)) return refuse(de, "there is no such directory entry");
  const std::string_view first = readiges(de_off() + (de | 1));
  const std::string_view second = readiges(de_off() + (de | 1) + 1);

  entity.type = type_of(de);
  entity.pd = leading_integer(field(first, 1));
  entity.structure = get_dfld(field(first, 2));
  entity.font = get_dfld(field(first, 3));
  entity.level = get_dfld(field(first, 4));
  entity.view = get_dfld(field(first, 5));
  entity.matrix = get_dfld(field(first, 6));
  entity.labeldisp = get_dfld(field(first, 7));
  const std::string_view status = field(first, 8);
  entity.blank = get_dfld(status.substr(0, 2));
  entity.subord = get_dfld(status.substr(2, 2));
  entity.use = get_dfld(status.substr(4, 2));
  entity.hier = get_dfld(status.substr(6, 2));

  entity.weight = get_dfld(field(second, 1));
  entity.color = get_dfld(field(second, 2));
  entity.pdcount = leading_integer(field(second, 3));
  entity.form = get_dfld(field(second, 4));
  if (!is_blank(field(second, 7))) entity.label = field(second, 7);
  entity.subscript = get_dfld(field(second, 8));
  return 0;
}

int IgesReader::getent(int32_t de, IgesEntity& entity) {
  if (const int error = get_de(de, entity)) return error;
  if (layout_of(entity.type, entity.form.value).empty()) return 0;
  if (entity.type == kAttributeInstance)
    if (const int error = get_attributes(entity)) return error;
  if (const int error = get_parameters(entity)) return error;
  apply_defaults(entity);
  return 0;
}

// The rows of an instance are shaped by the definition that its structure field points to.
int IgesReader::get_attributes(IgesEntity& instance) {
  const int32_t de = std::abs(instance.structure.value);
  IgesEntity definition;
  if (type_of(de) != kAttributeDefinition)
    return refuse(instance.de, "the attribute table has no definition");
  if (const int error = getent(de, definition)) return error;

  const int32_t form = definition.form.value;
  const std::size_t parameters_a_value =
      form == 1 || form == 2 ? static_cast<std::size_t>(form) : 0;
  for (std::size_t at = 3; at < definition.params.size();) {
    const Attribute attribute{definition.integer(at + 1), definition.integer(at + 2)};
    if (attribute.count < 0) return refuse(de, "a count is negative");
    if (attribute.count > 0) instance.attributes.push_back(attribute);
    at += 3 + parameters_a_value * static_cast<std::size_t>(attribute.count);
  }
  return 0;
}

int IgesReader::get_parameters(IgesEntity& entity) {
  if (entity.pd < 1 || entity.pd > sizes_.term_p)
    return refuse(entity.de, format_text("there is no parameter record %d", entity.pd));
  const std::string_view text = parameter_text(entity.pd);
  Tokenizer tokens(text, global_.delimiters());
  next<IgesInt>(tokens);  // the type once more

  int64_t stray_pointer = 0;
  const auto read = [&](Slot slot, std::size_t index) {
    entity.params.push_back(next(tokens, slot));
    if (slot == Slot::kPointer || (slot == Slot::kNegatedPointer && entity.integer(index) < 0)) {
      const int64_t pointer = std::abs(int64_t{entity.integer(index)});
      if (pointer != 0 && !holds_entry(pointer)) stray_pointer = entity.integer(index);
    }
    return tokens.fault().empty();
  };
  const std::size_t most = text.size() + kMostLeftOut;
  const bool counts_fit = walk_layout(entity, most, read) &&
                          get_pointer_list(tokens, most, entity.assoc) &&
                          get_pointer_list(tokens, most, entity.prop);
  tokens.skip_to_record_delimiter();
  for (const auto* list : {&entity.assoc, &entity.prop})
    for (const IgesInt& pointer : *list)
      if (pointer.value != 0 && !holds_entry(std::abs(int64_t{pointer.value})))
        stray_pointer = pointer.value;

  if (!tokens.fault().empty()) return refuse(entity.de, tokens.fault());
  if (!counts_fit) return refuse(entity.de, "a count is negative or too large");
  if (stray_pointer != 0)
    return refuse(entity.de, "there is no directory entry " + std::to_string(stray_pointer));
  return 0;
}

int IgesReader::refuse(int32_t de, const std::string& fault) {
  problem_ = "DE " + std::to_string(de) + ": " + fault;
  return kDamaged;
}

int IgesReader::refuse_line(int64_t index, const std::string& fault) {
  problem_ = "Line " + std::to_string(index + 1) + ": " + fault;
  return kDamaged;
}

}  // namespace qt7::iges
