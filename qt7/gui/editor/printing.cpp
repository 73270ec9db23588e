#include "qt7/gui/editor/printing.h"

#include <cstdio>
#include <ctime>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/messages/printer_ports.h"
#include "qt7/ipc/messages/server_client.h"

namespace qt7::editor {

std::string dated_heading(std::string_view title) {
  const std::time_t now = std::time(nullptr);
  char date[100];
  std::strftime(date, sizeof date, "%A, %B %d, %Y  %I:%M:%S %p %Z", std::localtime(&now));
  return "\fQuantora IV - " + std::string(title) + '\n' + date + "\n\n";
}

bool print_text(const std::string& path, std::string_view text, int device, bool delete_after) {
  FILE* file = open_scratch(path, "w");
  if (!file) {
    std::printf("Unable to open %s\n", path.c_str());
    return false;
  }
  const bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size();
  return std::fclose(file) == 0 && written && print_file(path, device, delete_after);
}

bool print_file(const std::string& path, int device, bool delete_after) {
  if (!station_has_printer()) return false;
  ServerClient server;
  if (const int error = server.open()) {
    if (error == kErrServerKey)
      std::fputs("error creating message key - ftok(/usr/bin/MSGSRV)\n", stderr);
    return false;
  }
  ServerMessage message = {.code = spool::kPrint};
  message.set(PrintData{
      .file = {path}, .device = device, .delete_after = delete_after, .requested_file = {}});
  if (server.send(message)) {
    std::fprintf(stderr, "error sending message - msgsnd() - errno=%d\n", server.error_number());
    return false;
  }
  if (server.await(message)) {
    std::fprintf(stderr, "error recv'ing message - msgrcv() - errno=%d\n", server.error_number());
    return false;
  }
  if (message.status != kDone) return false;
  ServerMessage feed = last_page_feed();
  if (server.send(feed) == 0) (void)server.await(feed);
  return true;
}

}  // namespace qt7::editor
