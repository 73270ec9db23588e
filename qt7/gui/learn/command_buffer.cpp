#include "qt7/gui/learn/command_buffer.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/record_store.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/words.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_coordinates.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {

LearnMeasureScreen EE;
pcd* D1 = nullptr;
ShownPoints IP = ShownPoints::kNone;

namespace {

constexpr int kLongestText = 32755;  // a record's size has 16 bits
constexpr int kTextHead = 8, kTextRecordExtra = 12;
constexpr int32_t kStoredTextTag = 1;
constexpr int32_t kNoState = -1;
constexpr int kWaitForAcquisition = 0x20, kWaitForFeature = 4;

struct StateRecord {
  int16_t size = sizeof(StateRecord);
  int16_t unused = 0;
  int32_t kind = kStateRecord;
  MachineStateRec body;
};
static_assert(sizeof(StateRecord) == 1264);

struct MbList {
  std::shared_ptr<frec> records;
  MbNode* first = nullptr;
  MbNode* last = nullptr;
  MbNode* current = nullptr;
  MbNode* mark = nullptr;
  std::vector<MbNode**> frame_firsts;  // where each frame keeps its first command, from the root
  bool acquisition_marked = false, feature_marked = false;
  StateRecord state;
  int32_t state_record = kNoState;
  std::map<int32_t, std::shared_ptr<const PartCoordinates>> coordinates;  // by state record
};
MbList mb;

// Where the running macro keeps its first command, null without one.
MbNode** macro_first() { return reinterpret_cast<MbNode**>(the_macros().macro_first_command()); }

void link_node(MbNode* node, MbNode* before, MbNode* after) {
  node->prev = before;
  node->next = after;
  (before ? before->next : mb.first) = node;
  (after ? after->prev : mb.last) = node;
}

// A frame that began with the one node begins with the other.
void replace_frame_firsts(const MbNode* node, MbNode* other) {
  if (MbNode** first = macro_first(); first && *first == node) *first = other;
  for (MbNode** first : mb.frame_firsts)
    if (*first == node) *first = other;
}

void unlink_node(MbNode* node) {
  (node->prev ? node->prev->next : mb.first) = node->next;
  (node->next ? node->next->prev : mb.last) = node->prev;
  replace_frame_firsts(node, node->next);
}

void delete_node(MbNode* node) {
  unlink_node(node);
  if (mb.mark == node) mb.mark = nullptr;
  delete node;
}

MbNode* nearest_before(MbNode* node, uint32_t mask) {
  while (node && !(node->attributes & mask)) node = node->prev;
  return node;
}

void note_kinds(const MbNode* from, const MbNode* to) {
  mb.acquisition_marked = mb.feature_marked = false;
  for (const MbNode* node = from; node; node = node->next) {
    mb.acquisition_marked |= (node->attributes & kBufAcquisition) != 0;
    mb.feature_marked |= (node->attributes & kBufFeature) != 0;
    if (node == to) break;
  }
}

int store_node(const pcd& p, int32_t state, uint32_t extra, std::unique_ptr<MbNode>& node) {
  if (state < 0) return state;
  const int32_t record = buf_save_data(p);
  if (record < 0) return record;
  node = std::make_unique<MbNode>();
  node->record = record;
  node->attributes = p.attr | extra;
  node->state = state;
  node->coordinates = mb.coordinates.at(state);
  return kOk;
}

int read_state(int32_t record) {
  StateRecord read;
  if (!mb.records) return kErrOpen;
  if (const int bad = frec_get(*mb.records, read, record)) return bad;
  if (read.kind != kStateRecord) return kErrRead;
  mb.state = read;
  return kOk;
}

int realize(MbNode* node) {
  if (node->attributes & kBufRealized) return kOk;
  pcd p;
  if (const int bad = buf_get_data(p, node->record)) return bad;
  if (const int bad = bind_args(p)) return bad;
  const int32_t record = buf_save_data(p);
  if (record < 0) return record;
  node->record = record;
  node->attributes |= kBufRealized;
  return kOk;
}

bool changes_probe_or_table(const pcd& p) {
  constexpr uint8_t kTurns = option_bit::kTurnsWrist | option_bit::kTurnsTable;
  if (is_labelled(p)) return false;  // a qualification is nothing without its hits
  const OptionFields option = fields_of(p);
  return (option.flags & kTurns) || (option.controller & option_bit::kUpdatesProbe);
}

// None: it can't be read.
std::optional<MachineStateRec> state_before(const MbNode* node) {
  StateRecord before;
  const bool known = mb.records && frec_get(*mb.records, before, node->state) == kOk;
  return known ? std::optional(before.body) : std::nullopt;
}

// Whether tip, wrist or table stand otherwise than before that command.
bool has_changed_since(const MbNode* node) {
  constexpr int kOnlyPlanes = kStandardPlaneChange | kReferencePlaneChange;
  std::string differences;
  std::optional<MachineStateRec> before = state_before(node);
  return before && (CheckOldState(&*before, differences) & ~kOnlyPlanes);
}

// What the commands from `last` back to `first` have measured.
std::set<std::string> names_between(const MbNode* first, const MbNode* last) {
  std::set<std::string> names;
  for (const MbNode* node = last; node; node = node == first ? nullptr : node->prev)
    if (pcd p; buf_get_data(p, node->record) == kOk && is_labelled(p))
      names.insert(varlate_get(p, 0));
  return names;
}

// Also in a formula.
bool uses_one_of(const std::set<std::string>& names, const pcd& p) {
  for (int i = 0; i < p.nargs; ++i) {
    const std::string text = bind_exp(slot_text(p, i));
    std::string_view rest = text;
    std::string word;
    for (bool more = true; more;) {
      more = get_a_word(rest, word, " ,.+-*/^()");
      if (names.contains(word)) return true;
    }
  }
  return false;
}

// The qualification of the tip that is in force, which goes on measuring, with the sphere's size,
// what was learned in front of it and the way out.
std::set<const MbNode*> qualification_in_force(MbNode* first, const MbNode* last) {
  std::set<const MbNode*> nodes;
  bool within = false, leaves = false;
  const MbNode* sphere = nullptr;
  for (MbNode* node = first; node; node = node == last ? nullptr : node->next) {
    pcd p;
    if (buf_get_data(p, node->record) != kOk) break;
    if (p.minor == op::kQualifySetup) sphere = node;
    if (!within && fields_of(p).option_class == kQualification && is_labelled(p) &&
        varlate_get(p, 0) == cv()->tip.data.rname.view()) {
      within = true;
      if (sphere) nodes.insert(sphere);
      for (const MbNode* at = nearest_before(node, kBufFeature); at && at != node; at = at->next)
        nodes.insert(at);
    }
    if (within || (leaves && p.minor == op::kMoveRelative)) nodes.insert(node);
    leaves = within && p.minor == op::kDone;
    within &= !leaves;
  }
  return nodes;
}

// The probe has gone the way to a feature by hand, so it stays when the feature goes. Behind the
// first hit a move leads from there.
int mark_ways_to_features(MbNode* first, const MbNode* last) {
  bool awaits_hit = false;
  for (MbNode* node = first; node; node = node == last ? nullptr : node->next) {
    pcd p;
    if (const int bad = buf_get_data(p, node->record)) return bad;
    awaits_hit |= (node->attributes & kBufFeature) != 0;
    awaits_hit &= !(node->attributes & kBufPoint) && p.minor != op::kDone;
    if (awaits_hit && p.minor == op::kMoveProbe && node->place) node->attributes |= kBufWayHere;
  }
  return kOk;
}

// A command that stays goes on counting as it did, but to choose a tip or turn the wrist counts in
// any coordinates, and a place in a recalled alignment stands on the machine.
int settle(MbNode& node, const PartCoordinates& outside, const MbNode* before) {
  pcd p;
  if (const int bad = buf_get_data(p, node.record)) return bad;
  PartCoordinates own = *node.coordinates;
  if (own == outside) return kOk;
  if (p.minor == op::kQualifyTip || p.minor == op::kMoveWrist)
    own = before ? *before->coordinates : outside;
  else if (!place_on_machine(p, own))
    return kOk;
  node.coordinates = std::make_shared<const PartCoordinates>(own);
  return buf_put_data(node, p);
}

// The commands behind `before` and in front of `end` stay, but not what had set their coordinates.
// So each of them gets a way from the present ones into its own, and back.
int keep_coordinates(MbNode* before, const MbNode* end, int32_t present_state,
                     const std::shared_ptr<const PartCoordinates>& outside) {
  MbNode* node = before ? before->next : mb.first;
  const auto insert = [&](const std::vector<pcd>& commands) {
    for (const pcd& p : commands) {
      std::unique_ptr<MbNode> added;
      if (const int bad = store_node(p, present_state, 0, added)) return bad;
      added->coordinates = outside;
      if (node != end) replace_frame_firsts(node, added.get());
      link_node(added.release(), node ? node->prev : mb.last, node);
    }
    return int{kOk};
  };
  Detour detour;
  const MbNode* last = nullptr;  // that stays
  for (; node != end; last = node, node = node->next) {
    if (const int bad = settle(*node, *outside, last)) return bad;
    if (*node->coordinates == (last ? *last->coordinates : *outside)) continue;
    if (const int bad = insert(detour.back)) return bad;
    detour = {};
    if (const int bad = detour_to(*node->coordinates, detour)) return bad;
    if (const int bad = insert(detour.there)) return bad;
    if (detour.there.empty()) node->coordinates = outside;
  }
  return insert(detour.back);
}

// From `last` back to `first`. Units and alignments become what they were before. Tip, wrist and
// table stay as they are, so the commands that brought them there stay, with the ways to where that
// happened; and so does the way to a feature, since the probe has gone it. Another tip whose
// qualification goes can't be chosen.
int remove_nodes(MbNode* first, MbNode* last,
                 const std::function<void(const pcd& p, const MbNode& node)>& undo) {
  if (const int bad = mark_ways_to_features(first, last)) return bad;
  const int32_t state = first->state;
  MbNode* const before = first->prev;
  MbNode* const end = last->next;
  const bool changed = has_changed_since(first);
  auto gone = changed ? names_between(first, last) : std::set<std::string>();
  const auto in_use = changed ? qualification_in_force(first, last) : std::set<const MbNode*>();
  if (!in_use.empty()) gone.erase(cv()->tip.data.rname.str());
  PartCoordinates behind = present_coordinates();
  const auto outside = first->coordinates;
  put_back(*outside);
  bool leads_there = false;
  mb.current = last;
  for (MbNode* node = last; node != before;) {
    pcd p;
    if (const int bad = buf_get_data(p, node->record)) return bad;
    const PartCoordinates own = *node->coordinates;
    if (node->as_run >= 0 &&
        (uses_one_of(gone, p) || (own.source.recalled && !(own == *outside)))) {
      node->record = node->as_run;
      if (const int bad = buf_get_data(p, node->record)) return bad;
    }
    const bool sets_coordinates =
        (p.major == cmd::kUnits || p.major == cmd::kAlign) && !(own == behind);
    behind = own;
    const bool in_force = changed && !(node->attributes & (kBufRunsLater | kBufNominal));
    const bool changes =
        in_use.contains(node) || (in_force && changes_probe_or_table(p) && !uses_one_of(gone, p));
    leads_there |= changes;
    const bool is_way =
        (node->attributes & kBufWayHere) || (in_force && leads_there && p.major == cmd::kMove);
    const bool stays = !sets_coordinates && (changes || is_way);
    MbNode* const removed = std::exchange(node, node->prev);
    if (stays && realize(removed) == kOk) continue;  // its macro may go, too
    undo(p, *removed);
    if (mb.current == removed) mb.current = node;
    delete_node(removed);
  }
  const int bad = keep_coordinates(before, end, state, outside);
  mb.current = end ? end->prev : mb.last;
  return bad;
}

// What the removed command has made is gone. The program may have another feature of that name.
void take_feature_back(const pcd& p, const MbNode& node) {
  if (!is_labelled(p)) return;
  const std::string name = varlate_get(p, 0);
  (void)DeleteLearnedFeature(name);
  if (!names_between(mb.first, node.prev).contains(name)) give_former_feature_back(name);
}

// All that a macro has learned goes, but for what brought the machine where it stands.
int remove_macro(MbNode* first, MbNode* last,
                 const std::function<void(const pcd& p, const MbNode& node)>& undo) {
  const auto before = state_before(first);
  const int bad = remove_nodes(first, last, undo);
  if (before) restore_settings(*before);
  return bad;
}

// Every record that is written or read, for those who look for a lost command.
void print_MbListData(const char* operation, const void* record) {
  constexpr int kTraceLevel = 1;
  if (debugqt7 > kTraceLevel) return;
  int16_t size;
  int32_t kind;
  std::memcpy(&size, record, sizeof size);
  std::memcpy(&kind, static_cast<const char*>(record) + 4, sizeof kind);
  if (kind == kPcdRecord) {
    pcd p;
    std::memcpy(static_cast<void*>(&p), record, std::clamp<int>(size, 0, sizeof p));
    print_pcd(operation, p);
  } else if (kind == kTextRecord) {
    mp(kTraceLevel, "%s: %s\n", operation, static_cast<const char*>(record) + kTextHead);
  } else if (kind == kStateRecord) {
    mp(kTraceLevel, "STATE: %s\n", operation);
  }
}

struct Busy {
  Busy() { the_operator().BusyCursor(true); }
  ~Busy() { the_operator().BusyCursor(false); }
};

}  // namespace

int buf_init() {
  buf_fin();
  return frec_new("mb", print_MbListData, mb.records);
}

void buf_fin() {
  mb.frame_firsts.clear();
  (void)buf_reset(0);
  if (mb.records) frec_del(mb.records);
  mb = MbList{};
}

int buf_reset(int rc) {
  while (mb.first) delete_node(mb.first);
  mb.current = nullptr;
  if (MbNode** first = macro_first()) *first = nullptr;
  if (mb.records) frec_reset(*mb.records);
  mb.state_record = kNoState;  // it was in the file, too
  mb.coordinates.clear();
  forget_former_features();
  return rc;
}

void buf_enter_frame() {
  MbNode** const first = macro_first();
  if (!first) return;
  *first = nullptr;
  mb.frame_firsts.push_back(first);
}

void buf_leave_frame() {
  MbNode** const first = macro_first();
  if (!std::erase(mb.frame_firsts, first) || mb.frame_firsts.empty()) return;
  if (MbNode*& below = *mb.frame_firsts.back(); !below) below = *first;
}

MbNode* buf_current() { return mb.current; }
MbNode* buf_first() { return mb.first; }
bool buf_runs_later() { return nearest_before(mb.last, kBufRunsLater); }

MbNode* buf_mark(int mark) {
  if (mark == kMarkFirst || mark == kMarkMacro) {
    MbNode** first = macro_first();
    mb.mark = mark == kMarkFirst ? mb.first : first ? *first : nullptr;
    note_kinds(mb.mark, nullptr);
  } else {
    mb.mark = nearest_before(mb.current, static_cast<uint32_t>(mark));
    note_kinds(mb.mark, mb.current);
  }
  return mb.mark;
}

void buf_mark_node(MbNode& node) { mb.mark = &node; }

int buf_insert(const pcd& p, int32_t state, uint32_t extra) {
  std::unique_ptr<MbNode> node;
  if (const int bad = store_node(p, state, extra, node)) return bad;
  MbNode* before = mb.current ? mb.current : mb.last;
  link_node(node.get(), before, before ? before->next : nullptr);
  mb.current = node.release();
  if (MbNode** first = macro_first(); first && !*first) *first = mb.current;
  return kOk;
}

int buf_insert_at_mark(const pcd& p, bool before) {
  if (!mb.mark) return -1;
  std::unique_ptr<MbNode> node;
  if (const int bad = store_node(p, before ? mb.mark->state : st_put(), 0, node)) return bad;
  if (!before) {
    link_node(node.release(), mb.mark, mb.mark->next);
    return kOk;
  }
  replace_frame_firsts(mb.mark, node.get());
  if (mb.mark->attributes & kBufFeature) std::swap(node->attributes, mb.mark->attributes);
  link_node(node.release(), mb.mark->prev, mb.mark);
  return kOk;
}

int buf_put_way_before_feature() {
  MbNode* const feature = buf_mark(kBufFeature);
  while (feature && feature->next && feature->next->next) {
    MbNode* const move = feature->next;
    for (const MbNode* node : {move, move->next}) {
      pcd p;
      if (const int bad = buf_get_data(p, node->record)) return bad;
      if (p.minor != op::kMoveProbe && p.minor != op::kMoveRelative) return kOk;
    }
    if (move->place) move->attributes |= kBufWayHere;
    unlink_node(feature);
    link_node(feature, move, move->next);
  }
  return kOk;
}

int buf_update(const pcd& p) {
  const bool scan = IsSCANNominalActive();
  if (!buf_mark(scan ? kBufAcquisition : kBufFeature)) return -1;
  return buf_put_mark(p);
}

int buf_get_mark(pcd& p) { return mb.mark ? buf_get_data(p, mb.mark->record) : -1; }

int buf_put_mark(const pcd& p) { return mb.mark ? buf_put_data(*mb.mark, p) : -1; }

int buf_put_data(MbNode& node, const pcd& p) {
  const int32_t record = buf_save_data(p);
  if (record < 0) return record;
  node.record = record;
  node.as_run = -1;
  return kOk;
}

int buf_get_data(pcd& p, int32_t record) {
  pcd read;
  if (!mb.records) return kErrOpen;
  if (const int bad = frec_get(*mb.records, read, record)) return bad;
  if (read.kind != kPcdRecord) return kErrRead;
  p = read;
  return kOk;
}

int32_t buf_save_data(const pcd& p) {
  return mb.records ? frec_put(*mb.records, p) : int32_t{kErrOpen};
}

int buf_del(int mark) {
  MbNode* const marked = buf_mark(mark);
  if (!marked) return kOk;
  uint32_t deleted = 0;
  const auto remove = mark == kMarkMacro ? remove_macro : remove_nodes;
  const int bad = remove(marked, mb.current, [&](const pcd& p, const MbNode& node) {
    del_var_pcd(p, node.hits);
    take_feature_back(p, node);
    deleted |= node.attributes;
  });
  if (bad) return bad;
  if (deleted && EE.up_for_feature) {
    if (deleted & kBufTip) the_learn_screens().EEtip_set();
    the_learn_screens().EEstatus_set();
  }
  return (deleted & kBufPoint) && IP != ShownPoints::kNone ? the_learn_screens().show_points(IP)
                                                           : kOk;
}

int buf_Mbdel(int mark, int stop) {
  const Busy busy;
  MbNode* node = buf_mark(mark);
  if (node && stop == 0) return remove_nodes(node, mb.last, [](const pcd&, const MbNode&) {});
  while (node) {
    MbNode* const next = node->attributes & static_cast<uint32_t>(stop) ? nullptr : node->next;
    if (node->prev && node->place) node->prev->place = node->place;  // a run still comes there
    delete_node(node);
    node = next;
  }
  mb.current = mb.last;
  return kOk;
}

bool buf_keep_finished() {
  const MbNode* kept = nullptr;
  pcd p;
  for (const MbNode* node = mb.first; node && buf_get_data(p, node->record) == kOk;
       node = node->next)
    if (p.minor == op::kDone ||
        (kept && kept == node->prev && (p.major == cmd::kReport || p.minor == op::kMoveRelative)))
      kept = node;
  while (mb.last != kept) delete_node(mb.last);
  mb.current = mb.last;
  return kept != nullptr;
}

bool buf_keep_in_force() {
  if (mb.first && remove_macro(mb.first, mb.last, take_feature_back)) return false;
  return mb.first != nullptr;
}

int buf_realize(int rc) {
  const Busy busy;
  for (MbNode* node = buf_mark(kMarkMacro); node; node = node->next)
    if (const int bad = realize(node)) return bad;
  return rc;
}

int buf_traverse(pcd& p, const BufferVisit& visit, uint32_t mask) {
  const bool scan_finished = the_learn_screens().IsAcqOk();
  const MbNode* node = scan_finished ? nearest_before(mb.last, kBufScanStart) : mb.first;
  int result = visit(p, 1, 0);
  while (result == kOk && node) {
    const MbNode visited = *node;  // the visit may change the buffer's records
    if (const int bad = buf_get_data(p, node->record)) return bad;
    if ((visited.attributes & mask) && !(visited.attributes & kBufNominal))
      result = visit(p, 3, visited.attributes);
    node = scan_finished && (visited.attributes & kBufScanEnd) ? nullptr : visited.next;
  }
  return result == kOk ? visit(p, 2, 0) : result;
}

int buf_save_text(pcd& p, int argument, std::string_view text) {
  if (text.empty()) {
    set_slot_text(p, argument, "");
    return kOk;
  }
  if (text.size() > kLongestText) return kErrTextTooLong;
  if (!mb.records) return kErrOpen;
  if (!in_use(p, argument)) return kErrArgumentNotGiven;
  std::string record(text.size() + kTextRecordExtra, '\0');
  const auto size = static_cast<int16_t>(record.size());
  const int32_t kind = kTextRecord;
  std::memcpy(record.data(), &size, sizeof size);
  std::memcpy(record.data() + 4, &kind, sizeof kind);
  text.copy(record.data() + kTextHead, text.size());
  const int32_t handle = frec_put(*mb.records, RecordView(record.data(), size));
  if (handle < 0) return handle;
  const int32_t tag[] = {kStoredTextTag, handle};
  set_slot_text(p, argument, "");
  std::memcpy(p.data + p.argoff[argument], tag, sizeof tag);
  return kOk;
}

bool has_saved_text(const pcd& p, int argument) {
  int32_t tag = 0;
  if (in_use(p, argument)) std::memcpy(&tag, p.data + p.argoff[argument], sizeof tag);
  return tag == kStoredTextTag;
}

int buf_get_text(const pcd& p, int argument, std::string& text) {
  if (!has_saved_text(p, argument)) {
    text = slot_text(p, argument);
    return kOk;
  }
  int32_t tag[2];
  std::memcpy(tag, p.data + p.argoff[argument], sizeof tag);
  if (!mb.records) return kErrOpen;
  std::string record(kLongestText + kTextRecordExtra, '\0');
  const RecordRoom room(record.data(), static_cast<int>(record.size()));
  if (const int bad = frec_get(*mb.records, room, tag[1])) return bad;
  int32_t kind;
  std::memcpy(&kind, record.data() + 4, sizeof kind);
  if (kind != kTextRecord) return kErrRead;
  text = record.c_str() + kTextHead;
  return kOk;
}

int buf_checkstate(int mark, std::string& differences) {
  const MbNode* node = buf_mark(mark);
  if (!node) return kOk;
  return st_get(node->state, differences);
}

int buf_restorestate(int use_controller) {
  const int sync = the_learn_screens().GetDoSync();
  if (mb.acquisition_marked && (sync & kWaitForAcquisition))
    the_learn_screens().SetDoSync(kWaitForAcquisition);
  else if (mb.feature_marked && (sync & kWaitForFeature))
    the_learn_screens().SetDoSync(kWaitForFeature);
  return st_restore(use_controller);
}

bool buf_state_needs_no_move() { return stands_as_in(mb.state.body); }

int st_enter(int rc) {
  mb.state_record = kNoState;
  return rc;
}

int32_t st_put() {
  const bool changed = SaveNewState(&mb.state.body);
  const PartCoordinates present = present_coordinates();
  if (!changed && mb.state_record != kNoState && *mb.coordinates.at(mb.state_record) == present)
    return mb.state_record;
  if (!mb.records) return kErrOpen;
  const int32_t record = frec_put(*mb.records, mb.state);
  mb.state_record = std::max(record, kNoState);  // what wasn't stored counts as changed
  if (record >= 0) mb.coordinates[record] = std::make_shared<const PartCoordinates>(present);
  return record;
}

int32_t st_curr() { return mb.state_record; }

int st_get(int32_t state, std::string& differences) {
  if (const int bad = read_state(state)) return bad;
  mb.state_record = state;
  return CheckOldState(&mb.state.body, differences);
}

int st_restore(int use_controller) { return RestoreOldState(&mb.state.body, use_controller); }

void del_var_pcd(const pcd& p, int hits) {
  if (is_labelled(p)) (void)DeleteLearnedFeature(varlate_get(p, 0));
  if (p.type & kPointRecord) del_var_point(p, hits);
}

void del_var_point(const pcd& p, int hits) {
  constexpr int32_t kHits[] = {op::kManualHits, op::kMeasure},
                    kRecalls[] = {op::kRecallContour, op::kRecallFeature, op::kRecallBuffer};
  const bool hit = std::find(std::begin(kHits), std::end(kHits), p.minor) != std::end(kHits);
  const bool recall =
      std::find(std::begin(kRecalls), std::end(kRecalls), p.minor) != std::end(kRecalls);
  if (PointsRequested < 0 || !(hit || recall)) return;
  // A recalled one that stayed in the buffer would be fitted in place of the next hit.
  for (int i = 0; i < hits; ++i)
    if (hit || NumberToBeReadPB() > EE.taken) (void)ClearLastHit();
  PointsRequested = std::max(PointsRequested - hits, int{EE.taken});
}

}  // namespace qt7
