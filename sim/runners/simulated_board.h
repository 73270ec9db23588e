// The simulated counter board behind the shell's device channel.
#pragma once
#include "qyd/startup/board_channel.h"
#include "sim/machine/devices/counter_card.h"

namespace qt7::sim {

class SimulatedBoard : public qyd::BoardDevice {
 public:
  bool open() override { return true; }
  void close() override {}
  bool seek(int address) override { return address_ = address, true; }
  bool read(uint8_t& byte) override { return byte = card.read(address_), true; }
  bool write(uint8_t byte) override { return card.write(address_, byte), true; }

  CounterCard card;

 protected:
  int address_ = 0;
};

}  // namespace qt7::sim
