#include "qt7/cad/translate/translator_call.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/commands/external_program.h"
#include "qt7/interpreter/text/generated_commands.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestMessage = 198;  // room for a path and the line in it

int write_option_file(const char* path, std::string_view options) {
  FILE* file = open_scratch(path, "w");
  if (!file) return kErrCreate;
  const bool written = std::fwrite(options.data(), 1, options.size(), file) == options.size();
  return std::fclose(file) == 0 && written ? kOk : kErrWrite;
}

int run_script(const TranslatorInfo& translator) {
  Co co;
  InitQT7Co(co, cmd::kExec, op::kExecExternal, 2);
  co.ar[0].arg = translator.script;
  co.ar[1].arg = "WAITNOWINDOW";
  co.ar[1].u.i = kInShell;
  const std::string words[] = {translator.option_file, translator.reply_file};
  return run_external(co, words, WhenStopped::kEnds);
}

std::vector<std::string_view> lines_of(std::string_view text) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    std::string_view& line = lines.emplace_back(text.substr(0, text.find('\n')));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
  }
  return lines;
}

}  // namespace

int call_translator(const TranslatorInfo& translator, std::string_view options,
                    AlsoSuccess also_success) {
  // An old reply would speak for a translator that never ran.
  if (const int bad = remove_file(translator.reply_file)) return bad;
  if (const int bad = write_option_file(translator.option_file, options)) return bad;
  if (const int bad = run_script(translator)) return bad;
  std::string reply;
  if (read_file(translator.reply_file, reply) != kOk) return kErrDrawingTranslation;
  return judge_reply(reply, also_success);
}

std::string warnings_of(const TranslatorInfo& translator, std::string_view mark) {
  std::string reply, warnings;
  if (read_file(translator.reply_file, reply) != kOk) return {};
  for (const std::string_view line : lines_of(reply))
    if (line.starts_with(mark)) warnings.append(line.substr(mark.size())).push_back('\n');
  return warnings;
}

int judge_reply(std::string_view reply, AlsoSuccess also_success) {
  if (reply.empty() && also_success == AlsoSuccess::kZeroOrSilence) return kOk;
  const std::vector<std::string_view> lines = lines_of(reply);
  std::ptrdiff_t at = std::ssize(lines) - 1;
  while (at >= 0 && !parse_integer(lines[at])) --at;
  if (at < 0) return kErrDrawingTranslation;
  const long long status = *parse_integer(lines[at]);
  if (status > 0 || (status == 0 && also_success != AlsoSuccess::kNothingElse)) return kOk;

  const std::ptrdiff_t message = status == 0 ? at - 1 : at + 1;
  if (message < 0 || message == std::ssize(lines) || lines[message].empty())
    return kErrDrawingTranslation;
  error_details().error_text = lines[message].substr(0, kLongestMessage);
  return kErrWithOwnText;
}

}  // namespace qt7
