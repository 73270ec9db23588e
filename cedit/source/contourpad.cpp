// The contour editor: shows the points of a scan program, and lets the operator correct them.
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "cedit/source/contour_files.h"
#include "cedit/source/dialog.h"
#include "cedit/source/editor.h"
#include "cedit/source/texts.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/gui/toolkit/popups/password.h"
#include "xeq/tool_driver.h"

namespace qt7::cedit {
namespace {

// The name to open, if any.
std::string read_arguments(int argc, char** argv) {
  std::string name;
  for (int i = 1; i < argc; ++i) {
    const std::string_view word = argv[i];
    if (word == "-help") {
      std::printf("Usage: %s [-help] [-r] [filename]\n", argv[0]);
      std::exit(EXIT_SUCCESS);
    } else if (word == "-r") {
      editor().read_only = true;
    } else if (word.starts_with('-')) {
      std::printf("%s: Invalid argument '%s'\n", argv[0], argv[i]);
      std::exit(EXIT_FAILURE);
    } else {
      name = word;
    }
  }
  return name;
}

bool read_texts() {
  std::string missing = read_error_texts();
  if (missing.empty()) missing = read_language_file();
  if (missing.empty()) return true;
  const int why = errno;
  show_plain_program();
  file_err(missing, why);
  return false;
}

void begin(const std::string& name) {
  PasswordInit("contourpad", QT7LANG);
  if (!editor().read_only) editor().read_only = !Password(right::kEditContours);
  const std::string path = path_on_disk(name.empty() ? "/u/qt7/part/" : name);
  std::error_code missing;
  const bool is_directory = name.empty() || std::filesystem::is_directory(path, missing);
  editor().curr_cont_path = is_directory ? path : directory_of(path);
  if (!is_directory) OpenScanFile(path, line::kStarting);
}

int run(int argc, char** argv) {
  const std::string name = read_arguments(argc, argv);
  if (InitToolGen("CEDIT")) {
    std::printf("InitToolGen failure: %d\n", argc);
    return EXIT_SUCCESS;
  }
  Widget form =
      start_plain_program(argc, argv, {.name = "Form", .title = "contourpad", .width = 0});
  if (read_texts()) {
    create_main_window(form);
    SetState(false);
    AddCall("begin", [&] { begin(name); });
    run_plain_program();
  }
  CloseToolGen();
  return EXIT_SUCCESS;
}

}  // namespace
}  // namespace qt7::cedit

int main(int argc, char** argv) { return qt7::cedit::run(argc, argv); }
