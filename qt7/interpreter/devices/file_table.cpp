#include "qt7/interpreter/devices/file_table.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <thread>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/link/rack/rack_moves.h"
#include "qt7/store/roles/output.h"

namespace qt7 {
namespace {

constexpr int kFirstDeviceWord = 230;  // switch words of the fixed devices' names
constexpr int kFirstPortWord = 470;
constexpr int kReadAndWrite = kPortRead | kPortWrite;

bool in_use(const Device& device) { return device.OpenFlag == 1; }

void set_fixed(int number, FILE* stream, const char* file_name, int mode, bool open, bool output) {
  Device& device = files().FD[number];
  device.fd = stream;
  device.FileName = file_name;
  device.FileDesc = GetSwitchANY(kFirstDeviceWord + number);
  device.mode = mode;
  device.OpenFlag = open;
  device.OutPutFlag = output;
}

void close_port(Port& port) {
  if (port.fd >= 0) close(port.fd);
  const FixedText<28> name = port.name;
  port = {};
  port.name = name;
}

// Opens the port that the installation names for a role; whether it did.
bool open_port(int number, const char* role, int timeout_tenths) {
  PortEntry entry;
  if (PORTgetcodes(role, entry) < 0) return false;
  Port& port = files().PortD[number];
  lprintf(trace::kFiles, "begin %s things... %d %d\n", role, number, port.mode);
  // A line without carrier must not hold up the open, nor become the controlling terminal.
  port.fd = open(real_path(entry.device).c_str(), O_RDWR | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
  if (port.fd >= 0) {
    port.mode = kReadAndWrite;
    IOCTLrawmode(port.fd, true);
    IOCTLtimeout(port.fd, timeout_tenths);
    IOCTLbaudrate(port.fd, entry.line);
  }
  lprintf(trace::kFiles, "endof %s things... %d %d\n", role, number, port.mode);
  return port.fd >= 0;
}

void open_tool_rack_ports() {
  const int rack = IntConf(setting::kToolRack);
  if (rack != 1 && rack != 2 && rack != 4 && rack != 6) return;
  if (open_port(0, "PCHANGER", 20)) rackinit();
  open_port(2, "STERMINAL", 10);
}

int store_status(Co& co, int slot, int status) {
  co.ar[slot].ArgError = static_cast<int16_t>(std::min(status, 0));
  return status;
}

}  // namespace

FileTable& files() {
  static FileTable table;
  return table;
}

int InitFileTable() {
  CloseFileTable();
  FileTable& table = files();
  table.FDglobal = {};
  for (int i = 0; i < kDevices; ++i) {
    table.FDAutoReport[i] = 0;
    table.FDDoReset[i] = kResetEverything;
    FileInit(i, "", "", 0);
    table.FD[i].fd = nullptr;
    table.FD[i].spool = 0;
    table.FD[i].OpenFlag = 0;
  }
  table.FDAutoReport[kDevices] = 0;
  set_fixed(kKeyboard, stdin, "stdin", kReadDevice, true, false);
  set_fixed(kTextArea, stdout, "stdout", kCreatedDevice, true, true);
  set_fixed(kPrinter, nullptr, "", kAppendedDevice, true, true);
  set_fixed(kStatisticsFile, nullptr, "/temp/statistics", kReadDevice, false, false);
  for (const int without_pages : {kKeyboard, kTextArea, kStatisticsFile})
    table.FD[without_pages].PageLength = 0;
  table.FD[kStatisticsFile].BannerMode = -1;
  table.LastWriteFD = IntConf(setting::kReportDevice) ? kPrinter : kTextArea;
  table.LastReadFD = kKeyboard;
  for (auto& sequence : table.SeqList) sequence = {};

  for (int i = 0; i < kPorts; ++i) {
    table.PortD[i] = {};
    table.PortD[i].name = GetSwitchANY(kFirstPortWord + i);
  }
  open_tool_rack_ports();
  table.PortDLastRead = table.PortDLastWrite = -1;
  the_output().ResetPrinterRedirection();
  return 0;
}

int CloseFileTable() {
  int result = 0;
  for (int i = kFirstDeviceFile; i < kDevices; ++i)
    if (in_use(files().FD[i]))
      if (const int error = close_device(i)) result = error;
  ClosePrinter();
  for (Port& port : files().PortD) close_port(port);
  return result;
}

void FileInit(int number, std::string_view path, std::string_view name, int mode) {
  FileTable& table = files();
  Device& device = table.FD[number];
  // Page settings may be kept for the next file, but nothing of that has been printed yet.
  if (mode == kCreatedDevice || device.FileName != path) device.LastPrint = 0;
  device.FileName = path;
  device.FileDesc = name;
  device.mode = mode;
  device.OpenFlag = 1;
  (mode ? table.LastWriteFD : table.LastReadFD) = number;
  const auto resets = [&](DeviceReset group) {
    return mode == 0 || table.FDDoReset[number] & group;
  };
  if (resets(kResetPage)) {
    device.CurrentPage = 0;
    device.LastPrint = 0;
    device.CurrentLine =
        IntConf(setting::kPageLength);  // full, so that the first write starts a page
  }
  if (resets(kResetLayout)) {
    device.PageLength = IntConf(setting::kPageLength);
    device.BannerMode = IntConf(setting::kBannerMode);
    device.BlankPerFeature = IntConf(setting::kBlankLines);
    device.DecPrec[0] = static_cast<int16_t>(IntConf(setting::kMmDecimals));
    device.DecPrec[1] = static_cast<int16_t>(IntConf(setting::kInchDecimals));
    device.NeedBanner = device.BannerMode != 0;
  }
  if (resets(kResetColumns)) {
    std::fill(std::begin(device.columns), std::end(device.columns),
              static_cast<int16_t>(IntConf(setting::kReportColour)));
    device.columns[0] = static_cast<int16_t>(IntConf(setting::kHeadlineColour));
    device.columns[10] = static_cast<int16_t>(IntConf(setting::kInToleranceColour));
    device.columns[11] = static_cast<int16_t>(IntConf(setting::kOutOfToleranceColour));
  }
  if (resets(kResetTolerance)) {
    const ReportDefaults& defaults = table.FDglobal;
    device.TolMode = defaults.TolMode;
    device.TolFormat = defaults.TolFormat;
    device.UserFmt = defaults.UserFmt.view();
    device.PrtAxes = (number == kStatisticsFile ? defaults.StatAxes : defaults.PrtAxes).view();
  }
  device.TextFlag = device.OutPutFlag = false;
}

int FindFD(std::string_view name) {
  const FileTable& table = files();
  for (int i = 0; i < kDevices; ++i)
    if (in_use(table.FD[i]) && !name.empty() && table.FD[i].FileDesc == name) return i;
  if (language_letter() != 'e' && !name.empty())
    for (int i = 0; i < kFirstDeviceFile; ++i)
      if (in_use(table.FD[i]) &&
          (GetSwitch(kFirstDeviceWord + i) == name || GetSwitchENG(kFirstDeviceWord + i) == name))
        return i;
  return kErrNotOpen;
}

bool is_fixed_device(std::string_view name) {
  for (int i = 0; i < kFirstDeviceFile; ++i)
    if (GetSwitch(kFirstDeviceWord + i) == name || GetSwitchENG(kFirstDeviceWord + i) == name)
      return true;
  return false;
}

int FindFDName(std::string_view path) {
  for (int i = 0; i < kDevices; ++i)
    if (in_use(files().FD[i]) && !path.empty() && files().FD[i].FileName == path) return i;
  return kErrNotOpen;
}

int FindFileSlot(std::string_view name, bool only_unused) {
  FileTable& table = files();
  if (name.size() > table.FD[0].FileDesc.capacity()) return kErrTooLong;
  const auto find = [&](auto suits) {
    for (int i = kFirstDeviceFile; i < kDevices; ++i)
      if (suits(table.FD[i])) return i;
    return kErrTooManyOpen;
  };
  const auto looked_at = [&](const Device& d) { return !only_unused || !in_use(d); };
  int slot = kErrTooManyOpen;
  if (!name.empty()) {
    slot = find([&](const Device& d) { return looked_at(d) && d.FileDesc == name; });
    if (slot < 0) slot = find([&](const Device& d) { return looked_at(d) && d.FileDesc.empty(); });
  } else {
    slot = find([&](const Device& d) { return !in_use(d) && d.FileDesc.empty(); });
  }
  if (slot >= 0) return slot;
  // The settings that another device left in the entry are not for this one.
  slot = find([](const Device& d) { return !in_use(d); });
  if (slot >= 0) table.FDDoReset[slot] = kResetEverything;
  return slot;
}

int CanWrite(Co& co, int slot, int& device) {
  const int found = FindFD(co.ar[slot].arg.view());
  if (found < 0) return store_status(co, slot, found);
  const FileTable& table = files();
  const bool redirected = found == kPrinter && table.FD[kPrinter].spool;
  if (!redirected && table.FD[found].mode == kReadDevice)
    return store_status(co, slot, kErrWrongDirection);
  device = redirected ? table.FD[kPrinter].spool : found;
  return store_status(co, slot, 0);
}

int CanWriteNull(Co& co, int slot, int& device) {
  const int status = co.ar[slot].ArgError;
  if (status == kErrArgumentEmpty || status == kErrArgumentNotGiven)
    co.ar[slot].arg = files().FD[files().LastWriteFD].FileDesc.view();
  return CanWrite(co, slot, device);
}

int CanWriteSetup(Co& co, int slot, int found, bool known_only) {
  constexpr int kCheckOneLine = 7;  // parse, check and call the handler
  if (found != kErrNotOpen || known_only) return store_status(co, slot, found);
  const std::string name = co.ar[slot].arg.str();
  found = FindFileSlot(name, true);
  if (found >= 0 && learning() && GuiInterFlag == kCheckOneLine) {
    const std::string question =
        format_text("%s %s\n%s", name.c_str(), GetTextPtr(kText20, 457).c_str(),
                    GetTextPtr(kText20, 113).c_str());
    if (!the_operator().PrteAskOk("", question)) found = kErrRefused;
  }
  return store_status(co, slot, found);
}

int CanRead(Co& co, int slot, int& device) {
  const int found = FindFD(co.ar[slot].arg.view());
  if (found < 0) return store_status(co, slot, found);
  if (files().FD[found].mode != kReadDevice) return store_status(co, slot, kErrWrongDirection);
  device = found;
  return store_status(co, slot, 0);
}

int CanUsePort(std::string_view name, PortDirection direction, int& port) {
  int result = kErrPortClosed, mode = 0;
  for (int i = 0; i < kPorts; ++i) {
    const Port& candidate = files().PortD[i];
    if (name.empty() || candidate.name != name || candidate.mode == 0) continue;
    mode = candidate.mode;
    port = i;
    if (mode & direction)
      result = 0;
    else
      result = direction == kPortWrite ? kErrPortWrite : kErrPortRead;
  }
  lprintf(trace::kFiles, "CanUsePort(%s): mode = %d; RetVal = %d\n", std::string(name).c_str(),
          mode, result);
  return result;
}

int close_device(int number) {
  FileTable& table = files();
  FILE* stream = number >= kStatisticsFile ? table.FD[number].fd : nullptr;
  const int error = stream && TKfclose("FILE", stream) ? kErrWrite : 0;
  table.FD[number].fd = nullptr;
  if (table.FD[kPrinter].spool == number) {
    table.FD[kPrinter].spool = 0;
    the_output().ResetPrinterRedirection();
  }
  if (table.LastWriteFD == number) table.LastWriteFD = kPrinter;
  if (table.LastReadFD == number) table.LastReadFD = kKeyboard;
  table.FD[number].OpenFlag = 0;
  table.FDDoReset[number] = kResetEverything;
  return error;
}

int OpenPrinter(std::string_view file, std::string_view device_name, const char* mode) {
  if (const int lost = ClosePrinter(); lost < 0) return lost;
  FileTable& table = files();
  const int slot = FindFileSlot(device_name, false);
  if (slot < 0) return slot;
  Device& device = table.FD[slot];
  if (in_use(device) && device.mode == kReadDevice) return kErrWrongDirection;
  std::string path;
  if (const int error = f_MakeName(file, kInfoFile, path)) return error;
  if (path.size() > device.FileName.capacity()) return kErrNameTooLong;

  const bool create = std::string_view(mode) == "w+";
  if (in_use(device) && (create || device.FileName != path))
    if (const int lost = close_device(slot)) return lost;
  if (!in_use(device)) {
    device.fd = TKfopen("OpenPrinter", path.c_str(), mode);
    if (!device.fd) return kErrOpen;
    const bool new_device = device.FileDesc != device_name;
    FileInit(slot, path, device_name, create ? kCreatedDevice : kAppendedDevice);
    if (new_device) {  // it goes on where the printer is
      Device settings = table.FD[kPrinter];
      settings.fd = device.fd;
      settings.spool = 0;
      settings.OpenFlag = 1;
      settings.mode = device.mode;
      settings.FileName = device.FileName;
      settings.FileDesc = device.FileDesc;
      settings.LastPrint = device.LastPrint;
      device = settings;
    }
  }
  table.FD[kPrinter].spool = slot;
  return 0;
}

int ClosePrinter() {
  const int spool = files().FD[kPrinter].spool;
  files().FD[kPrinter].spool = 0;
  if (!spool) return 0;
  const int lost = close_device(spool);
  return lost ? lost : 1;
}

int DoSysconfedFormFeeds(const char* caller, int extra, FormFeedItem where) {
  constexpr int kPrinters = 3;
  for (int printer = 0; printer < kPrinters; ++printer) {
    if (!the_output().HavePrinter(printer)) continue;
    const int item = setting::of_printer(
        where == kStartOfProgram ? setting::kFeedAtStart : setting::kFeedAtEnd, printer);
    const int count = IntConf(item);
    lprintf(trace::kFiles, "%s: where = %s; extra = %d; IntConf(%d) = %d\n", caller,
            where == kStartOfProgram ? "START" : "END", extra, item, count);
    if (const int error = the_output().SendFormFeeds(printer, where == kEndOfProgramFeed, count))
      return error;
  }
  return 0;
}

std::string MakePfileString(char first) {
  static std::time_t last_by_letter[256];
  std::time_t& last = last_by_letter[static_cast<unsigned char>(first)];
  while (std::time(nullptr) == last) std::this_thread::sleep_for(std::chrono::milliseconds(20));
  const std::time_t now = last = std::time(nullptr);
  std::tm t = {};
  localtime_r(&now, &t);
  return format_text("%c%02d%02d%02d%02d%02d%02d", first, t.tm_year % 100, t.tm_mon + 1, t.tm_mday,
                     t.tm_hour, t.tm_min, t.tm_sec);
}

int MakeSeqString(Co& co) {
  const std::string_view name = co.ar[0].arg.view();
  auto& list = files().SeqList;
  if (name.size() > list[0].name.capacity()) return store_status(co, 0, kErrTooLong);
  const auto with_name = [&](std::string_view wanted) {
    return std::find_if(std::begin(list), std::end(list),
                        [&](const auto& sequence) { return sequence.name == wanted; });
  };
  auto sequence = with_name(name);
  if (sequence == std::end(list)) {
    sequence = with_name("");
    if (sequence == std::end(list)) {
      sequence = list;
      const std::string question =
          format_text("%s.\n%s %s ?\n", GetTextPtr(kText20, 108).c_str(),
                      GetTextPtr(kText20, 109).c_str(), sequence->name.c_str());
      if (learning() && !the_operator().PrteAskOk("", question))
        return store_status(co, 0, kErrRefused);
    }
    sequence->name = name;
    sequence->counter = 0;
  }
  const std::string next = format_text("%s%0*d", sequence->name.c_str(), 5, ++sequence->counter);
  return AddStringFeature(co.Label.view(), co, kTextVariable, next);
}

bool TruePrinter(std::string_view path) { return path.starts_with("/dev/lp"); }

void DumpFD(int number) {
  const Device& d = files().FD[number];
  lprintf(trace::kFiles, "DumpFD(%d)\n", number);
  lprintf(trace::kFiles, " *fd = %ld\n",
          number == kPrinter ? static_cast<long>(d.spool) : static_cast<long>(d.fd != nullptr));
  lprintf(trace::kFiles, " OpenFlag = %d; CurrentPage = %d; CurrentLine = %d; NeedBanner = %d\n",
          d.OpenFlag, d.CurrentPage, d.CurrentLine, d.NeedBanner);
  lprintf(trace::kFiles, " mode = %d; PageLength = %d; BannerMode = %d; BlankPerFeature = %d\n",
          d.mode, d.PageLength, d.BannerMode, d.BlankPerFeature);
  lprintf(trace::kFiles, " FileName = %s; FileDesc = %s\n", d.FileName.c_str(), d.FileDesc.c_str());
  lprintf(trace::kFiles, " LastPrint = %ld\n", static_cast<long>(d.LastPrint));
  lprintf(trace::kFiles, " DumpFD - EXIT\n");
}

}  // namespace qt7
