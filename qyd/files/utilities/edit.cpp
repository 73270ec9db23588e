// Opens files in the editor that suits them, and afterwards runs the script that the shop's table
// names for their folder.
#include <cstdio>

#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qyd/files/files_window.h"
#include "qyd/files/job.h"
#include "qyd/files/navigator.h"
#include "qyd/files/part_files.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text {
  kMakeIt = 156,
  kNoFile = 181,
  kCurrentProgram = 248,
  kTitle = 262,
  kProcessIt = 263,
  kStatus = 274,
  kToolIsOpen = 380,
  kOneAfterAnother = 429,
  kScriptFailed = 430,
};

const std::string kScripts = "/u/qt7/shell/";
constexpr const char* kLibraryMessages = "/u/tmp/lib.out";

// Of the first rule whose text is part of the folder; empty without one.
std::string script_for(const std::string& folder) {
  for (std::string line : nonblank_lines(kScripts + "DOSHELLS")) {
    if (line.ends_with('\r')) line.pop_back();
    const std::size_t blank = line.find(' '), script = line.find_first_not_of(' ', blank);
    if (script != line.npos && contains(folder, line.substr(0, blank))) return line.substr(script);
  }
  return {};
}

void PostProcess(const std::string& path) {
  std::string script = script_for(folder_of(path));
  if (script.empty() || !file_exists(path)) return;
  if (script.starts_with('+')) {
    if (!ShowError(GetLabText(kProcessIt) + "\n" + path)) return;
    script.erase(0, 1);
  }
  const bool builds_library = contains(script, "dosublibmake");
  if (builds_library) remove_file(kLibraryMessages);
  const int status = SYSTEM(literal(real_path(kScripts)) + script + " " + literal(real_path(path)));
  if (builds_library && !nonblank_lines(kLibraryMessages).empty())
    DisplayErrorFile(nonblank_lines(kLibraryMessages));
  else if (status != 0)
    tell(about(kScripts + script, kScriptFailed));
}

// Null for the text editor.
const char* editor_script(const std::string& path) {
  if (contains(path, "/321nom/") && file_exists("/u/qt7/xeq/nomalign.exe")) return "donomalign";
  return contains(path, "/icon/") ? "dobitmap" : nullptr;
}

// What is learned isn't written over a text that was edited meanwhile, so it would be lost.
bool refuse_program_in_use(Paths files) {
  std::erase_if(files, [](const std::string& path) { return !contains(path, "/program/"); });
  return refuse_part_in_use(files);
}

// A program's former text stays beside it.
bool edit_text(const std::string& path) {
  std::string former, next;
  const bool is_program = contains(path, "/program/") && !contains(name_of(path), ".");
  if (!is_program || read_file(path, former)) return Wordpad(path);
  const bool edited = Wordpad(path);
  if (read_file(path, next) == 0 && keep_former_text(path, former, next))
    std::printf("%s: the former text could not be kept\n", path.c_str());
  return edited;
}

// The first file says which editor it is.
void MultiEdit(Paths files) {
  if (!spare_passwords(files) || refuse_program_in_use(files)) return;
  const ButtonMessage plate(GetLabText(kToolIsOpen));
  const char* script = editor_script(files[0]);
  Arguments real;
  for (const std::string& path : files) real.push_back(real_path(path));
  if (script && !FORKEXEC(Launch::kByStarter, script, real)) return;
  for (const std::string& path : files) {
    if (the_shell_window().ending() || (!script && !edit_text(path))) return;
    PostProcess(path);
  }
}

void Edit(const std::string& path) {
  const Kind kind = StatFile(path);
  if (kind != Kind::kFile && kind != Kind::kMissing)
    return tell(shown(path) + " " + GetLabText(kNoFile));
  if (kind == Kind::kFile || ShowError(path + " " + GetLabText(kDoesNotExist) + "\n" +
                                       GetLabText(kMakeIt) + " " + GetLabText(kOkOrCancel)))
    MultiEdit({path});
}

bool holds_records(const std::string& path) {
  return has_suffix(path, kCompiledFiles) || contains(path, "/buffer/") ||
         contains(path, "/feature/") || contains(path, "/formraw/");
}

void EditAll(const Wanted& pattern) {
  Paths files = pattern.files();
  std::erase_if(files, holds_records);
  if (files.empty()) return tell(pattern.path + " " + GetLabText(kDoesNotExist));
  if (files.size() == 1 ||
      the_files_window().ask_about(GetLabText(kOneAfterAnother) + "\n" + GetLabText(kOkOrCancel),
                                   shown(files)))
    MultiEdit(files);
}

class TextEdit : public Navigator {
 public:
  TextEdit() : Navigator({kTitle, kStatus, "fu.ed", MakeEditSubdirList}) {}

 private:
  void add_controls(View& view) override {
    if (offers_current_part())
      view.hot_keys.push_back(
          {"Hotkey1", kCurrentProgram, [] { Edit(program_of(state().Selection)); }});
  }

  void take_files(const Paths& marked) override {
    MultiEdit(marked);
    refresh();
  }

  void take_typed(const Wanted& wanted) override {
    wanted.is_one_file ? Edit(wanted.path) : EditAll(wanted);
    refresh();
  }
};

}  // namespace

std::unique_ptr<FileUtility> FileEdit() { return std::make_unique<TextEdit>(); }

}  // namespace qt7::qyd
