// Texts by name: text variables and parts of them, and the texts of features.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

inline constexpr std::size_t kLongestTextValue = 100;

void InitExtensionsString();

// 0, -224 (subscript) or -30 (none such).
int StringMapExtToIndex(std::string_view extension, const FeatureRec& feature, int& index);

enum TextFound { kNothingFound = 0, kTextValue = 1, kNameFound = 2, kPlainText = 4 };
// The text that name and extension stand for. allow: kNameFound lets a feature without extension
// answer with its name, kPlainText an unknown name with `text`.
int FindStringFeature(std::string_view name, std::string_view extension, std::string& value,
                      std::string_view text = {}, int allow = 0, int* found = nullptr);
// Stores a text under a name, which may have an extension and subscripts: NAME[first][count].
int AddStringFeature(std::string_view name, const Co& co, int kind, std::string_view text);

// Text variables keep their text in the record from the position on.
std::string text_of_variable(const FeatureRec& feature);

// A text inside a record, at most 24 characters, as the extensions read it.
void put_text_field(FeatureRec& feature, std::size_t offset, std::string_view text);

// Appends all texts of a record to a listing.
void DumpStringExt(const FeatureRec& feature, std::string& listing, int& lines, int& items);

}  // namespace qt7
