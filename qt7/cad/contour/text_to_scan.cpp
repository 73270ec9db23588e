// A text file of points becomes a scan program.
#include <algorithm>
#include <cmath>

#include "qt7/cad/contour/arguments.h"
#include "qt7/cad/contour/exchange.h"
#include "qt7/cad/contour/handlers.h"
#include "qt7/cad/contour/point_lines.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"

namespace qt7::contour {
namespace {

enum Slot {
  kInputSlot,
  kScanSlot,
  kConverterSlot,
  kWindowSlot,
  kRadiusSlot,
  kNumbersSlot,
  // Of a profile
  kCurveSlot,
  kPlaneSlot,
  kClosedSlot,
  // Of a surface
  kRowLengthSlot = kCurveSlot,
  kRowsSlot,
  kZigzagSlot,

  kToleranceSlot,
  kAnalyseSlot = kToleranceSlot + 2,
};
enum Numbers { kPositions, kReversedDirections, kDirections };

enum SwitchWord {
  kOpenWord = 15,
  kMetricWord = 21,
  kProfileWord = 109,
  kSurfaceWord,
  kCurveWord,
  kFirstPlaneWord = 187,
  kNoWord = 250,
  kPlaneWord = 442,
  kGridWord,
};

struct Files {
  std::string points_path, converter;
  std::string scan, scan_path;
};

bool is_surface(const Co& co) { return co.comm_opt_num == op::kContourAsciitosurf; }

int check_arguments(Co& co, Files& files) {
  ArgumentErrors errors{co};
  const bool converts = given(co, kConverterSlot);
  if (!converts && choice(co, kWindowSlot) == 1) errors.note(kConverterSlot, kErrArgumentNotGiven);
  if (!converts)
    errors.note(kInputSlot, f_FileExists(co.ar[kInputSlot].arg, kInfoFile, 0, files.points_path));
  const int found = ExpandScanName(kNominalName, co.ar[kScanSlot].arg, files.scan, files.scan_path);
  errors.note(kScanSlot, found < 0 ? found : confirm_overwrite(files.scan_path));
  errors.note(kRadiusSlot, co.ar[kRadiusSlot].ArgError);
  if (converts) {
    std::string path;
    files.converter = co.ar[kConverterSlot].arg;
    errors.note(kConverterSlot, find_format_file(files.converter, ".ATOC", kConverterFile, path));
  }
  if (is_surface(co) && choice(co, kRowLengthSlot) < 1) errors.note(kRowLengthSlot, kErrBelowRange);
  return errors.first;
}

// The operator's file becomes a plain list of points.
int convert_foreign_file(const Co& co, Files& files) {
  constexpr std::size_t kLongestMessage = 77;
  const char* error_file = is_surface(co) ? "/u/tmp/ascii2surf.err" : "/u/tmp/ascii2prof.err";
  const char* list = is_surface(co) ? ".asciitosurf" : ".asciitoprof";
  if (const int error = f_MakeName(list, kInfoFile, files.points_path)) return error;
  for (const std::string& earlier : {std::string(error_file), files.points_path})
    if (const int error = remove_file(earlier)) return error;
  if (const int error = run_converter(co.comm_opt_num, files.converter, choice(co, kWindowSlot) > 0,
                                      {co.ar[kInputSlot].arg.str(), list, error_file}))
    return error;

  if (!file_exists(error_file)) return f_FileExists(list, kInfoFile, 0, files.points_path);
  std::string message;
  if (read_file(error_file, message) || message.empty()) message = files.converter + " ?";
  error_details().error_text =
      message.substr(0, std::min(message.find_first_of("\r\n"), kLongestMessage));
  return kErrWithOwnText;
}

std::string command_word(int number) {
  const CommandRec* command = GetComRec(number);
  return command ? command->name.str() : " ";
}

std::string scan_line(int32_t code, const std::string& arguments = "") {
  const OptionRec* option = GetOptId(code);
  return " " + command_word(cmd::kScan) + "/" + (option ? option->name.str() : " ") + ";" +
         (arguments.empty() ? "" : " ") + arguments + "\n";
}

std::array<double, 3> plane_normal(const Co& co) {
  std::array<double, 3> normal = {};
  normal[(choice(co, kPlaneSlot) + 2) % 3] = 1;
  return normal;
}

std::string head_lines(const Co& co) {
  const std::string units = GetSwitch(kMetricWord + (cv()->inch != 0)) + ", ";
  std::string text = GetElementName(co.ar[kScanSlot].arg) + " =" + scan_line(op::kScanStart);
  if (is_surface(co)) {
    text += scan_line(op::kScanSetup, units + GetSwitch(kSurfaceWord));
    text += scan_line(op::kScanReference,
                      format_text(", %s, %d, %d", GetSwitch(kGridWord).c_str(),
                                  choice(co, kRowsSlot), choice(co, kRowLengthSlot)));
  } else {
    const auto [i, j, k] = plane_normal(co);
    text += scan_line(op::kScanSetup,
                      units + GetSwitch(choice(co, kCurveSlot) == 0 ? kProfileWord : kCurveWord) +
                          ", " + GetSwitch(kOpenWord + choice(co, kClosedSlot)));
    text += scan_line(op::kScanReference,
                      GetSwitch(kFirstPlaneWord + choice(co, kPlaneSlot)) + ", " +
                          GetSwitch(kPlaneWord) +
                          format_text(", %f, %f, %f, %f, %f, %f", 0.0, 0.0, 0.0, i, j, k));
  }
  text += scan_line(op::kScanDiameter,
                    format_text("%f, ", 2 * co.ar[kRadiusSlot].u.d) + GetSwitch(kNoWord));
  if (given(co, kToleranceSlot) && given(co, kToleranceSlot + 1))
    text += scan_line(op::kScanTolerance, format_text("%f, %f", co.ar[kToleranceSlot].u.d,
                                                      co.ar[kToleranceSlot + 1].u.d));
  return text;
}

// With the direction for a list that has none.
PointValues default_point(const Co& co) {
  constexpr double kDiagonal = 0.707106781;
  if (is_surface(co)) return {0, 0, 0, 0, 0, -1};
  PointValues point = {};
  std::ranges::transform(plane_normal(co), point.begin() + 3,
                         [](double part) { return part == 0 ? kDiagonal : 0; });
  return point;
}

// Written out, a larger number is too long for an argument of the scan program.
bool can_be_written(const PointValues& point) {
  constexpr double kLargestNumber = 1e15;
  return std::ranges::all_of(point, [](double v) { return std::abs(v) <= kLargestNumber; });
}

int read_points(const Co& co, const std::string& path, std::vector<PointValues>& points) {
  std::string list;
  if (read_file(path, list)) return kErrFileMissing;
  const std::size_t count = choice(co, kNumbersSlot) == kPositions ? 3 : 6;
  const PointValues usual = default_point(co);
  for (const std::string_view line : split_lines(list))
    if (!read_point(line, count, points.emplace_back(usual)) || !can_be_written(points.back()))
      return error_about(kErrFileLine, format_text("%s, line %zu", path.c_str(), points.size()));
  return kOk;
}

// Every second row runs backwards. An incomplete last one is dropped.
void order_as_zigzag(std::vector<PointValues>& points, std::size_t row_length) {
  points.resize(points.size() - points.size() % row_length);
  for (std::size_t row = row_length; row < points.size(); row += 2 * row_length)
    std::ranges::reverse(std::span(points).subspan(row, row_length));
}

int write_scan(Co& co, const Files& files) {
  std::vector<PointValues> points;
  if (const int error = read_points(co, files.points_path, points))
    return set_status(co, kInputSlot, error);
  if (is_surface(co) && choice(co, kZigzagSlot) == 1)
    order_as_zigzag(points, choice(co, kRowLengthSlot));

  std::string text = head_lines(co);
  const std::string word = command_word(cmd::kMeasure).substr(0, 4);
  const double sign = choice(co, kNumbersSlot) == kReversedDirections ? -1 : 1;
  for (const auto& [x, y, z, i, j, k] : points)
    text += format_text(" %s/; %f, %f, %f, %f, %f, %f\n", word.c_str(), x, y, z, sign * i, sign * j,
                        sign * k);
  const int error = replace_file(files.scan_path, text + scan_line(op::kScanEnd));
  return set_status(co, kScanSlot, error == kErrCreate ? kErrFileMissing : error);
}

}  // namespace

int N_13423(Co& co, int) {
  PrintCo(co);
  Files files;
  if (const int error = check_arguments(co, files)) return error;
  if (!files.converter.empty())
    if (const int error = convert_foreign_file(co, files))
      return set_status(co, kConverterSlot, error);
  if (const int error = write_scan(co, files)) return error;
  if (choice(co, kAnalyseSlot) != 1) return kOk;
  return set_status(co, kAnalyseSlot, RunContourAnalysis(files.scan));
}

}  // namespace qt7::contour
