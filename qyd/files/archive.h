// Backups are tar archives whose entries are named "u/qt7/...". What fails is left with the job.
#pragma once
#include <string>
#include <vector>

#include "qyd/files/file_lists.h"
#include "qyd/files/job.h"

namespace qt7::qyd {

// Folders and regular files, each by itself. An archive file is replaced only by a complete one.
void write_archive(const std::string& device, const Paths& paths, Job& job);

struct Member {
  std::string name;  // as the archive spells it
  std::string path;  // where it would go
  bool is_folder = false;
  bool is_safe = false;  // a file or a folder of the tree; no other is extracted
  bool chosen = false;
};
using Members = std::vector<Member>;

Members list_archive(const std::string& device, Job& job);
// All that the archive holds, of which the chosen ones are put in place.
void extract(const std::string& device, const Members& members, Job& job);

}  // namespace qt7::qyd
