// The probe rack's own controls: its serial line, and a door and a slide on the controller's
// outputs.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace qt7::sim {

class Rack {
 public:
  using Bytes = std::array<uint8_t, 10>;

  std::string answer(std::string_view received);  // on its line

  void set_outputs(const Bytes& outputs);
  const Bytes& outputs() const { return outputs_; }
  Bytes inputs() const;

  // "K0" or "L0" (its answer to "D"), "jam door", "jam slide", "free". false: no such event.
  bool play(std::string_view event);

 private:
  std::string state_ = "K0";
  Bytes outputs_{};
  bool door_open_ = false, slide_out_ = false, door_jams_ = false, slide_jams_ = false;
};

}  // namespace qt7::sim
