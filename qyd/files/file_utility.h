// A file utility as its window sees it: what is to be shown, what the operator has entered, and
// what the buttons do. After every action the window shows the view anew.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "qyd/files/file_names.h"

namespace qt7::qyd {

struct Control {
  std::string name;  // of a picture button: its colour class too
  int text;
  std::function<void()> act;
};

struct View {
  int status = 0;  // a text's number
  std::string header = {};
  Paths rows = {};
  bool several = false;       // may be marked
  std::string question = {};  // stands in place of the list
  bool has_field = true;
  std::vector<Control> buttons = {};
  std::vector<Control> hot_keys = {};   // one is switched on, and OK carries it out
  std::optional<Paths> collected = {};  // a second list,
  std::vector<Control> collected_buttons = {};
};

// The window takes the hot key and the text back after an action.
struct Input {
  std::vector<int> marked = {}, marked_collected = {};  // rows, from 0
  std::string hot_key = {};
  std::string typed = {};
};

class FileUtility {
 public:
  explicit FileUtility(int title) : title(title) {}
  virtual ~FileUtility() = default;

  virtual void begin() {}  // once its window is there
  virtual View view() = 0;
  virtual void OkCallback() = 0;

  const int title;
  Input input;
  bool is_over = false;  // its window is to close
};

std::unique_ptr<FileUtility> FileCopy();
std::unique_ptr<FileUtility> FileDel();
std::unique_ptr<FileUtility> FileBack();
std::unique_ptr<FileUtility> FileRest();
std::unique_ptr<FileUtility> FilePrint();
std::unique_ptr<FileUtility> FileEdit();
std::unique_ptr<FileUtility> FileBlockEdit();
std::unique_ptr<FileUtility> FileContourEdit();

}  // namespace qt7::qyd
