// The name tree. Its shape decides the order of lists and feature files, so it stays a plain search
// tree that is never balanced; a sorted index beside it finds names and the place of a new one.
#include "qt7/store/features/feature_names.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/keywords.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/store/features/cad_records.h"
#include "qt7/store/features/feature_compaction.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/label_name.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {

namespace {

constexpr const char* kCountFile = "/u/tmp/QT7_GETIDCNT1";
constexpr const char* kTimeListFile = "/u/tmp/QT7_GETIDCNT2";
constexpr std::size_t kLongestNodeName = 27;

struct Node {
  Node* left = nullptr;
  Node* right = nullptr;
  std::string_view name;  // the index's key
  int32_t id = 0, time = 0;
  int64_t stored = 0;
  bool deleted = true;
  double value = 0;        // of a variable kept in memory
  int32_t FeatOffset = 0;  // of any other record
};

struct NameTree {
  std::map<std::string, Node, std::less<>> index;
  Node* root = nullptr;
  int64_t stored = 0;
  std::vector<int32_t> free_places;
};
NameTree tree;

// Names of CAD items may be written with a mark in place of their first letter.
std::string plain_name(std::string_view name) {
  std::string plain(name.substr(0, kLongestNodeName));
  if (plain.starts_with('\'')) plain[0] = kNominalPrefix;
  if (plain.starts_with('`')) plain[0] = kMeasuredPrefix;
  return plain;
}

Node* live_node(std::string_view name) {
  const bool is_plain =
      name.size() <= kLongestNodeName && !name.starts_with('\'') && !name.starts_with('`');
  const auto found = is_plain ? tree.index.find(name) : tree.index.find(plain_name(name));
  return found == tree.index.end() || found->second.deleted ? nullptr : &found->second;
}

// Where a plain insertion from the root would have ended: right of the name before, when nothing
// hangs there, else left of the name after.
Node& insert_node(const std::string& name) {
  const auto [place, is_new] = tree.index.try_emplace(name);
  Node& node = place->second;
  if (!is_new) return node;
  node.name = place->first;
  const auto next = std::next(place);
  if (!tree.root)
    tree.root = &node;
  else if (place != tree.index.begin() && !std::prev(place)->second.right)
    std::prev(place)->second.right = &node;
  else
    next->second.left = &node;
  return node;
}

void give_up_place(const Node& node) {
  if (!node.deleted && !in_memory_only(node.id) && node.FeatOffset > 0)
    tree.free_places.push_back(node.FeatOffset);
}

// Left, right, node; names may hang in one long chain, so no recursion.
template <typename Visit>
void walk(Visit visit) {
  struct Step {
    const Node* node;
    bool children_done;
  };
  std::vector<Step> steps;
  if (tree.root) steps.push_back({tree.root, false});
  while (!steps.empty()) {
    const Step step = steps.back();
    if (step.children_done) {
      steps.pop_back();
      if (!step.node->deleted && !visit(*step.node)) return;
      continue;
    }
    steps.back().children_done = true;
    if (step.node->right) steps.push_back({step.node->right, false});
    if (step.node->left) steps.push_back({step.node->left, false});
  }
}

struct CountFile {
  FILE* file = nullptr;
  CountFile() {
    if (SaveGetIdCntNames) file = open_scratch(kCountFile, SaveGetIdCntNames == 97 ? "a+" : "w+");
  }
  ~CountFile() {
    if (file) TKfclose("GetIdCnt", file);
    SaveGetIdCntNames = 0;
  }
  void add(const Node& node) {
    if (file) std::fprintf(file, "%d %s\n", node.time, std::string(node.name).c_str());
  }
};

void fill_from_node(const Node& node, FeatureRec& feature) {
  feature.name = node.name;
  feature.id = node.id;
  if (in_memory_only(node.id)) {
    feature.time = node.time;
    feature.scn[0] = node.value;
  } else {
    feature.FeatOffset = node.FeatOffset;
  }
}

int dump_node(FILE* file, const Node& node) {
  FeatureRec record;
  if (in_memory_only(node.id)) {
    BuildFeature("junkname", record);
    record.CommAddr = 0;
    record.comm_opt_num = op::kNumberAssignment;
    fill_from_node(node, record);
  } else if (const int bad = read_working_feature(node.FeatOffset, record)) {
    return bad;
  }
  return std::fwrite(&record, sizeof record, 1, file) == 1 ? kOk : kErrWrite;
}

// The letter in front of the names of CAD items, 0 for other commands.
char cad_prefix(int32_t code) {
  constexpr int32_t kLastCadCode = 1999;
  if (code >= op::kCadSlotrp && code <= kLastCadCode) return kNominalPrefix;
  const CadTableKind* table = std::ranges::find(PLOT_TABLE, code, &CadTableKind::code);
  return table == std::end(PLOT_TABLE) ? '\0' : table->prefix;
}

}  // namespace

int SaveGetIdCntNames = 0;

int32_t free_place() { return tree.free_places.empty() ? -1 : tree.free_places.back(); }
void forget_free_places() { tree.free_places.clear(); }

void InitTnode() {
  for (const auto& [name, node] : tree.index) give_up_place(node);
  tree.root = nullptr;
  tree.index.clear();
}

int AddNode(std::string_view name, const FeatureRec& feature) {
  try {
    Node& node = insert_node(plain_name(name));
    const bool in_file = !in_memory_only(feature.id);
    if (in_file && !tree.free_places.empty() && feature.FeatOffset == free_place())
      tree.free_places.pop_back();
    if (!in_file || feature.FeatOffset != node.FeatOffset) give_up_place(node);
    node.id = feature.id;
    node.stored = ++tree.stored;
    node.time = feature.time;
    node.deleted = false;
    node.value = in_memory_only(feature.id) ? feature.scn[0] : 0;
    node.FeatOffset = feature.FeatOffset;
    return kOk;
  } catch (const std::bad_alloc&) {
    return kErrNoMemory;
  }
}

void move_node(std::string_view name, int32_t place) {
  if (Node* node = live_node(name)) node->FeatOffset = place;
}

int FindNode(std::string_view name, FeatureRec& feature) {
  const Node* node = live_node(name);
  if (!node) return kErrNoFeature;
  fill_from_node(*node, feature);
  return kOk;
}

bool read_variable(std::string_view name, double& value) {
  const Node* node = live_node(name);
  if (!node || node->id != kNumericVariable) return false;
  value = node->value;
  return true;
}

bool change_variable(std::string_view name, double value) {
  Node* node = live_node(name);
  if (!node || node->id != kNumericVariable) return false;
  node->value = value;
  node->time = time_now();
  node->stored = ++tree.stored;
  return true;
}

int DelNode(std::string_view name) {
  Node* node = live_node(name);
  if (!node) return kErrNoFeature;
  give_up_place(*node);
  node->deleted = true;
  return kOk;
}

void for_each_feature(const std::function<void(const NamedFeature&)>& visit) {
  walk([&](const Node& node) {
    visit({node.name, node.id, node.time, node.stored});
    return true;
  });
}

int64_t last_stored(std::string_view name) {
  const Node* node = live_node(name);
  return node ? node->stored : 0;
}

int64_t last_stored() { return tree.stored; }

bool ElementMatches(int32_t id, int32_t kind) {
  const int32_t plain = id & ~(kOutside | kTouchedAlong);
  return plain == kind || plain == kind + kSheetMetalFeature;
}

int GetNameCnt(std::string_view prefix) {
  int count = 0;
  for (auto at = tree.index.lower_bound(prefix);
       at != tree.index.end() && at->first.starts_with(prefix); ++at)
    if (!at->second.deleted) ++count;
  return count;
}

int GetIdCnt(int32_t kind) {
  const bool all_kinds = SaveGetIdCntNames == 2;
  CountFile names;
  int count = 0;
  walk([&](const Node& node) {
    if (ElementMatches(node.id, kind) || (kind == 0 && (all_kinds || is_feature(node.id)))) {
      ++count;
      names.add(node);
    }
    return true;
  });
  return count;
}

int GetIdCntBit(int32_t flags) {
  CountFile names;
  int count = 0;
  walk([&](const Node& node) {
    const bool is_comment =
        flags == kCadFeature && (node.id == kCadComment || node.id == kCadNameLabel);
    if ((node.id & flags) && !is_comment) {
      ++count;
      names.add(node);
    }
    return true;
  });
  return count;
}

std::string GetIdCntFileName() { return kCountFile; }

void FindNodeNamesData(int32_t kind, int& index, ListItem* items) {
  const std::size_t skipped = kind & (kCadTable | kCadFeature) ? 1 : 0;
  walk([&](const Node& node) {
    if (index <= 0) return false;
    if (ElementMatches(node.id, kind)) {
      ListItem& item = items[--index];
      item.name = node.name.substr(std::min(skipped, node.name.size()));
      item.key = node.time;
    }
    return true;
  });
}

std::vector<ListItem> names_of_kind(int32_t kind) {
  int count = 0;
  walk([&](const Node& node) {
    if (ElementMatches(node.id, kind)) ++count;
    return true;
  });
  std::vector<ListItem> items(count);
  FindNodeNamesData(kind, count, items.data());
  return items;
}

int FindTimeNames(int32_t least_time, int& count, ListItem* items) {
  const int room = count;
  count = 0;
  if (FILE* names = open_scratch(kCountFile, "r")) {
    int time;
    char name[kLongestNodeName + 1];
    for (int i = 0; i < room && std::fscanf(names, "%d %27s", &time, name) == 2; ++i) {
      if (time < least_time) continue;
      items[count].name = name;
      items[count++].key = time;
    }
    TKfclose("FindTimeNames", names);
  }
  DOSORT(items, count, 1);
  FILE* list = open_scratch(kTimeListFile, "w+");
  if (!list) return kErrCreate;
  for (int i = 0; i < count; ++i)
    std::fprintf(list, "%d %s\n", items[i].key, items[i].name.c_str());
  const bool written = !std::ferror(list);
  return TKfclose("FindTimeNames", list) == 0 && written ? kOk : kErrWrite;
}

int DumpFeaturesToFile(FILE* file) {
  int result = kOk;
  int written = 0;
  walk([&](const Node& node) {
    if (node.id == kLoopRecord || unmeasured(Measurement::kFeature, node.name)) return true;
    result = dump_node(file, node);
    if (result == kOk) ++written;
    return result == kOk;
  });
  lprintf(trace::kFeat, "DumpFeaturesToFile: %d records, result %d\n", written, result);
  if (result != kOk) return result;
  return std::fflush(file) == 0 ? kOk : kErrWrite;
}

int DumpOneFeatureToFile(FILE* file, std::string_view name) {
  const Node* node = live_node(name);
  if (!node) return kErrNoFeature;
  if (const int bad = dump_node(file, *node)) return bad;
  return std::fflush(file) == 0 ? kOk : kErrWrite;
}

int FindNewSuffix(std::string_view prefix, int start) {
  int largest = start;
  for (auto at = tree.index.lower_bound(prefix);
       at != tree.index.end() && at->first.starts_with(prefix); ++at) {
    const std::string_view suffix = std::string_view(at->first).substr(prefix.size());
    if (at->second.deleted || suffix.empty() || suffix.size() > 4 ||
        suffix.find_first_not_of("0123456789") != std::string_view::npos)
      continue;
    largest = std::max(largest, leading_integer(suffix));
  }
  return largest;
}

int GetNewName(int32_t code, std::string& name) {
  int item = 0;
  if (code != 0) {
    item = GetDefName(code, name);
    if (item < 0) return item;
  }
  if (name.starts_with('?')) return the_argument_defaults().ArgDefault(item, name);
  if (name.empty()) return kOk;
  if (item > 0)
    if (const int result = the_argument_defaults().GetDefNameItem(std::string(name), item, name);
        result <= 0)
      return result;

  const char letter = cad_prefix(code);
  const std::string prefix = letter ? letter + name : name;
  int number = FindNewSuffix(prefix);
  std::string next;
  // Programs that are appended to needn't have run, so their features may be labels only.
  do next = prefix + std::to_string(++number);
  while (live_node(next) || is_program_label(letter ? next.substr(1) : next));
  name = letter ? next.substr(1) : next;
  return kOk;
}

int ChangeNodeName(std::string_view old_name, std::string_view new_name) {
  std::string from(old_name), to(new_name);
  int result = fix_feature_name(from);
  if (result == kOk) result = fix_feature_name(to);
  FeatureRec record;
  if (result == kOk) result = FindFeature(from, record);
  if (result != kOk) return result;

  FeatureRec taken;
  const int new_state = FindFeatureId(to, taken);
  if (new_state == kErrStandardFeature || IsItRsvName(to) || IsItMath(to))
    return kErrStandardFeature;
  if (new_state == kOk && taken.id == kNumericVariable) return kErrIsVariable;
  if (const int bad = IsLabelValid(to)) return bad;

  Node* old_node = live_node(from);
  if (!old_node) return kErrNoFeature;
  if (plain_name(from) == plain_name(to)) return kOk;
  // The new name takes over the record's place in the file; when the record can't be written there,
  // both names stay as they were.
  Node* existing = live_node(to);
  const Node before = existing ? *existing : Node{};
  const std::size_t free_places = tree.free_places.size();
  old_node->deleted = true;
  result = AddNode(to, record);
  record.name = to;
  if (result == kOk) result = store_feature(record);
  if (result != kOk) {
    old_node->deleted = false;
    if (existing)
      *existing = before;
    else
      DelNode(to);
    tree.free_places.resize(free_places);
    return result;
  }
  if (is_plane(record.id)) {
    Misc.refpl = record;
    Misc.refpl.name = new_name;
    the_measuring().UpdatePlane();
  }
  return announce_feature(record);
}

}  // namespace qt7
