// Argument records are shared by many options: a record says how one kind of value is checked.
#include "qt7/foundation/argument_db.h"

#include <cstdio>
#include <vector>

#include "qt7/foundation/command_db.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/record_array.h"

namespace qt7 {
namespace {

// Limits that argument records refer to by number. The large whole numbers are the feature kinds
// that an argument allows.
constexpr double kRanges[] = {0,
                              100,
                              360,
                              -360,
                              90,
                              -90,
                              9999999,
                              -9999999,
                              20,
                              60,
                              1,
                              -1,
                              360,
                              3,
                              30,
                              999.5,
                              -999.5,
                              2147483647,
                              -2147483648.0,
                              5,
                              180,
                              6,
                              10,
                              36,
                              1,
                              255,
                              255,
                              127,
                              9,
                              5,
                              24,
                              100,
                              100,
                              4,
                              50,
                              6,
                              671219712,
                              1,
                              5,
                              9,
                              687996928,
                              13,
                              14,
                              15,
                              704774144,
                              262144,
                              131072,
                              -2,
                              -3,
                              -4,
                              -5,
                              -6,
                              738328576,
                              -7,
                              -1,
                              -180,
                              105,
                              -8,
                              0.001,
                              755105792,
                              -9,
                              771883008,
                              1006895104,
                              1023672320,
                              1040449536,
                              1057226752,
                              1074003968,
                              1090781184,
                              1107558400,
                              1124335616,
                              1141112832,
                              1174667264,
                              1191444480,
                              721551360,
                              1157890048,
                              -11,
                              -12,
                              -13,
                              6,
                              2,
                              3,
                              5,
                              2000,
                              -14,
                              -15,
                              -16,
                              -17,
                              65536};
static_assert(std::size(kRanges) == 88);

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
  if (n >= 0 && n < static_cast<int>(std::size(kRanges))) return kRanges[n];
  dberr = kErrRangeNumber;
  return 0;
}

}  // namespace qt7
