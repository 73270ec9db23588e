#include "server/spooler.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <utility>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "server/server.h"

namespace qt7::server {
namespace {

using namespace spool;

constexpr const char* kName = "MSGSERVER";
constexpr int32_t kPassAnswerOn = 12345;
constexpr std::size_t kMostJobs = 2000;  // in a queue
constexpr const char* kMark = "/temp/printing";

bool IsNotPrintLine(const ServerMessage& job) {
  return job.code != kPrintLine && job.code != kSetupPrinter && job.code != kSetupAnswer;
}

int FindPrinter(const PrintQueues& queues, int a, int b, int c) {
  for (const int queue : {a, b})
    if (queues.printer[queue].open()) return queue;
  return c;
}

// The printer wanted, else another one.
int printer_or_other(const PrintQueues& queues, int wanted) {
  if (wanted == 1) return FindPrinter(queues, 1, 0, 2);
  if (wanted == 2) return FindPrinter(queues, 2, 0, 1);
  return FindPrinter(queues, 0, 1, 2);
}

void remove_queue_file(const ServerMessage& job) {
  if (!IsNotPrintLine(job)) return;
  const std::string file = job.get<PrintData>().file.str();
  if (!file.empty() && file_exists(file) && remove_file(file) != 0) perror("remove");
}

// Copies a file that is to be printed. Its name is the time in seconds. A second that is taken is
// followed by the next, because the server can't wait for it; when summer time ends, files that are
// held since an hour have the names of now.
bool GetFileQueName(PrintQueues& queues, const std::string& requested, std::string& copy) {
  std::error_code error;
  std::string bytes;
  if (!std::filesystem::is_regular_file(real_path(requested), error) ||
      read_file(requested, bytes) != 0) {
    printf("%s: error opening %s\n", kName, requested.c_str());
    return false;
  }
  do {
    queues.last_file_second = std::max<int64_t>(time(nullptr), queues.last_file_second + 1);
    const time_t second = queues.last_file_second;
    char name[32];
    strftime(name, sizeof name, "/temp/Q%y%m%d%H%M%S", localtime(&second));
    copy = name;
  } while (file_exists(copy));
  FILE* file = open_scratch(copy, "w+");
  const bool written = file && fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  if (file && fclose(file) == 0 && written) return true;
  printf("%s: error opening %s\n", kName, copy.c_str());
  if (file) remove_file(copy);
  return false;
}

void send_current(Server& server, PrintQueue& queue) {
  queue.busy = server.post.send(queue.driver, queue.current);
}

void MovePrint(Server& server, PrintQueue& queue) {
  queue.busy = false;
  if (queue.jobs.empty() || !queue.open()) return;
  queue.current = std::move(queue.jobs.front());
  queue.jobs.pop_front();
  send_current(server, queue);
}

// Nobody misses a page feed alone.
bool has_prints(const PrintQueue& queue) {
  const auto prints = [](const ServerMessage& job) { return job.code != kSetupPrinter; };
  return ((queue.busy || queue.error_pending) && prints(queue.current)) ||
         std::ranges::any_of(queue.jobs, prints);
}

// Lines wait in memory alone, and after a power cut nothing else would tell of them.
void mark_waiting(PrintQueues& queues) {
  const bool waits = std::ranges::any_of(queues.printer, has_prints);
  if (std::exchange(queues.has_mark, waits) == waits) return;
  if (!waits)
    remove_file(kMark);
  else if (FILE* mark = open_scratch(kMark, "w"))
    fclose(mark);
}

bool is_page_control(const ServerMessage& job) {
  return job.code == kSetupPrinter && job.get<PrinterSetup>().sub_command == kPageControl;
}

// Every run controls the pages of all printers, also of those that are off for months. Of several
// controls in a row the first has a page to feed, and the last says how the next page begins.
void append(std::deque<ServerMessage>& jobs, const ServerMessage& job) {
  const bool is_third = is_page_control(job) && jobs.size() > 1 && is_page_control(jobs.back()) &&
                        is_page_control(jobs.end()[-2]);
  if (is_third) jobs.pop_back();
  jobs.push_back(job);
}

// deciding_code: whether the requested file is deleted once it has been copied.
int32_t AddPrint(Server& server, PrintQueue& queue, ServerMessage job, int32_t deciding_code) {
  if (queue.absent) return kDone;
  if (!queue.open()) return kNotFound;
  if (queue.jobs.size() >= kMostJobs && !is_page_control(job)) return kQueueFull;
  job.tag = queue.role.question_tag;
  if (IsNotPrintLine(job)) {
    auto data = job.get<PrintData>();
    const std::string requested = data.file.str();
    std::string copy;
    if (!GetFileQueName(server.printing, requested, copy)) return kQueueFull;
    data.delete_after = 0;
    data.requested_file = requested;
    data.file = copy;
    job.set(data);
    if (deciding_code == kPrintAndDelete || deciding_code == kPlotAndDelete) remove_file(requested);
  }
  append(queue.jobs, job);
  if (!queue.error_pending && !queue.busy) MovePrint(server, queue);
  return kDone;
}

void StartPrintJob(Server& server, int queue, const ServerMessage& job,
                   const ServerMessage& request, int32_t deciding_code) {
  reply(server, request, AddPrint(server, server.printing.printer[queue], job, deciding_code));
}

void forget_current(PrintQueue& queue) {
  remove_queue_file(queue.current);
  queue.current = {};
  queue.busy = queue.error_pending = false;
}

void note_lost(PrintQueue& queue, const ServerMessage& job) {
  if (job.code == kSetupPrinter) return;
  queue.has_lost_jobs = true;
  const auto data = job.get<PrintData>();
  printf("%s: the driver of %s has ended, and this is lost: %s\n", kName, queue.role.name,
         (job.code == kPrintLine ? data.file.str() : data.requested_file.str()).c_str());
}

// The job went, or its question, with the driver.
void lose_current(PrintQueue& queue) {
  if (queue.busy || queue.error_pending) note_lost(queue, queue.current);
  forget_current(queue);
}

void finish_job(Server& server, PrintQueue& queue) {
  forget_current(queue);
  MovePrint(server, queue);
}

void ask(Server& server, int32_t tag, PrinterQuestion question) {
  question.text = "Printer Error";
  ServerMessage message;
  message.tag = tag;
  message.set(question);
  notify(server, server.error_window, kAskOperator, message);
}

void EndPrintJob(Server& server, PrintQueue& queue, const ServerMessage& end) {
  if (end.status == 0 || !process_exists(server.error_window)) return finish_job(server, queue);
  if (server.stopping && server.operator_answer == kFlush) return forget_current(queue);
  queue.error_pending = true;
  PrinterQuestion question;
  if (end.status == kPlotFailed) {
    const auto plot = end.get<PrintData>();
    question.damaged_line = plot.damaged_line;
    question.file = plot.requested_file;
  }
  ask(server, queue.role.question_tag, question);
}

// Drivers don't say which queue a job came from.
PrintQueue& queue_of(PrintQueues& queues, int driver, int otherwise) {
  for (PrintQueue& queue : queues.printer)
    if (queue.driver == driver) return queue;
  return queues.printer[otherwise];
}

void StartPrint(Server& server, int number, int driver) {
  PrintQueue& queue = server.printing.printer[number];
  lose_current(queue);
  for (const ServerMessage& job : queue.jobs) note_lost(queue, job);
  FlushPrintQue(server, number);
  queue.driver = driver;
  if (std::exchange(queue.has_lost_jobs, false) && process_exists(server.error_window))
    ask(server, kLostJobsNotice + number, {});
}

void RetryPrint(Server& server, PrintQueue& queue) {
  if (!queue.error_pending) return;
  queue.error_pending = false;
  send_current(server, queue);
}

void ContinuePrint(Server& server, PrintQueue& queue) {
  if (queue.error_pending) finish_job(server, queue);
}

void mark_absent_printers(Server& server, const ServerMessage& request) {
  const auto names = request.get<PrinterNames>();
  for (int i = 0; i < 3; ++i) {
    bool& absent = server.printing.printer[i].absent;
    absent = names.name[i].empty() || names.name[i] == "/dev/null";
    if (absent) printf("%s: Printer %d is null\n", kName, i + 1);
  }
}

void end_drivers(Server& server) {
  for (PrintQueue& queue : server.printing.printer) {
    queue.absent = false;
    if (queue.open()) notify(server, queue.driver, kClose);
  }
}

void queue_line(Server& server, const ServerMessage& request) {
  ServerMessage job = request;
  job.code = kPrintLine;
  const bool or_blank = request.code >= kLineOrBlankTo;
  const int wanted = request.code - (or_blank ? kLineOrBlankTo : kLineTo);
  if (or_blank && !server.printing.printer[wanted].open()) {
    auto data = job.get<PrintData>();
    data.file = "";
    job.set(data);
  }
  StartPrintJob(server, printer_or_other(server.printing, wanted), job, request, job.code);
}

void queue_setup(Server& server, const ServerMessage& request) {
  ServerMessage job = request;
  auto data = job.get<PrinterSetup>();
  data.chosen_printer = printer_or_other(server.printing, data.printer);
  job.set(data);
  StartPrintJob(server, data.chosen_printer, job, request, job.code);
}

void end_setup(Server& server, const ServerMessage& answer) {
  const auto data = answer.get<PrinterSetup>();
  if (data.sub_command == kPassAnswerOn) CmdFromPid(server, answer);
  const int queue = data.chosen_printer >= 0 && data.chosen_printer < 3 ? data.chosen_printer : 0;
  EndPrintJob(server, queue_of(server.printing, answer.pid, queue), answer);
}

bool serve(Server& server, const ServerMessage& request) {
  PrintQueues& queues = server.printing;
  const int32_t code = request.code;
  const auto start = [&](int queue, int32_t deciding_code) {
    StartPrintJob(server, queue, request, request, deciding_code);
  };
  const auto asked_queue = [&]() -> PrintQueue* {
    const bool known = request.tag >= -2 && request.tag <= 2;
    return known ? &queues.printer[std::abs(request.tag)] : nullptr;
  };
  switch (code) {
    case kPrint:
    case kPrintAndDelete:
    case kPrintLine:
      start(FindPrinter(queues, 0, 1, 2), code);
      return true;
    case kPlot:
    case kPlotAndDelete:
      start(FindPrinter(queues, 1, 0, 2), code);
      return true;
    case kPlotOnDevice:
    case kPrintOnDevice:
    case kPlotOnDeviceAndDelete:
    case kPrintOnDeviceAndDelete: {
      const int device = request.get<PrintData>().device;
      const int wanted = device == 8 || device == 9 ? 1 : device == 10 || device == 11 ? 2 : 0;
      static constexpr int32_t kDeciding[] = {kPlot, kPrint, kPlotAndDelete, kPrintAndDelete};
      start(printer_or_other(queues, wanted), kDeciding[code - kPlotOnDevice]);
      return true;
    }
    case kSetupPrinter:
      queue_setup(server, request);
      return true;
    case kSetupAnswer:
      end_setup(server, request);
      return true;
    case kLineTo:
    case kLineTo + 1:
    case kLineTo + 2:
    case kLineOrBlankTo:
    case kLineOrBlankTo + 1:
    case kLineOrBlankTo + 2:
      queue_line(server, request);
      return true;
    case kPrintEnded:
      EndPrintJob(server, queue_of(queues, request.pid, FindPrinter(queues, 0, 1, 2)), request);
      return true;
    case kPlotEnded:
      EndPrintJob(server, queue_of(queues, request.pid, FindPrinter(queues, 1, 0, 2)), request);
      return true;
    case kPrinterUp:
      StartPrint(server, 0, request.pid);
      return true;
    case kPlotterUp:
      StartPrint(server, 1, request.pid);
      return true;
    case kPenPlotterUp:
      StartPrint(server, 2, request.pid);
      return true;
    case kPrinterDown:
      queues.printer[0].driver = -1;
      return true;
    case kPlotterDown:
      queues.printer[1].driver = -1;
      return true;
    case kPenPlotterDown:
      queues.printer[2].driver = -1;
      return true;
    case kFlush:
      if (PrintQueue* queue = asked_queue()) FlushPrintQue(server, queue - queues.printer);
      return true;
    case kRetry:
      if (PrintQueue* queue = asked_queue()) RetryPrint(server, *queue);
      return true;
    case kGoOn:
      if (PrintQueue* queue = asked_queue()) ContinuePrint(server, *queue);
      return true;
    case kPrinterNames:
      mark_absent_printers(server, request);
      return true;
    case kEndDrivers:
      end_drivers(server);
      return true;
    case kCountPrinters: {
      ServerMessage answer;
      SpoolerState state = {.error_window = server.error_window};
      for (const PrintQueue& queue : queues.printer) {
        answer.tag += queue.open();
        state.queues_at_work += queue.open() && !queue.at_rest();
      }
      answer.set(state);
      reply(server, request, kDone, answer);
      return true;
    }
  }
  return false;
}

bool is_queue_file(const std::string& name) {
  constexpr std::size_t kLength = 13;  // Q and the time
  return name.size() == kLength && name[0] == 'Q' &&
         name.find_first_not_of("0123456789", 1) == name.npos;
}

}  // namespace

void clear_former_queues(Server& server) {
  for (const std::string& name : list_directory("/temp"))
    if ((is_queue_file(name) || "/temp/" + name == kMark) && remove_file("/temp/" + name) == 0)
      server.printing.lost_by_former = true;
}

void tell_lost_by_former(Server& server) {
  if (std::exchange(server.printing.lost_by_former, false))
    ask(server, kLostJobsNotice + static_cast<int>(std::size(kRoles)), {});
}

bool serve_printing(Server& server, const ServerMessage& request) {
  release_dead_printers(server);
  const bool served = serve(server, request);
  mark_waiting(server.printing);
  return served;
}

void FlushPrintQue(Server& server, int number) {
  for (int i = 0; i < 3; ++i) {
    if (number != -1 && number != i) continue;
    PrintQueue& queue = server.printing.printer[i];
    for (const ServerMessage& job : queue.jobs) remove_queue_file(job);
    queue.jobs.clear();
    if (queue.error_pending) forget_current(queue);  // else its driver still works on it
  }
}

bool is_printing(Server& server) {
  release_dead_printers(server);
  return std::any_of(std::begin(server.printing.printer), std::end(server.printing.printer),
                     [](const PrintQueue& queue) { return queue.open() && !queue.at_rest(); });
}

void release_dead_printers(Server& server) {
  const bool window = process_exists(server.error_window);
  for (PrintQueue& queue : server.printing.printer) {
    if (queue.open() && !ProcessMark(queue.driver).alive()) queue.driver = -1;
    if (!queue.open()) lose_current(queue);
    if (queue.error_pending && !window) finish_job(server, queue);
  }
  mark_waiting(server.printing);
}

}  // namespace qt7::server
