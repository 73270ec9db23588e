#include "xeq/part_file_list.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/model_files.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_types.h"
#include "qt7/store/program/text_section.h"
#include "xeq/named_files.h"
#include "xeq/tool_driver.h"

namespace qt7 {
namespace {

using Commands = std::vector<ListedCommand>;

constexpr int kCallClass = 13, kShippedLibrary = 0, kArgumentRoom = 25;
constexpr int kLineOfCondition = 4;
constexpr const char* kSuffixes[] = {".E", ".L", ".R", ".T"};

class ScratchFolder {
 public:
  ScratchFolder() : path_(real_path("/u/tmp/pflXXXXXX")), is_made_(mkdtemp(path_.data())) {}
  ~ScratchFolder() {
    std::error_code ignored;
    if (is_made_) std::filesystem::remove_all(path_, ignored);
  }
  ScratchFolder(const ScratchFolder&) = delete;
  std::string path() const { return path_ + "/"; }

 private:
  std::string path_;
  bool is_made_;
};

bool is_call(int32_t code) {
  const OptionRec* option = GetOptId(code);
  return option && option->option_class == kCallClass;
}

bool bears_on_files(int32_t code) {
  constexpr int32_t kSteering[] = {op::kExecSubroutine, op::kPerformCall, op::kLibraryOpen,
                                   op::kLibraryClose,   op::kFilePaths,   op::kListingDirectory};
  return names_files(code) || is_call(code) || std::ranges::count(kSteering, code);
}

int read_argument(const Co& co, const CoArg& argument, ListedCommand::Argument& listed) {
  std::string& text = listed.text;
  listed.is_quoted = argument.ArgKind != kPlainArgument;
  if (argument.ArgKind == kBlockArgument) {
    if (!bears_on_files(co.comm_opt_num)) return kOk;
    const int error = ReadTextBufferRTL(co, text);
    const auto words = split_words(std::string_view(text).substr(0, text.find('\n')));
    text = words.empty() ? "" : std::string(words[0]);
    return error;
  }
  if (!listed.is_quoted) {
    text = argument.arg;
    FixSubArg(text, kArgumentRoom);  // what stays is no file's name, and is reported as such
    return kOk;
  }
  const int error = ReadTextRTL(argument.u.position, true, text);
  text.erase(text.find_last_not_of("\r\n") + 1);
  return error;
}

// The program at level 1 is read to its end, past an early return too, and closed. So only one is
// open at a time, however deep the calls go.
int read_commands(Commands& commands) {
  int64_t before = 0;
  int error = RewindCoRTL(before);
  for (Co co; !error && ReadCoRTL(co);) {
    auto& arguments = commands.emplace_back(ListedCommand{co.comm_opt_num}).arguments;
    if (IsCmdInDB(co.comm_opt_num)) arguments.resize(std::clamp(co.num_args_act, 0, kMaxArguments));
    for (std::size_t slot = 0; !error && slot < arguments.size(); ++slot)
      error = read_argument(co, co.ar[slot], arguments[slot]);
  }
  if (!error) error = ReadErrorRTL();
  close_program_files(kKeepFiles);
  SubLevel = 0;
  return error;
}

int compile_and_read(const std::string& text, int32_t type, const Co& call, Commands& commands) {
  const ScratchFolder scratch;
  const std::string name = text.substr(text.rfind('/') + 1);
  std::string no_library;
  LookUp entry;
  RTLorLIB = 0;
  int error = UseAsciiFileGT(name, text, no_library, scratch.path(), type);
  if (!error) error = MakeStdAloneRTL(1, type, scratch.path(), name, name, "r+", entry);
  if (error) return error;
  SubLevel = 1;
  SaveSubArgsRTL(1, call, 0);
  return read_commands(commands);
}

bool is_open_library(const std::string& path) {
  for (int slot = 0; slot < kLibrarySlots; ++slot)
    if (library_slot(slot).path == path) return true;
  return false;
}

class PartWalk {
 public:
  PartWalk(const std::string& part, std::set<std::string>& paths) : part_(part), paths_(paths) {}

  int walk_part() {
    f_MakeDefPart(part_);
    if (default_part() != part_) return kErrNameTooLong;
    InitRTL();
    OpenStdLibsRTL();
    const std::string text = default_part_path() + "program/llf";
    if (file_size(text) <= 0) return SOSErrorTextRTL(kPartProgramType, kErrNoProgram, 98);
    Commands commands;
    if (const int error = compile_and_read(text, kPartProgramType, Co(), commands)) return error;
    paths_.insert(text);
    if (const int error = walk(commands, Co())) return error;
    const char* configured = TextConf(setting::kPartDirectory);
    if (configured && !StripLeading(configured).empty()) places_.insert(configured);
    look_in_other_places();
    return kOk;
  }
  int records_read() const { return records_; }

 private:
  int walk(const Commands& commands, const Co& called_by) {
    for (const ListedCommand& command : commands) {
      ++records_;
      if (!IsCmdInDB(command.code)) continue;  // a comment or an assignment
      if (const int error = take(command, called_by)) return error;
    }
    return kOk;
  }

  int take(const ListedCommand& command, const Co& called_by) {
    const int32_t code = command.code;
    switch (code) {
      case op::kExecSubroutine:
      case op::kPerformCall:
      case op::kA321Execute:
        return call(command, command.text(1));
      case op::kScanProfile:
      case op::kScanSurface:
        named_.insert({kScanFile, nominal_scan_name(command.text(1)), NamedFile::kNothing});
        return call(command, nominal_scan_name(command.text(1)));
      case op::kLibraryOpen:
        return open_library(command), kOk;
      case op::kLibraryClose:
        walked_.clear();
        return FindLDRTL(command.text(1)) < 0 ? kOk : CloseLibPriRTL(FindLDRTL(command.text(1)));
      case op::kBranchRun:
      case op::kBranchRuntext:
        return take_line(as_program_line(command.text(kLineOfCondition)), called_by);
      case op::kFilePaths:
      case op::kListingDirectory:
        if (!command.text(1).empty()) places_.insert(command.text(1));
        return kOk;
    }
    if (is_call(code)) {
      std::printf("Could not find subroutine command to execute: %ld\n", static_cast<long>(code));
      return kErrBadRequest;
    }
    for (const NamedFile& file : files_named_by(command))
      if (named_.insert(file).second)
        if (const int error = look_up(file)) return error;
    return kOk;
  }

  // The command that a condition carries out.
  int take_line(const std::string& line, const Co& called_by) {
    if (!bears_on_files(option_of_line(line))) return kOk;
    const ScratchFolder scratch;
    const std::string text = scratch.path() + "llf";
    Commands commands;
    int error = replace_file(text, line + "\n");
    if (!error) error = compile_and_read(text, kPartProgramType, called_by, commands);
    for (const ListedCommand& command : commands)
      if (!error && IsCmdInDB(command.code)) error = take(command, called_by);
    return error;
  }

  void open_library(const ListedCommand& command) {
    const int slot = FindLDSlotRTL(), where = command.switch_at(2);
    if (command.text(1).empty() || !command.is_quoted(3) || slot < 0 ||
        FindLDRTL(command.text(1)) >= 0 ||
        OpenLibPriRTL(slot, command.text(1), where, command.text(3)))
      return;
    walked_.clear();  // the same call may now find another program
    if (where != kShippedLibrary) list(library_slot(slot).path);
  }

  int call(const ListedCommand& command, const std::string& name) {
    if (command.text(1).empty() || name.starts_with('@')) return kOk;
    Co call;
    call.comm_opt_num = command.code;
    std::vector<std::string> words;
    for (const ListedCommand::Argument& argument : command.arguments) {
      words.push_back(words.empty() ? name : argument.text);
      call.ar[call.num_args_act++].arg = words.back();
    }
    SetTypeRTL(call);
    const std::string program = words[0] = std::to_string(called_type()) + name;
    if (open_.contains(program) || !walked_.insert(words).second) return kOk;

    Commands commands;
    const int error = read_called(call, commands);
    if (error == kErrNoProgram || error == as_warning(kErrNoProgram)) return kOk;
    if (error) return error;
    open_.insert(program);
    const int result = walk(commands, call);
    open_.erase(program);
    return result;
  }

  // Scan and alignment programs are compiled from their text whenever they are called.
  int read_called(Co& call, Commands& commands) {
    const int32_t type = called_type();
    if (std::string text; type != kSubroutineType &&
                          f_FileExists(call.ar[0].arg, file_kind_of(type), 0, text) == kOk) {
      list(text);
      return compile_and_read(text, type, call, commands);
    }
    if (const int error = GetSubRTL(call)) return error;
    const FileData& program = current_program();
    const std::string& base = program.base_path;
    if (program.head.type & kFourFiles) {
      list(base);
      for (const char* suffix : kSuffixes) paths_.insert(base + suffix);
    } else if (!is_open_library(base + ".B")) {
      list(base);
      list(base + ".B");
    }
    return read_commands(commands);
  }

  void list(const std::string& path) {
    if (file_size(path) > 0) paths_.insert(path);
  }

  int look_up(const NamedFile& file) {
    std::vector<std::string> paths;
    const int error = paths_for(file, paths);
    for (const std::string& path : paths) {
      list(path);
      if (file.kind != kCadFile) continue;
      for (const std::string& points : point_files_of_model(path)) list(points);
    }
    if (!error || file.otherwise == NamedFile::kNothing) return kOk;
    std::printf("%s: %s \n", GetError(error).c_str(), file.name.c_str());
    return file.otherwise == NamedFile::kProblem ? error : kOk;
  }

  // Where FILE/PATHS or the settings put the part's files: in another part, or all in one folder.
  // f_MakePath would make the folders.
  void look_in_other_places() {
    for (const std::string& place : places_) {
      const bool is_folder = place.find('/') != place.npos;
      f_MakeDefPart(is_folder ? part_ : place);
      for (NamedFile file : named_) {
        std::string path;
        if (f_MakeName(file.name, file.kind, path) || !path.starts_with(default_part_path()))
          continue;
        if (is_folder) file.name = normalised_path(place + "/" + file.name);
        file.otherwise = NamedFile::kNothing;
        look_up(file);
        if (!is_folder || file.kind != kInfoFile) continue;
        file.name += kPickListEnding;
        look_up(file);
      }
    }
  }

  std::string part_;
  std::set<std::string>& paths_;
  int records_ = 0;
  std::set<std::string> open_;                 // programs that are being walked
  std::set<std::vector<std::string>> walked_;  // calls, with their arguments
  std::set<std::string> places_;
  std::set<NamedFile> named_;
};

}  // namespace

void list_part_files(const std::string& part, std::set<std::string>& paths) {
  PartWalk walk(part, paths);
  if (const int error = walk.walk_part())
    std::printf("Problem with %s in line %d (%d: %s)\n", part.c_str(), walk.records_read(), error,
                GetError(error).c_str());
}

}  // namespace qt7
