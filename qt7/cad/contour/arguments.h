// How the contour commands read their arguments. Slots count from 0; errors are stored in them.
#pragma once
#include <array>
#include <span>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/store/records.h"

namespace qt7::contour {

inline constexpr int kNoChoice = -1;
inline int choice(const Co& co, int slot) { return given(co, slot) ? co.ar[slot].u.i : kNoChoice; }

// An option word that an argument sets, with its value for each choice.
struct WordChoice {
  int slot, word;
  std::array<int, 5> values;
};
void take_choices(const Co& co, std::span<const WordChoice> rows);

// An omitted value needs an earlier one. The values stand in the slots from `first` on.
[[nodiscard]] int check_value(Co& co, int slot, double earlier, int error = kErrNoEarlierValue);
[[nodiscard]] int check_values(Co& co, int first, std::span<const double> earlier,
                               int error = kErrNoEarlierValue);
void store_values(const Co& co, int first, std::span<double> fields);
// Both; nothing is stored after an error.
[[nodiscard]] int take_values(Co& co, int first, std::span<double> fields,
                              int error = kErrNoEarlierValue);

// For commands that mark all their faulty arguments and answer the first error.
struct ArgumentErrors {
  Co& co;
  int first = kOk;
  void note(int slot, int error) {
    if (error == kOk) return;
    set_status(co, slot, error);
    if (first == kOk) first = error;
  }
};

// While learning, the operator is asked before a file is replaced.
[[nodiscard]] int confirm_overwrite(const std::string& path);

// Descriptions, converters, headers and footers of the conversions to and from text.
std::string with_extension(std::string name, std::string_view extension);  // unless it is long
// Under its name, else with the extension, which the name then gets.
[[nodiscard]] int find_format_file(std::string& name, std::string_view extension, int kind,
                                   std::string& path);

// As EXEC/EXTERNAL does, which looks among the converters for the two commands that use them.
// Before the words comes the part: its name, or the directory that FILE/PATHS has chosen.
[[nodiscard]] int run_converter(int32_t code, std::string_view program, bool in_window,
                                std::vector<std::string> words);

}  // namespace qt7::contour
