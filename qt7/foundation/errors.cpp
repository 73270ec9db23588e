// What an error code says to the operator, and what the last errors were.
#include "qt7/foundation/errors.h"

#include <cstdint>
#include <cstdio>
#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

constexpr int kHistorySize = 4;
constexpr std::size_t kLongestText = 79;  // in the history
constexpr int kTextBefore = 98;

struct Entry {
  int code = 0;  // 0: empty
  std::string text;
};

struct Errors {
  TextDb texts;
  Entry replaced;  // the latest one only: an older one would speak of a file long closed
  ErrorDetails details;
  Entry history[kHistorySize];
  int next = 0;

  int latest() const { return (next + kHistorySize - 1) % kHistorySize; }
};
Errors errors;

std::string system_error_text(int number) {
  const char* text = strerrordesc_np(number);
  return text ? text : " ??? ";
}

}  // namespace

int InitErrorDb() {
  errors.replaced = {};
  return OpenRamDb(errors.texts, "_errmsg.data");
}

void FreeErrorDb() { CloseRamDb(errors.texts); }

void DumpError() { DumpRamDb(errors.texts); }

ErrorDetails& error_details() { return errors.details; }

std::string GetError(int code) {
  code = static_cast<int16_t>(code);
  code = as_error(code);
  const ErrorDetails& live = errors.details;
  const std::string text = GetRamDb(errors.texts, code);
  const auto or_stored = [&text](const std::string& own) { return own.empty() ? text : own; };
  if (code == kErrServo || code == kErrServoFatal) return or_stored(live.servo_error);
  if (code == kErrFatal) return or_stored(errors.history[errors.latest()].text);
  // Without a number no call of this program failed: the message server has gone.
  if (code == kErrSystem && live.system_error) return system_error_text(live.system_error);
  if (code <= kErrContourRead && code >= kErrContourUnknown)
    return format_text("%s (%d)", text.c_str(), live.contour_number);
  if (code == kErrLabelCharacter && live.label_letter)
    return format_text("%s (%c)", text.c_str(), live.label_letter);
  if (code == kErrSubroutineExit) return or_stored(live.sub_exit);
  if (code == kErrWithOwnText) return or_stored(live.error_text);
  if (code != 0 && code == errors.replaced.code) return errors.replaced.text;
  return text;
}

void SetErrorDb(std::string_view text, int code, int order) {
  const std::string stored = GetRamDb(errors.texts, code), given(text);
  const bool before = order == kTextBefore;
  errors.replaced = {code, format_text("%s %s", (before ? given : stored).c_str(),
                                       (before ? stored : given).c_str())};
}

void BuildErrorStr(int code, std::string_view text) {
  if (code == 0 || code == kErrFatal) return;
  std::string error = GetError(code);
  if (error.empty()) error = format_text("Error %d", code);  // its texts are what is missing
  const std::string detail(text);
  const bool traced = debuglevel & trace::kOnErr;
  if (traced)
    std::printf("ErrHistCt = %d; err = %s; str = %s\n", errors.next, error.c_str(), detail.c_str());
  errors.history[errors.next] = {
      code, (detail.empty() ? error : error + ": " + detail).substr(0, kLongestText)};
  errors.next = (errors.next + 1) % kHistorySize;
  if (traced) std::printf("  ErrHistCt now at %d\n", errors.next);
}

void ResetError() {
  for (Entry& entry : errors.history) entry = {};
  errors.next = 0;
}

int ReturnErrorPos() { return errors.latest(); }

std::string LastError(int& code) {
  const Entry& entry = errors.history[errors.latest()];
  code = entry.code;
  return entry.text;
}

std::string PopAllErrors() {
  std::string texts;
  for (int taken = 0; taken < kHistorySize; ++taken) {
    Entry& entry = errors.history[errors.latest()];
    if (entry.code == 0) break;
    texts += entry.text + "\n";
    entry = {};
    errors.next = errors.latest();
  }
  return texts;
}

}  // namespace qt7
