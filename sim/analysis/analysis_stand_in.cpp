// Takes the place of the contour analysis program in tests. It keeps to the exchange and analyses
// nothing. Each request takes the first line of /u/tmp/analysis_orders, whose words are:
//
//   fail N              answers with that error number
//   rename MESS DROP    answers in other files
//   turn                has turned the page
//   result X Y Z ANGLE  of a best fit
//   short, silent, garble   half a reply; no output; a plot that can't be read
//   hold                answers only when the file /u/tmp/analysis_go is there
//   die
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <sstream>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/contour_messages.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"

namespace qt7::contour {
namespace {

constexpr const char *kOrders = "/u/tmp/analysis_orders", *kGo = "/u/tmp/analysis_go";

struct Answer {
  Exchange exchange;
  Record record;
  std::size_t record_size = sizeof(Record);
  std::string output;  // none: no file
};

std::string next_order() {
  std::string orders;
  if (read_file(kOrders, orders)) return {};
  const std::string order = orders.substr(0, orders.find('\n'));
  if (replace_file(kOrders, orders.erase(0, order.size() + 1))) std::exit(EXIT_FAILURE);
  return order;
}

// The diagonal of the area that it was given, or a line that names the scan.
std::string output_for(const Record& r) {
  if (r.kind == kGraphic || r.kind == kGraphicComparison)
    return format_text("WINDOW(%d,0.0,0.0,%f,%f)\nM(%f,%f)\nL(%f,%f)\n", r.inch, r.page_w, r.page_h,
                       r.area_x, r.area_y, r.area_x + r.area_w, r.area_y + r.area_h);
  return "Not analysed: " + (r.kind == kNumeric ? r.input_name : r.actual_name).str() + "\n";
}

void hold() {
  while (!file_exists(kGo) && is_served(kServerKeyFile)) usleep(5000);
  remove_file(kGo);
}

void obey(const std::string& order, Answer& answer) {
  Record& record = answer.record;
  std::istringstream words(order);
  for (std::string word, first, second; words >> word;) {
    if (word == "fail") words >> answer.exchange.error_number;
    if (word == "turn") record.rotated = 1;
    if (word == "short") answer.record_size /= 2;
    if (word == "silent") answer.output.clear();
    if (word == "garble") answer.output = "L(1,\n";
    if (word == "hold") hold();
    if (word == "die") std::_Exit(EXIT_FAILURE);
    if (word == "result")
      words >> record.result_point[0] >> record.result_point[1] >> record.result_point[2] >>
          record.result_angle;
    if (word == "rename" && words >> first >> second) {
      answer.exchange.message_file = first;
      answer.exchange.drop_file = second;
    }
  }
}

Exchange serve(const Exchange& request) {
  constexpr int kCannotRead = 1, kCannotWrite = 37;
  Answer answer;
  Exchange& reply = answer.exchange = request;
  std::string bytes;
  if (read_file(request.message_file, bytes) || bytes.size() != sizeof(Record)) {
    reply.error_number = kCannotRead;
    return reply;
  }
  std::memcpy(static_cast<void*>(&answer.record), bytes.data(), bytes.size());
  answer.output = output_for(answer.record);
  obey(next_order(), answer);
  bytes.assign(reinterpret_cast<const char*>(&answer.record), answer.record_size);
  if (replace_file(reply.message_file, bytes) ||
      (!answer.output.empty() && replace_file(reply.drop_file, answer.output)))
    reply.error_number = kCannotWrite;
  return reply;
}

int serve_requests() {
  ServerClient server;
  ServerMessage message;
  message.code = kAnalysisUp;
  if (server.open() || server.send_surely(message)) return EXIT_FAILURE;
  while (server.await_asleep(message) == 0 && message.code != kStopAnalysis) {
    if (message.code != kRequest) continue;
    message.set(serve(message.get<Exchange>()));
    message.code = kResult;
    message.other_pid = message.pid;
    if (server.send_surely(message)) return EXIT_FAILURE;
  }
  return EXIT_SUCCESS;
}

}  // namespace
}  // namespace qt7::contour

int main() { return qt7::contour::serve_requests(); }
