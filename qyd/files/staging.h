// Files are made in a hidden folder and only then take their places, each of them whole: a full
// disk, a stop or a crash leaves what was there.
#pragma once
#include <string>

#include "qyd/files/job.h"

namespace qt7::qyd {

class Staging {
 public:
  explicit Staging(const std::string& folder);  // within it; it ends in "/"
  ~Staging();                                   // with whatever is left in it
  Staging(const Staging&) = delete;

  int error_number() const { return error_number_; }  // 0 when it could be made
  const std::string& path() const { return path_; }   // ends in "/"

 private:
  std::string path_;
  int lock_ = -1, error_number_ = 0;
};

// Waits until the names in the folder are on the disk too. 0 or the system's error number.
int settle_names(const std::string& folder);

// Waits until the staged file or folder is on the disk, and moves it. A folder is merged into one
// that exists. Files keep their times, but a program's text that comes without its compiled
// files gets the present one.
void put_in_place(const std::string& staged, const std::string& target, Job& job);

// A file or a folder, by way of a staging folder.
void copy_whole(const std::string& source, const std::string& target, Job& job);

void set_present_time(const std::string& path);

}  // namespace qt7::qyd
