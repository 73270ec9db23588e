#include "tests/fuzz/seeds.h"

#include <glob.h>
#include <regex.h>

#include <fstream>

#include "tests/support/build_tree.h"

namespace qt7::fuzz {
namespace {

// From its opening quote; `at` comes to stand on the closing one.
std::string literal_at(const std::string& source, std::size_t& at) {
  if (source[at - 1] == 'R' && source[at + 1] == '(') {
    const std::size_t begin = at + 2;
    at = source.find(")\"", begin) + 1;
    return source.substr(begin, at - 1 - begin);
  }
  std::string text;
  while (++at < source.size() && source[at] != '"' && source[at] != '\n') {
    const bool escaped = source[at] == '\\';
    const char c = source[at += escaped];
    text += !escaped ? c : c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c;
  }
  return text;
}

Texts literals_of(const std::string& source, const std::string& expression) {
  Texts found;
  std::size_t last_end = 0;
  for (std::size_t at = 0; (at = source.find('"', at + 1)) != source.npos; last_end = at) {
    const bool continues = !found.empty() && source.find_first_not_of(" \n", last_end + 1) == at;
    (continues ? found.back() : found.emplace_back()) += literal_at(source, at);
  }
  regex_t wanted;
  regcomp(&wanted, expression.c_str(), REG_EXTENDED | REG_NOSUB | REG_NEWLINE);
  std::erase_if(found, [&](const auto& text) { return regexec(&wanted, text.c_str(), 0, {}, 0); });
  regfree(&wanted);
  return found;
}

}  // namespace

Texts operator+(Texts texts, const Texts& more) {
  texts.insert(texts.end(), more.begin(), more.end());
  return texts;
}

std::string content_of(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

Texts files(const std::string& pattern) {
  glob_t found = {};
  glob((pattern[0] == '/' ? pattern : test::source_path(pattern)).c_str(), GLOB_BRACE, {}, &found);
  Texts texts;
  for (std::size_t n = 0; n < found.gl_pathc; ++n) texts.push_back(content_of(found.gl_pathv[n]));
  globfree(&found);
  return texts;
}

Texts examples_in(const std::string& pattern, const std::string& kind) {
  Texts examples;
  bool inside = false;
  for (const std::string& line : lines_of(text_of(files(pattern)))) {
    if (line.starts_with("```")) {
      if ((inside = line == "```" + kind)) examples.emplace_back();
    } else if (inside) {
      examples.back() += line + '\n';
    }
  }
  return examples;
}

Texts literals(const std::string& pattern, const std::string& expression) {
  return literals_of(text_of(files(pattern)), expression);
}

Texts literals_by_test(const std::string& pattern, const std::string& expression) {
  const std::string source = text_of(files(pattern));
  Texts texts;
  for (std::size_t at = 0, end; at != source.npos; at = end) {
    end = source.find("\nTEST", at + 1);
    const Texts found = literals_of(source.substr(at, end - at), expression);
    if (!found.empty()) texts.push_back(text_of(found));
  }
  return texts;
}

}  // namespace qt7::fuzz
