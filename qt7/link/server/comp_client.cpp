#include "qt7/link/server/comp_client.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/serving_queue.h"
#include "qt7/ipc/messages/thermcomp_message.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int kLookAtServer_ms = 50;

struct CompensationClient {
  MessageQueue queue;
  int32_t request_number = 0;
  int OrigCompState = 0;  // the switch as the start left it
  ThermcompMsg smsg, rmsg;
};
CompensationClient client;

int& volumetric_switch() { return cv()->volcomp_switch; }
int& temperature_switch() { return cv()->temperature_switch; }

long own_type() { return answer_type(getpid(), kThermcompType); }

// An answer that came after its request was given up must not count for the next one.
int SendTHERMCOMPMessage() {
  client.queue.drop(own_type());
  client.smsg.pid = getpid();
  client.smsg.number = ++client.request_number;
  const auto end = Clock::now() + std::chrono::seconds(15);
  while (!client.queue.send(kThermcompType, client.smsg)) {
    if (errno == EAGAIN && Clock::now() < end) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      continue;
    }
    perror("compman");
    lprintf(trace::kVolcomp, "SendTHERMCOMPMessage: return E_MESSAGE\n");
    return kErrCompensation;
  }
  return 0;
}

int GetTHERMCOMPMessage() {
  const auto end = Clock::now() + std::chrono::seconds(5);
  for (;;) {
    if (!client.queue.receive(own_type(), client.rmsg, kLookAtServer_ms)) {
      if (errno != ENOMSG) return perror("compman:GetTHERMCOMPMessage"), kErrCompensation;
      // A killed server leaves its queue, and a link process that waits here sends no hold.
      if (Clock::now() < end && is_served(kCompensationKeyFile)) continue;
      printf("Timeout: GetTHERMCOMPMessage\n");
      return kErrCompensation;
    }
    // Servers that don't number their answers send 0.
    if (client.rmsg.number == 0 || client.rmsg.number == client.request_number) break;
  }
  const int status = client.rmsg.status;
  if (status) lprintf(trace::kVolcomp, "GetTHERMCOMPMessage: RetVal = %d\n", status);
  return status;
}

ThermcompMsg& request(ThermcompCode code) {
  client.smsg = {};
  client.smsg.code = code;
  return client.smsg;
}

// 0 when the server accepted the request.
int exchange() {
  if (SendTHERMCOMPMessage()) return kErrCompensation;
  return GetTHERMCOMPMessage() < 0 ? kErrCompensation : 0;
}

int ask_for_table(ThermcompCode code) {
  request(code);
  return exchange() ? kErrCompensation : client.rmsg.direction;
}

// In the machine's own coordinates. The part turns with the table.
void find_place_at_rest(double table_angle, double place[3]) {
  const StatusSegment& status = *cv();
  const AlignRec& table = status.table_alignment;
  if (!status.has_place_at_rest && table.state != 1) return;
  std::copy_n(status.has_place_at_rest ? status.place_at_rest : table.origin, 3, place);
  double rotation[3][3];
  m_getrotmat(table_angle, 2, rotation);
  a_trans2raw(true, table, rotation, place);
  a_part2mach(place, true, status.head_alignment, place);
}

// From and to the machine's own coordinates; the answer is the client's.
int ask_for_correction(const double point[3], double table_angle, const double probe[3],
                       int direction, int16_t setting) {
  ThermcompMsg& message = request(kCorrectPoint);
  std::copy_n(point, 3, message.point);
  message.point[3] = table_angle;
  std::copy_n(probe, 3, message.probe);
  a_part2mach(cv()->table_alignment.origin, true, cv()->head_alignment, message.centre);
  message.direction = static_cast<int16_t>(direction);
  message.setting = setting;
  message.table_switch = static_cast<int16_t>(cv()->table_alignment.state);
  find_place_at_rest(table_angle, message.at_rest);
  return exchange();
}

}  // namespace

int GetAttachedCompData(int wait_ms) {
  const int32_t key = ipc_key(kCompensationKeyFile);
  if (key == -1) {
    printf("Unable to create THERMCOMP message key - %s\n", kCompensationKeyFile.data());
    return kErrCompensation;
  }
  const auto end = Clock::now() + std::chrono::milliseconds(wait_ms);
  // A server that was killed leaves its queue.
  while (!is_served(kCompensationKeyFile) || !(client.queue = MessageQueue::open(key))) {
    if (Clock::now() >= end) {
      errno = ENOENT;
      perror("compman");
      return kErrCompensation;
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return 0;
}

bool has_compensation() { return static_cast<bool>(client.queue); }

int loadcomp() { return ask_for_table(kDefaults); }
int reloadcomp() {
  const int state = ask_for_table(kReloadTable);
  return state > kNoTable ? kErrCompensationData : state;
}

int InitCompData() {
  int state = loadcomp();
  const auto queue_now = [] { return MessageQueue::open(ipc_key(kCompensationKeyFile)).id(); };
  if (state < 0 && queue_now() != client.queue.id() && GetAttachedCompData() == 0)
    state = loadcomp();  // that was a server on its way out
  if (state < 0) return -1;
  if (state == kTableUnusable) {
    // The controller's own correction is switched off for it, so the machine would have none.
    fprintf(stderr,
            "QT7: The error table /u/qt7/sys_data/files/comp.bin is damaged. Restore it from the "
            "machine's calibration\n");
    return kErrCompensationData;
  }
  volumetric_switch() = state == 0;
  if (state == 0) {
    printf("Using qt7 comp file: /u/qt7/sys_data/files/comp.bin\n");
  } else {
    printf("Warning: No comp file found: /u/qt7/sys_data/files/comp.bin\n");
    printf("         No volumetric compensation will be done!\n");
  }
  client.OrigCompState = volumetric_switch();
  return 0;
}

bool has_error_table() { return client.OrigCompState == 1; }

int KillComp() {
  request(kStopCompensation);
  return SendTHERMCOMPMessage();
}

int dovolcomp(const double in[3], double table_angle, const double probe[3], int direction,
              double out[3], double& table_angle_out) {
  double point[3] = {in[0], in[1], in[2]};
  const AlignRec& alignment = cv()->head_alignment;
  if (direction == kToMachine) a_part2mach(in, true, alignment, point);
  if (!volumetric_switch() && !temperature_switch()) {
    lprintf(trace::kVolcomp, "dovolcomp: VComp_Addr.state = %d\n", volumetric_switch());
    std::copy_n(point, 3, out);
    if (direction == kFromMachine) a_mach2part(out, true, alignment, out);
    table_angle_out = table_angle;
    return 0;
  }
  const int16_t setting = !volumetric_switch()    ? kTemperatureOnly
                          : !temperature_switch() ? kTableOnly
                                                  : 0;
  if (ask_for_correction(point, table_angle, probe, direction, setting)) return kErrCompensation;
  std::copy_n(client.rmsg.point, 3, out);
  table_angle_out = client.rmsg.point[3];
  if (direction == kFromMachine) a_mach2part(out, true, alignment, out);
  lprintf(trace::kVolcomp, "dovolcomp: output x,y,z= %lf %lf %lf\n", out[0], out[1], out[2]);
  return 0;
}

int dovoloffset(const double a[3], const double b[3], double out[3]) {
  const double difference[3] = {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
  if (!volumetric_switch()) {
    lprintf(trace::kVolcomp, "dovoloffset: VComp_Addr.state = %d\n", volumetric_switch());
    std::copy_n(difference, 3, out);
    return 0;
  }
  ThermcompMsg& message = request(kVolumetricOffset);
  std::copy_n(a, 3, message.point);
  std::copy_n(b, 3, message.probe);
  if (exchange()) return kErrCompensation;
  const bool solved = client.rmsg.status == 0;
  std::copy_n(solved ? client.rmsg.centre : difference, 3, out);
  const int result = solved ? 0 : kErrCompensation;
  lprintf(trace::kVolcomp, "dovoloffset: x,y,z= %lf %lf %lf   RetVal = %d\n", out[0], out[1],
          out[2], result);
  return result;
}

int comp_offsets(double out[3]) {
  std::fill_n(out, 3, 0.0);
  if (!volumetric_switch()) return 0;
  request(kTableOffset);
  if (exchange()) return kErrCompensation;
  std::copy_n(client.rmsg.probe, 3, out);
  return 0;
}

int comp_toggle(int on, int& before) {
  before = volumetric_switch();
  volumetric_switch() = on;
  return 0;
}

int comp_force(int on) {
  if (!on)
    volumetric_switch() = 0;
  else if (has_error_table())
    volumetric_switch() = 1;
  return 0;
}

int TCLimits(const double lower[3], const double upper[3]) {
  ThermcompMsg& message = request(kSetLimits);
  std::copy_n(lower, 3, message.negative_limits);
  std::copy_n(upper, 3, message.positive_limits);
  return exchange();
}

int TCOnOff(int16_t on) {
  request(kSwitchTemperature).on = on;
  if (const int error = exchange()) return error;
  temperature_switch() = on == 1;
  return 0;
}

void set_place_at_rest(const double place[3]) {
  cv()->has_place_at_rest = place != nullptr;
  if (place) std::copy_n(place, 3, cv()->place_at_rest);
}

int correct_for_temperature(double place[3], int direction) {
  if (!temperature_switch()) return 0;
  const AlignRec& head = cv()->head_alignment;
  const double no_probe[3] = {};
  double point[3];
  a_part2mach(place, true, head, point);
  if (ask_for_correction(point, 0, no_probe, direction, kTemperatureOnly)) return kErrCompensation;
  a_mach2part(client.rmsg.point, true, head, place);
  return 0;
}

int TCCoeff(double per_degree) {
  request(kSetCoefficient).coefficient = per_degree;
  return exchange();
}

int TCTemps(const double part_x_y_z[4]) {
  std::copy_n(part_x_y_z, 4, request(kSetTemperatures).temperatures);
  return exchange();
}

int TCClamp(const double clamp[3]) {
  std::copy_n(clamp, 3, request(kSetClamp).at_rest);
  return exchange();
}

int TCUnits(int16_t unit) {
  request(kSetUnits).setting = unit;
  return exchange();
}

int TCReport(TemperatureReport& report) {
  const bool short_form = report.kind == 0;
  request(short_form ? kShortReport : kAllTemperatures);
  if (exchange()) return kErrCompensation;
  if (short_form) {
    report.temperatures[0][0] = client.rmsg.coefficient;
    return 0;
  }
  for (int group = 0; group < 4; ++group)
    std::copy_n(client.rmsg.temperatures + 4 * group, 4, report.temperatures[group]);
  report.kind = client.rmsg.setting;
  report.word2 = client.rmsg.second_setting;
  return 0;
}

int TCService(int16_t selector, int16_t value, int16_t value2) {
  ThermcompMsg& message = request(kAcquisitionService);
  message.setting = selector;
  message.second_setting = value;
  message.on = value2;
  return exchange();
}

int TCPartSensor(int16_t sensor) {
  request(kChoosePartSensor).setting = sensor;
  return exchange();
}

}  // namespace qt7
