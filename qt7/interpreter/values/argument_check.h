// From argument texts to values: every slot of a command is checked against the vocabulary before
// the command runs.
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/store/records.h"

namespace qt7 {

inline constexpr int kLabelSlot = -1;

// Fills ArgError and u of every slot, and LabelStatus. Gives the first error; arguments left to the
// operator (-47) are none. flags are those of the request, for automatic commands.
int CheckArguments(Co& co, int flags);
// Which that check will refuse, whatever the values are.
bool has_surplus_arguments(const Co& co);
// The last command that was checked in learn mode, as it was before the check.
const Co& LearnCo();

int DoArgCheck(int slot, Co& co, const OptionRec& option);
int CheckFeature(const ArgRec& argument, std::string_view name, bool is_label, FeatureRec& feature);
int CheckFile(const ArgRec& argument, std::string_view name, bool is_label);

// Replaces an argument or label (kLabelSlot) that starts with '@' by what it stands for.
int CheckForAtSignArg(Co& co, int slot, const ArgRec& argument);
// The text value that a text names, at most room - 1 characters.
int CheckForAtSign(std::string_view text, std::string& value, int room);

// Slots count from 0.
int MakeDouble(Co& co, int slot);   // evaluates the text into u.d and checks its range
int CheckBounds(Co& co, int slot);  // 0, -76 below or -77 above the argument's range
int FindSwitch(Co& co, int slot, const ArgRec& argument);  // index of the word into u.i, or -5

// What @NAME stands for when NAME is a number: with the decimals of the current unit.
std::string indirect_number(double value);

}  // namespace qt7
