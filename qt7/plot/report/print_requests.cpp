#include "qt7/plot/report/print_requests.h"

#include <cstddef>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/plot/printers/printer_table.h"
#include "qt7/plot/report/print_state.h"

namespace qt7 {
namespace {

bool prints_are_lost = false;

// Each driver leaves the description of its printer.
bool station_has_printer() {
  for (int printer = 0; printer < kPrinters; ++printer)
    if (file_exists(printer_setup_file(printer)) && !is_pen_plotter(printer)) return true;
  return false;
}

// The server would hand the text to the only driver that it has.
bool only_plots() {
  bool plots = false;
  for (int printer = 0; printer < kPrinters; ++printer) plots |= is_pen_plotter(printer);
  return plots && !station_has_printer();
}

}  // namespace

int send_to_server(const char* caller, int32_t code, std::string_view text, int device) {
  const bool is_text = code == kPrintText || code == kPrintFile || code == kPrintAndRemoveFile;
  if (is_text && only_plots()) {
    prints_are_lost |= cv()->LearnMode == kExecuteMode;
    return code == kPrintAndRemoveFile ? remove_file(text) : 0;
  }
  ServerMessage& message = attachment().sent;
  message.data = {};
  int32_t answer = code;
  if (code == kPrintText) {
    if (text.size() >= message.data.size()) return kErrTooLong;
    text.copy(message.data.data(), text.size());
    if (device != kUsualPrinter) answer = code = 62 + ReMapDev(device);
  } else {
    PrintData request;
    if (text.size() > request.file.capacity()) return kErrNameTooLong;
    request.file = text;
    request.device = device;
    message.set(request);
    // The requests for a chosen printer have codes of their own.
    if (device != kUsualPrinter && (code == kPrintFile || code == kPrintAndRemoveFile))
      answer = code = code == kPrintFile ? 57 : 59;
  }
  const int result = SendServerMessage(caller, code, answer);
  if (result == 0 && cv()->LearnMode == kExecuteMode && !prints_are_lost)
    prints_are_lost = !station_has_printer();
  return result;
}

bool take_lost_prints() { return std::exchange(prints_are_lost, false); }

namespace {

PrintService service = send_to_server;

int write_to_file(FILE* file, int32_t code, std::string_view text) {
  std::string content(text);
  if (code != kPrintText && read_file(text, content)) return kErrFileMissing;
  if (fwrite(content.data(), 1, content.size(), file) != content.size() || fflush(file))
    return kErrWrite;
  return code == kPrintAndRemoveFile ? remove_file(text) : 0;
}

}  // namespace

int CurrPrRedirect = kUsualPrinter;

int SendToPrinter(const char* caller, int32_t code, std::string_view text) {
  const FileTable& table = files();
  const int spool = table.FD[kPrinter].spool;
  if (CurrPrRedirect == kIntoFile && spool && table.FD[spool].fd)
    return write_to_file(table.FD[spool].fd, code, text);
  return service(caller, code, text, CurrPrRedirect == kIntoFile ? kUsualPrinter : CurrPrRedirect);
}

int SendToPlotter(const char* caller, int32_t code, std::string_view path, int device) {
  return service(caller, code, path, device);
}

void ResetPrinterRedirection() {
  CurrPrRedirect = kUsualPrinter;
  files().FD[kPrinter].spool = 0;
}

void use_print_service(PrintService new_service) { service = std::move(new_service); }

int send_printer_setup(const char* caller, const spool::PrinterSetup& request) {
  attachment().sent.data = {};
  attachment().sent.set(request);
  return SendServerMessage(caller, spool::kSetupPrinter, spool::kSetupPrinter);
}

int send_form_feeds(int printer, bool program_ends, int count) {
  spool::PrinterSetup request;
  request.printer = printer;
  request.program_ends = program_ends;
  request.page_feed = count;
  return send_printer_setup("FORMFEEDS", request);
}

}  // namespace qt7
