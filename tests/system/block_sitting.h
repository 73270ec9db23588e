// An operator at a desk who works with the block screens of the real window.
#pragma once
#include "tests/system/learn_sitting.h"

namespace qt7::test {

class BlockSitting : public LearnSitting {
 protected:
  BlockSitting() {
    write_macro("LEARN.MAC", "! nothing\n");
    start_window(kAtADesk);
  }

  void append(const std::string& text) {
    request_learning(text, true);
    await("AppendScreen");
  }
  void edit_blocks() { press("xappendEDITBLOCK"), editor(); }
  // The number of the middle block, once the editor is ready again.
  std::string editor() { return question("block_entry()"); }
  std::string command(const char* button) { return press(button), editor(); }
  std::string go_to(const std::string& number) { return hands.type("bNUMBER2", number), editor(); }
  void reply(const std::string& words, const char* button) {
    EXPECT_THAT(question("msge_manage"), testing::HasSubstr(words));
    press(button);
  }
};

}  // namespace qt7::test
