// The installation's own named numbers and texts: lines NAME = 25.4 or NAME = "text" of the file
// "_constants".
#include <cmath>
#include <map>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/text.h"
#include "qt7/store/roles/language.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {

namespace {

constexpr std::size_t kMostConstants = 150;

std::map<std::string, RsvValue, std::less<>> constants;

bool parse_constant(std::string_view line, std::string& name, RsvValue& value) {
  const std::size_t equals = line.find('=');
  if (line.starts_with('!') || equals == std::string_view::npos) return false;
  const std::string_view label = StripLeading(line.substr(0, equals));
  name = upper(label.substr(0, label.find_first_of(" \t")));
  if (name.empty()) return false;

  const std::string_view definition = line.substr(equals + 1);
  const std::size_t opening = definition.find('"');
  if (opening != std::string_view::npos) {
    const std::size_t closing = definition.find('"', opening + 1);
    if (closing == std::string_view::npos) return false;
    value.utype = kTextPointer;
    value.text = definition.substr(opening + 1, closing - opening - 1);
    return true;
  }
  value.utype = kHeldDouble;
  if (the_language().expr(definition, value.number) != 0) return false;
  const double whole = std::round(value.number);
  if (std::abs(value.number - whole) < 1e-10) value.number = whole;
  return true;
}

void trace_definition(const std::string& name, const RsvValue& value) {
  if (value.utype == kTextPointer)
    lprintf(trace::kFeat, "addr name = %10ld; chr = %10ld; %s %s\n", 0L, 0L, name.c_str(),
            value.text.c_str());
  else
    lprintf(trace::kFeat, "addr name = %10ld; dou = %10ld; %s %f\n", 0L, 0L, name.c_str(),
            value.number);
}

void trace_table() {
  int i = 0;
  for (const auto& [name, value] : constants) {
    if (value.utype == kTextPointer)
      lprintf(trace::kFeat, "  [%3d] : %s = ~%s~\n", i++, name.c_str(), value.text.c_str());
    else
      lprintf(trace::kFeat, "  [%3d] : %s = %f\n", i++, name.c_str(), value.number);
  }
}

}  // namespace

int InitCrsvData() {
  if (!constants.empty()) return kOk;
  std::string path, bytes;
  if (f_FileExists("_constants", kMiscFile, 0, path) != 0 || read_file(path, bytes) != 0)
    return kOk;
  for (const std::string_view line : split_lines(bytes)) {
    if (constants.size() == kMostConstants) break;
    std::string name;
    RsvValue value;
    if (!parse_constant(line, name, value)) continue;
    // The last definition counts; the one before stays under a name that programs can't write.
    if (auto earlier = constants.extract(name)) {
      for (char& letter : earlier.key()) letter = static_cast<char>(TKtolower(letter));
      constants.insert(std::move(earlier));
    }
    trace_definition(name, value);
    constants[name] = value;
  }
  trace_table();
  return kOk;
}

int CheckCrsvName(std::string_view name) {
  RsvValue value;
  return CheckCrsvName(name, value);
}

int CheckCrsvName(std::string_view name, RsvValue& value) {
  const std::string wanted(name);
  lprintf(trace::kFeat, "CheckCrsvNames:  looking for %s\n", wanted.c_str());
  const auto found = constants.find(name);
  if (found == constants.end()) return kOk;
  value = found->second;
  if (value.utype == kTextPointer)
    lprintf(trace::kFeat, "CheckCrsvNames:  %s = ~%s~\n", wanted.c_str(), value.text.c_str());
  else
    lprintf(trace::kFeat, "CheckCrsvNames:  %s = %f\n", wanted.c_str(), value.number);
  return kErrReservedFound;
}

int FreeCrsvData() {
  constants.clear();
  return kOk;
}

}  // namespace qt7
