// Stands in for the network monitor. The other stations are trees on this computer.
#include <filesystem>
#include <fstream>
#include <optional>
#include <sstream>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/partners/merge.h"

namespace qt7 {
namespace {

namespace fs = std::filesystem;

constexpr int kLookMs = 10;

struct Peer {
  std::string tree, part;

  std::string path(const std::string& name) const {
    return name.starts_with('?') ? tree + "/u/qt7/part/" + part + '/' + name.substr(1)
                                 : tree + name;
  }
};

std::optional<Peer> find_peer(int station) {
  std::ifstream table(real_path("/u/qt7/sys_data/files/netdef"));
  for (std::string line; std::getline(table, line);) {
    Peer peer;
    int number = 0;
    if (std::istringstream(line) >> number >> peer.tree >> peer.part && number == station)
      return peer;
  }
  return std::nullopt;
}

int copy(const std::string& from, const std::string& to) {
  std::error_code failed;
  fs::copy_file(from, to, fs::copy_options::overwrite_existing, failed);
  return !failed ? kOk : fs::exists(from) ? kErrWrite : kErrFileMissing;
}

// A station that has reached a mark leaves a note with the one that it waits for.
std::string note(int from_station, int tag) {
  return "/u/tmp/SYNC_" + std::to_string(from_station) + '_' + std::to_string(tag);
}

class Monitor {
 public:
  int run() {
    ServerMessage message;
    message.code = kMonitorUp;
    if (server_.open() || server_.send(message)) return 1;
    while (next(message) && message.code != kStopMonitor)
      if (message.code == kMergeRequest) serve(message);
    return 0;
  }

 private:
  bool next(ServerMessage& message) {
    while (waiting_) {
      const auto request = waiting_->get<MergeRequest>();
      if (fs::remove(real_path(note(request.remote_station, request.tag)))) {
        answer(*waiting_, kOk);
        waiting_.reset();
      } else if (const int result = server_.receive(message, kLookMs); result != kErrNoMessage) {
        waiting_.reset();  // the program has given up
        return result == kOk;
      }
    }
    return server_.await(message) == kOk;
  }

  void serve(ServerMessage message) {
    auto request = message.get<MergeRequest>();
    if (request.command == MergeRequest::kErrorStart) return;
    if (request.command == MergeRequest::kErrorSynchronise) {
      request.command = MergeRequest::kErrorSynchronised;
      message.set(request);
    }
    if (request.command > MergeRequest::kSynchronise) return answer(message, kOk);
    const auto peer = find_peer(request.remote_station);
    if (!peer) return answer(message, kErrNoReceiver);
    const std::string here = real_path(request.local_name),
                      there = peer->path(request.remote_name.str());
    if (request.command == MergeRequest::kGetFile) return answer(message, copy(there, here));
    if (request.command == MergeRequest::kSendFile) return answer(message, copy(here, there));
    std::ofstream(peer->path(note(request.local_station, request.tag)));
    waiting_ = message;
  }

  void answer(ServerMessage message, int result) {
    auto request = message.get<MergeRequest>();
    request.result = result;
    message.set(request);
    message.other_pid = message.pid;
    message.code = kMergeAnswer;
    (void)server_.send_surely(message);  // without the server nobody waits for it
  }

  ServerClient server_;
  std::optional<ServerMessage> waiting_;  // for another station
};

}  // namespace
}  // namespace qt7

int main() { return qt7::Monitor().run(); }
