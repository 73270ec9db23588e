// Damage to a text that knows of its lines, words and numbers, and so gets past a reader's first
// checks.
#pragma once
#include <random>
#include <string>
#include <vector>

namespace qt7::fuzz {

using Texts = std::vector<std::string>;

class Dice {
 public:
  explicit Dice(std::size_t seed) : engine_(seed) {}
  std::size_t below(std::size_t count) { return engine_() % count; }
  bool one_in(std::size_t count) { return below(count) == 0; }
  const auto& one_of(const auto& things) { return things[below(std::size(things))]; }

 private:
  std::mt19937_64 engine_;
};

inline bool contains(const std::string& text, const std::string& part) {
  return text.find(part) != text.npos;
}
Texts lines_of(const std::string& text);  // without their ends
std::string text_of(const Texts& lines);

std::string awkward_number(Dice& dice);  // one that every reader takes for a number
// With a few changes, of which some take words and lines from the other text.
std::string mutated(const std::string& text, const std::string& other, Dice& dice);

}  // namespace qt7::fuzz
