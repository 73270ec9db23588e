// The simulation's place among the devices of the tree that QT7_ROOT names. Without a tree nothing
// is touched: there the devices may be real ones.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace qt7::sim {

// Makes the port table name a controller of this kind and a rack, and tells where their lines must
// stand on disk.
[[nodiscard]] bool enter_port_table(std::string_view driver, std::string& controller,
                                    std::string& rack);

// Meanwhile settings that name no tool rack name this one.
class FittedRack {
 public:
  explicit FittedRack(int32_t rack);
  ~FittedRack();
  FittedRack(const FittedRack&) = delete;

 private:
  const int32_t rack_;
  const bool was_missing_;
};

}  // namespace qt7::sim
