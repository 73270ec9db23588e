// The one window of all file utilities.
#pragma once
#include "qyd/files/file_utility.h"
#include "qyd/files/files_window.h"
#include "qyd/windows/dialogs.h"

namespace qt7::qyd {

void open_file_window(std::unique_ptr<FileUtility> utility);

class MotifFilesWindow : public FilesWindow {
 public:
  bool ask_about(std::string_view text, const Paths& rows) override;
  bool show_progress(std::string_view text) override;
  void end_progress() override { progress_.reset(); }
  void SaveRestore(Direction direction, const Media& media, Chosen then) override;

 private:
  std::optional<ProgressBox> progress_;
};

}  // namespace qt7::qyd
