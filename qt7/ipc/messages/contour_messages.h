// What passes between the measuring program and the contour analysis program: two messages through
// the server, and the record in the file that they name.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/fixed_text.h"

namespace qt7::contour {

enum Code : int32_t {
  kStartAnalysis = 27,
  kStopAnalysis = 28,
  kAnalysisUp = 29,
  kAnalysisEnded = 30,
  kRequest = 31,
  kResult = 32,
};

struct Exchange {  // of kRequest and kResult
  int32_t command = 0;
  int32_t error_number = 0;
  FixedText<24> message_file, drop_file;
};
static_assert(sizeof(Exchange) == 56);

enum Kind : int32_t {
  kSettingsOnly = 0,
  kNumeric = 11,
  kGraphic = 12,
  kNumericComparison = 21,
  kGraphicComparison = 22,
  kResultFeature = 41,
  kTransformation = 42,
  kMirror = 43,
  kAxisExchange = 44,
  kScale = 45,
  kOffset = 46,
  kSort = 47,
  kReverse = 48,
  kMean = 49,
};

inline constexpr int kUnset = -9999;  // a value that no command has given yet

using ScanName = FixedText<16>;

// Request and reply.
struct Record {
  int32_t kind = kSettingsOnly, kind2 = 0;
  int32_t first_point = kUnset, last_point = kUnset;
  int32_t xform_int = kUnset;
  char unused1[60] = {};
  FixedText<16> part_name;
  ScanName input_name, nominal_name, actual_name, result_name, output_name;
  char unused2[384] = {};
  double cart_incr[3] = {};
  double range[6] = {};  // a pair for each axis
  double setup_value = 0;
  double gcomp_b = 1;
  double fit_values[3] = {kUnset, kUnset, kUnset};
  double angle_pair[2] = {45, 45};
  double polar_incr = 45;
  char unused3[16] = {};
  double gcomp_a = 100;
  double xform_a[3] = {kUnset, kUnset, kUnset};
  double xform_b[3] = {kUnset, kUnset, kUnset};
  double xform_c[3] = {kUnset, kUnset, kUnset};  // degrees
  double xform_d[3] = {kUnset, kUnset, kUnset};
  double mirror_normal[3] = {0, 0, 1};
  double mirror_point[3] = {};
  double xform_e[3] = {kUnset, kUnset, kUnset};
  double xform_f = 0;
  char unused4[64] = {};
  int32_t opt[50] = {};
  FixedText<21> version = {"5.020000"};
  FixedText<21> head_text[4] = {{" "}, {" "}, {" "}, {" "}};
  FixedText<80> term_type = {"ansi"};
  FixedText<80> printer_dev = {"/dev/M_PRINTER"};
  FixedText<80> draft_printer = {"DRAFTLP /dev/M_PRINTER"};
  FixedText<80> laser_printer = {"LASERLP /dev/M_PLOTTER"};
  FixedText<80> pen_plotter = {"PLOTTER /dev/M_PENPLOTTER"};
  FixedText<80> part_dir = {"/u/qt7/part"};
  char unused5[3] = {};
  int32_t language = 0, inch = 0, decimals = 0, page_lines = 0;
  int32_t out_flags[8] = {2, 2, 2, 2, 2, 2, 2, 2};
  int32_t unused6 = 0;
  double tolerance = 0, neg_tolerance = 0;
  int32_t value100 = 100, unused7 = 0, value2 = 2, unused8 = 0;
  int32_t tractor_single = 0;
  int32_t rotated = 0;  // of a reply: the page was turned
  double page_w = 0, page_h = 0;
  double area_x = 0, area_y = 0, area_w = 0, area_h = 0;
  double result_point[3] = {};  // of a reply, in part coordinates
  double result_angle = 0;
  char unused9[48] = {};
};
static_assert(sizeof(Record) == 1968 && offsetof(Record, part_name) == 80 &&
              offsetof(Record, output_name) == 160 && offsetof(Record, cart_incr) == 560 &&
              offsetof(Record, polar_incr) == 688 && offsetof(Record, gcomp_a) == 712 &&
              offsetof(Record, xform_f) == 888 && offsetof(Record, opt) == 960 &&
              offsetof(Record, version) == 1160 && offsetof(Record, term_type) == 1265 &&
              offsetof(Record, language) == 1748 && offsetof(Record, tolerance) == 1800 &&
              offsetof(Record, value2) == 1824 && offsetof(Record, tractor_single) == 1832 &&
              offsetof(Record, page_w) == 1840 && offsetof(Record, result_point) == 1888);

}  // namespace qt7::contour
