// Work on many files: it shows its progress, can be stopped, and names what failed.
#pragma once
#include <cstddef>
#include <string>

#include "qyd/files/file_names.h"

namespace qt7::qyd {

class Job {
 public:
  // The numbers of the texts that say what is being done, and that it failed.
  Job(int doing, int failed);
  ~Job();
  Job(const Job&) = delete;

  bool goes_on();                                     // cheap; false once it is stopped
  bool goes_on(std::size_t done, std::size_t total);  // of files
  void fail(const std::string& path, int error_number);
  void fail(std::string row) { failures_.push_back(std::move(row)); }
  bool has_failed() const { return stopped_ || !failures_.empty(); }

  // Runs one program, and gives its exit status: -1 when it was killed or stopped.
  int run(const std::string& command_line);

  bool finish();  // tells what failed, or that it was stopped; true when neither

 private:
  int doing_, failed_;
  double next_look_s_;
  std::size_t done_ = 0, total_ = 0;
  bool stopped_ = false;
  Paths failures_;
};

// A file under /u/tmp for one job alone.
class ScratchFile {
 public:
  ScratchFile();
  ~ScratchFile();
  ScratchFile(const ScratchFile&) = delete;

  const std::string& path() const { return path_; }
  std::string word() const;  // for a command line
  [[nodiscard]] bool write(std::string_view bytes) const;
  Paths lines() const;  // without blank ones

 private:
  std::string path_;
};

Paths nonblank_lines(const std::string& file);

}  // namespace qt7::qyd
