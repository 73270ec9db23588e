// The option file of dxfxlate and vdaxlate: a keyword and its arguments on each line.
#include <algorithm>
#include <climits>
#include <variant>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/reply.h"
#include "xeq/translate/text_lines.h"
#include "xeq/translate/translator.h"

namespace qt7 {
namespace {

constexpr std::size_t kKeywordLetters = 5;  // that count

struct Choice {
  int* index;
  std::span<const char* const> words;
};
struct Name {
  std::string* text;
  std::size_t too_long;
  bool capitals = true;
};
using Reals = std::vector<double*>;
using Integers = std::vector<int*>;

struct Keyword {
  std::string_view letters;
  std::variant<Choice, Name, Reals, Integers> value;
};

Reals coordinates(Vec3& v) { return {&v[0], &v[1], &v[2]}; }

std::vector<Keyword> keywords_of(TranslatorOptions& o, std::span<const char* const> conversions,
                                 std::string_view drawing_keyword) {
  return {{"OPTIO", Choice{&o.Option, conversions}},
          {"UNITS", Choice{&o.ScanUnits, SUnits}},
          {"DUNIT", Choice{&o.DXFUnits, SUnits}},
          {"SCANT", Choice{&o.ScanType, SScanType}},
          {"OPENC", Choice{&o.OpenClosed, SOpenClosed}},
          {"REFTY", Choice{&o.RefFeatType, SRefFeatType}},
          {"MANUA", Choice{&o.SetupMeas, SSetupMeas1}},
          {"REFFE", Name{&o.RefFeat, 25}},
          {"PARTN", Name{&o.PartName, 15, false}},
          {"SCANN", Name{&o.ScanName, 13}},
          {drawing_keyword.substr(0, kKeywordLetters), Name{&o.DXFName, 80}},
          {"FONTS", Name{&o.DefFont, 25}},
          {"DECRE", Integers{&o.DecRes}},
          {"GRIDM", Integers{&o.GridM, &o.GridN}},
          {"FGCOL", Integers{&o.FGColor}},
          {"REFXY", coordinates(o.RefFeatXYZ)},
          {"REFIJ", coordinates(o.RefFeatIJK)},
          {"DIRPT", coordinates(o.DirPt)},
          {"SCAND", Reals{&o.ScanDiameter}},
          {"MINDI", Reals{&o.MinDistance}},
          {"MAXDI", Reals{&o.MaxDistance}},
          {"TOLER", Reals{&o.UpTol, &o.LowTol}},
          {"PLOTW", Reals{&o.PlotW, &o.PlotH}}};
}

// Takes the arguments of one line.
struct Setter {
  std::string keyword;  // as written
  std::vector<std::string> arguments;

  int refuse(const char* what, const std::string& argument) const {
    return failure(what + (" for option " + keyword) + ": " + argument);
  }
  int TestLimits(std::size_t count) const {
    if (arguments.size() < count) return failure("Missing argument for option " + keyword);
    return arguments.size() > count ? refuse("Too many arguments", arguments[count]) : kOk;
  }

  int operator()(const Choice& choice) const {
    if (const int bad = TestLimits(1)) return bad;
    const std::string word = upper(arguments[0]);
    const auto found = std::find(choice.words.begin(), choice.words.end(), word);
    if (found == choice.words.end()) return refuse("Invalid argument", word);
    *choice.index = static_cast<int>(found - choice.words.begin());
    return kOk;
  }
  int operator()(const Name& name) const {
    if (const int bad = TestLimits(1)) return bad;
    if (arguments[0].size() >= name.too_long) return refuse("Argument too long", arguments[0]);
    *name.text = name.capitals ? upper(arguments[0]) : arguments[0];
    return kOk;
  }
  template <typename Number>
  int operator()(const std::vector<Number*>& numbers) const {
    if (const int bad = TestLimits(numbers.size())) return bad;
    for (std::size_t i = 0; i < numbers.size(); ++i)
      *numbers[i] =
          static_cast<Number>(std::clamp<double>(leading_number(arguments[i]), INT_MIN, INT_MAX));
    return kOk;
  }
};

int take_line(std::string_view line, const std::vector<Keyword>& keywords) {
  Setter setter{std::string(take_word(line)), {}};
  if (setter.keyword.empty() || setter.keyword[0] == '!') return kOk;
  if (setter.keyword.size() < kKeywordLetters)
    return failure(format_text("Minimum number of characters for an option: %zu", kKeywordLetters));
  for (std::string_view word; !(word = take_word(line)).empty();)
    setter.arguments.emplace_back(word);
  const auto row = std::ranges::find(keywords, upper(setter.keyword.substr(0, kKeywordLetters)),
                                     &Keyword::letters);
  if (row == keywords.end()) return failure("Invalid option: " + setter.keyword);
  return std::visit(setter, row->value);
}

const char* missing_keyword(const Translator& translator, const TranslatorOptions& options) {
  if (options.Option < 0) return "OPTION";
  const int flags = translator.conversions[options.Option].flags;
  if (options.RefFeat.empty() && (flags & Conversion::kNeedsReference)) return "REFFEAT";
  if (options.PartName.empty()) return "PARTNAME";
  if (options.ScanName.empty()) return "SCANNAME";
  return options.DXFName.empty() ? translator.drawing_keyword : nullptr;
}

}  // namespace

int GetGlobals(const Translator& translator, const std::string& path, TranslatorOptions& options) {
  std::string text;
  if (read_file(path, text) != kOk)
    return failure("Unable to open file: " + path + system_reason());
  std::vector<const char*> conversions;
  for (const Conversion& conversion : translator.conversions)
    conversions.push_back(conversion.word);
  const auto keywords = keywords_of(options, conversions, translator.drawing_keyword);

  constexpr int kNotGiven = -1;
  options.ScanUnits = kNotGiven;
  TextLines lines(text);
  std::string directory;
  for (std::string_view line; lines.next(line);)
    if (!take_directory(line, directory))
      if (const int bad = take_line(line, keywords)) return bad;
  options.has_units = options.ScanUnits != kNotGiven;
  if (!options.has_units) options.ScanUnits = 0;
  std::ranges::replace(options.DefFont, 'X', 'x');  // as in 9x15
  const char* missing = missing_keyword(translator, options);
  return missing ? failure(std::string("Missing command: ") + missing)
                 : locate_part(options.PartName, directory);
}

}  // namespace qt7
