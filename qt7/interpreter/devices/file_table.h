// The devices that part programs write to and read from, and the serial ports beside them.
#pragma once
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

#include "qt7/foundation/fixed_text.h"
#include "qt7/store/records.h"
#include "qt7/store/report_settings.h"

namespace qt7 {

enum DeviceNumber : int {
  kKeyboard = 0,
  kTextArea = 1,  // the execute screen
  kPrinter = 2,
  kStatisticsFile = 3,
  kFirstDeviceFile = 4,  // opened by the program
  kDevices = 14,
  kPorts = 3  // a port is addressed as device kDevices + its index
};

enum DeviceMode : int32_t { kReadDevice = 0, kCreatedDevice = 1, kAppendedDevice = 2 };

// Groups of settings that FileInit takes from the configuration again.
enum DeviceReset : int32_t {
  kResetPage = 1,
  kResetLayout = 2,
  kResetColumns = 4,
  kResetTolerance = 8,
  kResetEverything = 15
};

struct Device : ReportSettings {
  FILE* fd = nullptr;
  // Of the printer: the device that receives its output, 0 for none. Of the statistics file: the
  // device whose reports it follows, -1 for the screen.
  int32_t spool = 0;
  int32_t OpenFlag = 0;
  int32_t CurrentPage = 0, CurrentLine = 0;
  int32_t mode = kReadDevice;
  FixedText<80> FileName;  // full path
  FixedText<24> FileDesc;  // the name that programs use
  int32_t PageLength = 0;  // below 1: no pages
  int32_t BannerMode = 0;
  int64_t LastPrint = 0;  // printed up to this offset of the file
  bool TextFlag = false;
  bool OutPutFlag = false;
};

struct Port {
  int fd = -1;
  int32_t mode = 0;  // 0 closed, else bits 1 read and 2 write
  FixedText<28> name;
  int32_t timeout_s = 10;        // 0: waits for ever
  int32_t terminator = 0;        // character that ends a line
  FixedText<25> time_out_label;  // where the program goes on after a time-out
};

struct ReportDefaults {
  FixedText<25> PrtAxes;
  FixedText<25> StatAxes;
  int32_t TolMode = 0, TolFormat = 0;
  FixedText<26> UserFmt;

  bool operator==(const ReportDefaults&) const = default;
};

struct FileTable {
  Device FD[kDevices];
  int32_t FDDoReset[kDevices] = {};         // DeviceReset bits
  int32_t FDAutoReport[kDevices + 1] = {};  // the last one is the sum of the others
  ReportDefaults FDglobal;
  int LastWriteFD = kTextArea;
  int LastReadFD = kKeyboard;
  Port PortD[kPorts];
  int PortDLastRead = -1, PortDLastWrite = -1;
  struct Sequence {
    FixedText<12> name;
    int32_t counter = 0;
  } SeqList[26];  // numbered names
};
FileTable& files();

int InitFileTable();   // for a new run
int CloseFileTable();  // closes everything; kErrWrite when text was lost

// mode 0 resets all settings; 1 and 2 only the groups that FDDoReset names.
void FileInit(int device, std::string_view path, std::string_view name, int mode);

int FindFD(std::string_view name);  // device in use, or -160
bool is_fixed_device(std::string_view name);
int FindFDName(std::string_view path);  // device in use, or -160
// A device-file entry for the name, or -162. only_unused: entries in use are passed over.
int FindFileSlot(std::string_view name, bool only_unused);

// Device named by a slot's text; errors are stored in the slot too.
int CanWrite(Co& co, int slot, int& device);
int CanWriteNull(Co& co, int slot, int& device);  // left empty: the last write device
int CanRead(Co& co, int slot, int& device);
// found is what FindFD answered. An unknown name may take a free entry. Device or error.
int CanWriteSetup(Co& co, int slot, int found, bool known_only);

enum PortDirection { kPortRead = 1, kPortWrite = 2 };
int CanUsePort(std::string_view name, PortDirection direction, int& port);

// Closes a device file and ends a printer redirection into it; printer and keyboard take its place
// as the current devices. kErrWrite when text was lost.
int close_device(int device);
// Printer output goes to a device file until ClosePrinter.
int OpenPrinter(std::string_view file, std::string_view device_name, const char* mode);
int ClosePrinter();  // 1 when there was a redirection, 0 when not; kErrWrite when text was lost

enum FormFeedItem { kStartOfProgram, kEndOfProgramFeed };
int DoSysconfedFormFeeds(const char* caller, int extra, FormFeedItem where);

std::string MakePfileString(char first);  // waits while the name would be the last one again
int MakeSeqString(Co& co);
bool TruePrinter(std::string_view path);
void DumpFD(int device);

}  // namespace qt7
