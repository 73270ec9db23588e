// Who shows a program by its blocks and follows its run.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {

class ProgramView {
 public:
  virtual ~ProgramView() = default;

  virtual int AddBlock(const BlockInfo& info, std::string_view text) = 0;
  virtual int DeleteAllBlocks() = 0;
  virtual void LocateBlock(int64_t command, bool only_when_shown) = 0;
  // A program level was entered.
  virtual int SubLevelInc() = 0;
};
ProgramView& the_program_view();  // defined in each program's wiring.cpp

// Nobody looks on.
class NoProgramView : public ProgramView {
 public:
  int AddBlock(const BlockInfo&, std::string_view) override { return kOk; }
  int DeleteAllBlocks() override { return kOk; }
  void LocateBlock(int64_t, bool) override {}
  int SubLevelInc() override { return kOk; }
};

}  // namespace qt7
