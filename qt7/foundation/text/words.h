// Splitting lines into words, with quotes, escapes and comments.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

// Takes the next word of source, which moves past it. False when the text ended with this word.
// A delimiter where a word should begin is a word of its own.
bool get_a_word(std::string_view& source, std::string& word, std::string_view delimiters);
bool GET_A_WORD(std::string_view& source, std::string& word, std::string_view delimiters);

// At most n words; a word that begins with stop starts a comment.
std::vector<std::string> get_n_words(std::string_view source, int n, std::string_view delimiters,
                                     char stop);
std::vector<std::string> GET_N_WORDS(std::string_view source, int n, std::string_view delimiters,
                                     char stop);

// Label, "=", command, option and arguments of a line of the older language: their number, or an
// error.
int get_dalvo_words(std::string_view line, std::vector<std::string>& words);

}  // namespace qt7
