#include "qyd/files/media_actions.h"

#include "qt7/foundation/paths.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kFormatErases = 47,
  kFormatting = 80,
  kSaveMedia = 109,
  kMediaNotWritten = 111,
  kNoMedium = 431,
  kNotFormatted = 432,
};

const std::string kFormatter = "/bin/format";

void FormatDisk(const std::string& device) {
  if (const ButtonMessage plate(GetLabText(kFormatting));
      SYSTEM(kFormatter + " -fv " + literal(real_path(device))) == 0)
    return;
  tell(about(device, kNotFormatted));
}

}  // namespace

void choose_medium(Direction direction, FilesWindow::Chosen then) {
  if (const Media media = offered_media(); !media.empty())
    return the_files_window().SaveRestore(direction, media, std::move(then));
  tell(GetLabText(kNoMedium));
  then("");
}

void FormatPrompt(const std::string& device) {
  if (!file_exists(kFormatter)) return tell('"' + kFormatter + "\" " + GetLabText(kDoesNotExist));
  if (ask_first(GetLabText(kFormatErases) + " \n" + GetLabText(kAreYouSure))) FormatDisk(device);
}

std::optional<Media> media_to_edit() {
  if (!has_media_file()) SYSTEM(literal(real_path("/u/qt7/xeq/transmedia.exe")));
  const std::optional<Media> media = read_media();
  if (!media) tell(std::string(kMediaFile) + " " + GetLabText(kDoesNotExist));
  return media;
}

bool save_media(const Media& media) {
  if (!ShowError(GetLabText(kSaveMedia))) return false;
  if (write_media(media) == 0) return true;
  tell(GetLabText(kMediaNotWritten));
  return false;
}

}  // namespace qt7::qyd
