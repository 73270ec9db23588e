// Sound inputs to start from: the project's files, the examples of its documents, and the texts
// in its tests. Patterns of files are the shell's, and count from the top of the sources.
#pragma once
#include "tests/fuzz/mutation.h"

namespace qt7::fuzz {

Texts operator+(Texts texts, const Texts& more);

std::string content_of(const std::string& path);
Texts files(const std::string& pattern);
Texts examples_in(const std::string& pattern, const std::string& kind);  // "```kind"
// The string literals in which the regular expression is found.
Texts literals(const std::string& pattern, const std::string& expression);
// The same, with those of one test as the lines of one text.
Texts literals_by_test(const std::string& pattern, const std::string& expression);

// Programs of commands drawn from the whole vocabulary, with arguments of the right kinds.
Texts invented_programs(Dice& dice);
Texts invented_scans(Dice& dice);

}  // namespace qt7::fuzz
