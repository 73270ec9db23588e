// An older command is translated without a second check of its arguments. So each one is run beside
// its twin in today's language, and what the handlers get and what comes of it must be the same.
#include "tests/older/twins.h"

#include <gmock/gmock.h>

#include <map>
#include <regex>
#include <set>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/text_section.h"
#include "sim/operator/program_text.h"
#include "sim/runners/program_runner.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {
namespace {

constexpr int32_t kFirstOlder = 80001, kLastOlder = 80427, kLastCode = 99999;
constexpr int32_t kLastLine = op::kTraceMask;
// They need a machine, an outside program or a caller: their record is all that is compared.
const std::set<int32_t> kNotRun = {op::kMoveTable,      op::kToolRack,       op::kToolChange,
                                   op::kExecExternal,   op::kExecSubroutine, op::kSubroutineStart,
                                   op::kSubroutineEnd,  op::kProgramDelay,   op::kQualifyDirection,
                                   op::kFeatureRead,    op::kFilePartHeader, op::kStatisticsChart,
                                   op::kSetupCompensate};

bool is_older(int32_t code) { return code >= kFirstOlder && code <= kLastOlder; }

struct Watch {
  std::map<int32_t, Handler> handlers;
  std::set<int32_t> older_codes;
  const Co* older = nullptr;  // the one that is being translated
  std::string commands, result;
} watch;

const ArgRec& argument_of(const Co& co, int slot) {
  return *GetArgRec(GetOptId(co.comm_opt_num)->arguments[slot]);
}

std::string value_of(const Co& co, int slot) {
  const CoArg& argument = co.ar[slot];
  std::string text = argument.arg.str();
  const char type = argument_of(co, slot).type;
  if (type == 'I' || (type == 'S' && argument.u.i >= 0)) return std::to_string(argument.u.i);
  if (std::string_view("RXYZ").find(type) != text.npos) return format_text("%.9g", argument.u.d);
  if (type == 'Q' && co.comm_opt_num == op::kFileWrite) return text;  // numbers may stand there
  const int result = type == 'Q'   ? GetStringArg(co, slot, text)
                     : type == 'T' ? ReadTextBufferRTL(co, text)
                                   : 0;
  EXPECT_EQ(result, 0);
  return text;
}

std::string described(const Co& co) {
  std::string line = co.Label.str() + " = " + std::to_string(co.comm_opt_num);
  // RACK/CHANGE leaves it to the rack's program which tool is meant.
  if (co.comm_opt_num == op::kToolChange) return line + '\n';
  for (int slot = 0; slot < GetOptId(co.comm_opt_num)->argument_count; ++slot)
    line += ", " + (given(co, slot) ? value_of(co, slot) : "");
  return line + '\n';
}

int slot_with(const Co& co, std::string_view text) {  // -1 unless exactly one has it
  int found = -1;
  for (int slot = 0; slot < co.num_args_act; ++slot) {
    if (!given(co, slot) || !(co.ar[slot].arg == text)) continue;
    if (found >= 0) return -1;
    found = slot;
  }
  return found;
}

// What the interpreter would have checked and done for the native command.
void expect_as_strict(const Co& older, const Co& native) {
  const OptionRec &own = *GetOptId(older.comm_opt_num), &twin = *GetOptId(native.comm_opt_num);
  constexpr int kBeforeAndAfter = option_bit::kWaits | option_bit::kUpdatesProbe;
  EXPECT_EQ(twin.controller & kBeforeAndAfter & ~own.controller, 0) << "waits, updates-probe";
  EXPECT_EQ(twin.flags & ~option_bit::kAutomatic & ~own.flags, 0) << "what it moves";
  EXPECT_EQ(twin.placement & ~own.placement, 0) << "where it may stand";
  for (int slot = 0; slot < native.num_args_act; ++slot) {
    const int source = slot_with(older, native.ar[slot].arg);
    if (source < 0 || slot_with(native, native.ar[slot].arg) != slot) continue;
    const ArgRec &from = argument_of(older, source), &to = argument_of(native, slot);
    if ((to.type != 'I' && to.type != 'R') || (to.range_kind != 'C' && to.range_kind != 'S'))
      continue;
    EXPECT_EQ(from.range_kind, to.range_kind) << "unit of argument " << source + 1;
    if (from.range_kind != to.range_kind) continue;
    EXPECT_GE(GetRange(from.first), GetRange(to.first)) << "argument " << source + 1;
    EXPECT_LE(GetRange(from.last), GetRange(to.last)) << "argument " << source + 1;
  }
}

std::string numbers(std::span<const double> values) {
  std::string text;
  for (const double value : values)
    text += format_text(" %.5f", std::abs(value) < 5e-6 ? 0 : value);
  return text + '\n';
}

std::string state_of_things() {
  std::string info;
  EXPECT_EQ(f_MakeName("X", kInfoFile, info), 0);
  const TipBlock& tip = cv()->tip;
  std::string text = info + '\n' +
                     numbers(std::array{sm.DefOverhang, sm.DefSampleRadius, double(DevSign),
                                        tip.refsphdia, tip.data.prbdia}) +
                     numbers(tip.data.xyz);
  if (FeatureRec f; FindFeature("F", f) == kOk)
    text += format_text("F %x", f.id) + numbers(f.xyz) + numbers(f.ijk) + numbers(f.scn);
  return text;
}

int watched(Co& co, int done) {
  const int32_t code = co.comm_opt_num;
  if (code == kLastLine) return watch.result = state_of_things(), kOk;
  if (!GetOptId(code)) return watch.handlers[code](co, done);  // comments and assignments
  if (is_older(code)) {
    watch.older_codes.insert(code);
    const Co as_written = co;
    watch.older = &as_written;
    const int result = watch.handlers[code](co, done);
    watch.older = nullptr;
    return result;
  }
  if (!done) watch.commands += described(co);
  if (!done && watch.older) expect_as_strict(*watch.older, co);
  return kNotRun.contains(code) ? kOk : watch.handlers[code](co, done);
}

void watch_all_handlers() {
  if (!watch.handlers.empty()) return;
  register_runner_handlers();
  Co co;
  for (co.comm_opt_num = 1; co.comm_opt_num <= kLastCode; ++co.comm_opt_num)
    if (const Handler handler = FindFunc(co)) {
      watch.handlers[co.comm_opt_num] = handler;
      add_handlers({{{co.comm_opt_num, watched}}});
    }
}

// In a turned and shifted alignment, so that what is converted twice or never shows.
std::string outcome(const PrivateTree& tree, const Twins& row, const std::string& lines,
                    bool inch) {
  for (const char* left : {"/u/qt7/run_data", "/u/qt7/part/TWIN"})
    std::filesystem::remove_all(tree(left));
  tree.write(
      "/u/tmp/twin.txt",
      std::string("MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; BALL, 2\n"
                  "ALIGN/MOVE; 30, 20, 10\nALIGN/ROTATE; 25, X_AXIS\n"
                  "FILE/CONFIGURE; 0, , , , , PRINTER\n") +
          (inch ? "UNITS/INCH;\nMILLI = 1 / 25.4\n" : "MILLI = 1\n") + row.before + '\n' + lines +
          '\n' + row.after + "\nTRACE/MASK; 0\n");
  watch.commands = watch.result = "";
  testing::internal::CaptureStdout();
  const ProgramError error = run_program(tree("/u/tmp/twin.txt"), {});
  static const std::regex kTimeOfDay("[0-9]{2}:[0-9]{2}:[0-9]{2}");
  const std::string printed =
      std::regex_replace(testing::internal::GetCapturedStdout(), kTimeOfDay, "");
  EXPECT_EQ(error.code, 0) << error.line_text << ": " << error.message;
  return (row.likeness == kSameCommands ? watch.commands : "") + printed + watch.result;
}

class OlderLanguage : public testing::TestWithParam<bool> {};

TEST_P(OlderLanguage, EveryOptionDoesWhatItsTwinDoes) {
  const PrivateTree tree;
  copy_vocabulary(tree);
  copy_settings(tree);
  ASSERT_EQ(make_part_directories("OTHER"), 0);
  tree.write("/u/qt7/usr_data/format/MINE", "text\n");
  watch_all_handlers();
  for (const Twins& row : twins()) {
    SCOPED_TRACE(row.older);
    const std::string older = outcome(tree, row, row.older, GetParam());
    EXPECT_EQ(older, outcome(tree, row, row.native, GetParam()));
  }
  constexpr int kOlderOptions = 153;
  EXPECT_EQ(watch.older_codes.size(), kOlderOptions);
  for (const auto& [code, handler] : watch.handlers)
    EXPECT_TRUE(!is_older(code) || watch.older_codes.contains(code)) << code << " has no twin";
}

INSTANTIATE_TEST_SUITE_P(In, OlderLanguage, testing::Bool(),
                         [](const auto& inch) { return inch.param ? "Inches" : "Millimetres"; });

}  // namespace
}  // namespace qt7::test
