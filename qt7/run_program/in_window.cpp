// Runs a part program in the measuring program's window, as the operator shell does: starts the
// message server, asks it for the measuring program and has that execute the text.
//   run_in_window PROGRAM
// Prints each state of the run. Ends when the program is idle again, and stops the system.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <string>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/file_kinds.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes.h"
#include "qt7/ipc/server_client.h"
#include "qt7/run_program/program_text.h"

namespace qt7 {
namespace {

constexpr const char* kProgram = "llf";
constexpr int kWithoutController = 2, kVrx = 3;

// The text becomes the program of the part that has the file's name.
int store(const std::string& text_path, const std::string& part) {
  std::string text;
  if (const int error = read_outside_text(text_path, text)) return error;
  if (const int error = make_part_directories(part)) return error;
  std::string stored;
  const int result = f_InitFiles(part, kProgram, stored);
  if (result && result != kErrFileMissing) return result;
  // Only a program that has a stored form is executed; the run makes a new one from the text.
  if (result == kErrFileMissing)
    if (const int error = replace_file(stored, "\n")) return error;
  return replace_file(stored.substr(0, stored.size() - 2), text);
}

bool start_server(ServerClient& server) {
  if (!is_served(kServerKeyFile) &&
      start_program("/u/qt7/xeq/msgserver", {"msgserver", std::to_string(getpid())}) < 0)
    return false;
  for (int tries = 0; tries < 1000; ++tries) {
    if (is_served(kServerKeyFile) && server.open() == 0) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return false;
}

int ask(ServerClient& server, ServerMessage& message) {
  const int32_t code = message.code;
  if (const int error = server.send(message)) return error;
  do {
    if (const int error = server.await(message)) return error;
  } while (message.code != code);
  return MapMsgErrors(message.status);
}

// Until the measuring program is idle, or has ended.
int follow(ServerClient& server, int process) {
  const ProcessMark program(process);
  int error = 0;
  for (ServerMessage message; program.alive();) {
    if (server.receive(message, 200) || message.code != kProgramStatus) continue;
    const auto status = message.get<StatusData>();
    if (status.state == kIsIdle) break;
    if (status.state < 0) error = status.state;
    if (status.state < 0)
      std::printf("%s (%d)\n", status.text.str().c_str(), error);
    else
      std::printf("state %d\n", status.state);
    std::fflush(stdout);
  }
  return error;
}

int run(const std::string& text_path) {
  const std::string part = program_name(text_path);
  if (const int error = store(text_path, part)) return error;
  ServerClient server;
  if (!start_server(server)) return kErrSystem;
  ServerMessage start;
  start.code = kStartMeasuring;
  StartData options;
  options.option_word = kWithoutController;
  options.program_kind = kVrx;
  start.set(options);
  int result = ask(server, start);
  const int process = start.other_pid;
  if (result == 0) result = follow(server, process);
  if (result == 0) {
    ServerMessage execute;
    execute.code = kPassThrough;
    execute.other_pid = process;
    PassThroughData request;
    request.request = kExecuteProgram;
    request.part = part;
    request.file_kind = kProgram;
    request.process_part = 3;  // compile and execute
    execute.set(request);
    result = server.send(execute);
    if (result == 0) result = follow(server, process);
  }
  ServerMessage stop;
  stop.code = kStopSystem;
  const int stopped = ask(server, stop);
  return result ? result : stopped;
}

}  // namespace
}  // namespace qt7

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fputs("Usage: run_in_window PROGRAM\n", stderr);
    return 2;
  }
  const int error = qt7::run(argv[1]);
  if (error) std::fprintf(stderr, "%s: error %d\n", argv[1], error);
  return error ? 1 : 0;
}
