#include "qt7/interpreter/run/explain_failure.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"

namespace qt7 {
namespace {

enum Text { kArgument = 490, kLabel, kAtLeast, kAtMost, kChooseFrom, kLinesOfText };

std::string word(Text text) { return GetTextPtr(kText20, text); }

const ArgRec* argument_record(const OptionRec* option, int slot) {
  return option && slot < option->argument_count ? GetArgRec(option->arguments[slot]) : nullptr;
}

bool is_to_blame(const CoArg& argument, const ArgRec* record, int cause) {
  const int status = argument.ArgError;
  // Of the empty arguments only those are missed that have no default.
  if (status == kErrArgumentEmpty) return status == cause && record && record->empty_class != 'H';
  if (status == kOk || status == kErrArgumentNotGiven || status == kErrAutoArgumentMark)
    return false;
  return status == cause || cause == kErrArgumentsNeeded;
}

std::string offered_words(const ArgRec& record) {
  std::string words;
  for (int n = record.first; n <= record.last; ++n)
    if (const std::string offered = GetSwitch(n); !offered.empty() && offered != ".")
      words += (words.empty() ? " " : ", ") + offered;
  return words;
}

// What the argument may be instead; empty when the vocabulary doesn't know.
std::string advice(const CoArg& argument, const ArgRec& record) {
  const int error = argument.ArgError;
  if (error == kErrNoSuchSwitch && record.type == 'S')
    return ". " + word(kChooseFrom) + offered_words(record);
  if (error == kErrAutoArgumentEmpty && record.type == 'T') return ". " + word(kLinesOfText);
  const bool below = error == kErrBelowRange;
  const bool limited = record.type != 'S' && (record.range_kind == 'C' || record.range_kind == 'S');
  if (!limited || (!below && error != kErrAboveRange)) return {};
  double limit = GetRange(below ? record.first : record.last);
  if (record.range_kind == 'C') UserAxis(kLength, limit);
  if (below && argument.u.d >= limit) return {};  // its command wants more than that
  return ". " + word(below ? kAtLeast : kAtMost) + format_text(" %.10g", limit);
}

std::string with_subject(int error) {
  const ErrorSubject& subject = error_subject();
  const std::string text = GetError(error);
  if (subject.code != error) return text;
  const bool follows_name = error == kErrNotMeasured;
  return follows_name ? subject.name + ' ' + text : text + ": " + subject.name;
}

std::string explanation(const Co& co, int cause) {
  if (co.LabelStatus == cause)
    return co.Label.empty() ? GetError(kErrLabelMissing)
                            : word(kLabel) + ": " + with_subject(cause);
  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (cause == kErrTooManyArguments && option) return too_many_arguments(option->argument_count);
  for (int slot = 0; slot < kMaxArguments; ++slot) {
    const ArgRec* record = argument_record(option, slot);
    if (!is_to_blame(co.ar[slot], record, cause)) continue;
    const int error = co.ar[slot].ArgError;
    const std::string argument = word(kArgument) + format_text(" %d", slot + 1);
    if (!record) return argument + ": " + with_subject(error);
    // A prompt may go on with a remark for the screen, as in "Axis (one letter)".
    const std::string prompt = argument_text(*record);
    return argument + " (" + prompt.substr(0, prompt.find(" (")) + "): " + with_subject(error) +
           advice(co.ar[slot], *record);
  }
  return with_subject(cause);
}

}  // namespace

std::string too_many_arguments(int most) {
  return GetError(kErrTooManyArguments) + ". " + word(kAtMost) + format_text(" %d", most);
}

int explain_failure(const Co& co, int cause, int result) {
  // A command that another one has run knows more than that one.
  if (!is_explained(result)) set_explanation(result, explanation(co, cause));
  return result;
}

}  // namespace qt7
