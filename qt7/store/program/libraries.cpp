#include "qt7/store/program/libraries.h"

#include <algorithm>
#include <array>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/program_types.h"

namespace qt7 {
namespace {

constexpr std::string_view kSuffix = ".B";

using SearchOrder = std::array<int, kSearchPlaces>;
constexpr SearchOrder kNothingToSearch = [] {
  SearchOrder order{};
  order.fill(kNoLibrary);
  return order;
}();

struct State {
  Library slots[kLibrarySlots];
  SearchOrder order = kNothingToSearch;
} state;

bool valid_slot(int slot) { return slot >= 0 && slot < kLibrarySlots; }

// Heads of the first version know two types, in their own numbering.
int convert_head(FileHeadRTL& head) {
  if (head.record_version == 1 && (head.type == 1 || head.type == 2)) {
    head.type = program_type(kSubroutine, head.type << 8, 0);
    head.record_version = 2;
  }
  return head.record_version == 2 && (head.type & (kFourFiles | kInLibrary)) ? kOk
                                                                             : kErrFileVersion;
}

int read_library(const ProgramFile& file, Library& library) {
  FileHeadRTL& head = library.head;
  if (file.read(0, &head, sizeof head) != sizeof head) return kErrLibraryHead;
  if (const int bad = convert_head(head)) return bad;
  const int64_t room =
      (file.size() - static_cast<int64_t>(sizeof head)) / static_cast<int64_t>(sizeof(LookUp));
  if (head.programs < 0 || head.programs > room) return kErrLibraryTable;
  library.programs.resize(head.programs);
  const auto bytes = static_cast<int64_t>(library.programs.size() * sizeof(LookUp));
  if (file.read(sizeof head, library.programs.data(), bytes) != bytes) return kErrLibraryTable;
  for (const LookUp& program : library.programs)
    for (const int64_t start : program.start)
      if (start < 0 || start > file.size()) return kErrLibraryTable;
  return kOk;
}

// Collects names until there is no room; then the result is an error.
int add_name(std::vector<NameRecord>& names, int room, std::string_view name) {
  if (static_cast<int>(names.size()) >= room) return kErrListFull;
  names.push_back({name, 0});
  return kOk;
}

}  // namespace

Library& library_slot(int slot) { return state.slots[std::clamp(slot, 0, kLibrarySlots - 1)]; }
int search_place(int place) { return state.order.at(place); }

void clear_libraries() { state = State(); }

void OpenStdLibsRTL() {
  state.order = kNothingToSearch;
  state.order[0] = kOwnPrograms;
}

int library_path(int where, std::string_view name, std::string& path) {
  std::string file(name);
  if (file.size() <= kSuffix.size() || !file.ends_with(kSuffix)) file += kSuffix;
  switch (where) {
    case 0:
      return f_MakeNameDefData(file, kSubroutineFile, path);
    case 1:
      return f_MakeName(file, kSubroutineFile, path);
    case 2:
      path = file;
      return kOk;
    default:
      return kErrBadRequest;
  }
}

int OpenLibPriRTL(int slot, std::string_view description, int where, std::string_view name) {
  if (!valid_slot(slot)) return kErrBadRequest;
  std::string path;
  int result = library_path(where, name, path);
  if (result == kOk) result = OpenLibRTL(description, path, state.slots[slot]);
  if (result != kOk) return result;
  const auto place = std::find(state.order.begin(), state.order.end(), kNoLibrary);
  if (place != state.order.end()) *place = slot;
  return kOk;
}

int OpenLibRTL(std::string_view description, std::string_view path, Library& library) {
  library = Library();
  const auto file = ProgramFile::open(path, "r");
  if (!file) return kErrLibraryOpen;
  library.path = path;
  library.description = description.substr(0, FixedText<28>::capacity());
  if (const int bad = read_library(*file, library)) {
    library = Library();
    return bad;
  }
  DumpLookUps(library.programs);
  return kOk;
}

int CloseLibRTL(bool free, Library& library) {
  if (free) library = Library();
  return kOk;
}

int CloseLibPriRTL(int slot) {
  if (!valid_slot(slot)) return kErrBadRequest;
  CloseLibRTL(true, state.slots[slot]);
  const auto place = std::find(state.order.begin(), state.order.end(), slot);
  if (place == state.order.end()) return kOk;
  std::move(place + 1, state.order.end(), place);
  state.order.back() = kNoLibrary;
  return kOk;
}

void CloseAllLibsRTL() {
  for (Library& library : state.slots) CloseLibRTL(true, library);
}

int FindLDRTL(std::string_view description) {
  for (int slot = 0; slot < kLibrarySlots; ++slot)
    if (!state.slots[slot].path.empty() && state.slots[slot].description == description)
      return slot;
  return kErrNotOpen;
}

int FindLDSlotRTL() {
  for (int slot = 0; slot < kLibrarySlots; ++slot)
    if (state.slots[slot].path.empty()) return slot;
  return -1;
}

int SearchLibRTL(std::string_view program, const Library& library) {
  const auto found = std::find_if(library.programs.begin(), library.programs.end(),
                                  [&](const LookUp& entry) { return entry.name == program; });
  return found == library.programs.end() ? -1 : static_cast<int>(found - library.programs.begin());
}

int ListOpenLibsRTL(int room, std::vector<NameRecord>& names) {
  names.clear();
  for (const int slot : state.order)
    if (valid_slot(slot) && !state.slots[slot].path.empty())
      if (const int bad = add_name(names, room, state.slots[slot].description)) return bad;
  return static_cast<int>(names.size());
}

int ListSubsRTL(int room, std::vector<NameRecord>& names) {
  names.clear();
  for (const int slot : state.order) {
    if (!valid_slot(slot)) continue;
    for (const LookUp& program : state.slots[slot].programs)
      if (const int bad = add_name(names, room, program.name)) return bad;
  }
  return static_cast<int>(names.size());
}

}  // namespace qt7
