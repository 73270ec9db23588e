// What the argument screen proposes for each argument of a command that is learned: a fixed value,
// or what earlier commands of the session left behind.
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/text/units.h"
#include "qt7/store/proposed_values.h"
#include "qt7/store/records.h"

namespace qt7 {

void InitArgDefaults();

// Writes the proposal, if there is one. 0, or why the argument stays empty.
int ArgDefault(int argument_record, std::string& text);

// A text that begins with a letter is remembered itself, one that begins with a digit or '*' as the
// value. type: 'I' or 'R'.
void SaveArgDefD(std::string_view text, double value, char type, int units, int slot);
int UseArgDefD(int slot, std::string& text);

// The next command that is learned proposes the switch words that this one was executed with.
int ArgDefUpdateDb(const Co& co);
void ArgDefSaveArgIds(int slot, int argument_record);

}  // namespace qt7
