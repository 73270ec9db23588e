#include "tools/vocabulary/texts.h"

#include <cstdlib>

namespace qt7::vocabulary {

std::vector<std::string> read_texts(const std::filesystem::path& file, int first, size_t longest,
                                    Problems& problems) {
  std::vector<std::string> texts;
  std::vector<bool> taken;
  read_rows(file, problems, [&](const Place& place, std::string_view line) {
    const auto words = words_of(line);
    long number;
    if (!to_number(words[0], number))
      return problems.add(place, "a row begins with the text's number");
    const long index = std::labs(number) - first;
    if (index < 0 || index > 32000) return problems.add(place, "no such text number");
    auto text = trimmed(line.substr(line.find(words[0]) + words[0].size()));
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"')
      text = text.substr(1, text.size() - 2);
    if (text.size() > longest)
      problems.add(place, "the text has over " + std::to_string(longest) + " letters");
    if (size_t(index) >= texts.size()) {
      texts.resize(index + 1);
      taken.resize(index + 1);
    }
    if (taken[index]) problems.add(place, "text " + std::to_string(number) + " exists already");
    taken[index] = true;
    texts[index] = text;
  });
  return texts;
}

std::string Language::translated(const char* section, const std::string& english) const {
  const auto at = words.find(section);
  if (at == words.end()) return english;
  const auto word = at->second.find(english);
  return word == at->second.end() ? english : word->second;
}

Language read_language(const std::filesystem::path& file, Problems& problems) {
  Language language;
  std::string section;
  read_rows(file, problems, [&](const Place& place, std::string_view line) {
    line = trimmed(line);
    if (line.starts_with("language ") && line.size() == 10) {
      language.letter = line[9];
      return;
    }
    if (line.front() == '[' && line.back() == ']') {
      section = line.substr(1, line.size() - 2);
      if (section != "commands" && section != "options" && section != "switches" &&
          section != "arguments" && section != "texts")
        problems.add(place, "unknown section: " + section);
      return;
    }
    const auto equals = line.find(" = ");
    if (section.empty() || equals == line.npos)
      return problems.add(place, "expected: ENGLISH = TRANSLATION, in a [section]");
    const std::string english(trimmed(line.substr(0, equals)));
    if (!language.words[section].emplace(english, trimmed(line.substr(equals + 3))).second)
      problems.add(place, english + " is translated already");
  });
  if (language.letter < 'f' || language.letter > 'm')
    problems.add({file.string(), 1}, "a language file names its letter, f to m: language g");
  return language;
}

}  // namespace qt7::vocabulary
