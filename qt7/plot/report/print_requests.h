// What part programs print goes to a printer through the message server, or into a file.
#pragma once
#include <cstdint>
#include <functional>
#include <string_view>

namespace qt7 {

enum PrintCode : int32_t { kPrintFile = 9, kPrintAndRemoveFile = 10, kPrintText = 33 };

// A file's path or, for kPrintText, a text. Waits for the server's answer. 0 or an error.
[[nodiscard]] int SendToPrinter(const char* caller, int32_t code, std::string_view text);
// A plot file, with one of the spooler's four codes for plots. No redirection applies.
[[nodiscard]] int SendToPlotter(const char* caller, int32_t code, std::string_view path,
                                int device);
void ResetPrinterRedirection();  // back to the usual printer

// Who takes the requests for printers; at first the message server. device: 3 the usual printer, 6,
// 8 or 10 one that the program chose.
using PrintService =
    std::function<int(const char* caller, int32_t code, std::string_view text, int device)>;
void use_print_service(PrintService service);
int send_to_server(const char* caller, int32_t code, std::string_view text, int device);

// Whether a run has printed although the station has no printer, which the spooler passes over in
// silence. Then it is forgotten.
bool take_lost_prints();

int send_form_feeds(int printer, bool program_ends, int count);  // at the start and end of a run

}  // namespace qt7
