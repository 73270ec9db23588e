#include "qt7/cad/contour/arguments.h"

#include <cmath>

#include "qt7/cad/contour/settings.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/interpreter/commands/external_program.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::contour {

void take_choices(const Co& co, std::span<const WordChoice> rows) {
  for (const WordChoice& row : rows) {
    const int chosen = choice(co, row.slot);
    if (chosen >= 0 && chosen < std::ssize(row.values) && row.values[chosen] != 0)
      state().com_mat.opt[row.word] = row.values[chosen];
  }
}

int check_value(Co& co, int slot, double earlier, int error) {
  return given(co, slot) || std::trunc(earlier) != kUnset ? kOk : set_status(co, slot, error);
}

int check_values(Co& co, int first, std::span<const double> earlier, int error) {
  int result = kOk;
  for (const double value : earlier)
    if (check_value(co, first++, value, error)) result = error;
  return result;
}

void store_values(const Co& co, int first, std::span<double> fields) {
  for (double& field : fields) {
    if (given(co, first)) field = co.ar[first].u.d;
    ++first;
  }
}

int take_values(Co& co, int first, std::span<double> fields, int error) {
  if (const int missing = check_values(co, first, fields, error)) return missing;
  store_values(co, first, fields);
  return kOk;
}

int confirm_overwrite(const std::string& path) {
  constexpr int kQuestionOverwrite = 100;
  if (!learning() || file_size(path) <= 0) return kOk;
  return the_operator().DoFileConfirm(kQuestionOverwrite, "", path);
}

std::string with_extension(std::string name, std::string_view extension) {
  constexpr std::size_t kLongestStem = 8;
  if (name.size() <= kLongestStem && !name.ends_with(extension)) name += extension;
  return name;
}

int find_format_file(std::string& name, std::string_view extension, int kind, std::string& path) {
  if (f_FileExists(name, kind, 0, path) == kOk) return kOk;
  name = with_extension(name, extension);
  return f_FileExists(name, kind, 0, path);
}

int run_converter(int32_t code, std::string_view program, bool in_window,
                  std::vector<std::string> words) {
  Co co;
  InitQT7Co(co, cmd::kExec, op::kExecExternal, 2);
  co.comm_opt_num = code;
  co.ar[0].arg = program;
  co.ar[1].arg = in_window ? "WAIT" : "WAITNOWINDOW";
  co.ar[1].u.i = in_window ? kInTerminal : kInShell;
  words.insert(words.begin(), default_part().empty() ? default_part_path() : default_part());
  return run_external(co, words);
}

}  // namespace qt7::contour
