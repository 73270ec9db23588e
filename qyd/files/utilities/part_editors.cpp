// Chooses a part, and starts the editor of its blocks or of its contours.
#include "qyd/files/navigator.h"
#include "qyd/files/part_files.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kNoFolder = 181,
  kBlocksTitle = 285,
  kBlocksStatus = 286,
  kContourTitle = 287,
  kContourStatus = 288,
  kToolIsOpen = 380,
};

void start_editor(const char* editor, const std::string& folder, const std::string& argument) {
  if (StatFile(folder) != Kind::kFolder) return tell(shown(folder) + " " + GetLabText(kNoFolder));
  const ButtonMessage plate(GetLabText(kToolIsOpen));
  FORKEXEC(Launch::kDirectly, editor, {argument});
}

void BlockEdit(const std::string& part) {
  const std::string folder = kPartsFolder + part;
  if (!refuse_part_in_use({folder})) start_editor("/u/qt7/xeq/blockmover.exe", folder, part);
}

void ContourEdit(const std::string& part) {
  const std::string folder = kPartsFolder + part + "/contour";
  start_editor("/u/qt7/xeq/contourpad.exe", folder, folder);
}

class PartChoice : public Navigator {
 public:
  PartChoice(int title, int status, void (*edit)(const std::string& part))
      : Navigator({title, status, "", MakeEditSubdirList}), edit_(edit) {}

 private:
  void take_folder(const std::string& folder) override {
    folder == kPartsFolder ? enter(folder) : take_text(folder);
  }
  void take_files(const Paths& marked) override { take_text(marked[0]); }
  void take_typed(const Wanted& wanted) override { take_text(wanted.path); }
  void take_text(const std::string& typed) override {
    const std::string part = name_of(typed);
    if (part.empty() || part.starts_with('.')) return tell(typed + " " + GetLabText(kNoFolder));
    edit_(part);
  }

  void (*edit_)(const std::string& part);
};

}  // namespace

std::unique_ptr<FileUtility> FileBlockEdit() {
  return std::make_unique<PartChoice>(kBlocksTitle, kBlocksStatus, BlockEdit);
}

std::unique_ptr<FileUtility> FileContourEdit() {
  return std::make_unique<PartChoice>(kContourTitle, kContourStatus, ContourEdit);
}

}  // namespace qt7::qyd
