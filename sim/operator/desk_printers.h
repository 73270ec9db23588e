// The printers of a tree that has no real ones: files in its scratch directory, behind the real
// drivers and the printer-error window.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "sim/operator/shell.h"

namespace qt7::sim {

[[nodiscard]] int enter_print_files();  // in the port table, for the roles that have no driver

class DeskPrinters {
 public:
  explicit DeskPrinters(Shell& shell) : shell_(shell) {}
  ~DeskPrinters();
  DeskPrinters(const DeskPrinters&) = delete;

  // Between the start of the server and that of the measuring program. Printers that the port table
  // has already stay as they are.
  [[nodiscard]] int start();
  // Until no job is left, or go_on says no. False in that case.
  bool await_rest(const std::function<bool()>& go_on);
  // The print files that have grown since the last call, as they lie on the disk.
  std::vector<std::string> grown_files();

 private:
  Shell& shell_;
  int error_window_ = -1;
  std::map<std::string, int64_t> sizes_;
};

}  // namespace qt7::sim
