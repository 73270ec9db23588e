// The server's error table: read from its file into a shared segment.
#pragma once
#include <string_view>

#include "tc/error_grid.h"

namespace qt7 {

class ErrorTable : public ErrorGrid {
 public:
  static constexpr std::string_view kFile = "/u/qt7/sys_data/files/comp.bin";

  ErrorTable() = default;
  ~ErrorTable() { remove(); }
  ErrorTable(const ErrorTable&) = delete;
  ErrorTable& operator=(const ErrorTable&) = delete;

  // A TableState; below 0 no segment.
  int loadcomp();
  // Reads a changed file. -2, which changes nothing, when its type or numbers of samples differ or
  // none was loaded: clients and controller learn only at their start who corrects.
  int reloadcomp();
  void remove();  // with the shared segment

 private:
  void store(const TableFile& table);

  TableHead* shared_ = nullptr;  // the columns follow it in the segment
  int segment_ = -1;
};

}  // namespace qt7
