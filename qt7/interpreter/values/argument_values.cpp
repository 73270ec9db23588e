#include "qt7/interpreter/values/argument_values.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {
namespace {

// 0 with the argument's value, 1 when it was left empty, else its error.
int status_of(const Co& co, int slot) {
  const int status = co.ar[slot].ArgError;
  return status == kErrArgumentEmpty ? 1 : status;
}

template <typename Integer>
int integer_value(const Co& co, int slot, Integer default_value, Integer& value) {
  const int status = status_of(co, slot);
  if (status < 0) return status;
  value = status == 0 ? static_cast<Integer>(co.ar[slot].u.i) : default_value;
  return 0;
}

int position_in(std::string_view word, std::span<const int> switches,
                std::string (*switch_word)(int)) {
  for (std::size_t i = 0; i < switches.size() && switches[i] >= 0; ++i) {
    const std::string candidate = switch_word(switches[i]);
    if (!candidate.empty() && candidate != "." && candidate == word) return static_cast<int>(i);
  }
  return kErrNoSuchSwitch;
}

void strip_line_end(std::string& text) {
  while (!text.empty() && (text.back() == '\n' || text.back() == '\r')) text.pop_back();
}

}  // namespace

int GetShortNull(const Co& co, int slot, int default_value, int16_t& value) {
  return integer_value(co, slot, static_cast<int16_t>(default_value), value);
}

int GetIntNull(const Co& co, int slot, int default_value, int& value) {
  return integer_value(co, slot, default_value, value);
}

int GetLongNull(const Co& co, int slot, int default_value, int32_t& value) {
  return integer_value(co, slot, default_value, value);
}

int GetDoubleNull(const Co& co, int slot, UnitKind unit, double default_value, double& value) {
  const int status = status_of(co, slot);
  if (status < 0) return status;
  value = default_value;
  if (status == 0) {
    value = co.ar[slot].u.d;
    ArgumentUnits(unit, value);
  }
  return 0;
}

int GetStrnNull(const Co& co, int slot, std::string_view default_text, std::string& text,
                std::size_t length) {
  const int status = status_of(co, slot);
  if (status < 0) return status;
  text = status == 0 ? co.ar[slot].arg.view().substr(0, length) : default_text;
  return 0;
}

int GetStringArg(const Co& co, int slot, std::string& text, int allow, int& found) {
  const CoArg& argument = co.ar[slot];
  if (argument.ArgKind == kQuotedArgument) {
    found = kTextValue;
    return GetQuotedString(argument.u.position, text);
  }
  if (argument.ArgKind == kBlockArgument) {
    found = kTextValue;
    const int error = ReadTextBufferRTL(co, text);
    strip_line_end(text);
    if (!text.empty() && text.back() == ' ') text.pop_back();  // where the closing brace stood
    return error;
  }
  const std::string_view name = argument.arg;
  return FindStringFeature(GetElementName(name), GetExtension(name), text, name, allow, &found);
}

int GetStringArg(const Co& co, int slot, std::string& text, int allow) {
  int found = kNothingFound;
  return GetStringArg(co, slot, text, allow, found);
}

int GetQuotedString(int64_t position, std::string& text) {
  const int error = ReadTextRTL(position, true, text);
  strip_line_end(text);
  return error;
}

int GetQuotedStringWithQuotes(int64_t position, std::string& text) {
  const int error = GetQuotedString(position, text);
  text = '"' + text + '"';
  return error;
}

int mark_argument(Co& co, int slot, int error) {
  co.ar[slot].ArgError = static_cast<int16_t>(error);
  return error;
}

int RemapOldSwitches(std::string_view word, std::span<const int> switches) {
  const int position = position_in(word, switches, GetSwitch);
  return position >= 0 ? position : position_in(word, switches, GetSwitchENG);
}

}  // namespace qt7
