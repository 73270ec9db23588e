#include "sim/machine/devices/rack.h"

#include "sim/machine/part/words.h"

namespace qt7::sim {
namespace {

// The same bits ask for a position and confirm it.
constexpr uint8_t kDoorOpen = 0x80, kDoorClosed = 0x40, kSlideOut = 0x20, kSlideIn = 0x10;
constexpr int kOutputByte = 0, kInputByte = 3;

}  // namespace

std::string Rack::answer(std::string_view received) {
  std::string answers;
  for (const char letter : received) {
    if (letter == 'S' || letter == 'K') answers += "Y0\r\n";
    if (letter == 'D') answers += state_ + "\r\n";
  }
  return answers;
}

void Rack::set_outputs(const Bytes& outputs) {
  outputs_ = outputs;
  const uint8_t asked = outputs[kOutputByte];
  if (!door_jams_ && (asked & kDoorOpen)) door_open_ = true;
  if (!slide_jams_ && door_open_ && (asked & (kSlideOut | kSlideIn)))
    slide_out_ = asked & kSlideOut;
  if (!door_jams_ && !slide_out_ && (asked & kDoorClosed)) door_open_ = false;
}

Rack::Bytes Rack::inputs() const {
  Bytes inputs{};
  inputs[kInputByte] = (door_open_ ? kDoorOpen : kDoorClosed) | (slide_out_ ? kSlideOut : kSlideIn);
  return inputs;
}

bool Rack::play(std::string_view event) {
  if (event == "K0" || event == "L0") {
    state_ = event;
  } else if (event == "free") {
    door_jams_ = slide_jams_ = false;
    set_outputs(outputs_);
  } else if (take_if(event, "jam") && (event == "door" || event == "slide")) {
    (event == "door" ? door_jams_ : slide_jams_) = true;
  } else {
    return false;
  }
  return true;
}

}  // namespace qt7::sim
