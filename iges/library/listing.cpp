#include "iges/library/listing.h"

#include <algorithm>

#include "iges/library/names.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::iges {
namespace {

using Names = std::span<const std::string_view>;

constexpr std::string_view kGlobalLabels[] = {
    "Parameter Delimiter Character",
    "Record Delimiter Character",
    "Product ID from Sender",
    "File Name",
    "System ID",
    "Pre-processor Version",
    "Number of Bits for Integers",
    "Single Precision Magnitude",
    "Single Precision Significance",
    "Double Precision Magnitude",
    "Double Precision Significance",
    "Product ID for Receiver",
    "Model Space Scale",
    "Unit Flag",
    "Units",
    "Maximum Number of Line Weights",
    "Size of Maximum Line Width",
    "Date & Time Stamp",
    "Minimum User-intended Resolution",
    "Approximate Maximum Coordinate",
    "Name of Author",
    "Author's Organization",
    "IGES Version Number",
    "Drafting Standard Code",
    "Model Creation/Change Date",
    "Application Protocol/Subset ID",
};
// Parameters 8 to 11 before version 3.0.
constexpr std::string_view kOlderLabels[] = {
    "# Bits in Sngl.Prec. Exponent", "# Bits in Sngl.Prec. Mantissa",
    "# Bits in Dbl.Prec. Exponent", "# Bits in Dbl.Prec. Mantissa"};

// These two count from 1, the others from 0.
constexpr std::string_view kUnits[] = {
    "Inches",     "Millimeters", "See parameter 15 for name", "Feet",    "Miles",
    "Meters",     "Kilometers",  "Mils (0.001 inch)",         "Microns", "Centimeters",
    "Microinches"};
constexpr std::string_view kVersions[] = {"IGES Version 1.0",
                                          "ANSI Y14.26M-1981 (IGES 1.0)",
                                          "IGES Version 2.0",
                                          "IGES Version 3.0",
                                          "ASME/ANSI Y14.26M-1987 (IGES 3.0)",
                                          "IGES Version 4.0",
                                          "ASME Y14.26M-1989 (IGES 4.0)",
                                          "IGES Version 5.0",
                                          "IGES Version 5.1",
                                          "US PRO/IPO-100 (IGES 5.2)",
                                          "IGES Version 5.3"};
constexpr std::string_view kStandards[] = {
    "None Specified", "ISO", "AFNOR", "ANSI", "BSI", "CSA", "DIN", "JIS"};
constexpr std::string_view kLogicals[] = {".FALSE.", ".TRUE."};
constexpr std::string_view kPatterns[] = {"No Pattern Assigned", "Solid", "Dashed", "Phantom",
                                          "Centerline",          "Dotted"};
constexpr std::string_view kBlanked[] = {"Visible", "Blanked"};
constexpr std::string_view kSubordinate[] = {"Independent", "Physically Dependent",
                                             "Logically Dependent",
                                             "Both Logically and Physically Dependent"};
constexpr std::string_view kUses[] = {
    "Geometry",           "Annotation",    "Definition",        "Other",
    "Logical/Positional", "2D Parametric", "Reference Geometry"};
constexpr std::string_view kHierarchies[] = {"Global top down", "Global defer",
                                             "Use hierarchy property"};
constexpr std::string_view kColors[] = {
    "No Color Assigned", "Black", "Red", "Green", "Blue", "Yellow", "Magenta", "Cyan", "White"};
constexpr char kIsPointer[] = " - < DE Pointer >";

std::string meaning(int64_t index, Names names, std::string_view other = kUndefined) {
  const bool known = index >= 0 && index < std::ssize(names);
  return " - " + std::string(known ? names[static_cast<std::size_t>(index)] : other);
}

std::string labelled(std::string_view label, std::size_t width, const std::string& value) {
  std::string line(label);
  line.resize(width, ' ');
  return line + "= " + value;
}

std::string shown(const IgesDeField& field) {
  return field.blank ? std::string(kOnConsole) : std::to_string(field.value);
}

std::string named(const IgesDeField& field, Names names) {
  return shown(field) + meaning(field.value, names);
}

std::string named_or_pointer(const IgesDeField& field, Names names = {}) {
  if (field.value < 0) return shown(field) + kIsPointer;
  return names.empty() ? shown(field) : named(field, names);
}

struct EntryLine {
  std::string_view label;
  std::string value;
  bool for_file = false;

  std::string text() const { return labelled(label, 25, value) + '\n'; }
};

std::vector<EntryLine> entry_lines(const IgesEntity& e) {
  const std::string form(form_name(e.type, e.form.value));
  const IgesText label = e.label.empty() ? IgesText() : IgesText(e.label);
  return {
      {"Entity Type Number", std::to_string(e.type) + " - " + std::string(enum2nam(e.type)), true},
      {"Parameter Data (Count)", format_text("%d (%d)", e.pd, e.pdcount), true},
      {"Structure", named_or_pointer(e.structure)},
      {"Line Font Pattern", named_or_pointer(e.font, kPatterns)},
      {"Level", named_or_pointer(e.level)},
      {"View", shown(e.view)},
      {"Transformation Matrix", shown(e.matrix)},
      {"Label Display", shown(e.labeldisp)},
      {"Blank Status", named(e.blank, kBlanked)},
      {"Subord. Entity Switch", named(e.subord, kSubordinate)},
      {"Entity Use Flag", named(e.use, kUses)},
      {"Hierarchy", named(e.hier, kHierarchies)},
      {"Line Weight Number", shown(e.weight)},
      {"Color Number", named_or_pointer(e.color, kColors)},
      {"Form Number", shown(e.form) + (form.empty() ? "" : " - " + form)},
      {"Entity Label (Subscript)", PRNttext(label, kOnConsole) + " (" + shown(e.subscript) + ")",
       true},
  };
}

}  // namespace

std::string PRNtintg(const IgesInt& integer, std::string_view absent) {
  return integer.given() ? std::to_string(integer.value) : std::string(absent);
}

std::string PRNtreal(const IgesReal& real, std::string_view absent) {
  return real.given() ? format_text("%#.6G", real.value) : std::string(absent);
}

std::string PRNttext(const IgesText& text, std::string_view absent) {
  if (!text.given()) return std::string(absent);
  std::string shown = text.value;
  const auto odd =
      std::ranges::find_if(shown, [](unsigned char c) { return c < ' ' || (c > '~' && c < 0xa0); });
  if (odd != shown.end())
    shown.replace(odd, odd + 1, format_text("{%02x}", static_cast<unsigned char>(*odd)));
  return '"' + shown + '"';
}

std::string PRNtbool(const IgesInt& logical, std::string_view absent) {
  return PRNtintg(logical, absent) + meaning(logical.value, kLogicals);
}

std::string PRNtpoint(std::span<const IgesReal> coordinates, std::string_view absent) {
  std::string text;
  for (std::size_t i = 0; i < coordinates.size(); ++i)
    text += (i ? ",\t" : "") + PRNtreal(coordinates[i], absent);
  return text;
}

std::string PRNtunkn(const IgesVari& value, std::string_view absent) {
  if (const auto* integer = std::get_if<IgesInt>(&value)) return PRNtintg(*integer, absent);
  if (const auto* real = std::get_if<IgesReal>(&value)) return PRNtreal(*real, absent);
  if (const auto* text = std::get_if<IgesText>(&value)) return PRNttext(*text, absent);
  return "";
}

std::string PRNtvari(const IgesVari& value, int32_t data_type, std::string_view absent) {
  const auto* integer = std::get_if<IgesInt>(&value);
  return integer && data_type == kLogicalData ? PRNtbool(*integer, absent)
                                              : PRNtunkn(value, absent);
}

std::vector<std::string> PRTglobal(const IgesGlobal& global) {
  std::vector<std::string> lines;
  each_parameter(global, [&](int number, const auto& parameter) {
    if (number > global.parameters_of_version()) return;
    const bool older = global.glbl23.value < 4 && number >= 8 && number <= 11;
    std::string value = PRNtunkn(parameter);
    if (number == 14) value += meaning(global.glbl14.value - int64_t{1}, kUnits);
    if (number == 23)
      value += meaning(global.glbl23.value - int64_t{1}, kVersions,
                       "<Invalid - assume IGES Version 2.0>");
    if (number == 24) value += meaning(global.glbl24.value, kStandards);
    lines.push_back(
        "! " + labelled(older ? kOlderLabels[number - 8] : kGlobalLabels[number - 1], 33, value));
  });
  return lines;
}

std::string lsttermin(const SectionSizes& sizes) {
  return format_text(
      "\n************  Terminate Section  *************\n\n"
      "%7d records in Start Section\n"
      "%7d records in Global Section\n"
      "%7d records in Directory Entry Section (%d entities)\n"
      "%7d records in Parameter Data Section\n",
      sizes.term_s, sizes.term_g, sizes.term_d, sizes.term_d / 2, sizes.term_p);
}

std::string lst_de(const IgesEntity& entity) {
  std::string text =
      format_text("\n\t*******************  DE = %d  *******************\n\n", entity.de);
  for (const EntryLine& line : entry_lines(entity)) text += line.text();
  return text;
}

SplitListing LST_de(const IgesEntity& entity) {
  SplitListing listing;
  for (const EntryLine& line : entry_lines(entity))
    (line.for_file ? listing.file : listing.console) += line.text();
  return listing;
}

SplitListing PRNtlfont(const IgesDeField& pattern, std::string_view table) {
  constexpr int32_t kCenterline = 4;
  if (pattern.value < 0) return {"", kIsPointer};
  if (pattern.value >= std::ssize(kPatterns)) return {"", meaning(pattern.value, kPatterns)};
  if (pattern.value < kCenterline || table.empty()) return {", ", ""};
  return {", " + std::string(table) + " ", ""};
}

}  // namespace qt7::iges
