// What was read from a file, in words.
#pragma once
#include <span>
#include <string_view>

#include "iges/library/reader.h"

namespace qt7::iges {

// What stands for a value that isn't given.
inline constexpr std::string_view kInFile = "", kOnConsole = "<default>";

std::string PRNtintg(const IgesInt& integer, std::string_view absent = kInFile);
std::string PRNtreal(const IgesReal& real, std::string_view absent = kInFile);
// In quotes. The first character that can't be printed is shown as "{09}"; later ones stay.
std::string PRNttext(const IgesText& text, std::string_view absent = kInFile);
std::string PRNtbool(const IgesInt& logical, std::string_view absent = kInFile);
std::string PRNtpoint(std::span<const IgesReal> coordinates, std::string_view absent = kInFile);
std::string PRNtunkn(const IgesVari& value, std::string_view absent = kInFile);
std::string PRNtvari(const IgesVari& value, int32_t data_type, std::string_view absent = kInFile);

// One line a parameter, without its line end. Each begins with "!", as a program's comments do.
std::vector<std::string> PRTglobal(const IgesGlobal& global);
std::string lsttermin(const SectionSizes& sizes);

std::string lst_de(const IgesEntity& entity);  // the directory entry under a heading

struct SplitListing {
  std::string file, console;
};
SplitListing LST_de(const IgesEntity& entity);  // type, parameter data and label go to the file
// The line table's field of a statement; table is the one that has this pattern, if any.
SplitListing PRNtlfont(const IgesDeField& pattern, std::string_view table);

}  // namespace qt7::iges
