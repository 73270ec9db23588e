// The store names the files of programs.
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/files/program_store.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {

class StoredPrograms : public ProgramStore {
 public:
  int MakeSupportFilesRTL(std::string_view program, int kind, std::string& path) override {
    return qt7::MakeSupportFilesRTL(program, kind, 0, path);
  }
};

}  // namespace qt7
