// A row or a column of up to 25 words, of which the operator chooses one or several. The caller
// goes on at once; one such menu is open at a time.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace qt7 {

using MenuLabels = std::vector<std::string>;  // an empty one has no button
// The letter is 'o' after OK and 'e' after ESC.
using SelectAnswer = std::function<void(char letter, int chosen)>;
using MultiAnswer = std::function<void(char letter, const std::vector<bool>& flags)>;

void hmenu_select(int x, int y, const MenuLabels&, int current, SelectAnswer);
void vmenu_select(int x, int y, const MenuLabels&, int current, SelectAnswer);
void hmenu_multi(int x, int y, const MenuLabels&, std::vector<bool> flags, MultiAnswer);
void vmenu_multi(int x, int y, const MenuLabels&, std::vector<bool> flags, MultiAnswer);

}  // namespace qt7
