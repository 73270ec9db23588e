// prtalert puts the spooler's questions to the operator, one after another, until the message
// server ends.
#include <chrono>
#include <cstdio>
#include <deque>
#include <optional>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"
#include "qyd/prtalert/alert_window.h"

namespace qt7::alert {
namespace {

class Spooler {
 public:
  bool InitMessage() {
    const int error = server_.open();
    if (error == kErrServerKey)
      std::printf("PRTALERT: Unable to create MSGSERVER msg key from %s\n", kServerKeyFile.data());
    else if (error)
      std::printf("PRTALERT: Unable to attach to msg sys\n");
    return !error && send(kAskOperator, 0);
  }

  // Sleeps until there is one. None: the program is to end.
  std::optional<ServerMessage> next_question() {
    for (ServerMessage message; !end_ && waiting_.empty();)
      take(server_.await_asleep(message), message);
    if (end_) return {};
    const ServerMessage question = waiting_.front();
    waiting_.pop_front();
    return question;
  }

  // Takes what has come meanwhile, without waiting.
  bool is_there() {
    ServerMessage message;
    for (int error; !end_ && (error = server_.receive(message, 0)) != kErrNoMessage;)
      take(error, message);
    if (!end_ && !is_served(kServerKeyFile)) end_ = kLost;
    return !end_;
  }

  bool send(ServerCode code, int32_t tag) {
    ServerMessage message;
    message.code = code;
    message.tag = tag;
    return server_.send_surely(message) == 0;
  }

  const char* why_it_ended() const { return end_; }

 private:
  static constexpr const char* kLost = "message system error";

  void take(int error, const ServerMessage& message) {
    if (error || message.code == kClose)
      end_ = error ? kLost : "Normal Exit";
    else
      waiting_.push_back(message);
  }

  ServerClient server_;
  std::deque<ServerMessage> waiting_;
  const char* end_ = nullptr;
};

// Why it has ended.
const char* serve(int& argc, char** argv) {
  Spooler spooler;
  if (!spooler.InitMessage()) return "Unable to attach to message sys";
  start_plain_program(argc, argv, {.name = "prtalert", .title = "Printer Error"});
  const std::vector<Answer> answers = ReadTextLines();
  AlertWindow window(answers);
  while (const auto message = spooler.next_question()) {
    const auto answer =
        window.ShowError(question_of(*message, answers), [&] { return spooler.is_there(); });
    // The operator is to see that the next question is another one.
    if (answer && spooler.send(*answer, message->tag))
      std::this_thread::sleep_for(std::chrono::milliseconds(250));
  }
  return spooler.why_it_ended();
}

}  // namespace
}  // namespace qt7::alert

int main(int argc, char** argv) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  std::printf("Printer Error Handler: %s\n", qt7::alert::serve(argc, argv));
  return 0;
}
