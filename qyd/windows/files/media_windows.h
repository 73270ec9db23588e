// The window in which a backup's medium is chosen, and the one that says which media there are.
#pragma once
#include "qyd/files/files_window.h"

namespace qt7::qyd {

// `then` is called once the window has closed.
void open_media_choice(Direction direction, const Media& media, FilesWindow::Chosen then);
void MediaWidgets();

}  // namespace qt7::qyd
