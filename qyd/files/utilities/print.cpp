// Shows files on the screen or prints them. Record files are made readable first.
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qyd/files/files_window.h"
#include "qyd/files/job.h"
#include "qyd/files/navigator.h"
#include "qyd/files/part_files.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/server_link.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text {
  kPrint = 176,
  kTitle = 177,
  kNoFile = 181,
  kNotPrinted = 186,
  kCurrentProgram = 248,
  kToScreen = 256,
  kToPrinter = 257,
  kWholeFolder = 268,
  kStatus = 272,
  kNotDumped = 427,
  kPrinting = 428,
  kOneAfterAnother = 429,
  kOnlyShown = 438,
  kCannotRead = 474,
};

constexpr const char* kScreen = "wScreen";

constexpr struct RecordKind {
  const char* folder;
  const char* file_type;  // the dumper's
  const char* word;
} kRecordKinds[] = {{"/u/qt7/run_data/tip/", "2", "system"},
                    {"/u/qt7/run_data/alignment/", "3", "system"},
                    {"/buffer/", "16", "___"},
                    {"/feature/", "17", "___"},
                    {"/formraw/", "19", "___"},
                    {"/stat/", "21", "___"}};

const RecordKind* record_kind(const std::string& path) {
  for (const RecordKind& kind : kRecordKinds)
    if (contains(path, kind.folder)) return &kind;
  return nullptr;
}

bool dump(const RecordKind& kind, const std::string& path, const ScratchFile& text) {
  return launch(Launch::kByShell, "dodumper",
                {kind.file_type, real_path(path), kind.word, real_path(text.path())}) == 0;
}

// The editor could save a text over what is being learned, so it gets a copy.
bool show_copy(const std::string& path) {
  const ScratchFile text;
  std::string bytes, after;
  const auto refuse = [](const std::string& what, int why) {
    return ShowError(what + ": " + GetLabText(why) + "\n" + GetLabText(kPressOk));
  };
  if (read_file(path, bytes)) return refuse(shown(path), kCannotRead);
  if (!text.write(bytes)) return refuse("/u/tmp", kCannotWrite);
  const bool was_shown = Wordpad(text.path());
  if (read_file(text.path(), after) == 0 && after != bytes) tell(about(shown(path), kOnlyShown));
  return was_shown;
}

// Whether the next one may follow.
bool show(const std::string& path) {
  const RecordKind* kind = record_kind(path);
  if (!kind) return is_part_in_use({path}) ? show_copy(path) : Wordpad(path);
  const ScratchFile text;
  if (dump(*kind, path, text)) return Wordpad(text.path());
  return ShowError(shown(path) + ": " + GetLabText(kNotDumped) + "\n" + GetLabText(kPressOk));
}

void show_all(const Paths& files) {
  if (files.size() > 1 &&
      !the_files_window().ask_about(GetLabText(kOneAfterAnother) + "\n" + GetLabText(kOkOrCancel),
                                    shown(files)))
    return;
  for (const std::string& path : files)
    if (!show(path)) return;
}

// The request always names a scratch file: it has no room for a long path.
void PrintIt(const std::string& path, Job& job) {
  const ScratchFile text;
  const RecordKind* kind = record_kind(path);
  if (kind && !dump(*kind, path, text))
    return job.fail(shown(path) + ": " + GetLabText(kNotDumped));
  if ((!kind && copy_file(text.path(), path)) || !print_file(text.path())) job.fail(shown(path));
}

void print_all(const Paths& files) {
  Job job(kPrinting, kNotPrinted);
  for (std::size_t n = 0; n < files.size() && job.goes_on(n, files.size()); ++n)
    PrintIt(files[n], job);
  job.finish();
}

class Print : public AskingNavigator {
 public:
  Print() : AskingNavigator({kTitle, kStatus, "fu.pr"}) {}

 private:
  void add_controls(View& view) override {
    if (offers_whole_folder())
      view.buttons.push_back({"QydPrint", kWholeFolder, [this] {
                                if (const auto folder = marked_folder())
                                  take_typed({*folder + "/*"});
                              }});
    if (offers_current_part())
      view.hot_keys.push_back(
          {"CurLLF", kCurrentProgram, [this] { take_files({program_of(state().Selection)}); }});
    if (question_.empty()) return;
    view.has_field = false;
    view.hot_keys = {{kScreen, kToScreen, [this] { send_to(show_all); }},
                     {"wPrint", kToPrinter, [this] { send_to(print_all); }}};
  }

  void Keyin() override {
    question_ = GetLabText(kPrint) + " " + shown(source().path);
    input = {.hot_key = kScreen};
  }

  void send_to(void (*device)(const Paths&)) {
    Paths files = source().files();
    if (files.empty())
      tell(shown(source().path) + " " +
           GetLabText(file_exists(source().path) ? int{kNoFile} : kDoesNotExist));
    else if (spare_passwords(files))
      device(files);
    if (!ask_about_next()) UponeCallback();
  }
};

}  // namespace

std::unique_ptr<FileUtility> FilePrint() { return std::make_unique<Print>(); }

}  // namespace qt7::qyd
