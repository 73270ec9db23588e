// Texts by number, and the words that another language puts in the place of the English ones.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "tools/vocabulary/table_file.h"

namespace qt7::vocabulary {

// Rows "NUMBER text"; a text with blanks at its ends stands in quotes. Numbers without a row are
// empty. With error numbers the rows begin with the code, which is negative.
std::vector<std::string> read_texts(const std::filesystem::path& file, int first, size_t longest,
                                    Problems& problems);

struct Language {
  char letter = 'e';
  // By section (commands, options, switches, arguments, texts): English and its translation.
  std::map<std::string, std::map<std::string, std::string>> words;

  std::string translated(const char* section, const std::string& english) const;
};
Language read_language(const std::filesystem::path& file, Problems& problems);

}  // namespace qt7::vocabulary
