// The points of a scan as a text file, and the descriptions that keep the choices for it.
#include <algorithm>
#include <optional>

#include "qt7/cad/contour/arguments.h"
#include "qt7/cad/contour/exchange.h"
#include "qt7/cad/contour/handlers.h"
#include "qt7/cad/contour/point_lines.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::contour {
namespace {

enum Slot {
  kScanSlot,
  kOutputSlot,
  kAppendSlot,
  kAnalyseSlot,
  kHeaderSlot,  // its kind, and in the next slot its text; then the same for the footer
  kAxesSlot = 8,
  kFormatSlot,
  kSaveSlot,
  kDescriptionSlot = kHeaderSlot,  // of CONTOUR/REPEATASCII
};

constexpr const char* kPointList = "/u/tmp/ConvS2A";
constexpr const char* kReason = "/u/tmp/ConvS2A.err";  // why there is no list
constexpr std::string_view kDescriptionExtension = ".CTOA";
constexpr std::string_view HeadFootExt[] = {".HD", ".FT"};

enum HeadFootKind { kNothing, kKeyword, kFromFile };
constexpr std::string_view kKindWords[] = {"NO", "KEYWORD", "FILE"};

struct Description {
  struct HeadFoot {
    int kind = kNothing;
    std::string text;  // or the name of a file
  } head_foot[2];
  std::string axes, format;
};

// What has been checked, and is ready to be written.
struct Conversion {
  std::string scan, output_path;
  std::string header, footer;
  LineFormat line;
};

std::string text_of(const Description& description) {
  std::string text = "1\n";
  for (const auto& [kind, given] : description.head_foot)
    text += std::string(kKindWords[kind]) + (kind == kNothing ? "" : " " + given) + "\n";
  return text + description.axes + "\n" + description.format + "\n";
}

int read_description(const std::string& path, Description& description) {
  std::string bytes;
  if (read_file(path, bytes)) return kErrOpen;
  std::vector<std::string_view> items = split_lines(bytes);
  std::erase_if(items, [](std::string_view line) { return line.starts_with('!'); });
  if (!items.empty() && parse_integer(items[0]) != 1) return kErrFileVersion;
  for (std::size_t i = 1; i < std::min<std::size_t>(items.size(), 3); ++i) {
    const std::string_view line = StripLeading(items[i]);
    const std::string word = upper(line.substr(0, line.find_first_of(" \t")));
    const auto* kind = std::ranges::find(kKindWords, word);
    if (kind == std::end(kKindWords)) return kErrFileLine;
    description.head_foot[i - 1] = {
        static_cast<int>(kind - kKindWords),
        std::string(line.substr(std::min(word.size() + 1, line.size())))};
  }
  if (items.size() < 5) return kErrEndOfFile;
  description.axes = items[3];
  description.format = items[4];
  return kOk;
}

int DoHeadFoot(const Description::HeadFoot& wanted, std::string_view extension, std::string& text) {
  if (wanted.kind == kKeyword) text = wanted.text + "\n";
  if (wanted.kind != kFromFile) return kOk;
  const std::string name = wanted.text.starts_with('/') ? wanted.text : upper(wanted.text);
  std::string path;
  const int missing = f_FileExists(name, kDescriptionFile, 0, path);
  if (missing && f_FileExists(name + std::string(extension), kDescriptionFile, 0, path))
    return missing;
  return read_file(path, text);
}

// described: the choices come from a file, whose argument gets their errors.
void check(ArgumentErrors& errors, const Description& description, bool described,
           Conversion& conversion) {
  const auto note = [&](int slot, int error) {
    errors.note(described ? kDescriptionSlot : slot, error);
  };
  errors.note(kScanSlot, find_scan(errors.co.ar[kScanSlot].arg, conversion.scan));
  const int bad_columns = conversion.line.set_columns(description.axes);
  note(kAxesSlot, bad_columns);
  note(kHeaderSlot + 1, DoHeadFoot(description.head_foot[0], HeadFootExt[0], conversion.header));
  note(kHeaderSlot + 3, DoHeadFoot(description.head_foot[1], HeadFootExt[1], conversion.footer));
  if (!bad_columns) note(kFormatSlot, conversion.line.set_format(description.format));
}

bool appends(const Co& co) { return choice(co, kAppendSlot) > 0; }

// A file that the part program is writing can't be replaced: its further lines would be lost.
std::optional<int> device_writing(const std::string& path) {
  const int device = FindFDName(path);
  if (device < 0 || files().FD[device].mode == kReadDevice) return {};
  return device;
}

int name_output(Co& co, Conversion& conversion) {
  int error = f_MakeName(co.ar[kOutputSlot].arg, kInfoFile, conversion.output_path);
  if (!error && !appends(co) && device_writing(conversion.output_path)) error = kErrOpenAlready;
  if (!error && !appends(co)) error = confirm_overwrite(conversion.output_path);
  return set_status(co, kOutputSlot, error);
}

int analyse_if_asked(const Co& co, const Conversion& conversion) {
  return choice(co, kAnalyseSlot) == 1 ? RunContourAnalysis(conversion.scan) : kOk;
}

int list_points(const std::string& scan, std::string& points) {
  // A converter that fails leaves no list, and an earlier one must not be taken for it.
  for (const char* earlier : {kPointList, kReason})
    if (const int error = remove_file(earlier)) return error;
  if (const int error = run_converter(op::kExecExternal, "CONTOURCONV", true, {scan, kPointList}))
    return error;
  if (read_file(kPointList, points) == kOk) return kOk;
  std::string reason;
  if (read_file(kReason, reason) || reason.find_first_not_of(" \n") == reason.npos)
    return error_about(kErrOpen, scan);
  set_explanation(kErrOpen, reason.substr(0, reason.find('\n')));
  return kErrOpen;
}

// What turns the scan's lengths into the program's, in which CONTOUR/ASCIITO will read the text.
double unit_of(const std::string& scan) {
  constexpr int kInchWord = 22;
  std::string path, text;
  if (f_MakeName(scan, kScanFile, path) || read_file(path, text)) return 1;
  for (const std::string_view line : split_lines(text)) {
    const int32_t code = option_of_line(line);
    if (code == op::kMeasure || code == op::kScanPoint) break;  // the unit stands before them
    Co setup;
    if (code != op::kScanSetup || check_line(line, setup)) continue;
    const bool inches = setup.ar[0].arg.view() == GetSwitch(kInchWord);
    return inches == (cv()->inch != 0) ? 1 : inches ? kMmPerInch : 1 / kMmPerInch;
  }
  return 1;
}

int add_points(const Conversion& conversion, std::string& text) {
  std::string points;
  if (const int error = list_points(conversion.scan, points)) return error;
  text += conversion.header;
  const double unit = unit_of(conversion.scan);
  for (const std::string_view line : split_lines(points)) {
    PointValues point;
    if (!read_point(line, point.size(), point)) return error_about(kErrFileLine, kPointList);
    for (int axis = 0; axis < 3; ++axis) point[axis] *= unit;
    conversion.line.append_line(point, text);
  }
  text += conversion.footer;
  return kOk;
}

int convert(const Co& co, const Conversion& conversion) {
  const std::string& path = conversion.output_path;
  std::string text;
  if (const std::optional<int> device = device_writing(path)) {
    if (const int error = add_points(conversion, text)) return error;
    if (const int error = DoWrite(*device, text)) return error;
    return Fflush(*device);
  }
  SafeFile output;
  if (output.open(path) || (appends(co) && file_exists(path) && read_file(path, text)))
    return error_about(kErrOpen, path);
  if (const int error = add_points(conversion, text)) return error;
  if (const int error = output.write(text)) return error;
  return output.commit();
}

Description typed_description(ArgumentErrors& errors) {
  const Co& co = errors.co;
  Description description;
  int slot = kHeaderSlot;
  for (auto& [kind, text] : description.head_foot) {
    kind = std::max<int>(choice(co, slot), kNothing);
    if (kind != kNothing)
      if (const int error = GetStringArg(co, slot + 1, text)) {
        errors.note(slot + 1, error);
        kind = kNothing;
      }
    slot += 2;
  }
  description.axes = co.ar[kAxesSlot].arg;
  errors.note(kFormatSlot, GetStringArg(co, kFormatSlot, description.format));
  return description;
}

// The path stays empty when none is to be saved.
int name_description(Co& co, std::string& path) {
  if (!learning() || !given(co, kSaveSlot)) return kOk;
  const std::string name = with_extension(co.ar[kSaveSlot].arg.str(), kDescriptionExtension);
  const int error = f_MakeName(name, kDescriptionFile, path);
  return set_status(co, kSaveSlot, error ? error : confirm_overwrite(path));
}

}  // namespace

int N_13421(Co& co, int) {
  PrintCo(co);
  ArgumentErrors errors{co};
  const Description description = typed_description(errors);
  Conversion conversion;
  check(errors, description, false, conversion);
  if (errors.first) return errors.first;

  std::string description_path;
  if (const int error = name_output(co, conversion)) return error;
  if (const int error = name_description(co, description_path)) return error;
  if (const int error = analyse_if_asked(co, conversion)) return error;
  const int result = convert(co, conversion);
  if (!description_path.empty() && replace_file(description_path, text_of(description)))
    return set_status(co, kSaveSlot, kErrOpen);
  return result;
}

int N_13422(Co& co, int) {
  PrintCo(co);
  std::string name = co.ar[kDescriptionSlot].arg.str(), path;
  Description description;
  int unread = find_format_file(name, kDescriptionExtension, kDescriptionFile, path);
  if (!unread) unread = read_description(path, description);
  if (unread) return set_status(co, kDescriptionSlot, unread);

  ArgumentErrors errors{co};
  Conversion conversion;
  check(errors, description, true, conversion);
  if (errors.first) return errors.first;
  if (const int error = name_output(co, conversion)) return error;
  if (const int error = analyse_if_asked(co, conversion)) return error;
  return convert(co, conversion);
}

}  // namespace qt7::contour
