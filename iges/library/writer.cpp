// Entities become records, and the records a file. Pointers are renumbered in renumbering.cpp.
#include "iges/library/writer.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "iges/library/layouts.h"
#include "iges/library/parameter_text.h"
#include "iges/library/records.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"

namespace qt7::iges {
namespace {

constexpr int32_t kMostRecords = 9'999'999;  // of a section: its numbers have seven columns
constexpr int32_t kSolid = 1, kDashed = 2, kLastPattern = 5;
constexpr int32_t kLogicallyDependent = 2;
constexpr int32_t kDraftingFont = 1003;

constexpr IgesDeField IgesEntity::*kFields[] = {
    &IgesEntity::structure, &IgesEntity::font,      &IgesEntity::level,  &IgesEntity::view,
    &IgesEntity::matrix,    &IgesEntity::labeldisp, &IgesEntity::blank,  &IgesEntity::subord,
    &IgesEntity::use,       &IgesEntity::hier,      &IgesEntity::weight, &IgesEntity::color,
    &IgesEntity::form,      &IgesEntity::subscript};

// Never wider than its columns, or all that follows would be read askew.
void put_right(std::string& out, std::string_view text, std::size_t columns, char filler = ' ') {
  text = text.substr(0, columns);
  out.append(columns - text.size(), filler);
  out += text;
}

void put_field(std::string& out, const IgesDeField& field) {
  put_right(out, field.blank ? "" : std::to_string(field.value), kFieldColumns);
}

void put_number(std::string& out, char letter, std::size_t number) {
  out += letter;
  put_right(out, std::to_string(number), kNumberColumns);
}

void end_record(std::string& out, char section, int32_t number) {
  put_number(out, section, static_cast<std::size_t>(number));
  out += '\n';
}

std::string spelt(const IgesInt& integer) {
  return integer.given() ? std::to_string(integer.value) : "";
}
std::string spelt(const IgesText& text) { return text.given() ? fmttext(text.value) : ""; }

// Each of the three percentages is on or off.
int32_t rgb2col(const IgesEntity& definition) {
  constexpr int32_t kColors[] = {1, 2, 3, 5, 4, 6, 7, 8};
  const auto on = [&](std::size_t part) { return definition.real(part) >= 50 ? 1 : 0; };
  return kColors[on(0) + 2 * on(1) + 4 * on(2)];
}

void make_upright(IgesVari& parameter) {
  constexpr double kUpright = std::numbers::pi / 2;
  auto* slant = std::get_if<IgesReal>(&parameter);
  if (slant && std::abs(slant->value - kUpright) < 0.0001) slant->value = kUpright;
}

// Some senders have control codes for drafting symbols. Only the first of a text is known to be
// one.
void replace_symbol_code(IgesVari& text_parameter, IgesVari& font) {
  auto* text = std::get_if<IgesText>(&text_parameter);
  const std::size_t at = text ? text->value.find_first_of("\3\20\36\177") : std::string::npos;
  if (at == std::string::npos) return;
  char& code = text->value[at];
  if (code == '\3') code = '+';
  if (code != '\36' && code != '\177') return;
  code = code == '\36' ? '`' : '~';
  font = IgesInt(kDraftingFont);
}

// What is changed in an entity on its way out.
void prepare(IgesEntity& entity) {
  constexpr std::size_t kNewNoteHead = 12, kNewNoteFields = 20, kNewNoteSlant = 12;
  auto& params = entity.params;
  entity.structure.value = std::min(entity.structure.value, 0);
  if (layout_of(entity.type, entity.form.value).empty()) {
    for (const auto field : kFields) (entity.*field).value = 0;
  } else if (entity.type == kGeneralNote) {
    for (std::size_t at = 1; at + kNoteFields <= params.size(); at += kNoteFields) {
      replace_symbol_code(params[at + kNoteText], params[at + kNoteFont]);
      make_upright(params[at + kNoteSlant]);
    }
  } else if (entity.type == kNewGeneralNote) {
    for (std::size_t at = kNewNoteHead + kNewNoteSlant; at < params.size(); at += kNewNoteFields)
      make_upright(params[at]);
    entity.font = kSolid;
  } else if (entity.type == kColorDefinition && entity.color.value == 0) {
    entity.color = rgb2col(entity);
  }
}

void take_from_environment(const char* name, IgesText& parameter) {
  if (const char* value = std::getenv(name)) parameter = std::string(value);
}

}  // namespace

IgesEntity dflt_de(int32_t type) {
  IgesEntity entity;
  entity.type = type;
  for (const auto field : kFields) entity.*field = 0;
  entity.color = entity.font = entity.weight = 1;
  return entity;
}

IgesWriter::IgesWriter(const IgesGlobal& source) : global_(source) {
  set_sysres(source.glbl19.value);
  set_sysmag(source.glbl11.value);
}

std::vector<IgesWriter::Override> IgesWriter::overrides_of_environment() {
  constexpr std::pair<const char*, IgesDeField IgesEntity::*> kVariables[] = {
      {"IGESDE04", &IgesEntity::font},   {"IGESDE05", &IgesEntity::level},
      {"IGESDE06", &IgesEntity::view},   {"IGESDE07", &IgesEntity::matrix},
      {"IGESDE12", &IgesEntity::weight}, {"IGESDE13", &IgesEntity::color}};
  std::vector<Override> overrides;
  for (const auto& [name, field] : kVariables)
    if (const char* value = std::getenv(name)) overrides.push_back({field, leading_integer(value)});
  return overrides;
}

void IgesWriter::set_sysres(double resolution) {
  constexpr double kSteps[] = {1e-1, 1e-2, 1e-3, 1e-4, 1e-5, 1e-6, 1e-7, 1e-8, 1e-9};
  const double* step = std::ranges::find_if(kSteps, [&](double s) { return resolution >= s; });
  sysres_ = step == std::end(kSteps) ? 6 : static_cast<int>(step - kSteps) + 1;
}

// Files leave the number out, or give their mantissa's bits.
void IgesWriter::set_sysmag(int digits) { sysmag_ = digits < 1 ? 6 : std::min(digits, 20); }

int IgesWriter::putent(IgesEntity entity) {
  prepare(entity);
  const int32_t de = de_records_ + 1;
  entity.pd = pd_records_ + 1;
  if (const int error = put_parameters(entity)) return error;
  entity.pdcount = pd_records_ + 1 - entity.pd;

  if (entity.type == kColorDefinition) standard_colors_[de] = entity.color.value;
  for (const Override& forced : overrides_) entity.*forced.field = forced.value;
  if (tidy_) make_tidy(entity);
  put_directory_entry(entity);
  return de;
}

int IgesWriter::put_parameters(const IgesEntity& entity) {
  PackedList list(kParameterColumns, global_.delimiters());
  list.add(std::to_string(entity.type));
  double largest = maxcoord_;
  const auto put = [&](Slot slot, std::size_t index) {
    const IgesVari& parameter = entity.params[index];
    if (const auto* integer = std::get_if<IgesInt>(&parameter)) list.add(spelt(*integer));
    if (const auto* text = std::get_if<IgesText>(&parameter)) list.add(spelt(*text));
    const auto* real = std::get_if<IgesReal>(&parameter);
    if (!real) return true;
    if (slot == Slot::kCoordinate || slot == Slot::kPlacingCoefficient)
      largest = std::max(largest, std::abs(real->value));
    list.add(!real->given()              ? ""
             : slot == Slot::kCoordinate ? fmtreal(real->value, sysres_)
                                         : fmtcoef(real->value, sysmag_));
    return std::isfinite(real->value);
  };
  // A table's rows may be empty, so its count can be larger than the number of its parameters.
  const std::size_t most = entity.params.size() + kMostRecords;
  const auto put_if_there = [&](Slot slot, std::size_t index) {
    return index < entity.params.size() && put(slot, index);
  };
  if (!walk_layout(entity, most, put_if_there))
    return refuse(
        kDamaged,
        format_text("A parameter of an entity of type %d is missing or not finite", entity.type));

  if (!entity.assoc.empty() || !entity.prop.empty()) {
    for (const auto* pointers : {&entity.assoc, &entity.prop}) {
      list.add(std::to_string(pointers->size()));
      for (const IgesInt& pointer : *pointers) list.add(spelt(pointer));
    }
  }

  const std::vector<std::string_view> pieces = list.close();
  if (de_records_ + 2 > kMostRecords || pd_records_ + std::ssize(pieces) > kMostRecords)
    return refuse(kCannotWrite, "Too many entities for an IGES file");
  for (const std::string_view piece : pieces) {
    parameters_ += piece;
    put_field(parameters_, de_records_ + 1);
    end_record(parameters_, 'P', ++pd_records_);
  }
  maxcoord_ = largest;
  return 0;
}

void IgesWriter::make_tidy(IgesEntity& entity) const {
  if (entity.type == kView) entity.subord = kLogicallyDependent;
  if (entity.font.value > kLastPattern) entity.font = kDashed;
  if (entity.color.value < 0) {
    const auto defined = standard_colors_.find(-std::max(entity.color.value, -kMostRecords));
    entity.color = defined == standard_colors_.end() ? 0 : defined->second;
  }
}

void IgesWriter::put_directory_entry(const IgesEntity& e) {
  using Fields = std::initializer_list<IgesDeField>;
  for (const IgesDeField& field :
       Fields{e.type, e.pd, e.structure, e.font, e.level, e.view, e.matrix, e.labeldisp})
    put_field(directory_, field);
  for (const IgesDeField& digits : {e.blank, e.subord, e.use, e.hier})
    put_right(directory_, std::to_string(digits.value), 2, '0');
  end_record(directory_, 'D', ++de_records_);

  for (const IgesDeField& field : Fields{e.type, e.weight, e.color, e.pdcount, e.form, {}, {}})
    put_field(directory_, field);
  put_right(directory_, StripTrailing(e.label), kFieldColumns);
  put_field(directory_, e.subscript);
  end_record(directory_, 'D', ++de_records_);
}

std::string IgesWriter::putglobal() const {
  IgesGlobal global = global_;
  take_from_environment("IGESGL05", global.glbl05);
  take_from_environment("IGESGL06", global.glbl06);
  take_from_environment("IGESGL21", global.glbl21);
  take_from_environment("IGESGL22", global.glbl22);
  if (tidy_ && global.glbl16.value < 2) global.glbl16 = 4;
  if (maxcoord_ > global.glbl20.value) global.glbl20 = maxcoord_;

  PackedList list(kDataColumns, global.delimiters());
  each_parameter(global, [&]<typename Kind>(int number, const Kind& parameter) {
    if (number > global.parameters_of_version()) return;
    if constexpr (std::is_same_v<Kind, IgesReal>)
      list.add(parameter.given() ? fmtcoef(parameter.value, sysmag_) : "");
    else
      list.add(spelt(parameter));
  });
  std::string records;
  int32_t number = 0;
  for (const std::string_view piece : list.close()) end_record(records += piece, 'G', ++number);
  return records;
}

int IgesWriter::outfclose(const std::string& path) {
  std::string start = start_;
  start.resize(kDataColumns, ' ');
  end_record(start, 'S', 1);
  const std::string global = putglobal();
  const std::pair<char, const std::string&> sections[] = {
      {'S', start}, {'G', global}, {'D', directory_}, {'P', parameters_}};

  SafeFile file;
  if (file.open(path) != 0)
    return refuse(kCannotWrite, "*** Cannot open IGES output file '" + path + "' ***");
  std::string terminate;
  bool written = true;
  for (const auto& [letter, records] : sections) {
    written = written && file.write(records) == 0;
    put_number(terminate, letter, records.size() / (kRecordColumns + 1));
  }
  terminate.resize(kDataColumns, ' ');
  end_record(terminate, 'T', 1);
  if (written && file.write(terminate) == 0 && file.commit() == 0) return 0;
  return refuse(kCannotWrite, "*** Cannot write IGES output file '" + path + "' ***");
}

int IgesWriter::refuse(int status, std::string problem) {
  problem_ = std::move(problem);
  return status;
}

}  // namespace qt7::iges
