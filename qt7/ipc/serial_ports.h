// The table of serial devices, and the settings of an open serial line.
#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct PortEntry {
  FixedText<40> name;      // "SERVO", "OIT", "PCHANGER", "STERMINAL", "PRINTER", ...
  char connection = '\0';  // S serial device, N network address, I internal board, P print file
  char unused[3] = {};
  int32_t line = 0;  // control flags of the line with the baud rate's code in the low bits
  FixedText<40> device;
  FixedText<40> driver;
  FixedText<40> text;
};
static_assert(sizeof(PortEntry) == 168 && offsetof(PortEntry, line) == 44 &&
              offsetof(PortEntry, driver) == 88);

inline constexpr int kPortEntries = 10;

// Index of the port's entry, -1 when it has none.
int PORTgetcodes(std::string_view name, PortEntry& entry);
[[nodiscard]] int PORTwritecodes(std::span<const PortEntry, kPortEntries> entries);  // 0 or -1

enum PortKind { kKelta = 1, kJogBox, kR7300, kVt100 };
enum ServoKind { kOwnServo = 1, kMorlix, kVarel };
int PORTgettype(std::string_view name);  // of "OIT" and "SERVO"; 0 another kind, -1 no entry

// All answer 1, or 0 when the line refuses.
int IOCTLrawmode(int descriptor, bool on);
int IOCTLtimeout(int descriptor, int tenths);  // 0: a read waits for a character
int IOCTLbaudrate(int descriptor, int32_t line);
int IOCTLxonxoff(int descriptor);

}  // namespace qt7
