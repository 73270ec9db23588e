#include "qt7/ipc/serial_ports.h"

#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {
namespace {

constexpr const char* kTable = "/u/qt7/sys_data/files/uart.bin";

// Reads the line's settings, lets change alter them, and writes them back.
template <typename Change>
int change_line(int descriptor, const char* name, Change change) {
  termios settings;
  const std::string text = std::string(name) + "() ioctl(";
  if (tcgetattr(descriptor, &settings)) {
    perror((text + "tcgets) failed").c_str());
    return 0;
  }
  change(settings);
  if (tcsetattr(descriptor, TCSANOW, &settings) == 0) return 1;
  perror((text + "tcsets) failed").c_str());
  return 0;
}

}  // namespace

int PORTgetcodes(std::string_view name, PortEntry& entry) {
  FILE* file = TKfopen("PORTgetcodes", kTable, "r");
  if (!file) {
    printf("ERROR OPENING FOR READ: (%s)\n", kTable);
    fflush(stdout);
    return -1;
  }
  entry = {};
  int found = -1;
  PortEntry read;
  for (int i = 0; i < kPortEntries && found < 0; ++i) {
    if (fread(&read, sizeof read, 1, file) != 1) {
      if (ferror(file)) printf("ERROR READING: (%s) %d\n", kTable, i);
      break;
    }
    if (!name.empty() && read.name == name) found = i;
  }
  TKfclose("PORTgetcodes", file);
  if (found < 0) return -1;
  entry.name = read.name.view();
  entry.connection = read.connection;
  entry.line = read.line;
  entry.device = read.device.view();
  entry.driver = read.driver.view();
  entry.text = read.text.view();
  return found;
}

int PORTwritecodes(std::span<const PortEntry, kPortEntries> entries) {
  const std::string_view bytes(reinterpret_cast<const char*>(entries.data()), entries.size_bytes());
  SafeFile file;
  if (file.open(kTable)) {
    printf("ERROR OPENING FOR WRITE: (%s)\n", kTable);
    return -1;
  }
  if (file.write(bytes) == 0 && file.commit() == 0) return 0;
  printf("ERROR WRITING: (%s) %d\n", kTable, 0);
  return -1;
}

int PORTgettype(std::string_view name) {
  static constexpr std::string_view kTerminals[] = {"KELTA", "JOGBOX", "R7300", "VT100"};
  static constexpr std::string_view kServos[] = {"T&K", "MORLIX", "VAREL"};
  const std::span<const std::string_view> drivers =
      name == "OIT" ? std::span<const std::string_view>(kTerminals) : kServos;
  PortEntry entry;
  if ((name != "OIT" && name != "SERVO") || PORTgetcodes(name, entry) < 0) return -1;
  const auto found = std::find(drivers.begin(), drivers.end(), entry.driver.view());
  return found == drivers.end() ? 0 : static_cast<int>(found - drivers.begin()) + 1;
}

int IOCTLrawmode(int descriptor, bool on) {
  return change_line(descriptor, "IOCTLrawmode", [on](termios& line) {
    // Signal and editing characters would be taken out of the data, and output processing would
    // change it.
    if (on) {
      line.c_lflag &= ~(ICANON | ECHO | ISIG | IEXTEN);
      line.c_iflag &= ~(ICRNL | INLCR | IGNCR | ISTRIP | IXON);
      line.c_oflag &= ~OPOST;
      line.c_cc[VMIN] = 1;
      line.c_cc[VTIME] = 0;
    } else {
      line.c_lflag |= ICANON | ECHO | ISIG | IEXTEN;
      line.c_iflag |= ICRNL;
      line.c_oflag |= OPOST;
    }
  });
}

int IOCTLtimeout(int descriptor, int tenths) {
  return change_line(descriptor, "IOCTLtimeout", [tenths](termios& line) {
    line.c_cc[VTIME] = static_cast<cc_t>(std::clamp(tenths, 0, 255));
    line.c_cc[VMIN] = tenths <= 0;
  });
}

int IOCTLbaudrate(int descriptor, int32_t setting) {
  return change_line(descriptor, "IOCTLcflag", [setting](termios& line) {
    line.c_cflag = static_cast<tcflag_t>(setting);
    cfsetispeed(&line, setting & 0xf);
    cfsetospeed(&line, setting & 0xf);
  });
}

int IOCTLxonxoff(int descriptor) {
  return change_line(descriptor, "IOCTLiflag", [](termios& line) { line.c_iflag |= IXON | IXOFF; });
}

}  // namespace qt7
