// CAD/READ: each line is parsed, checked and executed in the model's unit. What was read before an
// error stays.
#include <set>

#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/text/model_text.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/run/explain_failure.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/model_files.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::cad {
namespace {

constexpr std::size_t kLongestLine = 300;
constexpr int kSlotsOfPlainText = 8;
enum ErrorMode { kStop, kAsk, kIgnore };
enum Text { kKeepQuestion = 448, kErrorsInAll, kInFile, kFirstErrorIn };

struct Fault {
  int line = 0;
  std::string message;
};

bool may_stand_in_model(int32_t code) {
  return (code >= op::kCadtableLine && code <= op::kCadSphere) || code == op::kCadmanComment ||
         code == op::kCadmanUnits || code == op::kComment;
}

// The parser understood everything, but a part program couldn't hold such a line.
bool is_only_too_long(int result, const Co& statement) {
  return result == kErrTooLong && statement.comm_opt_num != 0 && statement.LabelStatus == kOk &&
         std::ranges::count(statement.ar, kErrTooLong, &CoArg::ArgError) == 0;
}

bool is_remark(std::string_view line) {
  const std::size_t first = line.find_first_not_of(" \t");
  return first == line.npos || line[first] == '!';
}

// In a part program the text is a format, where only a value can give these signs.
std::string with_signs_as_values(std::string_view line) {
  std::string format, values;
  for (const char c : line.substr(0, line.find_last_not_of(" ,") + 1)) {
    const bool is_sign = c == '%' || c == '\\';
    format += is_sign ? "%c" : std::string(1, c);
    if (is_sign) values += ", " + std::to_string(c);
  }
  return format + values;
}

class ModelReader {
 public:
  explicit ModelReader(const Co& co)
      : records_(choice(co, 1) == 1 && learning()),
        error_mode_(choice(co, 4)),
        keeps_comments_(choice(co, 5) != 0) {}

  bool records() const { return records_; }

  // 0, kErrWithOwnText for a fault in the text, or what else has ended the reading.
  int read(std::string_view name, std::string_view text) {
    int result = read_lines(text);
    if (result == kOk && errors_ > 0 && error_mode_ == kAsk && learning() && !operator_keeps(name))
      result = kErrWithOwnText;
    if (result == kErrWithOwnText)
      error_details().error_text =
          format_text("%s %d: %s", std::string(name).c_str(), fault_.line, fault_.message.c_str());
    return result == kOk ? record_unit() : result;
  }

 private:
  int read_lines(std::string_view text) {
    const Changed inch(cv()->inch, state().CadUnits);
    const Changed both_kinds(state().CadNomAct, kCadBoth);
    const Changed unseen(activity().DisplayOfFeatureOverride, true);
    int number = 1;
    for (; !text.empty(); ++number) {
      std::string_view line = text.substr(0, text.find('\n'));
      text.remove_prefix(std::min(line.size() + 1, text.size()));
      if (line.ends_with('\r')) line.remove_suffix(1);
      if (const int stop = poll(number - 1)) return stop;
      if (const int end = read_line(line, number)) return end;
    }
    return define_missing_layers(number);
  }

  // Many drawings name layers that they define nowhere. Without them nothing could be shown.
  int define_missing_layers(int number) {
    for (const std::string& name : std::exchange(layers_, {})) {
      CadTableRec layer;
      if (load(with_prefix(table_prefix(kCadLayerTable), name), layer) != kErrNoFeature) continue;
      if (const int end = read_line(name + " = CADTABLE/LAYER;", number)) return end;
    }
    return kOk;
  }

  int read_line(std::string_view line, int number) {
    if (!records_ && is_remark(line)) return kOk;
    forget_explanation();
    Co statement;
    int error = parse(line, statement);
    const bool foreign = error == kOk && !may_stand_in_model(statement.comm_opt_num);
    if (foreign) error = kErrNoCommand;
    if (error == kOk && statement.comm_opt_num == op::kCadmanComment && !keeps_comments_)
      return kOk;
    if (error == kOk) error = execute(statement);
    if (error == kOk && statement_of(statement.comm_opt_num)) error = look_after(statement);
    if (error == kOk) return record(line, statement);
    // A full disk is no fault of the text, and can't be passed over.
    if (error == kErrFeatureWrite) return error;
    if (++errors_ == 1 || foreign)
      fault_ = {number, explained_error(explain_failure(statement, error, error))};
    return foreign || error_mode_ == kStop ? kErrWithOwnText : kOk;
  }

  int parse(std::string_view line, Co& statement) const {
    if (line.size() > kLongestLine) return kErrTooLong;
    const int result = BuildStruct(line, statement);
    if (result == kErrAwaitsMoreLines) return kErrSyntax;
    return !records_ && is_only_too_long(result, statement) ? kOk : result;
  }

  // Not through the execution pass: the program's ON ERROR must see the failure of CAD/READ, not
  // those of single lines.
  static int execute(Co& statement) {
    if (statement.comm_opt_num == op::kComment) return kOk;
    if (const int error = CheckArguments(statement, 0)) return error;
    const Handler handler = FindFunc(statement);
    if (const int error = handler ? handler(statement, 0) : kErrNoHandler) return error;
    if (statement.comm_opt_num == op::kCadmanUnits) {
      cv()->inch = state().CadUnits;
      state().CadPolyUnits.reset();  // of point files as well, and only while this text is read
    }
    return kOk;
  }

  // What a feature refers to may be missing, or damaged.
  int look_after(const Co& feature) {
    if (given(feature, 1)) layers_.insert(feature.ar[1].arg.str());
    if (feature.comm_opt_num != op::kCadPolyline) return kOk;
    std::string path;
    if (const int error = f_FileExists(feature.ar[4].arg, kCadFile, 4, path)) return error;
    return check_point_file(path);
  }

  int record(std::string_view line, Co& statement) {
    if (!records_) return kOk;
    if (const int error = record_unit()) return error;
    if (statement.comm_opt_num == op::kCadmanUnits) return kOk;  // it would outlast the model
    if (statement.comm_opt_num == op::kCadText && statement.num_args_act <= kSlotsOfPlainText)
      if (const int error = BuildStruct(with_signs_as_values(line), statement = Co())) return error;
    return WriteAppendBuffer("CAD/READ", statement);
  }

  // What is learned must be executed in the unit that it was read in.
  int record_unit() {
    if (!records_ || std::exchange(recorded_inch_, cv()->inch) == cv()->inch) return kOk;
    Co unit;
    InitQT7Co(unit, cmd::kUnits, cv()->inch ? op::kUnitsInch : op::kUnitsMm, 0);
    return WriteAppendBuffer("CAD/READ", unit);
  }

  bool operator_keeps(std::string_view name) const {
    const auto text = [](Text number) { return GetTextPtr(kText20, number); };
    return the_operator().PrteAskOk(
        "", format_text("%s %s, %s %d:\n%s\n\n%d %s\n\n%s", text(kInFile).c_str(),
                        std::string(name).c_str(), text(kFirstErrorIn).c_str(), fault_.line,
                        fault_.message.c_str(), errors_, text(kErrorsInAll).c_str(),
                        text(kKeepQuestion).c_str()));
  }

  const bool records_;
  const int error_mode_;
  const bool keeps_comments_;
  int32_t recorded_inch_ = cv()->inch;
  int errors_ = 0;
  Fault fault_;
  std::set<std::string> layers_;  // that features lie on
};

}  // namespace

int N_1900(Co& co, int) {
  std::string path, text;
  if (const int error = f_MakeName(word(co, 0), kCadFile, path)) return set_status(co, 0, error);
  if (read_file(path, text) != kOk) return error_about(kErrOpen, word(co, 0));
  ModelReader reader(co);
  if (reader.records())
    if (const int error = OpenAppendBuffer("START")) return error;
  State& model = state();
  model.CadUnits = choice(co, 2);
  model.CadPolyUnits.reset();
  model.CadTransComment.clear();
  model.view = {};

  Co as_learned = learning() ? LearnCo() : co;
  int result = reader.read(word(co, 0), text);
  CheckArguments(as_learned, 0);  // the check remembers the last command, and that is this one
  forget_explanation();
  if (!reader.records()) return result;
  if (result == kOk) result = CloseAppendBuffer();
  if (result != kOk) DeleteAppendBuffer();
  return result;
}

}  // namespace qt7::cad
