// Who gets the controller's events: positions, hits, buttons of the jog box, errors. The base level
// is asked first, then the levels from the top down, until one takes the event.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace qt7 {

enum CounterMode { kMeasuringOff = 0, kMeasuringOn = 1, kCountersOff = 2 };

struct CounterLevel;
using CounterHandler = int (*)(int event, CounterLevel& level);  // not 0: taken

struct CounterLevel {
  std::string name;  // 15 characters
  CounterHandler handler = nullptr;
  int value = 0;  // the handler's own
  int mode = kMeasuringOff;
  double shown[9] = {};  // -1.1: not shown yet
};

inline constexpr int kCounterLevels = 40;
inline constexpr double kNotShown = -1.1;

// 0, the controller's error, -280 without a free level, -281 at the base level.
int push_counter(CounterHandler handler, int value, int mode, std::string_view name);
int index_counter(int level, CounterHandler handler, int value, int mode, std::string_view name);
int set_counter(CounterHandler handler, int value, int mode, std::string_view name);
int pop_counter(CounterHandler handler);
void expose_counter(CounterHandler handler);  // pops what is above the handler's level
void clear_counter(int level);
int counter_level();
const CounterLevel& top_counter();
bool IsCountOn();

int fpxvaltalk_valuemask(int mode);
int dcc_manual();                 // tells the controller the top level's mode again
void counter_doneresp();          // the handlers get the done button's event
void escape_doneresp();           // the same for the Escape key, which must never start the machine
bool done_is_escape_key();        // for a handler that has that event
void discard_doneresp(bool on);   // a done response that still comes is dropped
void set_machine_moves(bool on);  // a command under computer control runs

// Read one event and offer it; the first one offers positions only. They answer the event.
int CheckForNEWCOUNTEv();
int CheckForCounterEv();
void DumpCounterEv();
double* new_counter();  // the nine values read last

int CT_hook(int32_t command, int result, int32_t& subscription);

// A level that a box takes while it is open.
struct CountPart {
  std::string name;
  CounterHandler handler = nullptr;
  int value = 0, mode = kMeasuringOff;
};
inline int CountPush(const CountPart& part) {
  return push_counter(part.handler, part.value, part.mode, part.name);
}
inline int CountPop(const CountPart& part) { return pop_counter(part.handler); }

}  // namespace qt7
