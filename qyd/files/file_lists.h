// What is on the disk: the rows of the utilities' lists, and the files that an action is about.
#pragma once
#include <sys/types.h>

#include <optional>
#include <utility>

#include "qyd/files/file_names.h"

namespace qt7::qyd {

enum class Kind { kMissing, kFolder, kFile, kLink, kOther };
Kind StatFile(const std::string& path);  // of what a link leads to

// Where the name leads, also when nothing is there yet.
std::string behind_links(const std::string& path);

using Identity = std::pair<dev_t, ino_t>;  // the same under every spelling
std::optional<Identity> identity_of(const std::string& path);

// Rows; those of folders end in "/".
Paths MakeNewFileList(const std::string& menu_file);
Paths MakeSubdirList(const std::string& folder);
Paths MakeEditSubdirList(const std::string& folder);

struct Entry {
  std::string path;
  Kind kind;  // kOther also for a folder that can't be read
};
// The start and all below it, each folder before its content. Only the start may be a link.
std::vector<Entry> walk(const std::string& start);
Paths files_below(const std::string& folder);  // regular ones, at every depth

// The regular files of that name or pattern at every depth below the folders that match.
Paths matching_files(const std::string& pattern);

// A file, a pattern, or a name that is searched for.
struct Wanted {
  std::string path;         // as a question shows it
  std::string search = {};  // the pattern that finds them, where it is another

  bool is_one_file = !has_star(path);
  Paths files() const;
};
inline Wanted picked(const std::string& path) { return {path, "", true}; }

}  // namespace qt7::qyd
