#include "qt7/screens/run/step_rules.h"

#include <sstream>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/store/program/line_writer.h"

namespace qt7 {
namespace {

constexpr int kUsualInsertions[] = {364, 365, 366};

int check_whole_line(std::string_view line, Co& co) {
  return line.size() > kLongestWrittenLine ? kErrTooLong : check_line(line, co);
}

void STEP_add(std::string line, std::vector<std::string>& list) {
  std::erase(line, '\r');
  Co co;
  if (check_whole_line(line, co) == 0 && co.comm_opt_num != op::kComment) list.push_back(line);
}

}  // namespace

void switch_stepping(int how, bool at_stop) {
  if (how != kRearmStop && how != kStepSwitch) return;
  if (how == kStepSwitch) SSM.on = !(at_stop && SSM.on);
  SSM.stops &= ~kStopOnce;
  if (!SSM.on) return;
  if (SSM.stops == 0) SSM.stops = kEveryBlock;
  if (!at_stop) SSM.stops |= kStopOnce;
}

bool is_stepping() { return SSM.on || (SSM.stops & kStopOnce); }
bool stops_at_next_command() { return SSM.on && (SSM.stops & (kEveryCommand | kStopOnce)); }

StepOffers step_offers(const Co& co) {
  if (XdvPassthru & kExecuteProgram) return {};
  const bool has_fields = IsCmdInDB(co.comm_opt_num) && (co.num_args_req > 0 || !co.Label.empty());
  return {.append = !(xq.kind & (kRunProfile | kRunAppendedProfile)),
          .change = CanWeEditRTL(),
          .modify = CanWeEditRTL() && has_fields};
}

std::vector<std::string> step_insert_list() {
  std::vector<std::string> list;
  std::string path, text;
  if (f_FileExists("_stepinsert", kMiscFile, 0, path) == 0 && read_file(path, text) == 0) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) STEP_add(line, list);
  } else {
    for (const int number : kUsualInsertions) STEP_add(GetTextPtr(kText20, number), list);
  }
  return list;
}

int check_step_insertion(std::string_view line) {
  Co co;
  const int error = check_whole_line(line, co);
  return error ? error : check_insertion(co);
}

int prepare_step_insertion(std::string_view line) {
  return BuildStruct(line, SSM.insertion = Co());
}

}  // namespace qt7
