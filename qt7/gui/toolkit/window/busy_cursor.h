// The busy cursor with its hint, while work is going on. Levels nest.
#pragma once
#include <string>

namespace qt7 {

void WaitOn(const char* name);
void WaitOff(const char* name);
void ForceWaitOn(const char* name);  // seen at once
void ForceWaitOff(const char* name);
bool IsWaitOn();

class BusyScope {
 public:
  explicit BusyScope(const char* name) : name_(name) { WaitOn(name_); }
  ~BusyScope() { WaitOff(name_); }
  BusyScope(const BusyScope&) = delete;

 private:
  const char* name_;
};

}  // namespace qt7
