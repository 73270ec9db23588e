// The operator shell with a simulated counter board, for a tree whose port table names "MORLIX".
// The hit button is held for as long as the file /u/tmp/hit_button exists.
#include "qt7/foundation/paths.h"
#include "qyd/windows/life_cycle.h"
#include "sim/runners/simulated_board.h"

namespace qt7 {
namespace {

class BoardWithButton : public sim::SimulatedBoard {
  bool read(uint8_t& byte) override {
    card.buttons = file_exists("/u/tmp/hit_button") ? card.kHitButton : 0;
    return SimulatedBoard::read(byte);
  }
} board;

}  // namespace

qyd::BoardDevice& qyd::the_board_device() { return board; }

}  // namespace qt7

int main(int argc, char** argv) { return qt7::qyd::run_shell(argc, argv); }
