#include "qt7/partners/merge.h"

#include <cstdio>
#include <cstring>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/alignment/head_alignment.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/link/server/partner.h"
#include "qt7/partners/station_table.h"
#include "qt7/partners/statistics_file.h"
#include "qt7/partners/tip_merge.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_files.h"
#include "qt7/store/features/feature_names.h"

namespace qt7 {
namespace {

constexpr const char* kReceived = "/u/tmp/MERGEtmp";
constexpr const char *kHeadFile = "MergeAlign", *kHeadRecord = "Merge_1";
constexpr int kPatienceMs = 5000;  // with a monitor that starts, or is told of a restart
constexpr int kOverwriteQuestion = 100;
constexpr int kReplacesOwn = 1650, kNewerCount = 1651, kBothQualified = 1652;

struct MergeState {
  StationTable stations;
  bool monitored = false;
  FILE* trace = nullptr;
} state;

struct RunState {
  // Part alignments: as the head alignment was last switched off, and one made before it was on
  // again.
  AlignRec before_off, made_off;
  std::set<int64_t> fetched;  // features of other stations, as last_stored counts
} run;

void trace_line(const std::string& text) {
  if (!state.trace) return;
  std::fputs(text.c_str(), state.trace);
  std::fflush(state.trace);
}

ServerMessage message_of(MergeRequest request) {
  request.local_station = state.stations.MergeNodeLocal;
  ServerMessage message;
  message.set(request);
  return message;
}

int MergeSendit(const char* name, const MergeRequest& request, int limit_ms = 0) {
  ServerMessage message = message_of(request);
  int result = ask_partner(name, kMergeRequest, kMergeAnswer, message, limit_ms);
  if (result == kOk) result = message.get<MergeRequest>().result;
  trace_line(format_text("   RETVAL = %d\n", result));
  return result > 0 ? kErrBadRequest : result;  // no handler's result may be positive
}

int MergeFile(const char* name, int32_t command, int station, const std::string& local,
              const std::string& remote, std::string_view feature = {}) {
  MergeRequest request;
  for (const std::string& path : {local, remote})
    if (path.size() > request.local_name.capacity()) return error_about(kErrTooLong, path);
  request.command = command;
  request.remote_station = station;
  request.local_name = local;
  request.remote_name = remote;
  request.feature = feature;
  trace_line(format_text("QT7 FILE(%s): C=%d L=%d R=%d\n   LN=%s RN=%s str=<%s>\n", name, command,
                         state.stations.MergeNodeLocal, station, local.c_str(), remote.c_str(),
                         request.feature.c_str()));
  return MergeSendit(name, request);
}

// Every file arrives under the scratch name, so that a failure leaves this station's own alone.
int fetch(const char* name, int station, const std::string& remote, std::string& bytes,
          std::string_view feature = {}) {
  if (const int error = remove_file(kReceived)) return error;
  if (const int error =
          MergeFile(name, MergeRequest::kGetFile, station, kReceived, remote, feature))
    return error;
  return read_file(kReceived, bytes);
}

// Features of older versions can be read too.
int check_feature_file(std::string_view bytes) {
  for (const int kind : kFeatureFileVersions)
    if (const int result = check_record_file(bytes, kind); result != kErrFileVersion) return result;
  return kErrFileVersion;
}

int plain_path(Co& co, int slot, int kind, std::string& path) {
  const std::string_view name = co.ar[slot].arg;
  const bool leads_away = name.find('/') != name.npos || name.find("..") != name.npos;
  return set_status(co, slot, leads_away ? kErrNameCharacter : f_MakeName(name, kind, path));
}

int confirm_overwriting(Co& co, const std::string& path) {
  if (!learning() || !file_exists(path)) return kOk;
  return set_status(co, 0, the_operator().DoFileConfirm(kOverwriteQuestion, "", path));
}

// MERGE/GET_ALIGNMENT
int N_14001(Co& co, int) {
  const bool one = given(co, 1);
  std::string path, bytes;
  if (const int error = plain_path(co, 0, kAlignmentFile, path)) return error;
  if (const int refused = one ? kOk : confirm_overwriting(co, path)) return refused;
  if (const int error = fetch("MERGE/GET_ALIGNMENT", co.ar[2].u.i, path, bytes)) return error;
  if (const int error = check_record_file(bytes, kAlignmentFile)) return error;
  if (!one) return replace_file(path, bytes);
  if (const int error = align_read(kReceived, co.ar[1].arg, kAlignmentFile, cv()->part_alignment))
    return set_status(co, 1, error);
  BuildStdAlign();
  StdPartAlignInit();
  return kOk;
}

void remark_with_list(const Co& co, int text_number, const std::vector<std::string>& names) {
  constexpr std::size_t kColumns = 79;
  std::string lines, line;
  for (const std::string& name : names) {
    if (line.size() + name.size() > kColumns) lines += std::exchange(line, "") + '\n';
    line += (line.empty() ? "" : "  ") + name;
  }
  if (!names.empty()) remark_on(co, text_number, lines + line + '\n');
}

// What this station had before, unless it came from another one too, is named.
int take_all_features(const Co& co) {
  std::map<std::string, int64_t, std::less<>> own;
  for_each_feature([&own](const NamedFeature& feature) {
    if (!run.fetched.contains(feature.stored)) own.emplace(feature.name, feature.stored);
  });
  const int64_t last_own = last_stored();
  const int result = ReadFeatureData(kReceived);
  std::vector<std::string> replaced;
  for_each_feature([&](const NamedFeature& feature) {
    if (feature.stored <= last_own) return;
    run.fetched.insert(feature.stored);
    if (own.contains(feature.name)) replaced.emplace_back(feature.name);
  });
  remark_with_list(co, kReplacesOwn, replaced);
  return result;
}

// MERGE/GET_FEATURE
int N_14002(Co& co, int) {
  const std::string_view name = given(co, 0) ? co.ar[0].arg.view() : "";
  std::string bytes;
  if (const int error = fetch("MERGE/GET_FEATURE", co.ar[1].u.i, "?feature/features", bytes, name))
    return error;
  if (const int error = check_feature_file(bytes)) return error;
  if (name.empty()) return take_all_features(co);
  const int result = ReadFeatureDataOne(kReceived, name);
  if (result == kOk) run.fetched.insert(last_stored(name));
  return result;
}

// MERGE/GET_PARTFILE
int N_14003(Co& co, int) {
  constexpr struct {
    int kind;
    const char* directory;
  } kTypes[] = {{kSetPointFile, "buffer"}, {kScanFile, "contour"},  {kFormPlotFile, "formraw"},
                {kPlotFile, "plot"},       {kExchangeFile, "stat"}, {kCadFile, "cad"},
                {kFeatureFile, "feature"}, {kInfoFile, "info"}};
  const auto& type = kTypes[co.ar[0].u.i];
  std::string path, bytes;
  if (const int error = plain_path(co, 1, type.kind, path)) return error;
  const std::string remote = format_text("?%s/%s", type.directory, co.ar[1].arg.c_str());
  if (const int error = fetch("MERGE/GET_PARTFILE", co.ar[2].u.i, remote, bytes)) return error;
  if (const int error = type.kind == kFeatureFile ? check_feature_file(bytes) : kOk) return error;
  return replace_file(path, bytes);
}

// MERGE/SYNC
int N_14006(Co& co, int) {
  // The other station may fetch them as soon as it goes on.
  if (const int error = flush_working_features()) return error;
  MergeRequest request;
  request.command = MergeRequest::kSynchronise;
  request.tag = co.ar[0].u.i;
  request.remote_station = co.ar[1].u.i;
  trace_line(format_text("QT7 SYNC(%s): C=%d L=%d R=%d TAG=%d\n", "MERGE/SYNC", request.command,
                         state.stations.MergeNodeLocal, request.remote_station, request.tag));
  return MergeSendit("MERGE/SYNC", request);
}

int at_station(int station, int error) {
  if (error == kErrAborted) return error;
  set_explanation(error, format_text("Station %d: %s", station, GetError(error).c_str()));
  return error;
}

// MERGE/TIP
int N_14013(Co& co, int) {
  std::string path, own;
  if (const int error = plain_path(co, 0, kTipFile, path)) return error;
  if (const int error = read_file(path, own)) return set_status(co, 0, error_about(error, path));
  if (const int error = check_record_file(own, kTipFile)) return set_status(co, 0, error);
  if (const int refused = confirm_overwriting(co, path)) return refused;
  std::vector<int> others = state.stations.NodeList;
  std::erase(others, state.stations.MergeNodeLocal);

  TipMerge tips;
  tips.add(own, state.stations.MergeNodeLocal);
  for (const int station : others) {
    std::string theirs;
    int error = fetch("MERGE/TIP", station, path, theirs);
    if (error == kOk) error = check_record_file(theirs, kTipFile);
    if (error) return at_station(station, error);
    tips.add(theirs, station);
    if (tips.rivals().empty()) continue;
    set_explanation(kErrWithOwnText, GetTextPtr(kText20, kBothQualified) + ' ' + tips.rivals());
    return kErrWithOwnText;
  }
  const std::string merged = own.substr(0, sizeof(FileHead)) + tips.records();
  if (const int error = replace_file(path, merged)) return error;
  for (const int station : others) {
    trace_line(format_text("send back to %d\n", station));
    if (const int error = MergeFile("MERGE/TIP", MergeRequest::kSendFile, station, path, path))
      return at_station(station, error);
  }
  remark_with_list(co, kNewerCount, tips.newer());
  return kOk;
}

// The head alignment

int MergeAlign(bool write) {
  if (!state.monitored) return kOk;
  AlignRec& head = cv()->head_alignment;
  return write ? align_write(kHeadFile, kHeadRecord, 0, kHeadAlignmentFile, head)
               : align_read(kHeadFile, kHeadRecord, kHeadAlignmentFile, head);
}

// Hits that are on their way belong to the old coordinates, and so does the position that the link
// remembers until the machine is taken over again.
int come_to_rest() {
  const int error = fpxvaltalk(CCVALWAIT);
  return error ? error : fpxvaltalk(CCVALMANUAL);
}

int replace_head_alignment(const AlignRec& head) {
  if (const int error = come_to_rest()) return error;
  const AlignRec before = cv()->head_alignment;
  set_head_alignment(head);
  if (const int error = MergeAlign(true)) {
    set_head_alignment(before);
    return error;
  }
  run.made_off = {};
  AlignRec& part = cv()->part_alignment = {};
  for (int i = 0; i < 3; ++i) part.matrix[i][i] = 1;
  StdAlignInit();
  StdPartAlignInit();
  return kOk;
}

bool same(const AlignRec& a, const AlignRec& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

// MERGE/SET_ALIGNMENT. The part alignment lies on top of a head alignment under which it was made.
int N_14101(Co&, int) {
  const AlignRec& present = cv()->head_alignment;
  AlignRec head = cv()->part_alignment;
  if (present.state && !(head.state && same(head, run.made_off))) {
    a_part2mach(head.origin, true, present, head.origin);
    m_matmult(present.matrix, head.matrix, head.matrix);
  }
  head.state = 1;
  return replace_head_alignment(head);
}

// MERGE/SET_ORIGIN
int N_14102(Co& co, int) {
  FeatureRec feature;
  if (const int error = GetFeatData(co.ar[0].arg, 1, 0, feature)) return set_status(co, 0, error);
  AlignRec head = cv()->head_alignment;
  a_part2mach(feature.xyz, true, head, head.origin);
  return replace_head_alignment(head);
}

// MERGE/STATE
int N_14104(Co& co, int) {
  if (const int error = come_to_rest()) return error;
  const AlignRec& part = cv()->part_alignment;
  AlignRec head = cv()->head_alignment;
  const int32_t was_on = std::exchange(head.state, co.ar[0].u.i);
  if (was_on && !head.state) run.before_off = part;
  if (!was_on && head.state) run.made_off = same(part, run.before_off) ? AlignRec() : part;
  set_head_alignment(head);
  return kOk;
}

}  // namespace

int PeerStations::LoadNetwatch() {
  if (state.trace) std::fclose(state.trace);
  state = {};
  state.trace = open_scratch("/temp/mergeqt7.dbg", "w+");
  if (IntConf(setting::kSeveralStations) == 0) return kOk;
  std::string text;
  if (read_file("/u/qt7/sys_data/files/netdef", text)) return kErrStationTable;
  state.stations = parse_station_table(text);
  state.monitored = true;
  return start_partner("LoadNetwatch", kStartMonitor, kPatienceMs);
}

void PeerStations::UnloadNetwatch() {
  if (state.trace) std::fclose(std::exchange(state.trace, nullptr));
  if (std::exchange(state.monitored, false) && attachment().server.is_open())
    SendServerMessage("UnloadNetwatch", kStopMonitor, 0);
}

void PeerStations::merge_init(char kind) {
  if (!state.monitored) return;
  MergeRequest request;
  request.command = kind == 'R' ? MergeRequest::kAfterReset : MergeRequest::kAfterCleanUp;
  if (const int error = MergeSendit("merge_init", request, kPatienceMs))
    lprintf(0, "merge_init(%c): %d\n", kind, error);
}

int PeerStations::MergeAlign(bool write) {
  run = {};
  const int result = qt7::MergeAlign(write);
  std::string path;
  const bool damaged = result && f_FileExists(kHeadFile, kHeadAlignmentFile, 0, path) == kOk;
  // Without it a program would move in other coordinates than those it was written in.
  if (damaged && !write) the_operator().MsgeWarning("", GetError(result) + ": " + path);
  return result;
}

int MergeErrorStart(const char* caller, int code) {
  MergeRequest request;
  request.command = MergeRequest::kErrorStart;
  request.error = code;
  request.local_name = GetError(code);
  return tell_partner(caller, kMergeRequest, message_of(request));
}

int MergeErrorSync(const char* caller) {
  MergeRequest request;
  request.command = MergeRequest::kErrorSynchronise;
  ServerMessage message = message_of(request);
  return ask_partner(
      caller, kMergeRequest, kMergeAnswer, message, 0, [](const ServerMessage& answer) {
        return answer.get<MergeRequest>().command == MergeRequest::kErrorSynchronised;
      });
}

int PeerStations::MergeNodeRemote() { return state.stations.MergeNodeRemote; }

void register_merge_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kMergeGetAlignment, N_14001}, {op::kMergeGetFeature, N_14002},
      {op::kMergeGetPartfile, N_14003},  {op::kMergeSync, N_14006},
      {op::kMergeTip, N_14013},          {op::kMergeSetAlignment, N_14101},
      {op::kMergeSetOrigin, N_14102},    {op::kMergeState, N_14104}};
  add_handlers(kRows);
}

}  // namespace qt7
