// How command handlers read the values of their arguments, and refuse them. Slots count from 0.
//
// All readers return 0 or the argument's own error; an argument left empty (-47) gives the default.
#pragma once
#include <array>
#include <span>
#include <string>
#include <string_view>

#include "qt7/foundation/text/units.h"
#include "qt7/geometry/alignment/axis_order.h"
#include "qt7/store/records.h"

namespace qt7 {

int GetShortNull(const Co& co, int slot, int default_value, int16_t& value);
int GetIntNull(const Co& co, int slot, int default_value, int& value);
int GetLongNull(const Co& co, int slot, int default_value, int32_t& value);
// The value in the system's units.
int GetDoubleNull(const Co& co, int slot, UnitKind unit, double default_value, double& value);
// The text as written in the slot, at most length characters.
int GetStrnNull(const Co& co, int slot, std::string_view default_text, std::string& text,
                std::size_t length = 24);

// The text that an argument stands for: what was written between quotes or braces, or the text
// value that a name has. allow and found as for FindStringFeature: 2 lets a feature's name be the
// answer, 4 the written text; found tells which it was (1 a text value).
int GetStringArg(const Co& co, int slot, std::string& text, int allow, int& found);
int GetStringArg(const Co& co, int slot, std::string& text, int allow = 0);

// A text kept in the stored program, without its line end.
int GetQuotedString(int64_t position, std::string& text);
int GetQuotedStringWithQuotes(int64_t position, std::string& text);

// Where a switch word of an older program stands in a list of switch numbers; -5 when it doesn't.
int RemapOldSwitches(std::string_view word, std::span<const int> switches);

// Keeps the error, or 0, in the argument's slot and gives it back.
int mark_argument(Co& co, int slot, int error);

// Takes the switch or whole number of a slot; value stays as it is when the slot has none.
template <typename Word>
bool take_given(const Co& co, int slot, Word& value) {
  if (slot >= co.num_args_req || co.ar[slot].ArgError != 0) return false;
  value = static_cast<Word>(co.ar[slot].u.i);
  return true;
}

}  // namespace qt7
