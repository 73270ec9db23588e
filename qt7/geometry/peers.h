// The other stations that measure the same part.
#pragma once

namespace qt7 {

class Peers {
 public:
  virtual ~Peers() = default;

  virtual int LoadNetwatch() = 0;  // the monitor that carries requests to them
  virtual void UnloadNetwatch() = 0;
  // Tells them of a reset ('R') or a clean-up.
  virtual void merge_init(char kind) = 0;
  virtual int MergeNodeRemote() = 0;  // the station that is proposed
  // Reads the head alignment that this station got from the others, or stores it for them.
  virtual int MergeAlign(bool write) = 0;
};
Peers& the_peers();  // defined in each program's wiring.cpp

}  // namespace qt7
