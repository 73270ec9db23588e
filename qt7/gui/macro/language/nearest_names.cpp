#include "qt7/gui/macro/language/nearest_names.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/command_catalogue.h"

namespace qt7 {
namespace {

std::string take_word(std::string_view& text) {
  constexpr std::string_view kBetween = " \t/;,";
  text.remove_prefix(std::min(text.find_first_not_of(kBetween), text.size()));
  const std::string_view word = text.substr(0, text.find_first_of(kBetween));
  text.remove_prefix(word.size());
  return upper(word);
}

}  // namespace

std::size_t Lfind(std::string_view word, std::span<const std::string> names) {
  const auto shared = [word](const std::string& name) {
    return std::ranges::mismatch(word, name).in1 - word.begin();
  };
  return names.empty() ? 0 : std::ranges::max_element(names, {}, shared) - names.begin();
}

void proximate_cmds_opts(std::string_view line, int& command, int32_t& option) {
  const std::size_t equals = line.find('=');
  const bool labelled = equals < line.find('/');
  if (labelled) line.remove_prefix(equals + 1);
  const std::string command_word = take_word(line), option_word = take_word(line);
  const std::vector<std::string> commands = db_majorlist(kInKeyboardList);
  if ((labelled && option_word.empty()) || commands.empty()) return;
  command = db_majorid(commands[Lfind(command_word, commands)]);
  const std::vector<std::string> options = db_minorlist(command, kInKeyboardList);
  option = options.empty() ? 0 : db_minorid(command, options[Lfind(option_word, options)]);
}

}  // namespace qt7
