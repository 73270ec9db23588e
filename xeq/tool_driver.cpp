#include "xeq/tool_driver.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/owner_only.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {

bool ldebug = false;
int RTLorLIB = 1;
int TotalSubs = 0;
int32_t QT7LANG = 0;

namespace {

constexpr int kWriteTextBack = 4;
constexpr const char* kTemporaryFolder = "/u/tmp/";

struct State {
  std::string list_path;  // scratch list of the libraries of this job
  FILE* list = nullptr;
  int lock = -1;
} state;

// Temporary libraries and lists have the same names in every run, so only one tool uses them.
int wait_for_other_tools() {
  if (state.lock >= 0) return kOk;
  const std::string path = real_path("/u/tmp/QT7_TOOLS");
  state.lock = ::open(path.c_str(), O_RDONLY | O_CREAT | O_NOFOLLOW | O_CLOEXEC, kOwnerOnly);
  if (state.lock < 0) return kErrCreate;
  leave_lock_to_owner(state.lock);
  return flock(state.lock, LOCK_EX) == 0 ? kOk : kErrSystem;
}

int add_to_list(bool temporary, const std::string& path) {
  if (!state.list) return kOk;
  std::fprintf(state.list, "%d %s\n", temporary ? 1 : 0, path.c_str());
  return std::fflush(state.list) == 0 ? kOk : kErrWrite;
}

void remove_temporary_libraries() {
  for (const ListedLibrary& library : listed_libraries())
    if (library.temporary) remove_file(library.path);
}

int use_library(const std::string& path) {
  Library library;
  if (const int bad = OpenLibRTL("Process", path, library)) return bad;
  TotalSubs += library.head.programs;
  return add_to_list(false, path);
}

// The commands come last: without them there is no program, and with them it is whole.
int replace_set(const std::string& made, const std::string& base) {
  constexpr const char* kSuffixes[] = {".T", ".L", ".E", ".R"};
  const auto is_protected = [&](const char* suffix) {
    return file_exists(base + suffix) && access(real_path(base + suffix).c_str(), W_OK) != 0;
  };
  int result = std::ranges::any_of(kSuffixes, is_protected) ? kErrOpen : kOk;
  if (result == kOk && remove_file(base + ".R") != kOk) result = kErrOpen;
  for (const char* suffix : kSuffixes) {
    const std::string from = real_path(made + suffix), to = real_path(base + suffix);
    if (result == kOk && std::rename(from.c_str(), to.c_str()) != 0) result = kErrOpen;
    if (result != kOk) remove_file(made + suffix);
  }
  return result;
}

// The directory of a kind's files, by the path of one of them.
int directory_of_kind(int kind, std::string& directory) {
  if (const int bad = f_MakeName("a", kind, directory)) return bad;
  directory.pop_back();
  return kOk;
}

}  // namespace

int InitToolGen(std::string_view tool) {
  log_to_console(true);
  debuglevel = 0;
  use_status_segment(nullptr);
  cv()->LearnMode = kExecuteMode;
  if (const int bad = InitConfigure()) return bad;
  QT7LANG = std::max(IntConf(setting::kLanguage), 0);
  if (const int bad = OpenDb()) return bad;
  state.list_path = QT7MakeTempName(tool);
  InitRTL();
  return kOk;
}

void CloseToolGen() {
  CloseDb();
  CloseSysconfed();
  if (state.list) {
    remove_temporary_libraries();
    std::fclose(state.list);
    remove_file(state.list_path);
  }
  if (state.lock >= 0) ::close(state.lock);
  state = State();
}

int ResetLibGT() {
  TotalSubs = 0;
  RTLorLIB = 1;
  if (const int bad = wait_for_other_tools()) return bad;
  if (state.list) {
    remove_temporary_libraries();
    std::fclose(state.list);
  }
  state.list = open_scratch(state.list_path, "w+");
  return state.list ? kOk : kErrCreate;
}

int ProcessFileGT(std::string_view directory, std::string_view out_directory, std::string_view name,
                  int32_t type) {
  const std::string text_path = std::string(directory) + std::string(name);
  const std::string library_path = text_path + ".B";
  if (ldebug) {
    lprintf(0, "\nProcessFileGT(): LIB-NAME = !%s!\n", std::string(name).c_str());
    lprintf(0, " Ascii         : FULLPATH = !%s!\n", text_path.c_str());
    lprintf(0, " RTL           : FULLPATH = !%s.R!\n", text_path.c_str());
    lprintf(0, " Lib           : FULLPATH = !%s!\n", library_path.c_str());
    lprintf(0, " LibType                  = %x\n", static_cast<unsigned>(type));
  }

  const int64_t text_size = file_size(text_path), library_size = file_size(library_path);
  if (text_size <= 0 && library_size <= 0) return SOSErrorTextRTL(type, kErrNoProgram, 98);
  const bool use_text =
      library_size <= 0 || (text_size >= 0 && file_time_ns(text_path) > file_time_ns(library_path));
  int result = kOk;
  if (use_text) {
    std::string compiled;
    result = UseAsciiFileGT(name, text_path, compiled, out_directory, type);
    if (result == kOk && RTLorLIB == 1) {
      ++TotalSubs;
      result = add_to_list(true, compiled);
    }
  } else {
    result = use_library(library_path);
  }
  if (result == kOk && ldebug) lprintf(0, "ProcessFileGT(): normal exit\n");
  return result;
}

int UseAsciiFileGT(std::string_view name, std::string_view text_path, std::string& library_path,
                   std::string_view out_directory, int32_t type) {
  if (ldebug) {
    lprintf(0, "\nUseAsciiFile(): SUB      = !%s!\n", std::string(name).c_str());
    lprintf(0, "              : SUBNAME  = !%s!\n", std::string(text_path).c_str());
  }
  ViewBlock block;
  SaveBlockAddr(&block);

  SubLevel = 1;
  LookUp entry;
  int result = kOk;
  // An old set stays until the new one is whole: it may be running, and the text may be wrong.
  const std::string beside = std::string(name) + ".new";
  library_path.clear();
  if (RTLorLIB == 1) {
    const std::string file = format_text("sublibmake_%d", TotalSubs);
    library_path = kTemporaryFolder + file + ".B";
    for (const char* suffix : {".R", ".T", ".L", ".E", ".B"})
      remove_file(kTemporaryFolder + file + suffix);  // left behind, or a link that waits there
    result = MakeStdAloneRTL(1, type, kTemporaryFolder, file, name, "w+", entry);
  } else {
    result = MakeStdAloneRTL(1, type, out_directory, beside, name, "w+", entry);
  }
  if (result == kOk) {
    InitPass1();
    result = BuildRand(name, text_path, type, RTLorLIB == 1);
  }
  if (result == kOk && RTLorLIB != 1) {
    const std::string folder(out_directory);
    result = replace_set(folder + beside, folder + std::string(name));
  }
  SaveBlockAddr(nullptr);
  return result;
}

int MakeAsciiGT(std::string_view directory, std::string_view out_directory, std::string_view name,
                int32_t type) {
  SubLevel = 0;
  LookUp entry;
  if (const int bad = MakeStdAloneRTL(0, type, directory, name, name, "r+", entry)) return bad;
  const std::string text_path = std::string(out_directory) + std::string(name);
  if (ldebug) {
    lprintf(0, "\nMakeAsciiGT()  : SUB-NAME = !%s!\n", std::string(name).c_str());
    lprintf(0, " Ascii         : FULLPATH = !%s!\n", text_path.c_str());
  }
  const int result = BuildAscii(text_path);
  const int closed = CloseAllRTL(kKeepFiles);
  if (result != kOk || closed != kOk) return result != kOk ? result : closed;
  if (ldebug) lprintf(0, "MakeAsciiGT(): normal exit\n");
  return kOk;
}

int scan_directory(std::string_view part, std::string& directory) {
  f_MakeDefPart(part);
  return directory_of_kind(kScanFile, directory);
}

int OpenScanFileGT(std::string_view part, std::string_view scan_program, int level) {
  std::string directory;
  if (const int bad = scan_directory(part, directory)) return bad;
  constexpr int32_t type = kScanProgram << 16 | kFourFiles;
  RTLorLIB = 0;
  if (const int bad = ProcessFileGT(directory, directory, scan_program, type)) return bad;
  SubLevel = level;
  LookUp entry;
  return MakeStdAloneRTL(level, type, directory, scan_program, scan_program, "r+", entry);
}

int CloseScanFileGT(int flags, int level) {
  SubLevel = level;
  if (flags & kWriteTextBack) {
    if (const int bad = BuildAscii()) {
      close_program_files(kKeepFiles);  // the only place where the changes are
      return bad;
    }
  }
  return DeleteAllRTL();
}

std::vector<ListedLibrary> listed_libraries() {
  std::vector<ListedLibrary> libraries;
  std::string text;
  if (!state.list || read_file(state.list_path, text) != kOk) return libraries;
  for (std::size_t begin = 0; begin < text.size();) {
    const std::size_t end = std::min(text.find('\n', begin), text.size());
    const std::string_view line = std::string_view(text).substr(begin, end - begin);
    begin = end + 1;
    if (line.size() < 3 || line[1] != ' ') break;
    libraries.push_back({line[0] == '1', std::string(line.substr(2))});
  }
  return libraries;
}

int exit_status(int code) { return code != 0 && (code & 0xff) == 0 ? 1 : code; }

}  // namespace qt7
