// qyd, the operator shell: it starts the system, homes the machine, has parts measured and learned,
// and takes everything down.
#include "qyd/startup/board_channel.h"
#include "qyd/windows/life_cycle.h"

qt7::qyd::BoardDevice& qt7::qyd::the_board_device() {
  static DeviceFile card;
  return card;
}

int main(int argc, char** argv) { return qt7::qyd::run_shell(argc, argv); }
