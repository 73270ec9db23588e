// The operator shell's part in a run, without a window: it starts message server and measuring
// program, asks for part programs, hears the states, and stops the system.
#pragma once
#include <string>

#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/serial_ports.h"

namespace qt7::sim {

// The text becomes the program of that part.
[[nodiscard]] int store_program(const std::string& part, const std::string& text);
// The next run stores the given text anew. When the operator has changed it, his is written beside
// the given file: plate.edited.txt, then plate.edited2.txt. Its name; empty when nothing changed.
std::string keep_edited_text(const std::string& part, const std::string& given_text,
                             const std::string& given_file);

class Shell {
 public:
  ~Shell() { stop(); }

  [[nodiscard]] int start_server();
  // Until the measuring program has opened its instance; it is idle a moment later. Starts the
  // server too, unless that was done.
  [[nodiscard]] int start(int32_t option_word, ServoKind controller = kVarel);
  [[nodiscard]] int request(PassThroughRequest what, const std::string& part = "");
  bool next_status(StatusData& status, int timeout_ms);
  const ProcessMark& program() const { return program_; }
  bool server_lives() const;
  void stop();

  ServerClient& client() { return client_; }
  [[nodiscard]] int ask(ServerMessage& message);  // what comes before its answer is dropped

 private:
  ServerClient client_;
  int server_ = 0;
  ProcessMark program_;
};

}  // namespace qt7::sim
