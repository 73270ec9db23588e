// A stored program in a tree of its own, and commands to put into it.
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_set.h"
#include "tests/support/private_tree.h"

namespace qt7::test {

inline Co command(int32_t code, int line, const std::vector<std::string>& arguments = {}) {
  Co co;
  co.comm_opt_num = code;
  co.Lineno = line;
  co.num_args_req = co.num_args_act = static_cast<int32_t>(arguments.size());
  for (std::size_t i = 0; i < arguments.size(); ++i) co.ar[i].arg = arguments[i];
  return co;
}

class StoredProgram : public testing::Test {
 protected:
  StoredProgram() {
    use_status_segment(nullptr);
    cv()->LearnMode = kExecuteMode;
    InitRTL();
  }
  ~StoredProgram() override { InitRTL(); }

  // Opens a four-file program in /u/tmp at the current level.
  void open(const char* mode, const std::string& name = "PROG", int32_t type = 0x10100) {
    LookUp entry;
    ASSERT_EQ(MakeStdAloneRTL(SubLevel, type, "/u/tmp/", name, name, mode, entry), 0);
  }
  void reopen() {
    ASSERT_EQ(CloseAllRTL(kKeepFiles), 0);
    open("r+");
  }
  // The codes of all commands from the start on.
  std::vector<int32_t> codes() {
    std::vector<int32_t> found;
    int64_t old = 0;
    EXPECT_EQ(RewindCoRTL(old), 0);
    for (Co co; ReadCoRTL(co);) found.push_back(co.comm_opt_num);
    return found;
  }

  PrivateTree tree;
};

}  // namespace qt7::test
