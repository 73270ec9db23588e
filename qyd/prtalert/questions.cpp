#include "qyd/prtalert/questions.h"

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/messages/print_messages.h"
#include "qt7/plot/printers/printer_table.h"

namespace qt7::alert {
namespace {

constexpr std::size_t kLongestLabel = 77;

struct Wording {
  const char* detail;
  const char* effects[3];  // of FLUSH, RETRY and CONTINUE
  ServerCode usual_answer;
};
constexpr Wording kFailedJob = {
    " could not finish a job. Check its power, cable and paper.",
    {"Drops this job and all that wait for this printer", "Prints this job again from its start",
     "Drops this job and goes on with the next"},
    kRetry};
constexpr Wording kDamagedPlot = {" can't be drawn. Have it drawn anew, and print it then.",
                                  {"Drops this job and all that wait for this printer", "",
                                   "Drops this job and goes on with the next"},
                                  kGoOn};
constexpr Wording kLostJobs = {
    " was started again. What waited for it is lost: print it once more.",
    {"", "", "Closes this message"},
    kGoOn};
constexpr Wording kWaitingJobs = {
    "The system is about to end, and not everything has been printed.",
    {"Drops all jobs that wait, on every printer", "", "Prints all that waits before it ends"},
    kGoOn};
constexpr Wording kWaitingStatistics = {
    "The system is about to end, and the statistics package has work left.",
    {"Drops the requests that wait", "", "Works them off before it ends"},
    kGoOn};

// As the settings and part programs count it, and as its driver has described it.
std::string printer_name(int32_t tag) {
  for (int printer = 0; printer < kPrinters; ++printer) {
    if (spool::kRoles[printer].question_tag != tag && spool::kLostJobsNotice + printer != tag)
      continue;
    PrinterDefinition definition;
    ReadPrinterSetupData(definition, printer);
    return format_text(
        "Printer %d (%s)", printer + 1,
        HavePrinter[printer] ? definition.description.c_str() : spool::kRoles[printer].name);
  }
  return "A printer";
}

}  // namespace

// Of each pair of lines the first is for the translator.
std::vector<Answer> ReadTextLines() {
  std::vector<Answer> answers = {
      {kFlush, "FLUSH", "FLUSH"}, {kRetry, "RETRY", "RETRY"}, {kGoOn, "CONTINUE", "CONTINUE"}};
  const int language = InitConfigure() == 0 ? IntConf(setting::kLanguage) : 0;
  std::string text;
  if (read_file(format_text("/u/qt7/database/%cprinter.txt", 'e' + language), text)) return answers;
  const auto lines = split_lines(text);
  for (std::size_t n = 0; n < answers.size() && 2 * n + 1 < lines.size(); ++n)
    if (!lines[2 * n + 1].empty()) answers[n].label = lines[2 * n + 1].substr(0, kLongestLabel);
  return answers;
}

Question question_of(const ServerMessage& message, std::vector<Answer> answers) {
  const auto asked = message.get<spool::PrinterQuestion>();
  const Wording& wording = message.tag == spool::kQueuesQuestion       ? kWaitingJobs
                           : message.tag == spool::kStatisticsQuestion ? kWaitingStatistics
                           : message.tag >= spool::kLostJobsNotice     ? kLostJobs
                           : asked.damaged_line                        ? kDamagedPlot
                                                                       : kFailedJob;
  for (std::size_t n = 0; n < answers.size(); ++n) answers[n].effect = wording.effects[n];
  const std::string subject =
      &wording == &kDamagedPlot
          ? format_text("Line %d of the plot file %s", asked.damaged_line, asked.file.c_str())
      : &wording == &kFailedJob || &wording == &kLostJobs ? printer_name(message.tag)
                                                          : "";
  return {asked.text.str(), subject + wording.detail, std::move(answers), wording.usual_answer};
}

}  // namespace qt7::alert
