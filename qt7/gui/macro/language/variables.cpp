#include "qt7/gui/macro/language/variables.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/gui/macro/language/double_variables.h"
#include "qt7/gui/macro/language/reserved_variables.h"

namespace qt7 {
namespace {

VariableTable global;

MacroVariable* find_in(VariableTable& table, std::string_view base) {
  const auto found = table.find(base);
  return found == table.end() ? nullptr : &found->second;
}

MacroVariable* find_local(std::string_view base) {
  return top_frame() ? find_in(top_frame()->vtab, base) : nullptr;
}

MacroVariable* find(std::string_view base) {
  MacroVariable* local = find_local(base);
  return local ? local : find_in(global, base);
}

// Null without a frame.
MacroVariable* find_or_make(std::string_view base) {
  if (MacroVariable* variable = find(base)) return variable;
  return top_frame() ? &top_frame()->vtab[std::string(base)] : nullptr;
}

void cut_label(MacroVariable& variable) {
  if (variable.attributes & kLabelVariable)
    variable.value.resize(std::min(variable.value.find('.'), variable.value.size()));
}

VariableName split(std::string_view name) { return sep_varext(name.substr(1)); }

}  // namespace

VariableName sep_varext(std::string_view name) {
  if (name.starts_with('%')) name.remove_prefix(1);
  const std::size_t point = std::min(name.find('.'), name.size());
  return {name.substr(0, point), name.substr(point)};
}

int vartab_get(std::string_view name, std::string& value) {
  if (!is_variable(name)) {
    const bool is_double = name.starts_with('~');
    value = is_double ? ExpandTilde(name) : std::string(name);
    return is_double ? kOk : kErrNoVariable;
  }
  const auto [base, extension] = split(name);
  if (resv_get(base, value) != 1) {
    if (!extension.empty() && IsLLFReserved(name.substr(1), value)) return kOk;
    const MacroVariable* variable = find(base);
    if (!variable) return value = name, kErrNoVariable;
    value = variable->value;
  }
  value += extension;
  mp(2, "vartab_get: %.*s, %s\n", static_cast<int>(name.size()), name.data(), value.c_str());
  return kOk;
}

std::string vartab_map(std::string_view name) {
  std::string value;
  return vartab_get(name, value) == kOk ? value : "";
}

int vartab_put(std::string_view name, std::string_view value) {
  mp(2, "%s: %.*s, %.*s\n", "vartab_put", static_cast<int>(name.size()), name.data(),
     static_cast<int>(value.size()), value.data());
  if (!is_variable(name)) return error_about(kErrNoVariable, name);
  const std::string_view base = split(name).base;
  if (const int reserved = resv_put(base, value)) return stored(reserved);
  MacroVariable* variable = find_or_make(base);
  if (!variable) return error_about(kErrNoVariable, name);
  if (variable->value == value) return kOk;
  variable->value = value;
  cut_label(*variable);
  return variable->attributes;
}

int vartab_rput(std::string_view name, std::string_view value) {
  value = StripTrailing(StripLeading(value));
  return vartab_put(name, value.starts_with('"') ? std::string(value) : upper(value));
}

int vartab_putlabel(std::string& name, std::string_view value) {
  const std::string label = upper(value);
  name.resize(std::min(name.find('.'), name.size()));
  name += sep_varext(label).extension;
  if (const int error = stored(vartab_put(name, label))) return error;
  return vartab_setattr(name, kLabelVariable);
}

int vartab_declare(std::string_view name) {
  std::string value;
  return vartab_get(name, value) == kOk ? kOk : stored(vartab_put(name, ""));
}

int vartab_global(std::string_view name, std::string_view value) {
  if (!is_variable(name)) return error_about(kErrNoVariable, name);
  const std::string base(split(name).base);
  if (const MacroVariable* local = find_local(base)) {
    global[base] = *local;
    top_frame()->vtab.erase(base);
  } else {
    global.try_emplace(base, MacroVariable{std::string(value), kMadeGlobal});
  }
  return kOk;
}

int vartab_setattr(std::string_view name, int attributes) {
  if (!is_variable(name)) return error_about(kErrNoVariable, name);
  if (MacroVariable* variable = find_or_make(split(name).base)) {
    variable->attributes |= attributes;
    cut_label(*variable);
  }
  return kOk;
}

void vartab_resetattr(int kept) {
  for (auto& [name, variable] : global) variable.attributes &= kept;
  if (top_frame())
    for (auto& [name, variable] : top_frame()->vtab) variable.attributes &= kept;
}

void forget_global_variables() { global.clear(); }

}  // namespace qt7
