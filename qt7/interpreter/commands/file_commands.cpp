#include "qt7/interpreter/commands/file_commands.h"

#include <algorithm>
#include <cctype>
#include <ctime>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/roles/output.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr int kPathOnly = 1;  // of f_FileExists
constexpr int kQuestionOverwrite = 100, kQuestionDelete = 104;
constexpr int kPrintAndRemove = 10;

bool accepted(const Co& co, int slot) { return co.ar[slot].ArgError == 0; }

// The argument's number; an absent one leaves the value as it is.
int take_number(const Co& co, int slot, int& value) {
  return co.ar[slot].ArgError == kErrArgumentNotGiven ? 0 : GetIntNull(co, slot, value, value);
}

// A file name as written, or the text that a variable of that name holds.
int take_name(Co& co, int slot, std::string& name) {
  const int error = GetStringArg(co, slot, name, kNameFound | kPlainText);
  return error ? mark_argument(co, slot, error) : 0;
}

bool is_scratch(std::string_view name) { return normalised_path(name).starts_with("/u/tmp/"); }

// While learning, the operator is asked before a file outside the scratch directory is lost.
int confirm_overwrite(std::string_view name, const std::string& path) {
  if (!learning() || is_scratch(name) || !file_exists(path)) return 0;
  return the_operator().DoFileConfirm(kQuestionOverwrite, "", path);
}

int start_as_current(int device) {
  files().LastWriteFD = device;
  return 0;
}

int page_result(int result) { return std::min(result, 0); }

// FILE/CONFIGURE
int N_10080(Co& co, int) {
  constexpr int kDeviceSlot = 5, kPageStateSlot = 6;
  const bool named = accepted(co, kDeviceSlot);
  const std::string name = co.ar[kDeviceSlot].arg.str();
  const int number =
      named ? CanWriteSetup(co, kDeviceSlot, FindFD(name), false) : files().LastWriteFD;
  if (number < 0) return number;
  Device& device = files().FD[number];
  int values[] = {device.PageLength, device.BlankPerFeature, device.BannerMode, device.DecPrec[1],
                  device.DecPrec[0]};
  for (int slot = 0; slot < 5; ++slot)
    if (const int error = take_number(co, slot, values[slot])) return error;
  if (device.BannerMode != values[2]) device.NeedBanner = values[2] != 0;
  device.PageLength = values[0];
  device.BlankPerFeature = values[1];
  device.BannerMode = values[2];
  device.DecPrec[1] = static_cast<int16_t>(values[3]);
  device.DecPrec[0] = static_cast<int16_t>(values[4]);

  int32_t& resets = files().FDDoReset[number];
  resets &= ~kResetLayout;
  const bool keeps_page =
      co.num_args_act > 6 && accepted(co, kPageStateSlot) && co.ar[kPageStateSlot].u.i == 0;
  resets = keeps_page ? resets & ~kResetPage : resets | kResetPage;
  if (device.OpenFlag) return start_as_current(number);
  device.FileDesc = name;
  return 0;
}

// FILE/BANNER: a banner is wanted
int N_10081(Co& co, int) {
  int device = 0;
  if (const int error = CanWriteNull(co, 0, device)) return error;
  if (files().FD[device].BannerMode == 0) files().FD[device].NeedBanner = true;
  return start_as_current(device);
}

// FILE/NEW_PAGE
int N_10082(Co& co, int) {
  int device = 0, page = 0;
  if (const int error = take_number(co, 0, page)) return error;
  if (const int error = CanWriteNull(co, 1, device)) return error;
  if (page > 0) files().FD[device].CurrentPage = page - 1;
  return page_result(CheckNewPage(kFeedWithHeader, device, 0));
}

// FILE/SKIP
int N_10083(Co& co, int) {
  int device = 0, lines = 0;
  if (const int error = take_number(co, 0, lines)) return error;
  if (const int error = CanWriteNull(co, 1, device)) return error;
  return lines > 0 ? page_result(CheckNewPage(lines, device, lines)) : 0;
}

std::string clock_time(int32_t time) {
  const std::time_t seconds = time;
  std::tm parts;
  char text[20] = "";
  if (localtime_r(&seconds, &parts)) strftime(text, sizeof text, " %H:%M:%S\n", &parts);
  return text;
}

int write_summary(int device, int32_t start, int32_t now) {
  const auto text = [](int n) { return GetTextPtr(kText20, n); };
  const auto count = [](int entry) { return format_text(" %6d  ", GetRsvLONG(kRsvStatus, entry)); };
  const int elapsed = std::max(now - start, 0);
  const std::string lines[] = {
      text(10) + " " + current_part() + "\n\n", text(11) + count(0) + text(14) + clock_time(start),
      text(12) + count(1) + text(15) + clock_time(now),
      text(13) + count(2) + text(16) +
          format_text(" %02d:%02d:%02d\n", elapsed / 3600, elapsed / 60 % 60, elapsed % 60)};
  if (device == kTextArea) {
    static constexpr int kPositions[] = {0, 2, 2, 1};
    for (int i = 0; i < 4; ++i)
      if (const int error = the_run_display().UpdateSummary(kPositions[i], lines[i])) return error;
    return 0;
  }
  if (const int result = CheckNewPage(6, device, 1); result < 0) return result;
  for (int i = 0; i < 4; ++i)
    if (const int error = WriteNLine(lines[i], i == 0 ? 2 : 1, device)) return error;
  return 0;
}

// FILE/SUMMARY
int N_10084(Co& co, int) {
  constexpr int kStartEntry = 5;
  int device = 0, reset = 0;
  if (const int error = take_number(co, 0, reset)) return error;
  if (const int error = CanWriteNull(co, 1, device)) return error;
  const int32_t now = time_now(), start = GetRsvTIME(kRsvStatus, kStartEntry);
  UpdateRsvTIME(kRsvStatus, kStartEntry, now);
  if (device != kTextArea || !learning())
    if (const int error = write_summary(device, start, now)) return error;
  if (reset == 1)
    for (int entry = 0; entry < 3; ++entry) UpdateRsvLONG(kRsvStatus, entry, 0);
  return 0;
}

// FILE/PART_HEADER
int N_10086(Co& co, int) {
  int device = 0;
  std::string name, path;
  if (const int error = take_name(co, 0, name)) return error;
  if (const int error = f_FileExists(name, kTemplateFile, 0, path))
    return mark_argument(co, 0, error);
  if (const int error = CanWriteNull(co, 1, device)) return error;
  start_as_current(device);
  const int result = the_run_display().UpdateHeader(path, device);
  return result == 1 ? 0 : result;
}

// FILE/PATHS: make a part's directory
int N_10087(Co& co, int) {
  std::string path;
  if (accepted(co, 0))
    if (const int error = take_name(co, 0, path)) return error;
  return f_MakePath(path.empty() ? current_part() : path);
}

// Prints the file from an offset on. The printers' server removes the copy when it is done.
int print_file(const std::string& path, int64_t start) {
  const std::string scratch = "/temp/" + MakePfileString('s');
  FILE* source = TKfopen("FILE/PRINT", path.c_str(), "r");
  if (!source) return kErrOpen;
  FILE* copy = open_scratch(scratch, "w");
  int error = copy ? 0 : kErrOpen;
  if (!error && fseeko(source, start, SEEK_SET)) error = kErrSeek;
  char bytes[8192];
  while (!error) {
    const std::size_t size = fread(bytes, 1, sizeof bytes, source);
    if (size == 0) break;
    if (fwrite(bytes, 1, size, copy) != size) error = kErrWrite;
  }
  if (ferror(source)) error = kErrRead;
  TKfclose("FILE/PRINT", source);
  if (copy && TKfclose("FILE/PRINT", copy) && !error) error = kErrWrite;
  if (!error) error = the_output().SendToPrinter(kPrintAndRemove, scratch);
  if (error && copy) (void)remove_file(scratch);
  return error;
}

// The printer's own file can't take the print job that shows it.
class PausedRedirection {
 public:
  explicit PausedRedirection(int device) : spool_(files().FD[kPrinter].spool) {
    if (spool_ == device) files().FD[kPrinter].spool = 0;
  }
  ~PausedRedirection() { files().FD[kPrinter].spool = spool_; }
  PausedRedirection(const PausedRedirection&) = delete;

 private:
  int32_t spool_;
};

// FILE/PRINT
int N_10088(Co& co, int) {
  std::string name, path;
  if (const int error = take_name(co, 0, name)) return error;
  const int exists = f_FileExists(name, kInfoFile, 0, path);
  if (exists && exists != kErrFileMissing) return mark_argument(co, 0, exists);
  if (exists)
    if (const int error = f_FileExists(name, kInfoFile, kPathOnly, path)) return error;
  if (TruePrinter(path)) return 0;

  const int number = FindFDName(path);
  if (number < 0 || files().FD[number].mode == kReadDevice)
    return exists ? mark_argument(co, 0, exists) : print_file(path, 0);
  if (number == kPrinter) return 0;
  Device& device = files().FD[number];
  if (const int error = Fflush(number)) return error;
  const PausedRedirection paused(number);
  const int64_t size = file_size(path);
  if (size == device.LastPrint) return 0;
  const int error = print_file(path, size > device.LastPrint ? device.LastPrint : 0);
  if (error == 0) device.LastPrint = size;
  return error;
}

// FILE/DELETE
int N_10089(Co& co, int) {
  std::string name, path;
  if (const int error = take_name(co, 0, name)) return error;
  if (const int error = f_FileExists(name, kInfoFile, kPathOnly, path))
    return mark_argument(co, 0, error);
  const int device = FindFDName(path);
  if (device >= 0) {
    if (learning()) return mark_argument(co, 0, kErrOpenAlready);
    close_device(device);
  }
  int error = 0;
  if (!TruePrinter(path)) {
    const int question = learning() && !is_scratch(name) ? kQuestionDelete : 0;
    error = f_DeleteFile(path, question, kInfoFile);
  }
  if (co.num_args_act > 1 && accepted(co, 1) && co.ar[1].u.i == 0) error = 0;
  return mark_argument(co, 0, error);
}

// FILE/NAME: a name that nothing has yet
int N_10090(Co& co, int) {
  const std::string name = co.ar[0].arg.str();
  int kind = 0;
  if (const int error = take_number(co, 1, kind)) return error;
  if (kind != 0 && kind != 1) return kErrBadRequest;
  const bool good = !name.empty() && std::isalnum(static_cast<unsigned char>(name[0]));
  if (!good || (kind == 0 && name.size() != 1)) return mark_argument(co, 0, kErrTextForNumber);
  if (kind == 1) return MakeSeqString(co);
  return AddStringFeature(co.Label.view(), co, kTextVariable, MakePfileString(name[0]));
}

int flush_writing_devices() {
  for (int i = kFirstDeviceFile; i < kDevices; ++i)
    if (files().FD[i].OpenFlag && files().FD[i].mode != kReadDevice)
      if (const int error = Fflush(i)) return error;
  return 0;
}

int append_to_device(Co& co, int number, const std::string& source) {
  Device& device = files().FD[number];
  if (!device.fd) return mark_argument(co, 1, kErrOpen);
  if (TKfclose("FILE/COPY", device.fd)) {
    device.fd = nullptr;
    device.OpenFlag = 0;
    return mark_argument(co, 1, kErrWrite);
  }
  const std::string_view path = device.FileName;
  const int error =
      file_size(path) > 0 ? f_AppendBlindNoHead(source, path) : f_CopyBlind(source, path);
  device.fd = TKfopen("FILE/COPY", device.FileName.c_str(), "a+");
  if (device.fd) return error;
  device.OpenFlag = 0;
  return mark_argument(co, 1, kErrOpen);
}

// FILE/COPY
int N_10091(Co& co, int) {
  std::string source_name, target_name, source, target;
  if (const int error = take_name(co, 0, source_name)) return error;
  if (const int error = take_name(co, 1, target_name)) return error;
  int device = target_name.size() < 25 ? FindFD(upper(target_name)) : -1;
  if (device < 0) {
    if (const int error = f_FileExists(target_name, kInfoFile, kPathOnly, target))
      return mark_argument(co, 1, error);
    device = FindFDName(target);
    if (device < 0)
      if (const int error = confirm_overwrite(target_name, target))
        return mark_argument(co, 1, error);
  }
  if (device >= 0 && files().FD[device].mode == kReadDevice)
    return mark_argument(co, 1, kErrWrongDirection);
  if (const int error = flush_writing_devices()) return error;
  if (const int error = f_FileExists(source_name, kInfoFile, 0, source))
    return mark_argument(co, 0, error);
  if (device < 0) return f_CopyBlind(source, target);
  if (device == kPrinter) return print_file(source, 0);
  if (device == kTextArea) {
    if (the_run_display().DisplayFile(source, source_name) == 0) return 0;
    return learning() ? kErrDisplay : kErrAborted;
  }
  if (files().FD[device].FileName == source) return mark_argument(co, 0, kErrOpenAlready);
  return append_to_device(co, device, source);
}

// FILE/OPEN
int N_10094(Co& co, int) {
  static constexpr const char* kModes[] = {"r", "w+", "a+"};
  std::string file, path;
  if (const int error = take_name(co, 2, file)) return error;
  const std::string name = co.ar[0].arg.str();
  int number = FindFD(name);
  if (number >= 0) {
    if (number < kFirstDeviceFile) return mark_argument(co, 0, kErrFixedDevice);
    if (learning() && !is_scratch(file)) return mark_argument(co, 0, kErrOpenAlready);
    if (const int error = close_device(number)) return mark_argument(co, 0, error);
  } else {
    number = FindFileSlot(name, true);
    if (number < 0) return mark_argument(co, 0, number);
  }

  int mode = kReadDevice;
  if (const int error = take_number(co, 1, mode)) return error;
  if (mode < kReadDevice || mode > kAppendedDevice) return mark_argument(co, 1, kErrBadRequest);
  const int look = mode == kReadDevice ? 0 : kPathOnly;
  if (const int error = f_FileExists(file, kInfoFile, look, path))
    return mark_argument(co, 2, error);
  Device& device = files().FD[number];
  if (path.size() > device.FileName.capacity()) return mark_argument(co, 2, kErrNameTooLong);
  // What another device has written there would be lost.
  const int writer = mode == kCreatedDevice ? FindFDName(path) : -1;
  if (writer >= 0 && files().FD[writer].mode != kReadDevice)
    return mark_argument(co, 2, kErrOpenAlready);
  if (mode == kCreatedDevice)
    if (const int error = confirm_overwrite(file, path)) return mark_argument(co, 2, error);
  FILE* stream = TKfopen("FILE/OPEN", path.c_str(), kModes[mode]);
  if (!stream) return mark_argument(co, 2, kErrOpen);
  FileInit(number, path, name, mode);
  device.fd = stream;
  return 0;
}

// FILE/CLOSE
int N_10095(Co& co, int) {
  const int device = FindFD(co.ar[0].arg.view());
  if (device < 0) return learning() ? mark_argument(co, 0, device) : 0;
  if (device < kFirstDeviceFile) return mark_argument(co, 0, kErrFixedDevice);
  return close_device(device);
}

}  // namespace

void register_file_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kFileConfigure, N_10080}, {op::kFileBanner, N_10081},  {op::kFileNewPage, N_10082},
      {op::kFileSkip, N_10083},      {op::kFileSummary, N_10084}, {op::kFilePartHeader, N_10086},
      {op::kFilePaths, N_10087},     {op::kFilePrint, N_10088},   {op::kFileDelete, N_10089},
      {op::kFileName, N_10090},      {op::kFileCopy, N_10091},    {op::kFileOpen, N_10094},
      {op::kFileClose, N_10095}};
  add_handlers(kRows);
}

}  // namespace qt7
