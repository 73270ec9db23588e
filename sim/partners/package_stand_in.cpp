// Stands in for the statistics package: it keeps the results that it is handed, and tells of them.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <map>
#include <numeric>
#include <string>
#include <vector>

#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/partners/statistics.h"
#include "qt7/partners/statistics_file.h"

namespace qt7 {
namespace {

constexpr char kDropFile[] = "/u/tallyset/DROP";

struct Series {
  std::vector<double> values;
  double nominal = 0, upper = 0, lower = 0;
};
std::map<std::string, Series> results;  // by NAME.AXIS

void take_results(const char* path) {
  std::string bytes;
  if (read_file(path, bytes)) return;
  for (std::size_t at = sizeof(FileHead); at + kSDataSize <= bytes.size(); at += kSDataSize) {
    AxisData record;
    std::memcpy(static_cast<void*>(&record), bytes.data() + at, sizeof record);
    if (record.type == HeaderLineData().type) std::printf("header %.58s\n", bytes.data() + at + 4);
    if (record.type != AxisData().type) continue;
    Series& series = results[record.feature.str() + '.' + record.axis];
    series.values.push_back(record.values[0]);
    series.nominal = record.values[1], series.upper = record.values[2];
    series.lower = record.values[3];
  }
}

std::string exceptions() {
  std::string text;
  for (const auto& [name, series] : results) {
    const auto outside = std::ranges::count_if(series.values, [&](double value) {
      return value - series.nominal > series.upper || value - series.nominal < series.lower;
    });
    if (outside) text += format_text("%s %ld\n", name.c_str(), outside);
  }
  return text;
}

std::string values(const std::vector<double>& all) {
  const auto [least, most] = std::ranges::minmax(all);
  return format_text("NUM %zu\nMIN %f\nMAX %f\nMEA %f\n", all.size(), least, most,
                     std::accumulate(all.begin(), all.end(), 0.0) / all.size());
}

std::string chart(const std::vector<double>& all) {
  std::string text = "WINDOW(0,0.0,0.0,190.0,190.0)\n";
  for (std::size_t part = 0; part < all.size(); ++part)
    text += format_text("%c(%zu.0,%f)\n", part ? 'L' : 'M', 10 * (part + 1), all[part]);
  return text;
}

// The status of the answer, or the feedback.
int answer_to(const StatisticsRequest& request) {
  if (request.kind == StatisticsRequest::kException) return replace_file(kDropFile, exceptions());
  const auto found = results.find(request.names.feature.str() + '.' + request.names.axis);
  if (found == results.end()) return request.kind != StatisticsRequest::kFeedback;
  const Series& series = found->second;
  if (request.kind == StatisticsRequest::kFeedback)
    return static_cast<int>(std::lround(1000 * (series.values.back() - series.nominal)));
  const bool wants_values = request.kind == StatisticsRequest::kValues;
  return replace_file(kDropFile, wants_values ? values(series.values) : chart(series.values));
}

int serve() {
  ServerClient server;
  ServerMessage message;
  message.code = kStatisticsUp;
  if (replace_file("/u/tallyset/VERSION", "1.7\n") || server.open() || server.send(message) ||
      server.await(message))
    return 1;
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  std::puts("ready");
  while (server.await(message) == 0) {
    if (message.code != kStatisticsCommand) continue;
    auto request = message.get<StatisticsRequest>();
    char* const path = message.data.data() + kStatisticsPathAt;
    if (request.kind == StatisticsRequest::kUpdate) {
      take_results(path);
    } else if (request.kind == StatisticsRequest::kMacro) {
      std::printf("macro %s %d\n", path, request.number);
    } else {
      request.number = answer_to(request);
      message.set(request);
      std::strcpy(path, kDropFile);
      message.other_pid = message.pid;
      message.code = kStatisticsMessage;
      if (server.send_surely(message)) return 1;
    }
  }
  return 0;
}

}  // namespace
}  // namespace qt7

int main() { return qt7::serve(); }
