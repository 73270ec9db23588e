// Argument records are shared by many options: a record says how one kind of value is checked.
#include "qt7/foundation/language/argument_db.h"

#include <cstdio>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/record_array.h"
#include "qt7/foundation/language/argument_limits.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/fonts_locale.h"

namespace qt7 {
namespace {

struct ArgumentDb {
  bool loaded = false;
  std::vector<ArgRec> records;
  std::vector<FixedText<kArgumentTextSize>> texts;
};
ArgumentDb arguments;

void print_unused_texts() {
  std::vector<bool> used(arguments.texts.size() + 1);
  for (const ArgRec& record : arguments.records)
    if (record.text_number > 0 && record.text_number < static_cast<int>(used.size()))
      used[record.text_number] = true;
  std::printf("argtextrecs = %d; records not used follows:\n",
              static_cast<int>(arguments.texts.size()));
  for (std::size_t n = 1; n < used.size(); ++n)
    if (!used[n])
      std::printf("Text[%d] = %s\n", static_cast<int>(n), arguments.texts[n - 1].str().c_str());
  std::printf("DONE args\n");
}

}  // namespace

int InitArgDb() {
  if (arguments.loaded) return kOk;
  int result = read_record_array("_args.data", arguments.texts);
  if (result == kOk) result = read_record_array("DBargs.data", arguments.records);
  if (result != kOk) {
    arguments = {};
    return result;
  }
  arguments.loaded = true;
  if (debuglevel & trace::kDatabase) print_unused_texts();
  return kOk;
}

void FreeArgDb() { arguments = {}; }

int argument_record_count() { return static_cast<int>(arguments.records.size()); }

const ArgRec* GetArgRec(int n) {
  dberr = 0;
  if (n >= 1 && n <= argument_record_count()) return &arguments.records[n - 1];
  dberr = kErrArgumentNumber;
  return nullptr;
}

std::string argument_text(const ArgRec& record) {
  const int n = record.text_number;
  return n >= 1 && n <= static_cast<int>(arguments.texts.size()) ? arguments.texts[n - 1].str()
                                                                 : std::string();
}

int SetArgDef(int n, int default_setting) {
  if (!GetArgRec(n)) return kErrArgumentNumber;
  arguments.records[n - 1].default_setting = static_cast<int16_t>(default_setting);
  return kOk;
}

double GetRange(int n) {
  dberr = 0;
  if (n >= 0 && n < static_cast<int>(std::size(kArgumentLimits))) return kArgumentLimits[n];
  dberr = kErrRangeNumber;
  return 0;
}

int switch_index(std::string_view word, const ArgRec& argument) {
  const auto find_in = [&](std::string (*words)(int)) {
    for (int n = argument.first; n <= argument.last; ++n) {
      const std::string candidate = words(n);
      if (!candidate.empty() && candidate != "." && candidate == word) return n - argument.first;
    }
    return -1;
  };
  const int index = find_in(GetSwitch);
  return index < 0 && language_letter() != 'e' ? find_in(GetSwitchENG) : index;
}

}  // namespace qt7
