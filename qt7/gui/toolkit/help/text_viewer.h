// Shows a text file, which the operator can search and print.
#pragma once
#include <functional>
#include <string>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct ViewedFile {
  std::string path, title;
  std::function<void(const std::string& copy)> print;  // the copy is to be printed and deleted
  std::function<void(bool ok)> answered;               // the viewer stays until it is closed
  bool has_escape = false;
};

// Its popup shell, for the caller to bring up; one that was open is closed. Null when the file is
// empty or can't be read.
Widget make_text_viewer(ViewedFile file);
void focus_text_viewer();
void close_text_viewer();

}  // namespace qt7
