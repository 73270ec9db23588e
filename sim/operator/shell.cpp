#include "sim/operator/shell.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cctype>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/process_tree.h"
#include "sim/operator/program_text.h"

namespace qt7::sim {
namespace {

constexpr const char* kProgram = "llf";
constexpr int32_t kCompileAndExecute = 0x3;
constexpr int kProgramEndLimit_ms = 5000;

int find_text(const std::string& part, std::string& path) {
  const int result = f_InitFiles(part, kProgram, path);
  path = path.substr(0, path.rfind('.'));
  return result == kErrFileMissing ? 0 : result;
}

// After an error in the text the compiler writes it anew, with "? " before the line and with its
// own blanks and signs between the words.
std::string without_compilers_marks(const std::string& text) {
  std::string plain;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line); plain += '\n') {
    if (line.starts_with("? ")) line.erase(0, 1);
    bool quoted = false;
    for (const char c : line) {
      if (c == '"') quoted = !quoted;
      if (quoted || !std::isspace(static_cast<unsigned char>(c))) plain += c;
    }
    plain.resize(plain.find_last_not_of(",;/") + 1);
  }
  return plain;
}

}  // namespace

int store_program(const std::string& part, const std::string& text) {
  if (const int error = make_part_directories(part)) return error;
  std::string path;
  if (const int error = find_text(part, path)) return error;
  return replace_file(path, text);
}

std::string keep_edited_text(const std::string& part, const std::string& given_text,
                             const std::string& given_file) {
  std::string path, text;
  if (find_text(part, path) || read_file(path, text) || text == given_text) return {};
  if (without_compilers_marks(text) == without_compilers_marks(given_text)) return {};
  const std::filesystem::path given = given_file;
  std::filesystem::path copy;
  for (int number = 1; copy.empty() || std::filesystem::exists(copy); ++number)
    (copy = given)
        .replace_extension(".edited" + (number > 1 ? std::to_string(number) : "") +
                           given.extension().string());
  std::ofstream file(copy, std::ios::binary);
  file << text << std::flush;
  return file ? copy.string() : real_path(path) + ", until the next run";
}

int Shell::start_server() {
  server_ = start_program("/u/qt7/xeq/msgserver", {"msgserver", std::to_string(getpid())});
  if (server_ < 0) return kErrSystem;
  for (const ProcessMark server(server_); !is_served(kServerKeyFile) || client_.open();) {
    if (!server.alive()) return kErrSystem;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return 0;
}

int Shell::start(int32_t option_word, ServoKind controller) {
  if (const int error = server_ > 0 ? 0 : start_server()) return error;
  ServerMessage message;
  message.code = kStartMeasuring;
  StartData options;
  options.option_word = option_word;
  options.program_kind = controller;
  message.set(options);
  if (const int error = ask(message)) return error;
  program_ = ProcessMark(message.other_pid);
  return 0;
}

int Shell::request(PassThroughRequest what, const std::string& part) {
  ServerMessage message;
  message.code = kPassThrough;
  message.other_pid = program_.pid();
  PassThroughData data;
  data.request = what;
  data.part = part;
  data.file_kind = kProgram;
  data.process_part = kCompileAndExecute | kMayRecover;
  message.set(data);
  return client_.send(message);
}

bool Shell::next_status(StatusData& status, int timeout_ms) {
  ServerMessage message;
  while (client_.receive(message, timeout_ms) == 0)
    if (message.code == kProgramStatus) return status = message.get<StatusData>(), true;
  return false;
}

bool Shell::server_lives() const { return is_served(kServerKeyFile); }

void Shell::stop() {
  if (server_ <= 0) return;
  ServerMessage message;
  message.code = kStopSystem;
  if (!client_.is_open() || client_.send(message)) kill(server_, SIGTERM);
  waitpid(std::exchange(server_, 0), nullptr, 0);
  // A server that a signal has ended didn't wait for the program to switch the controller off.
  if (program_.alive()) end_process(program_.pid(), kProgramEndLimit_ms);
}

int Shell::ask(ServerMessage& message) {
  const int32_t code = message.code;
  if (const int error = client_.send(message)) return error;
  do {
    if (const int error = client_.await(message)) return error;
  } while (message.code != code);
  return MapMsgErrors(message.status);
}

}  // namespace qt7::sim
