// What the operator does with media. What is refused or fails here is shown to him.
#pragma once
#include "qyd/files/files_window.h"

namespace qt7::qyd {

// Where no medium is offered, the device is empty at once.
void choose_medium(Direction direction, FilesWindow::Chosen then);
void FormatPrompt(const std::string& device);

std::optional<Media> media_to_edit();  // a missing or empty file is made anew
bool save_media(const Media& media);   // asks first

}  // namespace qt7::qyd
