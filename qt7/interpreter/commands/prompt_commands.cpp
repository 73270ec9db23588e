#include "qt7/interpreter/commands/prompt_commands.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/roles/measure_display.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestNumber = 24, kLongestQuoted = kLongestTextValue + 2;
constexpr int kLongestNameReference = 200;
constexpr int kKeepArrow = -1;
constexpr int kTypeAgain = 649;

// The variable exists before the operator is asked, so that a learned program can go on with it.
int prepare_number(Co& co, FeatureRec& feature, std::string& extension) {
  std::string name, element;
  const int started = StartNewFeature(co, false, feature, name, element, extension);
  if (started < 0) return started;
  const bool is_new = started == 1;
  if (is_new && extension.empty()) feature.id = kNumericVariable;
  double value = 0;
  if (!is_new && GetExtValue(value, feature, extension) == 0) return 0;
  if (const int error = PutExtValue(1.0, feature, extension)) return error;
  return UpdateFeatureFile(feature);
}

void strip_line_end(std::string& text) {
  while (!text.empty() && (text.back() == '\n' || text.back() == '\r')) text.pop_back();
}

// An answer that is too long is asked for again until the operator gives up.
int ask(const Co& co, std::size_t longest, int too_long, std::string& answer) {
  for (;;) {
    answer.clear();
    if (const int error = the_run_display().UpdatePrompt(co, answer)) return error;
    strip_line_end(answer);
    if (answer.size() <= longest) return answer.empty() ? kErrTextForNumber : 0;
    const std::string question =
        GetError(too_long) + "\n" + answer + "\n" + GetTextPtr(kText20, kTypeAgain);
    if (!the_operator().PrteAskOk("XPROMPT", question)) return too_long;
  }
}

// TEXT/PROMPT
int N_20004(Co& co, int) {
  FeatureRec feature;
  std::string extension, answer;
  if (const int error = prepare_number(co, feature, extension)) return error;
  if (learning()) {
    CurFeat = feature;
    return 0;
  }
  if (const int error = ask(co, kLongestNumber, kErrTooLong, answer)) return error;
  double value = 0;
  if (const int error = expr(answer, value)) return error;
  if (const int error = PutExtValue(value, feature, extension)) return error;
  const int error = UpdateFeatureFile(feature);
  CurFeat = feature;
  return error;
}

// What stands between the quotes; nothing but blanks may follow them.
int quoted_answer(std::string_view answer, std::string& text) {
  const std::size_t end = answer.find('"', 1);
  if (end == answer.npos || answer.find_first_not_of(" \t", end + 1) != answer.npos)
    return kErrTextForNumber;
  text = answer.substr(1, end - 1);
  return 0;
}

int text_by_name(std::string_view answer, std::string& text) {
  std::string name = upper(StripTrailing(answer));
  if (const int error = FixSubArg(name, kLongestNameReference)) return error;
  if (const int error = FixArrayFeatureName(name, kLongestNameReference)) return error;
  return FindStringFeature(GetElementName(name), GetExtension(name), text);
}

// TEXT/STRING: the answer is a text
int N_20005(Co& co, int) {
  const std::string label = co.Label.str();
  if (const int error = AddStringFeature(label, co, kTextVariable, label)) return error;
  if (learning()) return 0;
  std::string answer, text;
  if (const int error = ask(co, kLongestQuoted, kErrTextTooLongForVariable, answer)) return error;
  const std::string_view said = StripLeading(answer);
  if (said.empty()) return kErrTextForNumber;
  if (const int error = said[0] == '"' ? quoted_answer(said, text) : text_by_name(said, text))
    return error;
  return AddStringFeature(label, co, kTextVariable, text);
}

int icon_path(std::string_view name, std::string& path) {
  constexpr std::size_t kRoomForSuffix = 20;
  const int error = f_FileExists(name, kIconFile, 0, path);
  if (error == 0 || name.size() > kRoomForSuffix) return error;
  return f_FileExists(std::string(name) + ".ICN", kIconFile, 0, path);
}

// Programs name icons with or without the suffix, and standard features in any language.
int find_icon(std::string_view name, std::string& path) {
  int error = icon_path(name, path);
  std::string english;
  if (error && NativeToEnglishNames(name, english)) error = icon_path(english, path);
  if (error && name.size() >= 5 && name.ends_with(".ICN"))
    return find_icon(name.substr(0, name.size() - 4), path);
  return error;
}

int show_icon(Co& co) {
  if (learning()) return 0;
  std::string path;
  if (co.num_args_act > 0 && co.ar[0].ArgError == 0)
    if (const int error = find_icon(co.ar[0].arg, path)) return mark_argument(co, 0, error);
  the_measure_display().UpdateIcon(path);
  return 0;
}

// MACRO/START
int N_50000(Co& co, int) {
  if (!learning()) the_measure_display().UpdateMacro(true);
  return show_icon(co);
}

// MACRO/END
int N_50001(Co&, int) {
  if (!learning()) the_measure_display().UpdateMacro(false);
  return 0;
}

// MACRO/TITLE
int N_50002(Co& co, int) {
  if (learning()) return 0;
  std::string title;
  if (co.num_args_act > 0 && co.ar[0].ArgError == 0)
    if (const int error = GetStringArg(co, 0, title, kPlainText))
      return mark_argument(co, 0, error);
  the_measure_display().UpdateTitle(title);
  return 0;
}

// MACRO/ICON
int N_50003(Co& co, int) { return show_icon(co); }

// MACRO/ARROW
int N_50004(Co& co, int) {
  if (learning()) return 0;
  int place[2] = {kKeepArrow, kKeepArrow};
  for (int i = 0; i < 2 && i < co.num_args_act; ++i)
    if (co.ar[i].ArgError != kErrArgumentNotGiven)
      if (const int error = GetIntNull(co, i, kKeepArrow, place[i]))
        return mark_argument(co, i, error);
  the_measure_display().UpdateIconArrow(place[0], place[1]);
  return 0;
}

}  // namespace

void register_prompt_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kTextPrompt, N_20004}, {op::kTextString, N_20005},
                                         {op::kMacroStart, N_50000}, {op::kMacroEnd, N_50001},
                                         {op::kMacroTitle, N_50002}, {op::kMacroIcon, N_50003},
                                         {op::kMacroArrow, N_50004}};
  add_handlers(kRows);
}

}  // namespace qt7
