#include "xeq/translate/program_reader.h"

#include <cstdio>
#include <set>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"
#include "xeq/tool_driver.h"
#include "xeq/translate/reply.h"
#include "xeq/translate/text_lines.h"

namespace qt7 {
namespace {

constexpr int kLevel = 1;
// Not beside the text, where a program that runs keeps the same files.
constexpr const char* kStoredFolder = "/u/tmp/";

int lines_of(const Co& co) {
  for (int slot = 0; slot < co.num_args_act && slot < kMaxArguments; ++slot)
    if (co.ar[slot].ArgKind == kBlockArgument) return 1 + co.NumLines;
  return 1;
}

using VisitRecord = std::function<int(const Co& co, int line)>;

int answer_of(const Statement& statement, const VisitStatement& visit) {
  const int status = visit(statement);
  return statement.fault() ? statement.fault() : status;
}

int visit_records(const VisitRecord& visit) {
  int64_t ignored = 0;
  if (const int bad = RewindCoRTL(ignored)) return bad;
  Co co;
  for (int line = 1; ReadCoRTL(co); line += lines_of(co))
    if (const int status = visit(co, line)) return status;
  return ReadErrorRTL();
}

int name_the_place(int status, const std::string& path) {
  const CompilerPlace& place = compiler_place();
  // The compiler may have printed a last line that has no line end.
  if (!place.BuildRandNextCmd.empty() && !place.BuildRandNextCmd.ends_with('\n'))
    std::putchar('\n');
  return failure_at(status, path, place.BuildRandLineNo);
}

void read_unit_remark(std::string_view remark, std::optional<bool>& inches) {
  constexpr int kInches = 1, kMillimetres = 2;
  if (!remark.starts_with(kUnitRemark)) return;
  const int flag = leading_integer(remark.substr(remark.find('=') + 1));
  if (flag == kInches || flag == kMillimetres) inches = flag == kInches;
}

// Each visitor sees the whole program before the next begins.
int read_program(const std::string& path, ProgramKind kind,
                 std::initializer_list<VisitRecord> visitors) {
  const int32_t type = kind << 16 | kFourFiles;
  const std::size_t name_at = path.rfind('/') + 1;
  const std::string name = path.substr(name_at);
  RTLorLIB = 0;
  if (const int bad = ProcessFileGT(path.substr(0, name_at), kStoredFolder, name, type))
    return name_the_place(bad, path);
  SubLevel = kLevel;
  LookUp entry;
  if (const int bad = MakeStdAloneRTL(kLevel, type, kStoredFolder, name, name, "r+", entry))
    return name_the_place(bad, path);
  int status = kOk;
  for (const VisitRecord& visit : visitors)
    if (status == kOk) status = visit_records(visit);
  const int closed = CloseScanFileGT(0, kLevel);
  return status ? status : closed;
}

}  // namespace

bool Statement::given(int slot) const {
  return slot < co_.num_args_act && slot < kMaxArguments &&
         (co_.ar[slot].ArgKind != kPlainArgument || !co_.ar[slot].arg.empty());
}

std::string_view Statement::word(int slot) const {
  return given(slot) ? co_.ar[slot].arg.view() : std::string_view();
}

int Statement::choice(int slot) const {
  const OptionRec* option = given(slot) && IsCmdInDB(code()) ? GetOptId(code()) : nullptr;
  if (!option || slot >= option->argument_count) return -1;
  const ArgRec* argument = GetArgRec(option->arguments[slot]);
  return argument && argument->type == 'S' ? switch_index(word(slot), *argument) : -1;
}

double Statement::number(int slot) const {
  if (!given(slot)) return 0;
  const std::optional<double> value = parse_number(word(slot));
  if (!value) note_fault(slot, "is not a number: " + std::string(word(slot)));
  return value.value_or(0);
}

bool Statement::is_partial(int angle_slot) const {
  if (!given(angle_slot) || !given(angle_slot + 1)) return false;
  const double start = number(angle_slot), end = number(angle_slot + 1);
  return start != end && !(start == 0 && end == D_360);
}

Vec3 Statement::vector(int slot) const {
  return {number(slot), number(slot + 1), number(slot + 2)};
}

Vec3 Statement::point(int slot) const {
  for (int i = slot; i < slot + 3; ++i)
    if (!given(i)) note_fault(i, "is missing");
  return unit_ * vector(slot);
}

std::vector<Vec3> Statement::point_file(int slot) const {
  std::string path, text;
  if (f_MakeName(word(slot), kCadFile, path) != kOk || read_file(path, text) != kOk) return {};
  std::vector<Vec3> points;
  TextLines lines(text);
  for (std::string_view line; lines.next(line);) {
    if (line.find_first_not_of(" \t") == line.npos) continue;
    Vec3 point;
    for (double& coordinate : point.v) {
      const std::optional<double> value = parse_number(take_word(line, " \t"));
      if (!value) {
        note_fault(slot, format_text("names %s, and line %d there isn't a point",
                                     std::string(word(slot)).c_str(), lines.number()));
        return {};
      }
      coordinate = unit_ * *value;
    }
    points.push_back(point);
  }
  return points;
}

std::string Statement::text(int slot) const {
  if (!given(slot) || co_.ar[slot].ArgKind != kQuotedArgument) return std::string(word(slot));
  std::string text;
  if (ReadTextRTL(co_.ar[slot].u.position, true, text) != kOk) note_fault(slot, "can't be read");
  return text;
}

std::string Statement::text() const {
  std::string text;
  const int bad =
      code() == op::kComment ? ReadTextRTL(co_.txt, true, text) : ReadTextBufferRTL(co_, text);
  if (bad && !fault_) fault_ = refuse(GetError(bad));
  return text;
}

std::optional<Statement::Measured> Statement::measured() const {
  if (code() != op::kScanPoint && code() != op::kMeasure) return {};
  const int first = code() == op::kScanPoint ? 1 : 0;
  return Measured{point(first), vector(first + 3)};
}

void Statement::warn(std::string_view loss) const {
  std::printf("WARNING: %s %s!\n", std::string(label()).c_str(), std::string(loss).c_str());
}

int Statement::refuse(std::string_view what) const {
  return fault_ ? fault_ : failure_in_line(path_, line_, what);
}

void Statement::note_fault(int slot, std::string_view what) const {
  fault_ = refuse(format_text("Argument %d ", slot + 1) + std::string(what));
}

int read_scan(const std::string& path, const VisitStatement& visit) {
  const auto pass_on = [&](const Co& co, int line) {
    return answer_of(Statement(co, path, line), visit);
  };
  return read_program(path, kScanProgram, {pass_on});
}

int read_scan_and_unit(const std::string& path, bool& inches, const VisitStatement& visit) {
  return read_scan(path, [&](const Statement& statement) {
    if (statement.code() == op::kScanSetup && statement.given(0)) inches = statement.choice(0) == 1;
    return visit(statement);
  });
}

int read_model(const std::string& path, std::optional<bool>& inches, const VisitStatement& visit) {
  double unit = 1;
  bool has_said = false;
  std::set<std::string> in_blocks;
  const auto find_members = [&](const Co& co, int line) {
    const Statement link(co, path, line);
    if (link.code() == op::kCadLink)
      for (int slot = 1; link.given(slot); ++slot) in_blocks.insert(upper(link.word(slot)));
    return kOk;
  };
  const auto pass_on = [&](const Co& co, int line) {
    const Statement statement(co, path, line, unit, in_blocks.contains(upper(co.Label)));
    if (statement.code() == op::kComment && !has_said) read_unit_remark(statement.text(), inches);
    if (statement.code() != op::kCadmanUnits) return answer_of(statement, visit);
    const bool now_inches = statement.choice(0) == 1;
    if (!std::exchange(has_said, true)) inches = now_inches;
    unit = now_inches == *inches ? 1 : now_inches ? kMmPerInch : 1 / kMmPerInch;
    return kOk;
  };
  return read_program(path, kPartProgram, {find_members, pass_on});
}

}  // namespace qt7
