#include "qt7/cad/contour/exchange.h"

#include <chrono>
#include <cstdio>
#include <cstring>
#include <optional>

#include "qt7/cad/contour/settings.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/scan/last_scans.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/link/server/messages.h"

namespace qt7::contour {
namespace {

using Clock = std::chrono::steady_clock;

// A request that was sent. It outlives a wait that the operator ends, and the part program too.
struct OpenRequest {
  bool taken = false;  // the server has passed it on to `program`
  ProcessMark program;
  std::optional<ServerMessage> ending;  // the result, or the server's refusal
};
std::optional<OpenRequest> open_request;

void take_message(const ServerMessage& message) {
  if (!open_request || open_request->ending) return;
  if (message.code == kRequest && message.status == kDone) {
    open_request->taken = true;
    open_request->program = ProcessMark(message.other_pid);
  } else if (message.code == kRequest || (message.code == kResult && open_request->taken)) {
    open_request->ending = message;
  }
}

// Until the request has ended or its program is gone. One look more lets its last answer arrive.
int await_open_request(const std::string& name) {
  constexpr std::chrono::milliseconds kLookEvery(400);
  Clock::time_point next_look = Clock::now() + kLookEvery;
  int found_dead = 0;
  return WaitUntil(name.c_str(), [&] {
    if (open_request->taken && Clock::now() >= next_look) {
      next_look = Clock::now() + kLookEvery;
      found_dead += !open_request->program.alive();
    }
    return open_request->ending || found_dead > 1;
  });
}

int Write_com_mat(std::string_view path) {
  derive_fields();
  FILE* file = open_scratch(path, "wb");
  const bool written = file && std::fwrite(&state().com_mat, sizeof(Record), 1, file) == 1;
  if (file && std::fclose(file) == 0 && written) return kOk;
  std::perror("Write_com_mat()");
  return kErrContourOutput;
}

int Read_com_mat(std::string_view path) {
  std::string bytes;
  if (read_file(path, bytes)) std::perror("Read_com_mat()");
  if (bytes.size() < sizeof(Record)) return kErrContourOutput;
  std::memcpy(static_cast<void*>(&state().com_mat2), bytes.data(), sizeof(Record));
  return kOk;
}

// The next request overwrites or removes what the reply names.
bool is_scratch_name(const FixedText<24>& field) {
  const std::string_view name = field;
  return name.size() <= field.capacity() && name.find("..") == name.npos && !name.ends_with('/') &&
         (name.starts_with("/temp/") || name.starts_with("/u/tmp/"));
}

int take_result(const ServerMessage& message) {
  if (message.status == kNotFound) return kErrNoContourProgram;
  if (const int refused = MapMsgErrors(message.status)) return refused;
  if (message.code != kResult) return kErrNoContourProgram;
  const auto reply = message.get<Exchange>();
  if (reply.error_number != 0) return ReMapErrorNumber(reply.error_number);
  if (!is_scratch_name(reply.message_file) || !is_scratch_name(reply.drop_file))
    return kErrContourOutput;
  if (const int error = Read_com_mat(reply.message_file)) return error;
  state().ca_file = reply.message_file;
  state().ca_drop = reply.drop_file;
  return kOk;
}

int exchange(int32_t code, const std::string& name) {
  // The answer to a request that was given up would overwrite both files: it has to come first.
  if (open_request)
    if (const int error = await_open_request(name)) return error;
  open_request.reset();

  if (const int error = Write_com_mat(state().ca_file)) return error;
  if (remove_file(state().ca_drop)) return kErrContourOutput;
  if (!attachment().server.is_open()) return kErrNoContourProgram;
  attachment().sent.data = {};
  attachment().sent.set(Exchange{code, 0, state().ca_file, state().ca_drop});
  listen_to_server(take_message);
  if (const int error = SendServerMessage(name.c_str(), kRequest, 0)) return error;

  open_request.emplace();
  if (const int error = await_open_request(name)) return error;
  const std::optional<ServerMessage> ending = open_request->ending;
  open_request.reset();
  return ending ? take_result(*ending) : kErrNoContourProgram;
}

}  // namespace

int SendContMsg(int32_t code, std::string_view command, std::string_view option) {
  const std::string name =
      format_text("%5s/%5s;", std::string(command).c_str(), std::string(option).c_str());
  lprintf(kTraceScans, "SendContMsg(): %s\n", name.c_str());
  const int result = exchange(code, name);
  lprintf(kTraceScans, "!!!!! SendContMsg: RetVal = %d\n", result);
  return result;
}

int CreateFileName(int rule, ScanName& field, std::string_view name) {
  std::string full_name, path;
  const int found = ExpandScanName(rule, name, full_name, path);
  if (found < 0) return found == kErrNotMeasured ? found : kErrNoScanName;
  field = full_name;
  return kOk;
}

int RunContourAnalysis(std::string_view scan) {
  Record& record = state().com_mat;
  record.kind = kNumeric;
  if (const int error = CreateFileName(kNewestActual, record.input_name, scan)) return error;
  state().numeric_id = kTextArea;
  record.opt[kNumericWord] = kEvaluate;
  record.opt[kPrintWord] = record.opt[kPrintedPointsWord] = 1;
  if (const int error = FindProjPlane(kInSpace)) return error;
  if (const int error = SendContMsg(op::kContourNumOutput, "CONTOUR", "NUM_OUTPUT")) return error;
  last_scans.Cnt_Lastinp = record.input_name.view();
  return kOk;
}

int ReMapErrorNumber(int number) {
  constexpr struct {
    int first, last, code;
  } kErrors[] = {{1, 8, kErrContourRead},        {21, 22, kErrContourRead},
                 {217, 217, kErrContourRead},    {9, 16, kErrContourPoints},
                 {19, 19, kErrContourPoints},    {30, 30, kErrContourPoints},
                 {42, 42, kErrContourPoints},    {17, 18, kErrContourScans},
                 {23, 26, kErrContourScans},     {31, 31, kErrContourScans},
                 {216, 216, kErrContourScans},   {32, 36, kErrContourResult},
                 {41, 41, kErrContourResult},    {218, 218, kErrContourResult},
                 {27, 27, kErrContourWrite},     {37, 40, kErrContourWrite},
                 {212, 212, kErrContourWrite},   {28, 29, kErrContourTask},
                 {99, 99, kErrContourTask},      {201, 202, kErrContourTask},
                 {213, 213, kErrContourTask},    {219, 223, kErrContourTask},
                 {101, 105, kErrContourDrawing}, {204, 211, kErrContourDrawing},
                 {214, 215, kErrContourDrawing}, {98, 98, kErrContourLicence}};
  error_details().contour_number = number;
  for (const auto& row : kErrors)
    if (number >= row.first && number <= row.last) return row.code;
  return kErrContourUnknown;
}

}  // namespace qt7::contour
