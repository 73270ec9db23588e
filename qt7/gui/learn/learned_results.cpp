// What the interpreter made of a learned command, back into its record.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/store/program/program_number.h"

namespace qt7 {
namespace {

int finish(pcd& p, int status) {
  p.error = static_cast<int16_t>(status);
  return status;
}

// Reporting a feature wants its name.
int hard_coded_status(pcd& p, int status) {
  if (p.minor != op::kReportFeature || p.ArgError[0] != kErrArgumentEmpty) return status;
  p.ArgError[0] = kErrArgumentNotGiven;
  return kErrArgumentNotGiven;
}

// A label that stands already is a macro variable, which now holds the new one.
int copy_label(pcd& p, std::string_view label, int status) {
  std::string variable(slot_text(p, 0));
  if (variable.empty()) {
    set_slot_text(p, 0, label);
  } else {
    const int bound = the_macros().vartab_putlabel(variable, label);
    set_slot_text(p, 0, variable);
    if (bound != kOk) status = bound;
  }
  p.ArgError[0] = static_cast<int16_t>(status);
  return status;
}

int copy_argument(pcd& p, int i, const CoArg& argument) {
  std::string text = argument.arg.str();
  if (argument.ArgKind == kQuotedArgument &&
      GetQuotedStringWithQuotes(argument.u.position, text) != 0)
    text.clear();
  const int result = argument.ArgKind == kBlockArgument ? kOk : varlate_put(p, i, text);
  p.ArgError[i] = result ? static_cast<int16_t>(result) : argument.ArgError;
  return result;
}

bool keeps_its_text(int32_t code) {
  return code == op::kTextAssignment || code == op::kNumberAssignment || code == op::kComment ||
         code == op::kKeptLine;
}

// Assignments and comments keep their whole text in the text store.
int copy_kept_text(pcd& p, const Co& co, int status) {
  std::string text;
  if (const int bad = GetQuotedString(co.txt, text)) return bad;
  if (const int bad = put_slot_text(p, first_argument(p), text)) return bad;
  return status;
}

// A parsed command has no label among its arguments.
template <typename Copy>
void for_each_argument(pcd& p, const Co& co, Copy copy) {
  const int first = first_argument(p);
  for (int i = first; i < p.nargs && i - first < kMaxArguments; ++i)
    if (in_use(p, i)) copy(i, co.ar[i - first], i - first);
}

}  // namespace

int pcd_cocpy(pcd& p, const Co& co, int status) {
  if (is_labelled(p)) {
    const int label_status = copy_label(p, co.Label, co.LabelStatus);
    if (label_status != kOk) status = label_status;
    if (status == kErrLabelCharacter) return finish(p, status);
  }
  if (keeps_its_text(co.comm_opt_num)) return finish(p, copy_kept_text(p, co, status));
  if (co.num_args_act > p.nargs - first_argument(p)) status = kErrTooManyArguments;
  for_each_argument(p, co, [&](int i, const CoArg& argument, int place) {
    if (place < co.num_args_act) {
      if (const int bad = copy_argument(p, i, argument)) status = bad;
    } else {
      set_slot_text(p, i, "");
      p.ArgError[i] = argument.ArgError;
    }
  });
  return finish(p, hard_coded_status(p, status));
}

int macro_cocpy(pcd& p, const Co& co, int status) {
  const int first = first_argument(p);
  if (first == 1) {
    set_slot_text(p, 0, co.Label);
    p.ArgError[0] = co.LabelStatus;
    if (co.LabelStatus != kOk) status = co.LabelStatus;
    if (status == kErrLabelCharacter) return finish(p, status);
  }
  if (keeps_its_text(co.comm_opt_num)) return finish(p, copy_kept_text(p, co, status));
  if (const int bad = check_room(p, co.num_args_act, kErrArgumentsNeeded)) return finish(p, bad);
  for (int i = 0; i < co.num_args_act; ++i) {
    std::string text = co.ar[i].arg.str();
    if (co.ar[i].ArgKind == kQuotedArgument)
      if (const int bad = GetQuotedStringWithQuotes(co.ar[i].u.position, text))
        return finish(p, bad);
    if (const int bad = put_slot_text(p, first + i, text)) return finish(p, bad);
  }
  return finish(p, hard_coded_status(p, status));
}

int CopyArgErr(pcd& p, const Co& co, int status) {
  if (is_labelled(p)) p.ArgError[0] = co.LabelStatus;
  if (status == kErrLabelCharacter) return finish(p, status);
  for_each_argument(p, co,
                    [&](int i, const CoArg& argument, int) { p.ArgError[i] = argument.ArgError; });
  return finish(p, hard_coded_status(p, status));
}

int CopyVALIDNULL(pcd& p, const Co& co, int status) {
  for_each_argument(
      p, co, [&](int i, const CoArg& argument, int) { (void)copy_argument(p, i, argument); });
  return finish(p, hard_coded_status(p, status));
}

pcd with_values(const pcd& p, const Co& co) {
  constexpr int kDecimals = 8;
  constexpr std::string_view kNumbers = "IRXYZ";
  pcd ran = p;
  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (!option || is_labelled(p) || bind_args(ran) != kOk) return p;
  for_each_argument(ran, co, [&](int i, const CoArg& argument, int place) {
    const ArgRec* record = place < co.num_args_act ? GetArgRec(option->arguments[place]) : nullptr;
    if (!record || argument.ArgError || kNumbers.find(record->type) == kNumbers.npos) return;
    if (parse_number(slot_text(ran, i))) return;
    std::string text;
    const double value = record->type == 'I' ? argument.u.i : argument.u.d;
    if (StripTrail0s(text, kDecimals, value, kLabelSize) == kOk) set_slot_text(ran, i, text);
  });
  return ran;
}

}  // namespace qt7
