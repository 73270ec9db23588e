#include "qt7/store/program/program_calls.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdlib>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/program_types.h"
#include "qt7/store/roles/language.h"
#include "qt7/store/roles/program_view.h"

namespace qt7 {
namespace {

constexpr std::size_t kNameLimit = 13;  // names are shorter
constexpr std::size_t kLineLimit = 199;
constexpr int kProgramKindTexts = 169;

struct Kind {
  int32_t type;
  int32_t library_type;  // 0: never in a library
  bool is_text;          // compiled when called
};
constexpr Kind kSubroutineCall = {kSubroutineType, kLibrarySubroutineType, false};
constexpr Kind kScanCall = {kScanType, 0, true};
constexpr Kind kToolChangeCall = {kToolChangeType, 0, true};
constexpr Kind kAlignmentCall = {kAlignmentType, 0, true};

Kind kind_of_call(int32_t code) {
  switch (code) {
    case op::kScanProfile:
    case op::kScanSurface:
    case op::kScanStart:
      return kScanCall;
    case op::kToolChange:
      return kToolChangeCall;
    case op::kA321Execute:
    case op::kA321Start:
      return kAlignmentCall;
    default:
      return kSubroutineCall;
  }
}

struct State {
  Kind called = kSubroutineCall;
  std::string runtime_files;  // path without suffix; empty when nothing is to be removed
  bool has_text = false;      // of the program called last
  std::array<int32_t, kProgramLevels> inch_outside{};
} state;

constexpr const char* kSuffixes[] = {".R", ".T", ".L", ".E"};

// Restores the run mode of the status segment.
class KeptRunMode {
 public:
  explicit KeptRunMode(int mode) : old_(cv()->LearnMode) { cv()->LearnMode = mode; }
  ~KeptRunMode() { cv()->LearnMode = old_; }
  KeptRunMode(const KeptRunMode&) = delete;
  KeptRunMode& operator=(const KeptRunMode&) = delete;

 private:
  int32_t old_;
};

// Equal times don't tell: the clock of files stands still for some milliseconds.
bool runtime_set_is_newer(const std::string& text_path) {
  const int64_t text_time = file_time_ns(text_path);
  if (is_half_built(text_path + kSuffixes[kCommandSection])) return false;
  return std::all_of(std::begin(kSuffixes), std::end(kSuffixes), [&](const char* suffix) {
    const std::string path = text_path + suffix;
    const bool may_be_empty = suffix[1] == 'T';  // few of these programs have texts
    return file_size(path) >= (may_be_empty ? 0 : 1) && file_time_ns(path) > text_time;
  });
}

// Prepares the next level for files of its own that don't exist yet.
int prepare_new_program(std::string_view name) {
  Library made;
  if (const int bad = MakeLocalLibRTL(name, state.called.type, made)) return bad;
  SaveSubInfoRTL(SubLevel + 1, made, 0);
  return kOk;
}

// Where a program has both, the user's files count before shipped ones, and then the newer: one
// that is learned again leaves its former library behind.
bool counts_before(const std::string& set, const std::string& library, std::string_view name) {
  const auto folder = [](const std::string& path) { return path.substr(0, path.rfind('/')); };
  if (folder(set) == folder(library)) return file_time_ns(set) > file_time_ns(library);
  std::string users;
  return CheckLocalLibRTL(name, state.called.type, false, users) == kOk && set == users;
}

// The part's own files of a program: in a library of its name, or four files. -1: there are none.
int find_own_program(std::string_view name, Library& library, int& index) {
  index = -1;
  std::vector<std::string> places;
  std::string path;
  if (state.called.library_type &&
      CheckLocalLibRTL(name, state.called.library_type, true, path) == kOk)
    places.push_back(path);
  if (CheckLocalLibRTL(name, state.called.type, true, path) == kOk) places.push_back(path);
  if (places.size() > 1 && counts_before(places[1], places[0], name))
    std::swap(places[0], places[1]);
  for (std::size_t i = 0; i < places.size() && index < 0; ++i) {
    if (const int bad = OpenLibRTL(name, places[i], library)) return bad;
    index = SearchLibRTL(name, library);
  }
  return kOk;
}

// The text of a program S.R would replace the commands of S. Scans all have an extension.
bool is_file_of_program(std::string_view name) {
  if (program_kind(state.called.type) == kScanProgram) return false;
  return name.ends_with(".B") || std::ranges::any_of(kSuffixes, [name](std::string_view suffix) {
           return name.ends_with(suffix);
         });
}

// A calling program's files are written until it ends.
bool calls_lead_from(std::string_view name) {
  const int kind = program_kind(state.called.type);
  for (int level = 1; level <= SubLevel; ++level) {
    const FileData& program = program_level(level);
    if (program.program_name == name && program_kind(program.head.type) == kind) return true;
  }
  return false;
}

bool has_own_program(std::string_view name) {
  Library library;
  int index = -1;
  std::string path;
  return CheckLocalLibRTL(name, state.called.type, true, path) == kOk ||
         (find_own_program(name, library, index) == kOk && index >= 0);
}

int find_program(std::string_view name, Library& own, const Library*& library, int& index) {
  index = -1;
  for (int place = 0; place < kSearchPlaces && index < 0; ++place) {
    const int slot = search_place(place);
    if (slot == kNoLibrary) continue;
    if (slot >= 0 && state.called.library_type) {
      library = &library_slot(slot);
      index = SearchLibRTL(name, *library);
    } else {
      library = &own;
      if (const int bad = find_own_program(name, own, index)) return bad;
    }
  }
  return kOk;
}

// A section of the program being packed, with what closes it there.
struct Part {
  int section;
  std::string_view end;
};

int copy_section(const FileData& program, int section, SafeFile& target) {
  std::string piece(1 << 16, '\0');
  for (int64_t position = 0;;) {
    const int64_t got = read_section(program, section, position, piece.data(), piece.size());
    if (got < 0) return kErrRead;
    if (got == 0) return kOk;
    if (target.write(piece.data(), got) != kOk) return kErrCommandFile;
    position += got;
  }
}

}  // namespace

int32_t inch_outside(int level) { return state.inch_outside[level]; }
void reset_program_calls() { state = State(); }
void SetTypeRTL(const Co& call) { state.called = kind_of_call(call.comm_opt_num); }
int32_t called_type() { return state.called.type; }

int CheckLocalLibRTL(std::string_view name, int32_t type, bool check, std::string& path) {
  const std::string base(name);
  const int kind = file_kind_of(type);
  const bool four_files = type & kFourFiles;
  const std::string main_file = base + (four_files ? ".R" : ".B");
  if (!check) return f_MakeName(main_file, kind, path);
  const int result = f_FileExists(main_file, kind, 0, path);
  if (result != kOk || !four_files) return result;

  const auto folder = [](const std::string& file) { return file.substr(0, file.rfind('/') + 1); };
  for (const char* suffix : {".T", ".L", ".E"}) {
    std::string other;
    const bool may_be_empty = suffix[1] != 'L';  // there is always the label of the start
    if (const int bad = f_FileExists(base + suffix, kind, may_be_empty ? 4 : 0, other)) return bad;
    if (folder(other) != folder(path)) return kErrFileMissing;
  }
  return kOk;
}

int MakeLocalLibRTL(std::string_view name, int32_t type, Library& library) {
  library = Library();
  if (const int bad = CheckLocalLibRTL(name, type, false, library.path)) return bad;
  library.description = name;
  SetFileHeadRTL(library.head, type);
  LookUp entry;
  entry.name = name;
  entry.start[kCommandSection] = kFirstCommand;
  library.programs.push_back(entry);
  return kOk;
}

void SaveSubInfoRTL(int level, const Library& library, int program) {
  FileData& target = program_level(level);
  for (auto& file : target.file) file.reset();
  target.labels.reset();
  target.head = library.head;
  target.base_path =
      library.path.substr(0, library.path.size() - std::min<std::size_t>(2, library.path.size()));
  const LookUp& entry = library.programs.at(program);
  std::copy(std::begin(entry.start), std::end(entry.start), target.start);
  std::fill(std::begin(target.position), std::end(target.position), 0);
  target.run_mode = learning() ? kLearnMode : kExecuteMode;
  target.has_no_text = false;
  state.inch_outside[level] = cv()->inch;
}

void SaveSubArgsRTL(int level, const Co& call, int64_t position) {
  FileData& target = program_level(level);
  target.program_name = call.ar[0].arg.view();
  target.calling_position = position;
  target.argument_count =
      std::clamp(call.num_args_act - 1, 0, static_cast<int>(target.arguments.size()));
  for (std::size_t i = 0; i < target.arguments.size(); ++i)
    target.arguments[i] =
        static_cast<int>(i) < target.argument_count ? call.ar[i + 1].arg.str() : std::string();
}

int CheckSubStartErrsRTL(std::string_view name, int16_t& name_status, int64_t& position) {
  if (SubLevel + 1 >= kProgramLevels) return kErrTooManyLevels;
  int result = kOk;
  if (name.empty())
    result = SOSErrorTextRTL(state.called.type, kErrNoProgramName, 98);
  else if (name.size() >= kNameLimit)
    result =
        program_kind(state.called.type) == kScanProgram ? kErrScanNameTooLong : kErrNameTooLong;
  if (result != kOk) {
    name_status = static_cast<int16_t>(result);
    return result;
  }
  // A tool calls programs without a main program being open.
  if (GetPosRTL(kCommandSection, false, position) != kOk) position = 0;
  return kOk;
}

int GetSubRTL(Co& call) {
  const std::string name = call.ar[0].arg.str();
  SetTypeRTL(call);
  int64_t position = 0;
  if (const int bad = CheckSubStartErrsRTL(name, call.ar[0].ArgError, position)) return bad;
  if (const int bad = CreateRuntimeRTL(name)) return bad;

  Library own;
  const Library* library = nullptr;
  int index = -1;
  int result = find_program(name, own, library, index);
  if (result == kOk && index >= 0) {
    SaveSubArgsRTL(SubLevel + 1, call, position);
    SaveSubInfoRTL(SubLevel + 1, *library, index);
    program_level(SubLevel + 1).has_no_text = state.called.is_text && !state.has_text;
  } else if (result == kOk) {
    result = prepare_new_program(name);
    if (result == kOk) {
      SOSErrorTextRTL(state.called.type, kErrNoProgram, 98);
      result = learning() ? as_warning(kErrNoProgram) : error_about(kErrNoProgram, name);
    }
  }

  if (result == kOk && (cv()->LearnMode & 4)) {
    result = ExecSubRTL();
    if (result == kOk) state.runtime_files.clear();  // closing the level removes them
  }
  DeleteRuntimeRTL();
  return result;
}

bool read_subroutine(std::string_view name, const std::function<void(const Co&)>& visit,
                     const Library* within) {
  if (SubLevel + 1 >= kProgramLevels) return false;
  const Kind called = std::exchange(state.called, kSubroutineCall);
  const int32_t inch = state.inch_outside[SubLevel + 1];
  const FileData next = program_level(SubLevel + 1);
  Library own;
  const Library* library = within;
  int index = within ? SearchLibRTL(name, *within) : -1;
  bool whole = (within || find_program(name, own, library, index) == kOk) && index >= 0;
  if (whole) {
    SaveSubInfoRTL(SubLevel + 1, *library, index);
    ++SubLevel;
    whole = OpenAllRTL("r+") == kOk && !is_half_built();
    bool ended = false;
    for (Co co; whole && !ended && ReadCoRTL(co);) {
      visit(co);
      const OptionRec* option = IsCmdInDB(co.comm_opt_num) ? GetOptId(co.comm_opt_num) : nullptr;
      ended = option && option->option_class == kEndOfCalledProgram;
    }
    close_program_files(kKeepFiles);
    SetPathNamesRTL(--SubLevel);
  }
  program_level(SubLevel + 1) = next;
  state.inch_outside[SubLevel + 1] = inch;
  state.called = called;
  return whole;
}

int ExecSubRTL() {
  ++SubLevel;
  int result = OpenAllRTL("r+");
  if (result == kOk) {
    result = is_half_built() ? error_about(kErrRead, GetNameRTL(kCommandSection))
                             : the_program_view().SubLevelInc();
    if (result != kOk) close_program_files(kKeepFiles);
  }
  if (result != kOk) SetPathNamesRTL(--SubLevel);
  return result;
}

int CreateRuntimeRTL(std::string_view name) {
  state.has_text = false;
  if (!state.called.is_text) return kOk;
  std::string text_path;
  if (f_FileExists(name, file_kind_of(state.called.type), 0, text_path) != kOk) return kOk;
  state.has_text = true;
  const bool kept = program_kind(state.called.type) == kToolChangeProgram;
  if (kept && runtime_set_is_newer(text_path)) return kOk;

  if (const int bad = prepare_new_program(name)) return bad;
  FileData& program = program_level(SubLevel + 1);
  program.program_name = name;
  const int lines = TotalLines(false);
  the_program_view().DeleteAllBlocks();
  ++SubLevel;
  int result = OpenAllRTL("w+");
  if (result == kOk) result = the_language().BuildRand(name, text_path, state.called.type, 0);
  if (result == kOk && !kept) state.runtime_files = program.base_path;
  SetPathNamesRTL(--SubLevel);
  ResetTotalLines(lines);
  return result;
}

int DeleteRuntimeRTL() {
  int result = kOk;
  if (!state.runtime_files.empty())
    for (const char* suffix : kSuffixes)
      if (const int bad = remove_file(state.runtime_files + suffix)) result = bad;
  state.runtime_files.clear();
  return result;
}

int MakeLib1RTL() {
  FileData& program = current_program();
  if (in_library(program)) return kErrBadRequest;
  const LabelRTL last_label;
  BlockInfo last_block;
  constexpr std::string_view block_text = "The End";
  last_block.state = 1;
  last_block.text_length = block_text.size();
  last_block.position = section_end(program, kBlockSection) - program.start[kBlockSection];
  std::string block_end(reinterpret_cast<const char*>(&last_block), sizeof last_block);
  block_end += block_text;
  const Part parts[] = {
      {kCommandSection, {}},
      {kTextSection, {}},
      {kLabelSection, {reinterpret_cast<const char*>(&last_label), sizeof last_label}},
      {kBlockSection, block_end}};

  FileHeadRTL head;
  SetFileHeadRTL(head, kLibraryType);
  LookUp entry;
  entry.name = program.program_name;
  int64_t offset = kFirstCommand;
  for (const Part& part : parts) {
    entry.start[part.section] = offset;
    offset += section_end(program, part.section) - program.start[part.section] +
              static_cast<int64_t>(part.end.size());
  }

  SafeFile library;
  if (library.open(program.base_path + ".B") != kOk) return kErrLibraryOpen;
  if (library.write(&head, sizeof head) != kOk || library.write(&entry, sizeof entry) != kOk)
    return kErrCommandFile;
  for (const Part& part : parts) {
    if (const int bad = copy_section(program, part.section, library)) return bad;
    if (library.write(part.end) != kOk) return kErrCommandFile;
  }
  if (library.commit(false) != kOk) return kErrCommandFile;  // its text can be compiled again
  return DeleteAllRTL();
}

int LearnSubRTL(Co& start, int run_mode) {
  const KeptRunMode kept(run_mode);
  const std::string name = start.Label.str();
  SetTypeRTL(start);
  int64_t position = 0;
  int16_t name_status = 0;
  if (const int bad = CheckSubStartErrsRTL(name, name_status, position)) {
    start.LabelStatus = static_cast<int16_t>(bad);
    return bad;
  }
  if (is_file_of_program(name)) {
    start.LabelStatus = kErrStandardFeature;
    return error_about(kErrStandardFeature, name);
  }
  if (calls_lead_from(name)) return error_about(kErrOpenAlready, name);

  FileData& next = program_level(SubLevel + 1);
  if (name != next.program_name || run_mode == kExecuteMode) {
    next.program_name = name;
    next.calling_position = position;
    next.argument_count = 0;
    next.arguments.fill({});
  } else if ((next.head.type & kInLibrary) && next.head.programs > 1) {
    return kErrInLibrary;
  }
  if (const int bad = prepare_new_program(name)) return bad;
  if (run_mode == kLearnMode && has_own_program(name)) {
    const int question = kProgramKindTexts + program_kind(state.called.type);
    if (const int refused = the_operator().DoFileConfirm(question, "", next.base_path))
      return refused;
  }

  // The new set is there before the calling program loses the record.
  const bool moves_record = run_mode == kLearnMode && (XdvName & kStartedByMacro);
  const int lines = TotalLines(false);
  ResetTotalLines(start.Lineno);
  ++SubLevel;
  if (const int bad = OpenAllRTL("w+")) {
    SetPathNamesRTL(--SubLevel);
    ResetTotalLines(lines);
    return bad;
  }
  int result = kOk;
  if ((XdvName & kStartedByMacro) || run_mode == kExecuteMode) {
    Co first = start;
    LabelRTL label;
    label.name = name;
    result = AppendCoRTL(first);
    label.CommandOffset = first.CommOffset;
    if (result == kOk) result = WriteLabelRTL(true, label);
  }
  if (result == kOk && moves_record) {
    --SubLevel;
    Co deleted = start;
    deleted.comm_opt_num = op::kDeleted;
    result = ModifyCoPosRTL(deleted);
    if (result == kOk) result = DeleteLabelRTL(name);
    ++SubLevel;
  }
  if (result == kOk) return kOk;
  DeleteAllRTL();
  SetPathNamesRTL(--SubLevel);
  ResetTotalLines(lines);
  return result;
}

int FixSubArg(std::string& name, int room) {
  if (SubLevel == 0 || name.find('$') == name.npos) return kOk;
  const FileData& program = current_program();
  std::string fixed;
  bool valid = true;
  for (std::size_t i = 0; valid && i < name.size();) {
    if (name[i] != '$') {
      fixed += name[i++];
      continue;
    }
    std::size_t digits = 0;
    int n = 0;
    while (digits < 2 && i + 1 + digits < name.size() &&
           std::isdigit(static_cast<unsigned char>(name[i + 1 + digits])))
      n = n * 10 + (name[i + 1 + digits++] - '0');
    valid = digits > 0 && n <= program.argument_count;
    if (valid) fixed += n == 0 ? std::to_string(program.argument_count) : program.arguments[n - 1];
    i += 1 + digits;
  }
  valid = valid && fixed.size() < kLineLimit && static_cast<int>(fixed.size()) < room;
  if (!valid) return SOSErrorTextRTL(state.called.type, kErrNameReference, 98);
  name = fixed;
  return kOk;
}

int RunSCANCOMPILE(std::string_view directory, std::string_view text_name, bool from_text) {
  // A name with a blank or line end in it would be another command of the script.
  for (const std::string_view word : {directory, text_name})
    if (word.empty() ||
        std::any_of(word.begin(), word.end(), [](unsigned char c) { return c <= ' '; }))
      return kErrNameCharacter;
  constexpr const char* script = "/u/tmp/QT7_SCANCOMPILE";
  FILE* file = open_scratch(script, "w+");
  if (!file) return kErrCreate;
  const std::string where(directory), name(text_name);
  std::fprintf(file, ".I %s\n.O %s\n", where.c_str(), where.c_str());
  if (!from_text) std::fprintf(file, ".A %s\n", name.c_str());
  std::fprintf(file, ".S %s\n", name.c_str());
  const bool failed = std::ferror(file);
  if (std::fclose(file) != 0 || failed) return kErrWrite;
  sleep(1);
  const std::string installed = real_path("/u/qt7/xeq/scancompile");
  const std::string program = access(installed.c_str(), X_OK) == 0 ? installed : "scancompile";
  const int status = std::system(("'" + program + "' '" + real_path(script) + "'").c_str());
  remove_file(script);
  return status == 0 ? kOk : kErrSystem;
}

}  // namespace qt7
