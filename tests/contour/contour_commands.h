// Single contour commands in part P, with the real converter.
#pragma once
#include <gmock/gmock.h>

#include "qt7/cad/contour/contour_commands.h"
#include "qt7/cad/contour/settings.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/wiring.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/values/reserved_state.h"
#include "tests/interpreter/running_program.h"
#include "tests/support/build_tree.h"
#include "tests/support/stand_ins.h"

namespace qt7::test {

inline const std::string kScans = "/u/qt7/part/P/contour/", kInfo = "/u/qt7/part/P/info/";

// The operator fills in a header, and leaves the viewer by Escape.
struct EscapedDisplay : NoRunDisplay {
  int UpdateHeader(std::string_view, int device) override {
    return CheckFormFeed(device, kFeedOnly, header);
  }
  int DisplayFile(std::string_view path, std::string_view title) override {
    EXPECT_EQ(read_file(path, shown), 0);
    shown = std::string(title) + ": " + shown;
    return 1;
  }
  std::string header, shown;
};

class ContourCommands : public RunningProgram {
 protected:
  ContourCommands() {
    copy_settings(tree);
    unsetenv("DISPLAY");  // no terminal window for a converter
    std::filesystem::create_symlink(built_program("contourconv"), tree("/u/qt7/xeq/contourconv"));
    contour::register_contour_handlers();
    contour::Initialize_com_mat();
    bind_interpreter_state();
    for (int axis = 0; axis < 3; ++axis) cv()->part_alignment.matrix[axis][axis] = 1;
  }

  // The argument, from 1, that has this error; 0 for none.
  int argument_with(int error) const {
    for (int slot = 0; slot < kMaxArguments; ++slot)
      if (co.ar[slot].ArgError == error) return slot + 1;
    return 0;
  }
};

}  // namespace qt7::test
