// Copies files, a pattern's files or a folder to another place of the same depth.
#include <algorithm>

#include "qt7/foundation/paths.h"
#include "qyd/files/navigator.h"
#include "qyd/files/part_files.h"
#include "qyd/files/staging.h"
#include "qyd/station/labels.h"
#include "qyd/station/parts.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text {
  kOtherDepth = 70,
  kTitle = 138,
  kNoSource = 144,
  kNoFolder = 145,
  kMakeIt = 156,
  kCopied = 161,
  kNoFile = 181,
  kCurrentPart = 237,
  kWholeFolder = 245,
  kCurrentProgram = 248,
  kCopyFile = 249,  // each of these three is followed by the text that asks for the target
  kCopyPattern = 251,
  kCopyFolder = 253,
  kExists = 255,
  kStatus = 271,
  kIsTheSource = 304,
  kLandsInside = 406,
  kCopying = 407,
  kNotCopied = 408,
  kHoldsPasswords = 439,
};

auto depth_of(const std::string& path) { return std::ranges::count(path, '/'); }

// The text that says why not; 0 when it may be copied.
int refusal(const std::string& source, const std::string& target) {
  const Kind from = StatFile(source), to = StatFile(target);
  if (source == target || (to != Kind::kMissing && identity_of(source) == identity_of(target)))
    return kIsTheSource;
  if (!is_in_tree(target) || depth_of(source) != depth_of(target)) return kOtherDepth;
  if (to == Kind::kMissing || to == from) return 0;
  return from == Kind::kFile ? kNoFile : from == Kind::kFolder ? kNoFolder : 0;
}

bool replaces_passwords(const std::string& source, const std::string& place) {
  return std::ranges::any_of(walk(source), [&](const Entry& entry) {
    return holds_passwords(place + entry.path.substr(source.size()));
  });
}

void tell_no_source(const std::string& source) {
  tell(GetLabText(kNoSource) + " " + shown(source) + " \n");
}

// Where the copy goes: through a link to what it leads to. None when it is refused, or the operator
// doesn't want it.
std::optional<std::string> agreed_place(const std::string& source, const std::string& target) {
  const auto say = [&target](int text) { return shown(target) + "\n" + GetLabText(text); };
  const Kind from = StatFile(source), to = StatFile(target);
  if (const int text = refusal(source, target)) return tell(say(text)), std::nullopt;
  if (from != Kind::kFile && from != Kind::kFolder) return tell_no_source(source), std::nullopt;
  const std::string place = to == Kind::kFolder ? target + "/" + name_of(source) : target;
  const std::string led_to = behind_links(place);
  if (refuse_part_in_use({place, led_to})) return {};
  if (holds_passwords(source) || replaces_passwords(source, place))
    return tell(say(kHoldsPasswords)), std::nullopt;
  const bool is_new_part = from == Kind::kFolder && folder_of(place) == kPartsFolder &&
                           StatFile(place) == Kind::kMissing;
  if (is_new_part && !CheckInput(name_of(place))) return {};

  std::string question;
  const auto ask = to == Kind::kFile ? ask_first : ShowError;
  if (to == Kind::kFile)
    question = say(kExists) + "\n" + GetLabText(kOkOrCancel);
  else if (to == Kind::kFolder)
    question = shown(target) + " " + GetLabText(kExists) + "\n" + GetLabText(kLandsInside) + " " +
               shown(place) + "\n" + GetLabText(kOkOrCancel);
  else if (from == Kind::kFolder)
    question = shown(target) + " " + GetLabText(kDoesNotExist) + " \n" + GetLabText(kMakeIt);
  if (question.empty() || ask(question)) return led_to;
  return {};
}

using Pairs = std::vector<std::pair<std::string, std::string>>;

// All questions come before the work.
void CopyIt(const Pairs& wanted) {
  Pairs agreed;
  for (const auto& [source, target] : wanted) {
    if (const auto place = agreed_place(source, target)) agreed.emplace_back(source, *place);
    if (source == target || depth_of(source) != depth_of(target)) break;  // as for all the others
  }
  if (agreed.empty()) return;
  // A pattern's copy has a longer name, which may be that of another source.
  std::ranges::stable_sort(agreed, std::greater(),
                           [](const auto& pair) { return pair.first.size(); });
  Job job(kCopying, kNotCopied);
  for (const auto& [source, place] : agreed) {
    if (!job.goes_on()) break;
    const std::optional<Identity> before = identity_of(place);
    copy_whole(source, place, job);
    if (StatFile(place) == Kind::kFile && identity_of(place) != before) set_present_time(place);
  }
  if (job.finish()) tell(GetLabText(kCopied) + " ");
}

std::string with_name(std::string target, const std::string& name) {
  const std::size_t star = target.find('*');
  return star == target.npos ? target : target.replace(star, 1, name);
}

class Copy : public AskingNavigator {
 public:
  Copy() : AskingNavigator({kTitle, kStatus, "fu.cp"}) {}

  void OkCallback() override {
    if (question_.empty()) return Navigator::OkCallback();
    if (!input.typed.empty()) copy_to(input.typed);
    if (!ask_about_next() && input.typed.empty()) UponeCallback();
  }

 private:
  void add_controls(View& view) override {
    if (offers_whole_folder())
      view.buttons.push_back({"QydEntireDir", kWholeFolder, [this] {
                                if (const auto folder = marked_folder()) take_files({*folder});
                              }});
    if (!offers_current_part()) return;
    const std::string part = state().Selection;
    view.hot_keys = {
        {"CurLLF", kCurrentProgram, [this, part] { take_files({program_of(part)}); }},
        {"CurPart", kCurrentPart, [this, part] { take_files({kPartsFolder + part}); }}};
  }

  void Keyin() override {
    if (refuse_outside(source().path)) return;
    const int text = !source().is_one_file                      ? kCopyPattern
                     : StatFile(source().path) == Kind::kFolder ? kCopyFolder
                                                                : kCopyFile;
    question_ = GetLabText(text) + "\n    " + shown(source().path) + "\n\n" + GetLabText(text + 1);
    input = {.typed = source().is_one_file ? folder_of(source().path).substr(kTree.size()) : "*"};
  }

  // A star in the target stands for the source's name.
  void copy_to(const std::string& typed) {
    const std::string text = typed.substr(0, typed.find_last_not_of('/') + 1);
    const auto target_of = [&](const std::string& file, const std::string& folder) {
      const std::string converted = folder_of(text) + ConvertToUpper(folder_of(file) + text);
      const std::string as_typed = whole_path(folder, with_name(text, name_of(file)));
      const bool keeps_case = name_of(as_typed) == name_of(file) || file_exists(as_typed);
      return keeps_case ? as_typed : whole_path(folder, with_name(converted, name_of(file)));
    };
    if (source().is_one_file) return CopyIt({{source().path, target_of(source().path, kTree)}});

    Pairs pairs;
    for (const std::string& file : source().files())
      pairs.emplace_back(file, has_star(text) ? target_of(file, folder_of(file)) : file);
    pairs.empty() ? tell_no_source(source().path) : CopyIt(pairs);
  }
};

}  // namespace

std::unique_ptr<FileUtility> FileCopy() { return std::make_unique<Copy>(); }

}  // namespace qt7::qyd
