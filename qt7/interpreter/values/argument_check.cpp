#include "qt7/interpreter/values/argument_check.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/label_name.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestArgument = 24;
constexpr std::size_t kLongestFileName = 14;
constexpr int kLongestIndirection = 50;

struct Nulls {  // arguments that may stay empty, and those that did
  int auto_possible = 0, learn_possible = 0;
  int auto_empty = 0, learn_empty = 0;
};

struct State {
  Nulls nulls;
  Co learn_co;
};
State state;

void mark_not_given(CoArg& slot) {
  slot = {};
  slot.ArgError = kErrArgumentNotGiven;
}

int slots_of(const OptionRec& option, const Co& co) {
  return std::clamp(option.lists & option_bit::kAllSlots ? kMaxArguments : co.num_args_req, 0,
                    kMaxArguments);
}

const ArgRec* argument_of(const Co& co, int slot) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (!option || slot < 0 || slot >= kMaxArguments) return nullptr;
  return GetArgRec(option->arguments[slot]);
}

// What an argument that was left empty means.
int empty_argument(const ArgRec& argument) {
  switch (argument.empty_class) {
    case 'A':
      ++state.nulls.auto_empty;
      return kErrAutoArgumentMark;
    case 'H':
      return kErrArgumentEmpty;
    case 'L':
      ++state.nulls.learn_empty;
      return kErrArgumentEmpty;
    case 'u':
      return kErrAutoArgumentEmpty;
    default:
      return kErrBadRequest;
  }
}

bool is_sign(char c) { return c == '+' || c == '-'; }

int check_integer(Co& co, int slot) {
  if (const int error = MakeDouble(co, slot)) return error;
  ArgValue& value = co.ar[slot].u;
  if (std::isnan(value.d)) return kErrBadRequest;
  const int32_t whole = whole_number(value.d);
  value.position = 0;
  value.i = whole;
  return 0;
}

// A number, or a feature whose coordinate on the argument's axis is meant.
int check_coordinate(Co& co, int slot, char axis) {
  CoArg& argument = co.ar[slot];
  const std::string text = argument.arg.str();
  const std::string_view unsigned_text = std::string_view(text).substr(is_sign(text[0]) ? 1 : 0);
  const bool is_number =
      !unsigned_text.empty() && std::isdigit(static_cast<unsigned char>(unsigned_text[0]));
  const auto [name, extension] = split_name(unsigned_text);
  if (!is_number && extension.empty()) {
    FeatureRec feature;
    const int found = FindFeatureId(name, feature);
    const bool geometric = (found == 0 || found == kErrStandardFeature) && is_feature(feature.id);
    if (geometric || IsItRsvName(name)) {
      const bool has_point = name.size() < unsigned_text.size();
      argument.arg = text + (has_point ? "" : ".") + axis;
    }
  }
  return MakeDouble(co, slot);
}

int check_switch(Co& co, int slot, const ArgRec& argument) {
  CoArg& given = co.ar[slot];
  const int error = FindSwitch(co, slot, argument);
  if (error == 0) return 0;
  if (co.comm_opt_num == op::kGeomPlane && given.arg == "??") {
    ++state.nulls.learn_empty;
    given.ArgError = kErrArgumentEmpty;
    return kErrArgumentEmpty;
  }
  if (argument.range_kind != 's') return error;
  given.u.position = 0;
  given.u.i = -1;
  return 0;
}

// The extension rule of an argument that names a feature.
int check_extension(const ArgRec& argument, std::string_view name, bool found,
                    FeatureRec& feature) {
  const auto [element, extension] = split_name(name);
  switch (argument.extension_rule) {
    case 'N':
      return extension.empty() ? 0 : kErrExtension;
    case 'S': {
      if (!extension.empty()) {
        if (!found) {
          feature.name = element;
          feature.id = 0;
        }
        int index = 0;
        return MapExtToIndex(extension, feature, index);
      }
      const bool has_value = feature.id & kNumericVariable || feature.id == kStatFeedbackRecord ||
                             feature.id == kLoopRecord;
      return !found || has_value ? 0 : kErrExtension;
    }
    case 'V':
      return extension == "XYZ" || extension == "IJK" ? 0 : kErrExtension;
    default:
      return 0;
  }
}

// An automatic command may be learned with all, none or some of its arguments given.
int check_automatic(Co& co, int flags) {
  Nulls& nulls = state.nulls;
  const int possible = nulls.auto_possible + nulls.learn_possible;
  const int empty = nulls.auto_empty + nulls.learn_empty;
  if (empty == 0) return 0;
  // A slot can't be measured by hand, which its handler says.
  if (co.comm_opt_num == op::kGeomSlot && co.num_args_act < 2 && !learning()) return 0;
  if (empty == possible && nulls.auto_possible > 0) {
    for (CoArg& slot : co.ar)
      if (slot.ArgError) slot.ArgError = kErrArgumentEmpty;
    return 0;
  }
  if (nulls.auto_empty > 0) {
    for (CoArg& slot : co.ar)
      if (slot.ArgError == kErrAutoArgumentMark) slot.ArgError = kErrAutoArgumentEmpty;
    return kErrAutoArgumentEmpty;
  }
  return the_measuring().CheckAutoCo(co, nulls.learn_empty, flags);
}

int check_label(Co& co, const OptionRec& option) {
  const bool names_feature =
      option.kind_letter == 'D' || option.kind_letter == 'F' || option.kind_letter == 'L';
  if (!names_feature || option.label_argument == 0) return 0;
  const ArgRec* argument = GetArgRec(option.label_argument);
  if (!argument) return kErrArgumentNumber;
  int status = CheckForAtSignArg(co, kLabelSlot, *argument);
  if (status == 0) {
    FeatureRec feature;
    status = CheckFeature(*argument, co.Label.view(), true, feature);
  }
  co.LabelStatus = static_cast<int16_t>(status);
  return status;
}

}  // namespace

const Co& LearnCo() { return state.learn_co; }

int CheckArguments(Co& co, int flags) {
  dbgprintf(trace::kPass, 7, "CheckArguments", &co);
  if (learning()) state.learn_co = co;
  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (!option) return IsCmdInDB(co.comm_opt_num) ? kErrOptionNumber : 0;

  const int slots = slots_of(*option, co);
  co.num_args_act = std::clamp(co.num_args_act, 0, kMaxArguments);
  for (int i = co.num_args_act; i < slots; ++i) mark_not_given(co.ar[i]);
  if (co.comm_opt_num == op::kListingValues && co.num_args_act != 9 && co.num_args_act > 0) {
    const CoArg last = co.ar[co.num_args_act - 1];
    mark_not_given(co.ar[co.num_args_act - 1]);
    co.ar[8] = last;
    co.ar[8].arg = last.arg.view().substr(0, 20);
    co.num_args_act = 9;
  }

  state.nulls = {};
  int result = 0;
  ErrorSubject first_subject;
  // The record has a slot for each argument of the line, surplus ones too.
  const int required =
      std::clamp<int>(std::min<int>(co.num_args_req, option->argument_count), 0, kMaxArguments);
  for (int i = 0; i < required; ++i) {
    int16_t& status = co.ar[i].ArgError;
    if (status == 0 || status == kErrArgumentNotGiven)
      status = static_cast<int16_t>(DoArgCheck(i, co, *option));
    if (result == 0 && status && status != kErrArgumentEmpty && status != kErrAutoArgumentMark) {
      result = status;
      first_subject = error_subject();
    }
  }
  if (result == 0) {
    if (co.num_args_act > required)
      result = kErrTooManyArguments;
    else if (option->flags & option_bit::kAutomatic || option->option_class == kAutomaticMove)
      result = check_automatic(co, flags);
  }
  const int label = check_label(co, *option);
  if (label) return label;
  if (result) error_subject() = first_subject;
  return result;
}

bool has_surplus_arguments(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && co.comm_opt_num != op::kListingValues &&
         co.num_args_act > option->argument_count;
}

int DoArgCheck(int slot, Co& co, const OptionRec& option) {
  const ArgRec* record = GetArgRec(option.arguments[slot]);
  if (!record) return kErrArgumentNumber;
  the_argument_defaults().ArgDefSaveArgIds(slot, option.arguments[slot]);
  CoArg& argument = co.ar[slot];
  const bool given = argument.ArgError == 0;
  if (given && argument.ArgKind == kPlainArgument) {
    std::string text = argument.arg.str();
    if (const int error = fix_feature_name(text)) return error;
    argument.arg = text;
  }
  if (record->type == 'T')
    return argument.ArgKind == kBlockArgument ? argument.ArgError : kErrAutoArgumentEmpty;
  if (record->type == 'Q')
    return given ? CheckForAtSignArg(co, slot, *record) : empty_argument(*record);

  state.nulls.auto_possible += record->empty_class == 'A';
  state.nulls.learn_possible += record->empty_class == 'L';
  if (const int error = CheckForAtSignArg(co, slot, *record)) return error;
  if (!given || (argument.ArgKind == kPlainArgument && argument.arg.empty())) {
    argument.arg = "";
    argument.u.position = 0;
    return empty_argument(*record);
  }
  // The words for another program may need blanks and small letters.
  const bool may_be_quoted = co.comm_opt_num == op::kExecExternal && record->type == 'A';
  if (argument.ArgKind == kQuotedArgument && may_be_quoted) return 0;
  if (argument.ArgKind != kPlainArgument) return kErrQuotedText;
  switch (record->type) {
    case 'A':
    case 'D':
      return 0;
    case 'F':
    case 'N': {
      FeatureRec feature;
      return CheckFeature(*record, argument.arg.view(), false, feature);
    }
    case 'I':
      return check_integer(co, slot);
    case 'R':
      return MakeDouble(co, slot);
    case 'S':
      return check_switch(co, slot, *record);
    case 'X':
    case 'Y':
    case 'Z':
      return check_coordinate(co, slot, record->type);
    default:
      return kErrBadRequest;
  }
}

int CheckFeature(const ArgRec& argument, std::string_view name, bool is_label,
                 FeatureRec& feature) {
  if (is_label && name.empty()) return argument.empty_class == 'H' ? 0 : kErrAutoArgumentEmpty;
  if (argument.type == 'N') return CheckFile(argument, name, is_label);
  if (argument.type != 'F') return 0;
  if (is_label && (argument.extension_rule == 'u' || argument.extension_rule == 'O')) return 0;

  std::string text(name);
  if (is_label)
    if (const int error = fix_feature_name(text)) return error;
  if (!text.empty() && is_sign(text[0])) text.erase(0, 1);
  bool found = true;
  int result = 0;
  if (argument.range_kind == 'N') {
    feature.id = kPoint;
  } else {
    const int error = FindFeatureId(text, feature);
    found = error == 0 || error == kErrStandardFeature;
    if (is_label ? error == kErrStandardFeature : !found) result = error;
  }
  if (result == 0) result = check_extension(argument, text, found, feature);
  if (result)
    lprintf(trace::kFeat, "CheckFeature failed: islabel = %d; ext = %s; fname = %s\n", is_label,
            std::string(split_name(text).second).c_str(), text.c_str());
  return result;
}

int CheckFile(const ArgRec& argument, std::string_view name, bool is_label) {
  if (argument.extension_rule == 'O') return 0;
  std::string text(name);
  if (is_label)
    if (const int error = fix_feature_name(text)) return error;
  if (text.size() > kLongestFileName) return kErrNameTooLong;
  const bool good = std::all_of(text.begin(), text.end(), [](unsigned char c) {
    return c > 127 || std::isalnum(c) || std::string_view("_.-[]").find(c) != std::string::npos;
  });
  return good ? 0 : kErrNameCharacter;
}

std::string indirect_number(double value) {
  const double decimals = std::clamp(cv()->resolution[cv()->inch ? 1 : 0][0], 0.0, 10.0);
  return fixed_text(value, 0, static_cast<int>(decimals));
}

int CheckForAtSignArg(Co& co, int slot, const ArgRec& argument) {
  const bool is_label = slot == kLabelSlot;
  if (is_label) {
    if (co.LabelStatus || !co.Label.view().starts_with('@')) return 0;
  } else {
    const CoArg& given = co.ar[slot];
    if (given.ArgError || given.ArgKind != kPlainArgument || !given.arg.view().starts_with('@') ||
        std::string_view("ADFINQRSXYZ").find(argument.type) == std::string_view::npos)
      return 0;
  }
  if (argument.extension_rule == 'I') return kErrIndirection;
  const bool keeps_reference = argument.extension_rule == 'L';
  const auto replace = [&](std::string_view text) {
    if (is_label)
      co.Label = text;
    else
      co.ar[slot].arg = text;
    return is_label ? IsLabelValid(text) : 0;
  };

  std::string text = is_label ? co.Label.str() : co.ar[slot].arg.str();
  for (int lookup = 1; lookup <= kLongestIndirection; ++lookup) {
    const auto [name, extension] = split_name(text);
    std::string value;
    const int error = FindStringFeature(name, extension, value);
    if (error == kErrNoFeature || error == kErrNotAText) {
      double number = 0;
      if (expr(std::string_view(text).substr(1), number)) return 0;
      return replace(indirect_number(number));
    }
    if (error) return 0;
    bool made_reference = false;
    if (keeps_reference && !value.starts_with('@')) {
      if (lookup == 1) return 0;
      value.insert(0, 1, '@');
      made_reference = true;
    }
    text = upper(value).substr(0, kLongestArgument);
    if (const int wrong = fix_feature_name(text)) return wrong;
    if (made_reference || !text.starts_with('@')) return replace(text);
    replace(text);
  }
  return kErrIndirection;  // the chain leads back to itself
}

int CheckForAtSign(std::string_view text, std::string& value, int room) {
  const std::size_t start = std::min(text.find_first_not_of(" \t"), text.size());
  value = text.substr(start);
  if (const int error = fix_feature_name(value, room)) return error;
  if (value.starts_with('@')) {
    const auto [name, extension] = split_name(value);
    std::string named;
    if (const int error = FindStringFeature(name, extension, named)) return error;
    value = upper(named);
  }
  lprintf(trace::kFunc, "CheckForAtSign: tout = !%s!\n", value.c_str());
  const auto [name, extension] = split_name(value);
  std::string found;
  const int error = FindStringFeature(name, extension, found);
  if (error == 0) value = found.substr(0, std::max(room - 1, 0));
  lprintf(trace::kFunc, "CheckForAtSign: Value = !%s!\n", value.c_str());
  return error;
}

int MakeDouble(Co& co, int slot) {
  if (slot < 0 || slot >= std::min(co.num_args_act, kMaxArguments)) return kErrNoSuchArgument;
  CoArg& argument = co.ar[slot];
  if (argument.ArgKind != kPlainArgument) return kErrTextForNumber;
  argument.u.d = 0;
  if (argument.arg.empty()) return kErrArgumentNotGiven;
  int result = expr(argument.arg.view(), argument.u.d);
  if (result == 0) result = CheckBounds(co, slot);
  lprintf(trace::kTools, "MakeDouble: s = %s\n", argument.arg.c_str());
  lprintf(trace::kTools, "          : d = %lf (RetVal = %d)\n", argument.u.d, result);
  return result;
}

int CheckBounds(Co& co, int slot) {
  const ArgRec* argument = argument_of(co, slot);
  // Values to be written are texts for the database, which have no limits.
  if (!argument || std::string_view("IRXYZ").find(argument->type) == std::string_view::npos)
    return 0;
  const double value = co.ar[slot].u.d;
  if (argument->range_kind != 'C' && argument->range_kind != 'S') {
    // The result of a calculation that has overflowed can be compared, but is no place or size.
    const bool compared = co.comm_opt_num == op::kBranchTest || co.comm_opt_num == op::kBranchRun;
    return std::isfinite(value) || compared || argument->type == 'I' ? 0 : kErrAboveRange;
  }
  const double unit = argument->range_kind == 'C' && cv()->inch ? kMmPerInch : 1;
  if (value < GetRange(argument->first) / unit) return kErrBelowRange;
  return value <= GetRange(argument->last) / unit ? 0 : kErrAboveRange;  // or no number at all
}

int FindSwitch(Co& co, int slot, const ArgRec& argument) {
  CoArg& given = co.ar[slot];
  const int index = switch_index(given.arg, argument);
  if (index < 0) return kErrNoSuchSwitch;
  given.u.position = 0;
  given.u.i = index;
  return 0;
}

}  // namespace qt7
