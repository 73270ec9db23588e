#include "qt7/plot/language/plot_fonts.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/text.h"

namespace qt7::plot {
namespace {

constexpr int kFirstFontSwitch = 561;
constexpr std::size_t kLongestXName = 98;

// Behind the size, B is bold and S proportional.
constexpr std::string_view kStandardNames[kStandardFonts] = {
    "6x10", "6x10S", "8x13", "8x13S", "9x15", "9x15S", "9x15B", "9x15BS",
    "18",   "18S",   "18B",  "18BS",  "20",   "20S",   "20B",   "20BS",
    "24",   "24S",   "24B",  "24BS",  "34",   "34S",   "34B",   "34BS"};

struct Entry {
  std::string name;  // as part programs write it
  std::string x_name;
};
std::vector<Entry> PFI;

std::vector<std::string> read_x_names(const char* usual) {
  const std::string file = std::string("_data/misc/") + language_letter() + "plotfonts";
  std::string bytes;
  if (read_file("/u/qt7/usr" + file, bytes) != kOk && read_file("/u/qt7/def" + file, bytes) != kOk)
    std::printf("\nMissing plot fonts file: %s\nUsing default font: %s\n",
                ("/u/qt7/def" + file).c_str(), usual);
  std::vector<std::string> names;
  for (const std::string_view line : split_lines(bytes))
    if (!line.starts_with('!')) names.emplace_back(line.substr(0, kLongestXName));
  names.resize(kStandardFonts, usual);
  return names;
}

bool is_standard_name(std::string_view name, int entry) {
  const std::string_view spelling = kStandardNames[entry];
  const bool is_plain_cell =
      spelling.find('x') != spelling.npos && spelling.find_first_of("BS") == spelling.npos;
  return is_plain_cell ? name == spelling || name == upper(spelling)
                       : CheckFontNames(name, spelling, upper(spelling));
}

}  // namespace

bool writes_japanese() { return language_letter() == 'k'; }

void InitPlotFonts() {
  if (!PFI.empty()) return;
  const char* const usual = writes_japanese() ? "-*-fixed-medium-r-normal--14-*"
                                              : "-*-courier-bold-o-normal-*-14-*-iso8859-1";
  for (const std::string& x_name : read_x_names(usual)) {
    const std::string word = GetSwitchANY(kFirstFontSwitch + static_cast<int>(PFI.size()));
    // A program that has not loaded the switch words still knows the English ones.
    PFI.push_back({word.empty() ? "F" + upper(kStandardNames[PFI.size()]) : word, x_name});
  }
}

void ClosePlotFonts() { PFI.clear(); }

bool CheckFontNames(std::string_view name, std::string_view name1, std::string_view name2) {
  if (name == name1 || name == name2) return true;
  return name.starts_with('F') && (name.substr(1) == name1 || name.substr(1) == name2);
}

int GetPFIindex(std::string_view name) {
  InitPlotFonts();
  const int entries = static_cast<int>(PFI.size());
  for (int entry = 0; entry < entries; ++entry)
    if (PFI[entry].name == name) return entry;
  for (int entry = 0; entry < kStandardFonts; ++entry)
    if (is_standard_name(name, entry)) return entry;
  const bool is_pattern = std::ranges::count(name, '-') + std::ranges::count(name, '*') > 2;
  if (!is_pattern || entries == kPlotFonts) return 0;
  PFI.push_back({std::string(name), std::string(name)});
  return entries;
}

const std::string& x_font_name(int entry) {
  InitPlotFonts();
  return PFI[entry >= 0 && entry < static_cast<int>(PFI.size()) ? entry : 0].x_name;
}

}  // namespace qt7::plot
