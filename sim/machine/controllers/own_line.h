// One line to the own-protocol controller: "N120GAX3039Z".
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "sim/machine/devices/rack.h"

namespace qt7::sim {

class OwnLine {
 public:
  static std::optional<OwnLine> read(std::string_view text);  // none: no line of this protocol

  int32_t number() const { return (*this)['N']; }
  int tag() const { return number() & 0xFF; }
  bool has(char letter) const { return digits_.contains(letter); }
  int32_t operator[](char letter) const;  // 0 without digits
  Rack::Bytes bytes(char letter) const;

 private:
  std::map<char, std::string> digits_;
};

std::string hex_field(char letter, const Rack::Bytes& bytes);  // the last byte first

}  // namespace qt7::sim
