// What a program serves while it waits.
#pragma once

namespace qt7 {

class WaitServer {
 public:
  virtual ~WaitServer() = default;

  // One turn of WaitLoop, whose level has this result so far. Whether the display had something.
  virtual bool serve_once(int result, bool polling) = 0;
};
WaitServer& the_wait_server();  // defined in each program's wiring.cpp

}  // namespace qt7
