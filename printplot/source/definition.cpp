#include "printplot/source/definition.h"

#include <algorithm>
#include <cstdio>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"

namespace qt7::driver {
namespace {

using Fields = std::vector<std::string_view>;
enum Field { kDriver, kCodeFile, kFonts, kColour, kFeed, kAcross, kDown, kTimeout, kPause };
enum PlotterField { kPens = kPause + 1, kVersion };

constexpr int kShortestTimeout = 30;

std::optional<int> whole_number(const Fields& fields, std::size_t index) {
  const auto value = index < fields.size() ? parse_integer(fields[index]) : std::nullopt;
  using Limits = std::numeric_limits<int>;
  if (!value || *value < Limits::min() || *value > Limits::max()) return {};
  return static_cast<int>(*value);
}

void tell_unknown(const Definition& definition, const char* what, std::string_view field,
                  const std::string& instead) {
  std::printf("%s: Unknown %s (%s) - Using %s\n", definition.name(), what,
              std::string(field).c_str(), instead.c_str());
}

PrinterKind kind_of(const Definition& definition, std::string_view field) {
  const std::string word = upper(field);
  if (word == "LASERPRINT") return kLaser;
  if (word == "VECPLOT") return kPenPlotter;
  if (word != "DOTPRINT") tell_unknown(definition, "Driver", field, "dotprint");
  return kDotMatrix;
}

// A field that chooses by its first letter.
struct Choice {
  const char* what;
  char usual, other;
  const char* usual_name;
};
bool is_other(const Definition& definition, std::string_view field, const Choice& choice) {
  const char letter = upper(field)[0];
  if (letter != choice.usual && letter != choice.other)
    tell_unknown(definition, choice.what, field, choice.usual_name);
  return letter == choice.other;
}

int GetInt(const Definition& definition, const Fields& fields, std::size_t index, const char* what,
           int usual) {
  const auto value = whole_number(fields, index);
  if (value && *value >= 0) return *value;
  if (index < fields.size())
    tell_unknown(definition, what, fields[index], std::to_string(usual));
  else
    std::printf("%s: Missing %s - Using %d\n", definition.name(), what, usual);
  return usual;
}

bool DoSETUP(std::string_view text, int printer, Definition& definition) {
  const Fields fields = split_words(text);
  const auto across = whole_number(fields, kAcross), down = whole_number(fields, kDown),
             timeout = whole_number(fields, kTimeout), pause = whole_number(fields, kPause);
  if (across.value_or(0) <= 0 || down.value_or(0) <= 0 || !timeout || !pause ||
      fields[kCodeFile].size() > definition.code_file.capacity()) {
    std::printf("%s: Bad CONFIG line: %s\n", definition.name(), std::string(text).c_str());
    return false;
  }
  definition.kind = kind_of(definition, fields[kDriver]);
  definition.code_file = fields[kCodeFile];
  if (is_other(definition, fields[kFonts], {"Fonts", 'E', 'K', "English Fonts"}))
    definition.fonts = 'K';
  definition.colour = is_other(definition, fields[kColour], {"Color", 'B', 'C', "Black & White"});
  if (is_other(definition, fields[kFeed], {"Feed", 'S', 'T', "Single Sheet Feed"}))
    definition.feed = kTractorFeed;
  definition.x_resolution = *across;
  definition.y_resolution = *down;
  definition.timeout_s = std::max(*timeout, kShortestTimeout);
  definition.serial_pause_ms = *pause;
  const char* paper = TextConf(setting::of_printer(setting::kPaper, printer));
  if (paper && !StripLeading(paper).empty()) definition.paper = upper(paper);
  if (definition.kind == kPenPlotter) {
    definition.pens = GetInt(definition, fields, kPens, "Pen Count", definition.pens);
    definition.hpgl_version =
        GetInt(definition, fields, kVersion, "HP-GL Version", definition.hpgl_version);
  }
  return true;
}

}  // namespace

bool ReadCodes(std::string_view description, int printer, Definition& definition) {
  definition = {};
  definition.description = description;
  definition.feed = kSingleSheets;
  PrCmds.clear();
  const std::string quoted = '"' + definition.description.str() + '"';
  const auto lines = OPENDATAFILE(definition.description, "CONFIG");
  for (const std::string& line : lines.value_or(std::vector<std::string>())) {
    const std::size_t start = line.find('"');
    if (start == line.npos || line.compare(start, quoted.size(), quoted) != 0) continue;
    if (!DoSETUP(line.substr(start + quoted.size()), printer, definition)) return false;
    ReadCodeFile(definition.description, definition.code_file);  // text prints without it too
    return true;
  }
  return false;
}

}  // namespace qt7::driver
