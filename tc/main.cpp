// The compensation server: corrects positions for the machine's geometric errors and for
// temperature, one request at a time.
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/serving_queue.h"
#include "qt7/ipc/messages/thermcomp_message.h"
#include "qt7/ipc/processes/leftovers.h"
#include "qt7/ipc/processes/wake_signals.h"
#include "tc/error_model.h"
#include "tc/error_table.h"
#include "tc/temperature.h"

namespace qt7 {
namespace {

struct CompensationServer {
  ServingQueue<ThermcompMsg> queue;
  ErrorTable table;
  int table_state = 1;
  Temperatures temperatures;
  int acquisition = 0;  // the program that reads the temperature sensors
};

[[noreturn]] void shutdwn(CompensationServer& server, int number) {
  printf("thermcomp received %d shutdown request....\n", number);
  if (server.acquisition) kill(server.acquisition, SIGTERM);
  server.table.remove();
  MessageQueue& queue = server.queue.queue();
  const int id = queue.id();
  if (!queue.remove()) printf("Unable to remove TV_ID%d mess sys - errno=%d\n", id, errno);
  printf("shutting down\n");
  exit(1);
}

// Only one process may serve the queue: requests that went to another one would miss the settings
// made here. A server that still runs is told to stop.
void CreateMessageSys(CompensationServer& server) {
  const int32_t key = ipc_key(kCompensationKeyFile);
  if (key == -1) {
    printf("Unable to create THERMCOMP message key - %s\n", kCompensationKeyFile.data());
    exit(1);
  }
  static ServingLock lock;
  if (!lock.take(kCompensationKeyFile, 0)) {
    ThermcompMsg stop;
    stop.pid = getpid();
    stop.code = kStopCompensation;
    const MessageQueue queue = MessageQueue::open(key);
    if ((queue && !queue.send(kThermcompType, stop)) || !lock.take(kCompensationKeyFile, 5000)) {
      printf("thermcomp: another one runs and doesn't stop\n");
      exit(1);
    }
  }
  remove_ipc_objects(kCompensationKeyFile);  // left by a server that was killed
  const MessageQueue queue = MessageQueue::create(key);
  if (!queue) {
    perror("Unable to create COMP message system");
    exit(1);
  }
  server.queue = {queue, kThermcompType};
}

void correct_point(CompensationServer& server, const ThermcompMsg& request, ThermcompMsg& answer) {
  CorrectionRequest correction;
  std::copy_n(request.point, 3, correction.point);
  correction.angle = request.point[3];
  std::copy_n(request.probe, 3, correction.probe);
  correction.with_table = request.table_switch == 1;
  if (correction.with_table) std::copy_n(request.centre, 3, correction.centre);
  correction.direction = request.direction;
  if (request.setting != kTemperatureOnly) volcomp(server.table, correction);
  if (request.setting != kTableOnly)
    server.temperatures.correct(correction.point, request.probe, request.at_rest,
                                request.direction);
  std::copy_n(correction.point, 3, answer.point);
  answer.point[3] = correction.angle;
  const bool sound = std::all_of(std::begin(answer.point), std::end(answer.point),
                                 [](double value) { return std::isfinite(value); });
  if (!sound) answer.status = -1;  // nobody may move to such a point
}

// To the temperature acquisition program; its status field says which setting it is.
void tell_acquisition(CompensationServer& server, int32_t status, const ThermcompMsg& request) {
  if (!server.acquisition) return;
  ThermcompMsg message;
  message.status = status;
  message.setting = request.setting;
  message.on = request.on;
  message.second_setting = request.second_setting;
  server.queue.send(server.acquisition, message);
}

void serve(CompensationServer& server, const ThermcompMsg& request) {
  Temperatures& temperatures = server.temperatures;
  ThermcompMsg answer;
  answer.pid = request.pid;
  answer.number = request.number;
  switch (request.code) {
    case kCorrectPoint:
      correct_point(server, request, answer);
      break;
    case kSetLimits:
      std::copy_n(request.positive_limits, 3, temperatures.positive_limits);
      std::copy_n(request.negative_limits, 3, temperatures.negative_limits);
      break;
    case kSwitchTemperature:
      temperatures.on = request.on == 1;
      break;
    case kSetCoefficient:
      temperatures.coefficient = request.coefficient;
      break;
    case kSetTemperatures:
      if (temperatures.model == kManualModel)
        std::copy_n(request.temperatures, 4, temperatures.sensors);
      break;
    case kSetClamp:  // no correction uses them
    case kSetUnits:
      break;
    case kShortReport:
      answer.coefficient = temperatures.coefficient;
      break;
    case kAllTemperatures:
      std::copy_n(temperatures.sensors, 32, answer.temperatures);
      answer.second_setting = static_cast<int16_t>(temperatures.model);
      break;
    case kTableOffset:
      server.table.compoffset(answer.probe);
      break;
    case kDefaults:
      std::fill(std::begin(answer.sensor_states), std::end(answer.sensor_states), int16_t{1});
      answer.inputs[0] = answer.inputs[1] = 1;
      answer.direction = static_cast<int16_t>(server.table_state);
      break;
    case kReloadTable:
      answer.direction = static_cast<int16_t>(server.table.reloadcomp());
      break;
    case kNewTemperatures:
      temperatures.update(request.temperatures, request.sensor_states);
      return;
    case kAcquisitionService:
      server.queue.send(request.pid, answer);
      return tell_acquisition(server, 17, request);
    case kChoosePartSensor:
      if (request.setting >= 1 && request.setting <= 3) temperatures.part_sensor = request.setting;
      server.queue.send(request.pid, answer);
      return tell_acquisition(server, 15, request);
    case kStopCompensation:
      shutdwn(server, 0);
    case kVolumetricOffset:
      answer.status = !VolOffset(server.table, request.probe, request.point, answer.centre);
      break;
    default:
      return;
  }
  server.queue.send(request.pid, answer);
}

void start_acquisition(CompensationServer& server) {
  const int pid = start_program("/u/qt7/xeq/A_D", {"A_D"});
  if (pid > 0)
    server.acquisition = pid;
  else
    perror("Unable to execv A_D");
}

}  // namespace
}  // namespace qt7

int main() {
  using namespace qt7;
  setvbuf(stdout, nullptr, _IOLBF, 0);
  catch_signal(SIGHUP);
  catch_signal(SIGTERM);
  static CompensationServer server;
  CreateMessageSys(server);
  server.table_state = server.table.loadcomp();
  server.temperatures.read_parameters();
  if (server.temperatures.model != kManualModel) start_acquisition(server);
  for (;;) {
    ThermcompMsg request;
    const bool received = server.queue.receive(request, kForever);
    const int error = errno;
    for (const int signal : {SIGHUP, SIGTERM})
      if (take_signal(signal)) shutdwn(server, signal);
    if (received) {
      serve(server, request);
    } else if (error != EINTR && error != ENOMSG) {
      errno = error;
      perror("thermcomp:msgrcv");
      shutdwn(server, -1);
    }
  }
}
