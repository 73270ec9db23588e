// Names and texts of a foreign drawing, made fit for the statements that CAD/READ takes.
#pragma once
#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

namespace qt7 {

inline constexpr std::size_t kLongestModelLine = 198;

// A text that can stand in quotes and holds nothing that CAD/TEXT would take for a format. The
// signs %%c, %%d and %%p become Latin-1 letters.
std::string clean_text(std::string_view text);

// head, the cleaned text in quotes, and the line end; the text is cut so that the line fits.
std::string line_with_text(std::string_view head, std::string_view text);

// The names of one model. Different names stay different, also after the reader has turned them
// into capitals; names that differ in case only are one, as they are in a drawing.
class ModelNames {
 public:
  // Lets a name that needs no change keep it, whatever others are changed into. Call it for all
  // names before the first is asked for.
  void reserve(std::string_view foreign);
  // A digit in front is left to the caller, but there is room for label() to put "XX" before it.
  const std::string& name(std::string_view foreign);
  std::string label(std::string_view foreign);

 private:
  bool claim(const std::string& name);

  std::unordered_map<std::string, std::string> names_;  // by the foreign name in capitals
  std::unordered_set<std::string> taken_;               // labels in capitals
};

}  // namespace qt7
