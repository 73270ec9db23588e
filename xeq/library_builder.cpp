#include "xeq/library_builder.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "xeq/tool_driver.h"

namespace qt7 {
namespace {

constexpr int32_t kSubroutineType = kSubroutine << 16 | kFourFiles;
constexpr int32_t kLibraryType = kSubroutine << 16 | kInLibrary;
constexpr int kShippedSwitch = 145, kUserSwitch = 146, kPathSwitch = 147;

constexpr int kOwnMessage = 100;  // the text is in the state

struct State {
  std::string in, out;  // directories, ending in '/'
  std::string message;
} state;

std::string library_path(const std::string& directory, const std::string& name) {
  return directory + name + ".B";
}

int directory_switch(const std::string& word) {
  const std::string code = upper(word);
  for (const auto& words : {GetSwitch, GetSwitchENG}) {
    for (const int n : {kShippedSwitch, kUserSwitch, kPathSwitch})
      if (words(n) == code) return n;
    if (QT7LANG == 0) break;
  }
  return kErrDirectoryCode;
}

int set_directory(std::string_view command, ScriptWords& words) {
  std::string& directory = TKtoupper(command[1]) == 'I' ? state.in : state.out;
  std::string word, path;
  if (!words.next(word)) return kErrNoDirectoryCode;
  const int where = directory_switch(word);
  if (where < 0) return where;
  if (where == kPathSwitch) {
    if (!words.next(path)) return kErrNoDirectory;
    if (!path.ends_with('/')) path += '/';
  } else {
    const int bad = where == kShippedSwitch ? f_MakeNameDefData("a", kSubroutineFile, path)
                                            : f_MakeName("a", kSubroutineFile, path);
    if (bad) return bad;
    path.pop_back();
  }
  directory = path;
  return kOk;
}

int make_ready(std::string_view command, ScriptWords& words) {
  RTLorLIB = TKtoupper(command[1]) == 'P' ? 1 : 0;
  return each_program(words, kSubroutineType, [](const std::string& name) -> int {
    compiler_place() = CompilerPlace();
    const int result = ProcessFileGT(state.in, state.out, name, kSubroutineType);
    if (result == kOk) return kOk;
    const CompilerPlace& place = compiler_place();
    state.message = GetError(result) + "\nfile " + name;
    if (place.BuildRandLineNo > 0) {
      std::string_view line = place.BuildRandNextCmd;
      while (!line.empty() && static_cast<unsigned char>(line.front()) <= ' ')
        line.remove_prefix(1);
      while (line.ends_with('\n') || line.ends_with('\r')) line.remove_suffix(1);
      state.message += format_text(", line %d: ", place.BuildRandLineNo);
      state.message += line;
    } else {
      state.message += '\n';
    }
    return kOwnMessage;
  });
}

int write_text(std::string_view, ScriptWords& words) {
  return each_program(words, kSubroutineType, [](const std::string& name) {
    return MakeAsciiGT(state.in, state.out, name, kSubroutineType);
  });
}

// A library that goes into the new one: its programs' sections, copied as they stand.
struct Source {
  std::shared_ptr<ProgramFile> file;
  int64_t first;  // offset behind its table
};

int collect_sources(std::vector<Source>& sources, std::vector<LookUp>& table) {
  int64_t offset = sizeof(FileHeadRTL) + static_cast<int64_t>(sizeof(LookUp)) * TotalSubs;
  for (const ListedLibrary& listed : listed_libraries()) {
    Library library;
    if (const int bad = OpenLibRTL("Make", listed.path, library)) return bad;
    const auto file = ProgramFile::open(listed.path, "r");
    if (!file) return kErrLibraryOpen;
    const int64_t first =
        sizeof(FileHeadRTL) + static_cast<int64_t>(sizeof(LookUp) * library.programs.size());
    for (LookUp& entry : library.programs) {
      for (int64_t& start : entry.start) start += offset - first;
      table.push_back(entry);
    }
    offset += file->size() - first;
    sources.push_back({file, first});
  }
  // The scratch list was cut or changed under us.
  return static_cast<int>(table.size()) == TotalSubs ? kOk : kErrLibraryTable;
}

int copy_programs(const Source& source, SafeFile& library) {
  std::string piece(1 << 16, '\0');
  for (int64_t offset = source.first; offset < source.file->size();) {
    const int64_t got = source.file->read(offset, piece.data(), piece.size());
    if (got <= 0) return kErrLibraryTable;
    if (library.write(piece.data(), got) != kOk) return kErrCommandFile;
    offset += got;
  }
  return kOk;
}

int write_library(const std::string& path, bool read_only) {
  std::vector<Source> sources;
  std::vector<LookUp> table;
  SafeFile library;
  if (library.open(path) != kOk) return kErrLibraryOpen;
  if (const int bad = collect_sources(sources, table)) return bad;
  std::stable_sort(table.begin(), table.end(),
                   [](const LookUp& a, const LookUp& b) { return a.name.view() < b.name.view(); });

  FileHeadRTL head;
  SetFileHeadRTL(head, kLibraryType | (read_only ? kReadOnlyLibrary : 0));
  head.programs = TotalSubs;
  if (library.write(&head, sizeof head) != kOk ||
      library.write(table.data(), table.size() * sizeof(LookUp)) != kOk)
    return kErrCommandFile;
  for (const Source& source : sources)
    if (const int bad = copy_programs(source, library)) return bad;
  return library.commit() == kOk ? kOk : kErrCommandFile;
}

int merge(std::string_view command, ScriptWords& words) {
  if (TotalSubs == 0) return kErrNothingReady;
  std::string name;
  if (!words.next(name)) return kErrNoLibraryName;
  const bool read_only = command.size() > 2 && TKtoupper(command[2]) == 'R';
  const int result = write_library(library_path(state.out, name), read_only);
  const int reset = ResetLibGT();
  return result != kOk ? result : reset;
}

int list(std::string_view, ScriptWords& words) {
  std::string name;
  if (!words.next(name)) return kErrNoLibraryName;
  do {
    const std::string path = library_path(state.in, name);
    if (ldebug) lprintf(0, "ListLib(): %s\n", path.c_str());
    Library library;
    if (const int bad = OpenLibRTL("List", path, library)) return bad;
    DumpFileFormat(library.head, "\n" + path, 31);
    if (library.head.type & kReadOnlyLibrary) std::printf(" Note: This library is READ ONLY\n");
    std::fflush(stdout);
    const uint32_t categories = debuglevel;
    debuglevel |= kTraceHeads;
    DumpLookUps(library.programs);
    debuglevel = categories;
  } while (words.next(name));
  return kOk;
}

// Opens the program at the next level and writes it as text.
int extract_program(const std::string& name) {
  // A library from elsewhere must not choose where its texts are written.
  if (name.empty() || name[0] == '.' || name.find('/') != name.npos) return kErrNameCharacter;
  SubLevel = 0;
  cv()->LearnMode = kExecuteMode;
  Co call;
  call.num_args_req = call.num_args_act = 1;
  call.ar[0].arg = name;
  if (const int bad = GetSubRTL(call)) return bad;
  const int result = BuildAscii(state.out + name);
  const int closed = CloseAllRTL(kLeaveLevel);
  SubLevel = 0;
  return result != kOk ? result : closed;
}

int extract(std::string_view, ScriptWords& words) {
  std::string name;
  if (!words.next(name)) return kErrNoLibraryName;
  InitRTL();
  const std::string path = library_path(state.in, name);
  if (const int bad = OpenLibPriRTL(0, "Extract", 2, path)) return bad;
  const Library& library = library_slot(0);
  if (library.head.type & kReadOnlyLibrary) {
    state.message = format_text("Library %s is READ ONLY (extract will not work)\n", name.c_str());
    return kOwnMessage;
  }
  std::vector<std::string> names;
  const std::size_t programs = library.programs.size();
  while (names.size() < programs && words.next(name))
    names.push_back(SearchLibRTL(name, library) < 0 ? upper(name) : name);
  if (names.empty())
    for (const LookUp& entry : library.programs) names.push_back(entry.name.str());

  int result = kOk;
  for (std::size_t i = 0; i < names.size() && result == kOk; ++i)
    result = extract_program(names[i]);
  CloseLibPriRTL(0);
  return result;
}

void report(int code, const ScriptPlace* place) {
  const std::string text = code == kOwnMessage ? state.message : GetError(code);
  std::printf("\nERROR: %s\n", text.c_str());
  if (place)
    std::printf("input script %s, line %d, argument %d\n%s%s", place->script.c_str(), place->line,
                place->argument, place->text.c_str(), place->text.ends_with('\n') ? "" : "\n");
  std::fflush(stdout);
}

constexpr ScriptCommand kCommands[] = {
    {'I', set_directory}, {'O', set_directory}, {'P', make_ready}, {'S', make_ready},  {'L', merge},
    {'A', write_text},    {'V', list},          {'X', extract},    {'D', switch_trace}};

}  // namespace

const ScriptTool library_builder = {"SUBLIBMAKE", kCommands, [] { state = State(); }, report};

}  // namespace qt7
