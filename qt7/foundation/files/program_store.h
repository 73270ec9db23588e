// Who names the files of a part's program.
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/files/file_kinds.h"

namespace qt7 {

class ProgramStore {
 public:
  virtual ~ProgramStore() = default;

  // The path is theirs without a suffix.
  virtual int MakeSupportFilesRTL(std::string_view program, int kind, std::string& path) = 0;
};
ProgramStore& the_program_store();  // defined in each program's wiring.cpp

// For a program that stores none: only the name is made.
class NoProgramStore : public ProgramStore {
 public:
  int MakeSupportFilesRTL(std::string_view program, int kind, std::string& path) override {
    return f_MakeName(program.substr(0, 12), kind, path);
  }
};

}  // namespace qt7
