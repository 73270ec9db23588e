#include "contourexec/utils/scan_reader.h"

#include <unistd.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

// The parser wants a stored program for comments and quoted texts. This one is the process's own.
class PrivateSet {
 public:
  PrivateSet() {
    const std::string folder = "/u/tmp/", name = format_text("SCAN%d", getpid());
    for (const char* suffix : {".R", ".T", ".L", ".E"})
      remove_file(folder + name + suffix);  // left behind, or a link that waits there
    SubLevel = kLevel;
    LookUp entry;
    error =
        MakeStdAloneRTL(kLevel, kScanProgram << 16 | kFourFiles, folder, name, name, "w+", entry);
  }
  ~PrivateSet() { DeleteAllRTL(); }
  PrivateSet(const PrivateSet&) = delete;

  int error;

 private:
  static constexpr int kLevel = 2;
};

// A scan program is its start, its commands and its end. So one that was cut short is noticed.
class Frame {
 public:
  int check(int32_t code) {
    if (code == op::kComment || code == op::kKeptLine) return kOk;
    if (ended_) return kErrAfterEnd;
    if (started_ == (code == op::kScanStart)) return started_ ? kErrSecondStart : kErrNoStart;
    started_ = true;
    ended_ = code == op::kScanEnd;
    return kOk;
  }
  bool is_whole() const { return ended_; }

 private:
  bool started_ = false, ended_ = false;
};

class Lines {
 public:
  explicit Lines(std::string_view text) : rest(text) {}
  std::string_view take() {
    const std::size_t end = rest.find('\n');
    const std::string_view line = rest.substr(0, end == rest.npos ? end : end + 1);
    rest.remove_prefix(line.size());
    ++number;
    return line;
  }
  int skip_block() {
    for (std::string kept; !rest.empty();)
      if (keep_block_line(take(), kept)) return kOk;
    return kErrSyntax;
  }

  std::string_view rest;
  int number = 0;
};

}  // namespace

std::string_view ScanCommand::word(int slot) const {
  return slot < co.num_args_act ? co.ar[slot].arg.view() : std::string_view();
}

std::optional<double> ScanCommand::number(int slot) const {
  if (slot < co.num_args_act && co.ar[slot].ArgKind != kPlainArgument) return {};
  if (word(slot).empty()) return 0;
  return parse_number(word(slot));
}

int ScanCommand::choice(int slot, int otherwise) const {
  const OptionRec* option = word(slot).empty() ? nullptr : GetOptId(code());
  const ArgRec* argument = option ? GetArgRec(option->arguments[slot]) : nullptr;
  return argument ? switch_index(word(slot), *argument) : otherwise;
}

std::optional<int> first_point_slot(int32_t code) {
  if (code != op::kMeasure && code != op::kScanPoint) return {};
  return code == op::kScanPoint ? 1 : 0;
}

ScanFault read_scan_program(std::string_view path,
                            const std::function<int(const ScanCommand&)>& visit) {
  std::string bytes;
  if (const int error = read_file(path, bytes)) return {error};
  if (bytes.empty()) return {kErrFileMissing};
  const PrivateSet set;
  if (set.error) return {set.error};
  InitPass1();

  Frame frame;
  for (Lines lines(bytes); !lines.rest.empty();) {
    ScanCommand command;
    const std::string_view from = lines.rest;
    int error = BuildStruct(lines.take(), command.co);
    command.line = lines.number;
    if (error == kErrAwaitsMoreLines) error = lines.skip_block();
    command.text = from.substr(0, from.size() - lines.rest.size());
    if (!error) error = frame.check(command.code());
    if (!error) error = visit(command);
    if (error) return {error, command.line};
  }
  return {frame.is_whole() ? kOk : kErrEndOfFile};
}

}  // namespace qt7
