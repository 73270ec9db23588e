#include "qt7/ipc/processes/process_tree.h"

#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <fstream>
#include <thread>

namespace qt7 {
namespace {

std::string first_line(int pid, const std::string& file) {
  std::string line;
  std::getline(std::ifstream("/proc/" + std::to_string(pid) + '/' + file), line);
  return line;
}

}  // namespace

Activity activity_of(int pid) {
  const std::string line = first_line(pid, "stat");
  const std::size_t name_end = line.rfind(") ");  // the name may hold anything
  const char state = name_end == std::string::npos ? 'X' : line[name_end + 2];
  if (state == 'Z' || state == 'X') return Activity::kEnded;
  return state == 'T' ? Activity::kStopped : Activity::kRuns;
}

std::string name_of_process(int pid) { return first_line(pid, "comm"); }

std::vector<int> descendants_of(int pid) {
  std::vector<int> family = {pid};
  for (std::size_t i = 0; i < family.size(); ++i) {
    const std::string id = std::to_string(family[i]);
    std::ifstream children("/proc/" + id + "/task/" + id + "/children");
    for (int child; children >> child;) family.push_back(child);
  }
  return {family.begin() + 1, family.end()};
}

bool end_process(int pid, int limit_ms) {
  using namespace std::chrono;
  if (pid <= 1 || kill(pid, SIGTERM) != 0) return false;
  kill(pid, SIGCONT);
  const auto limit = steady_clock::now() + milliseconds(limit_ms);
  while (activity_of(pid) != Activity::kEnded && steady_clock::now() < limit)
    std::this_thread::sleep_for(milliseconds(2));
  if (activity_of(pid) != Activity::kEnded) kill(pid, SIGKILL);
  int status = -1;
  waitpid(pid, &status, 0);  // returns at once for one that isn't a child
  return status == 0;
}

}  // namespace qt7
