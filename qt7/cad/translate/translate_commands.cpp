#include "qt7/cad/translate/translate_commands.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "qt7/cad/translate/pick_command.h"
#include "qt7/cad/translate/translator_call.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/made_from.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/roles/contour_analysis.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/text/model_files.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

constexpr int kQuestionOverwrite = 100;
constexpr int kLeavesOutText = 1656, kOutlinesText = 1657;
constexpr std::size_t kLongestScanHead = 1000;
constexpr uint32_t kTraceScans = 0x8000000;

DrawingPlot* drawing_plot = nullptr;

enum Format { kDxf, kVda, kIges };

struct Conversion {
  int32_t code;
  Handler handler;
  Format format;
  const char* option;
  AlsoSuccess also_success = AlsoSuccess::kNothingElse;
};
const Conversion& conversion_of(const Co& co);

// The lines of an option file. Their keywords are padded to one width.
class OptionFile {
 public:
  OptionFile(const Co& co, std::size_t width, const char* option = nullptr)
      : conversion_(conversion_of(co)), width_(width) {
    add("OPTION", option ? option : conversion_.option);
  }

  void add(std::string keyword, std::string_view value) {
    keyword.resize(std::max(width_, keyword.size()), ' ');
    text_.append(keyword).append(value).push_back('\n');
  }
  void add(std::string keyword, std::span<const double> values) {
    std::string list;
    for (const double value : values) list += format_text(list.empty() ? "%f" : " %f", value + 0.0);
    add(std::move(keyword), list);
  }
  // DUNITS is for lengths beside the drawing, and for one that doesn't say its own unit.
  void add_units() {
    for (const char* keyword : {"UNITS", "DUNITS"}) add(keyword, cv()->inch ? "ENGLISH" : "METRIC");
  }
  void add_names(std::string_view scan_name, std::string_view drawing) {
    const bool has_path = default_part().empty();  // after FILE/PATHS
    add("PARTNAME", has_path ? current_part() : default_part());
    if (has_path) add("DIRECTORY ", default_part_path());
    add("SCANNAME", scan_name);
    text_.append(translator().name_keyword).append(width_ - 2, ' ').append(drawing).push_back('\n');
  }

  int run() const { return call_translator(translator(), text_, conversion_.also_success); }
  std::string warnings() const { return warnings_of(translator()); }
  std::string outlines() const { return warnings_of(translator(), "OUTLINES: "); }

  // What decides how a scan is made, wherever the part lies. A measured plane counts by its name,
  // for its values are others on each part; so a point stands beside the settings.
  std::string settings() const {
    constexpr std::string_view kOthers[] = {"PARTNAME", "DIRECTORY", "SCANNAME", "REFXYZ",
                                            "REFIJK"};
    std::string settings;
    for (const std::string_view line : split_lines(text_))
      if (std::ranges::none_of(kOthers, [&](auto word) { return line.starts_with(word); }) &&
          !is_place(line))
        settings.append(line).push_back('\n');
    return settings;
  }
  // Away from which the scan is probed; empty for a direction.
  std::string place() const {
    for (const std::string_view line : split_lines(text_))
      if (is_place(line)) return std::string(line.substr(width_));
    return {};
  }

 private:
  const TranslatorInfo& translator() const { return TRANSINFO[conversion_.format]; }
  bool is_place(std::string_view line) const {
    return conversion_.format != kIges && line.starts_with("DIRPT");
  }

  const Conversion& conversion_;
  std::size_t width_;
  std::string text_;
};
constexpr std::size_t kWide = 13, kNarrow = 9;

int choice(const Co& co, int slot) { return given(co, slot) ? co.ar[slot].u.i : 0; }

// The translators know names in capitals only; one that came out of a text variable may not be.
std::string file_name(const Co& co, int slot) { return upper(co.ar[slot].arg.view()); }

int find_input(Co& co, std::string& path) {
  const std::string name = file_name(co, 0);
  const int missing = f_FileExists(name, kCadFile, 0, path);
  if (const std::string other = path_in_any_case(path); missing == kErrFileMissing && other != path)
    set_explanation(missing, "Rename " + other.substr(other.rfind('/') + 1) + " to " + name +
                                 ": names are in capitals");
  return set_status(co, 0, missing);
}

int confirm_output(Co& co, const std::string& path) {
  if (!learning() || file_size(path) <= 0) return kOk;
  return set_status(co, 1,
                    the_operator().DoFileConfirm(kQuestionOverwrite, "", path) ? kErrRefused : kOk);
}

int name_output(Co& co, int kind, std::string& path) {
  return set_status(co, 1, f_MakeName(file_name(co, 1), kind, path));
}

// DXF/FROMSCAN, VDA/FROMSCAN, IGES/FROMSCAN
int N_36021(Co& co, int) {
  PrintCo(co);
  std::string scan, path;
  if (const int bad = find_scan(file_name(co, 0), scan)) return set_status(co, 0, bad);
  if (const int bad = name_output(co, kCadFile, path)) return bad;
  if (const int refused = confirm_output(co, path)) return refused;

  const bool iges = co.comm_opt_num == op::kIgesFromscan;
  if (iges && choice(co, 3) == 1)
    if (const int bad = the_contour_analysis().RunContourAnalysis(scan))
      return set_status(co, 0, bad);
  double angle_rad[1] = {0};
  if (iges && given(co, 5))
    if (const int bad = GetNewUnits(co, 5, kAngle, angle_rad)) return bad;

  OptionFile file(co, kWide, iges && choice(co, 4) == 1 ? "SCANTOLINE" : nullptr);
  file.add_names(scan, file_name(co, 1));
  file.add_units();
  file.add("DECRES", std::to_string(choice(co, 2)));
  if (iges) file.add("MAXANGLINE", angle_rad);
  return file.run();
}

int add_reference_plane(Co& co, int slot, OptionFile& file) {
  FeatureRec plane;
  if (const int bad = GetFeatData(co.ar[slot].arg, 0, kPlane, plane))
    return set_status(co, slot, bad);
  double point[3], normal[3];
  a_mach2part(plane.xyz, true, cv()->part_alignment, point);
  a_mach2part(plane.ijk, false, cv()->part_alignment, normal);
  for (double& coordinate : point) UserAxis(kLength, coordinate);
  file.add("REFFEAT", co.ar[slot].arg.view());
  file.add("REFXYZ", point);
  file.add("REFIJK", normal);
  return kOk;
}

int add_scan_settings(Co& co, OptionFile& file) {
  struct Numbers {
    const char* keyword;
    int slot;
    std::size_t count;
    bool wanted = true;
  };
  const bool iges_curves = co.comm_opt_num == op::kIgesCurvestoscan;
  const Numbers lines[] = {
      {"DIRPT", 6, 3},
      {"TOLERANCE", 9, 2},
      {"SCANDIAMETER", 11, 1},
      {"MINDISTANCE", 12, 1, iges_curves || co.comm_opt_num == op::kDxfCurvestoscan},
      {"EDGE", 15, 1, iges_curves}};
  file.add("DECRES", std::to_string(choice(co, 2)));
  file.add("OPENCLOSED", choice(co, 3) ? "CLOSED" : "OPEN");
  file.add("MANUALDCC", choice(co, 4) ? "DCC" : "MANUAL");
  if (const int bad = add_reference_plane(co, 5, file)) return bad;
  for (const Numbers& line : lines) {
    if (!line.wanted) continue;
    double room[3];
    const std::span values(room, line.count);
    if (const int bad = GetNewUnits(co, line.slot, kNoUnit, values)) return bad;
    file.add(line.keyword, values);
  }
  if (iges_curves) file.add("INTERRUPT", choice(co, 14) ? "YES" : "NO");
  return kOk;
}

bool is_near(const char* place, const char* other) {
  const double near = cv()->inch ? 1 / kMmPerInch : 1;
  Vec3 a, b;
  for (const auto& [text, point] : {std::pair(place, &a), std::pair(other, &b)})
    if (std::sscanf(text, "%lf %lf %lf", &point->v[0], &point->v[1], &point->v[2]) != 3)
      return false;
  return length(a - b) <= near;
}

// A scan says in a remark behind its first line what it was made from, and from which place.
bool has_origin(const std::string& scan_path, const std::string& origin, const std::string& place) {
  std::string text;
  if (read_file(scan_path, text) != kOk) return false;
  text.resize(std::min(text.size(), kLongestScanHead));
  const std::size_t at = text.find(origin);
  return at != text.npos &&
         (place.empty() || is_near(text.c_str() + at + origin.size(), place.c_str()));
}

// Made with these settings from the drawing as it was before. What was edited since would be lost.
bool may_make_anew(const std::string& scan_path, const std::string& origin) {
  constexpr int kHasChangedText = 1659, kMakeAnewText = 1664;
  const std::string drawing = origin.substr(0, origin.find(", ") + 2),
                    settings = origin.substr(origin.find(", settings "));
  const bool has_changed = has_origin(scan_path, drawing, "") &&
                           has_origin(scan_path, settings, "") &&
                           !has_origin(scan_path, origin, "");
  return !has_changed ||
         the_operator().MsgeConfirm("", GetTextPtr(kText20, kHasChangedText) + "\n" +
                                            scan_path.substr(scan_path.rfind('/') + 1) + "\n\n" +
                                            GetTextPtr(kText20, kMakeAnewText));
}

int add_origin(const std::string& scan_path, const std::string& origin) {
  std::string text;
  if (const int bad = read_file(scan_path, text)) return bad;
  return replace_file(scan_path, text.insert(text.find('\n') + 1, "! " + origin + '\n'));
}

int make_scan(const Co& co, const OptionFile& file) {
  if (const int bad = file.run()) return bad;
  if (const std::string left_out = file.warnings(); !left_out.empty())
    remark_on(co, kLeavesOutText, left_out);
  if (const std::string outlines = file.outlines(); !outlines.empty())
    remark_on(co, kOutlinesText, outlines);
  return kOk;
}

// POINTSTOSCAN and CURVESTOSCAN of all formats
int N_36023(Co& co, int) {
  PrintCo(co);
  std::string scan, drawing_path, path;
  if (const int bad = find_input(co, drawing_path)) return bad;
  if (const int found = ExpandScanName(kNominalName, file_name(co, 1), scan, path); found < 0)
    return set_status(co, 1, found);
  if (const int refused = confirm_output(co, path)) return refused;
  lprintf(kTraceScans, "DXFCRVTOSCAN: S2Cscan = %s; ScanFileName = %s\n", file_name(co, 1).c_str(),
          scan.c_str());

  OptionFile file(co, kWide);
  file.add_units();
  file.add_names(scan, file_name(co, 0));
  if (const int bad = add_scan_settings(co, file)) return bad;
  const std::string place = file.place();
  const std::string origin =
      made_from(drawing_path, file.settings()) + (place.empty() ? "" : ", from ");
  if (learning() || !has_origin(path, origin, place)) {  // else it may have been edited since
    if (!learning() && !may_make_anew(path, origin)) return set_status(co, 1, kErrRefused);
    if (const int bad = make_scan(co, file)) return bad;
    if (const int bad = add_origin(path, origin + place)) return bad;
  }
  const bool analyse = (co.comm_opt_num == op::kIgesPointstoscan && choice(co, 12) == 1) ||
                       (co.comm_opt_num == op::kIgesCurvestoscan && choice(co, 13) == 1);
  return analyse ? the_contour_analysis().RunContourAnalysis(scan) : kOk;
}

// DXF/TOPLOT, VDA/TOPLOT
int N_36024(Co& co, int) {
  PrintCo(co);
  std::string path;
  if (const int bad = find_input(co, path)) return bad;
  if (const int bad = name_output(co, kPlotFile, path)) return bad;
  if (const int refused = confirm_output(co, path)) return refused;
  const bool adds = choice(co, 2) == 1;
  if (adds && !(given(co, 3) && given(co, 4))) {
    for (const int slot : {3, 4})
      if (!given(co, slot)) set_status(co, slot, kErrAutoArgumentEmpty);
    return kErrArgumentsNeeded;
  }
  double size[2];
  if (const int bad = GetNewUnits(co, 5, kNoUnit, size)) return bad;

  OptionFile file(co, kNarrow);
  file.add_units();
  file.add_names(file_name(co, 1), file_name(co, 0));
  if (given(co, 7)) file.add("REFFEAT", co.ar[7].arg.view());
  file.add("PLOTWH", size);
  if (given(co, 8)) file.add("FONTS", co.ar[8].arg.view().substr(1));  // without the word's F
  if (given(co, 9)) file.add("FGCOLOR", std::to_string(choice(co, 9)));
  if (const int bad = file.run()) return bad;
  return adds ? drawing_plot->PlotFileAdd(path, learning(), {co.ar[3].u.d, co.ar[4].u.d}) : kOk;
}

// The point files of a model may have been deleted, or damaged.
bool is_whole(const std::string& converted) {
  return file_size(converted) > 0 &&
         std::ranges::all_of(point_files_of_model(converted), [](const std::string& path) {
           return file_size(path) > 0 && check_point_file(path) == kOk;
         });
}

constexpr int kIgesLeavesOutText = 1658;

// TOMODEL and FROMMODEL of DXF and IGES
int N_36026(Co& co, int) {
  PrintCo(co);
  std::string input, output;
  if (const int bad = find_input(co, input)) return bad;
  if (const int bad = name_output(co, kCadFile, output)) return bad;
  const bool from_model =
      co.comm_opt_num == op::kDxfFrommodel || co.comm_opt_num == op::kIgesFrommodel;
  std::vector<std::string> point_files;
  if (from_model) point_files = point_files_of_model(input);
  if (std::ranges::count(point_files, output) > 0)
    return set_status(co, 1, refuse_point_file(output));
  const bool may_skip = (choice(co, 2) == 1) == learning();
  const bool has_new_points = std::ranges::any_of(point_files, [&](const std::string& points) {
    return file_time_ns(points) >= file_time_ns(output);
  });
  if (may_skip && is_whole(output) && !has_new_points && is_up_to_date(output, input)) return kOk;
  for (const std::string& points : point_files)
    if (file_size(points) <= 0) return set_status(co, 0, error_about(kErrFileMissing, points));
  if (const int refused = from_model ? confirm_output(co, output) : kOk) return refused;

  OptionFile file(co, kNarrow);
  file.add_names(file_name(co, from_model ? 0 : 1), file_name(co, from_model ? 1 : 0));
  if (from_model) file.add_units();  // of a model that doesn't say its own
  if (const int bad = file.run()) return bad;
  if (const std::string left_out = from_model ? "" : file.warnings(); !left_out.empty())
    remark_on(co, co.comm_opt_num == op::kIgesTomodel ? kIgesLeavesOutText : kLeavesOutText,
              left_out);
  return kOk;
}

// DXF/PICK
int N_36025(Co& co, int) {
  PrintCo(co);
  return pick_plot_features(co, *drawing_plot);
}

constexpr Conversion kConversions[] = {
    {op::kDxfFromscan, N_36021, kDxf, "SCANTODXF"},
    {op::kVdaFromscan, N_36021, kVda, "SCANTOPOINT"},
    {op::kIgesFromscan, N_36021, kIges, "SCANTOPOINT"},
    {op::kDxfPointstoscan, N_36023, kDxf, "DXFPOINTSTOSCAN"},
    {op::kDxfCurvestoscan, N_36023, kDxf, "DXFCURVESTOSCAN"},
    {op::kVdaPointstoscan, N_36023, kVda, "POINTSTOSCAN"},
    {op::kIgesPointstoscan, N_36023, kIges, "POINTSTOSCAN"},
    {op::kIgesCurvestoscan, N_36023, kIges, "CURVESTOSCAN"},
    {op::kDxfToplot, N_36024, kDxf, "DXFTOPLOT", AlsoSuccess::kZero},
    {op::kVdaToplot, N_36024, kVda, "TOPLOT", AlsoSuccess::kZero},
    {op::kDxfTomodel, N_36026, kDxf, "DXFTOLLF", AlsoSuccess::kZeroOrSilence},
    {op::kDxfFrommodel, N_36026, kDxf, "LLFTODXF", AlsoSuccess::kZero},
    {op::kIgesTomodel, N_36026, kIges, "IGESTOLLF", AlsoSuccess::kZero},
    {op::kIgesFrommodel, N_36026, kIges, "LLFTOIGES", AlsoSuccess::kZero}};

const Conversion& conversion_of(const Co& co) {
  return *std::ranges::find(kConversions, co.comm_opt_num, &Conversion::code);
}

}  // namespace

void register_translate_commands(DrawingPlot& plot) {
  drawing_plot = &plot;
  std::vector<HandlerRow> rows = {{op::kDxfPick, N_36025}};
  for (const Conversion& conversion : kConversions)
    rows.push_back({conversion.code, conversion.handler});
  add_handlers(rows);
}

}  // namespace qt7
