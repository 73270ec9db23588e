// What the file utilities need of the shell's window beyond its plain questions.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qyd/files/file_names.h"
#include "qyd/files/media.h"

namespace qt7::qyd {

enum class Direction { kBackup = 2, kRestore = 3 };

class FilesWindow {
 public:
  virtual ~FilesWindow() = default;

  // A question or message with a list below it. True for OK.
  virtual bool ask_about(std::string_view text, const Paths& rows) = 0;

  // Serves the window without waiting. False once the operator has asked to stop.
  virtual bool show_progress(std::string_view text) = 0;
  virtual void end_progress() = 0;

  // May come back before the operator has chosen. The device is empty when he didn't.
  using Chosen = std::function<void(const std::string& device)>;
  virtual void SaveRestore(Direction direction, const Media& media, Chosen then) = 0;
};
FilesWindow& the_files_window();  // defined in each program's wiring.cpp

}  // namespace qt7::qyd
