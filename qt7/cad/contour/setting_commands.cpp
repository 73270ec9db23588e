// The contour commands that only set something for later requests.
#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <utility>

#include "qt7/cad/contour/arguments.h"
#include "qt7/cad/contour/handlers.h"
#include "qt7/cad/contour/settings.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"

namespace qt7::contour {
namespace {

// CONTOUR/SETUP
int N_13401(Co& co) {
  static constexpr WordChoice kWords[] = {{0, 4, {4, 2}},  {0, 5, {3, 2}},  {1, 6, {1, 2}},
                                          {2, 20, {1, 2}}, {3, 10, {1, 2}}, {6, 42, {2, 1}}};
  constexpr Comparison kComparisons[] = {kFromActual, kFromNominal, kNoExtrapolation};
  constexpr double kSmallestDistance = 0.01;
  State& s = state();
  take_choices(co, kWords);
  if (const int from = choice(co, 4); from >= 0 && from < std::ssize(kComparisons)) {
    s.ca.nom_act = kComparisons[from];
    if (s.ca.nom_act == kNoExtrapolation)
      std::printf("N_13401: switch Co->ar[4].u.lo, nom-act-noextrap\n");
  }
  if (given(co, 5)) s.ca.comp_on = choice(co, 5) == 0;
  if (given(co, 7)) {
    const bool counts = co.ar[7].u.d >= kSmallestDistance;
    s.com_mat.opt[kDistanceWord] = counts ? 2 : 1;
    s.com_mat.setup_value = counts ? co.ar[7].u.d : 0;
  }
  return kOk;
}

// CONTOUR/RANGE
int N_13402(Co& co) {
  Record& record = state().com_mat;
  if (choice(co, 0) == 0) record.opt[kPointsWord] = 1;
  if (choice(co, 0) != 1) return kOk;
  const double earlier[] = {double(record.first_point), double(record.last_point)};
  if (const int error = check_values(co, 1, earlier)) return error;
  record.opt[kPointsWord] = 2;
  if (given(co, 1)) record.first_point = co.ar[1].u.i;
  if (given(co, 2))
    record.last_point = static_cast<int32_t>(
        std::min<int64_t>(int64_t{record.first_point} + co.ar[2].u.i - 1, INT32_MAX));
  return kOk;
}

int switch_with_values(Co& co, int choice_for_on, bool& on, std::span<double> values) {
  const bool wanted = choice(co, 0) == choice_for_on;
  if (wanted)
    if (const int error = take_values(co, 1, values)) return error;
  on = wanted;
  return kOk;
}

// CONTOUR/AREA
int N_13403(Co& co) { return switch_with_values(co, 1, state().ca.area_on, state().ca.area); }

// CONTOUR/LIMITS
int N_13404(Co& co) { return switch_with_values(co, 0, state().ca.range_on, state().ca.range); }

// CONTOUR/GRID
int N_13417(Co& co) {
  LocalSettings wanted = state().ca;
  if (given(co, 0)) wanted.grid = choice(co, 0);
  if (given(co, 1)) wanted.overlay = kCartesian + choice(co, 1);
  const auto take = [&](Grid type, int slot, std::span<double> increments) {
    return wanted.grid == type || wanted.overlay == type ? take_values(co, slot, increments) : kOk;
  };
  const int cartesian = take(kCartesian, 2, wanted.cart),
            polar = take(kPolar, 4, wanted.polar_incr);
  if (cartesian || polar) return cartesian ? cartesian : polar;
  state().ca = wanted;
  return kOk;
}

// CONTOUR/OUTPUT
int N_13419(Co& co) {
  constexpr int kWordOfSlot[] = {0, 1, 2, 3, 6, 7, 4, 5};
  for (int slot = 0; slot < std::ssize(kWordOfSlot); ++slot)
    if (given(co, slot)) state().com_mat.out_flags[kWordOfSlot[slot]] = co.ar[slot].u.i;
  return kOk;
}

// The value in a line "label: value".
std::string_view StripStuff(std::string_view line) {
  constexpr std::size_t kLongestValue = 18;
  const auto end = std::ranges::find_if(line, [](unsigned char c) { return c < ' ' || c == 127; });
  line = line.substr(0, end - line.begin());
  const std::size_t colon = line.find(':');
  if (colon == line.npos) return " ";
  return line.substr(std::min(colon + 2, line.size()), kLongestValue);
}

// The header screen writes to a device, so the file of the statistics is borrowed for it. What that
// holds already stays.
int ask_for_header(const std::string& template_path, std::string& header) {
  FILE* file = std::tmpfile();
  if (!file) {
    std::perror("N_13420() - 1");
    return kErrOpen;
  }
  const int last_device = files().LastWriteFD;
  Device& device = files().FD[kStatisticsFile];
  const Device before = device;
  device.fd = file;
  device.PageLength = 0;  // no page header before its lines
  const int result = the_run_display().UpdateHeader(template_path, kStatisticsFile);
  device = before;
  files().LastWriteFD = last_device;

  const bool readable = std::fseek(file, 0, SEEK_SET) == 0;
  if (!readable) std::perror("N_13420() - 2");
  for (int c; readable && (c = std::fgetc(file)) != EOF;) header += static_cast<char>(c);
  std::fclose(file);
  return result == kOk && !readable ? kErrOpen : result;
}

// CONTOUR/HEADER
int N_13420(Co& co) {
  constexpr int kDeclined = 1;
  std::string path, header;
  if (const int error = f_FileExists(co.ar[0].arg, kTemplateFile, 0, path))
    return set_status(co, 0, error);
  if (const int result = ask_for_header(path, header)) return result == kDeclined ? kOk : result;
  const std::vector<std::string_view> lines = split_lines(header);
  auto& texts = state().com_mat.head_text;
  for (std::size_t i = 0; i < std::min(lines.size(), std::size(texts)); ++i)
    texts[i] = StripStuff(lines[i]);
  return kOk;
}

template <int (*set)(Co&)>
int setting_command(Co& co, int) {
  state().com_mat.kind = kSettingsOnly;
  const int result = set(co);
  PrintCo(co);
  return result;
}

}  // namespace

void register_setting_commands() {
  static constexpr HandlerRow kRows[] = {
      {op::kContourSetup, setting_command<N_13401>}, {op::kContourRange, setting_command<N_13402>},
      {op::kContourArea, setting_command<N_13403>},  {op::kContourLimits, setting_command<N_13404>},
      {op::kContourGrid, setting_command<N_13417>},  {op::kContourOutput, setting_command<N_13419>},
      {op::kContourHeader, setting_command<N_13420>}};
  add_handlers(kRows);
}

}  // namespace qt7::contour
