// The other stations that measure the same part.
#pragma once

#include "qt7/foundation/error_codes.h"

namespace qt7 {

class Peers {
 public:
  virtual ~Peers() = default;

  // Reads the head alignment that this station got from the others, or stores it for them.
  virtual int MergeAlign(bool write) = 0;
};
Peers& the_peers();  // defined in each program's wiring.cpp

// A station on its own.
class NoPeers : public Peers {
 public:
  int MergeAlign(bool) override { return kErrNotOffered; }
};

}  // namespace qt7
