// Learned commands wait in the command buffer.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/interpreter/roles/learning.h"

namespace qt7 {

class CommandBufferLearning : public Learning {
 public:
  void InsertNomCo(const Co& co, std::string_view, int command) override {
    (void)qt7::InsertNomCo(co, command);
  }
  void take_learned_text(Co& co) override { qt7::take_learned_text(co); }
  std::string PlaneFromUIMeasScreen() override {
    return the_learn_screens().PlaneFromUIMeasScreen();
  }
};

}  // namespace qt7
