#include "xeq/record_dump.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <string>
#include <type_traits>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/features/cad_records.h"
#include "qt7/store/features/feature_files.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

constexpr const char* kJumpFile = "/u/tmp/QT7_1J2L";

double degrees(double radians) { return radians / CCDEGTORAD; }
double inches(double millimetres) { return millimetres / kMmPerInch; }

// A field of a record at its offset; what a shorter record lacks reads as zero.
struct Fields {
  std::span<const char> bytes;

  template <typename T>
  T at(std::size_t offset) const {
    T value = {};
    if (offset + sizeof value <= bytes.size()) std::memcpy(&value, &bytes[offset], sizeof value);
    return value;
  }
  std::string text(std::size_t offset, std::size_t room) const {
    if (offset >= bytes.size()) return "";
    room = std::min(room, bytes.size() - offset);
    return std::string(&bytes[offset], strnlen(&bytes[offset], room));
  }
  Fields part(std::size_t offset, std::size_t size) const {
    offset = std::min(offset, bytes.size());
    return {bytes.subspan(offset, std::min(size, bytes.size() - offset))};
  }
};

std::string calendar(int32_t seconds) {
  const time_t time = static_cast<uint32_t>(seconds);
  char text[32];
  return ctime_r(&time, text);
}

void three(const char* label, const double* v, double divisor = 1) {
  std::printf("%s%f %f %f\n", label, v[0] / divisor, v[1] / divisor, v[2] / divisor);
}

void both_units(const char* millimetres, const char* inches_label, const double* v) {
  three(millimetres, v);
  three(inches_label, v, kMmPerInch);
}

// Sizes and an angle.
void sizes_and_angle(const double* scn) {
  std::printf(" Mscn  = %f %f %f(deg)\n", scn[0], scn[1], degrees(scn[2]));
  std::printf(" Escn  = %f %f %f(rad)\n", inches(scn[0]), inches(scn[1]), scn[2]);
}

void matrix(const char* label, const double* m) {
  three(label, m);
  three("          ", m + 3);
  three("          ", m + 6);
}

void DumpRecHead(const Fields& record) {
  std::printf("\nName = %s : ByteLocation = %d : TimeCreated = %s\n", record.text(0, 28).c_str(),
              record.at<int32_t>(28), calendar(record.at<int32_t>(32)).c_str());
}

void dump_alignment(const Fields& record) {
  DumpRecHead(record);
  const auto alignment = record.at<AlignRec>(40);
  both_units(" Morigin = ", " Eorigin = ", alignment.origin);
  matrix(" matrix = ", alignment.matrix[0]);
}

void dump_tip(int kind, const Fields& record) {
  constexpr int kLevels = 3, kPoints = 8;
  DumpRecHead(record);
  const auto tip = [&] {
    TipRecord whole;
    std::memset(static_cast<void*>(&whole), 0, sizeof whole);
    std::memcpy(static_cast<void*>(&whole), record.bytes.data(),
                std::min(sizeof whole, record.bytes.size()));
    return whole;
  }();
  both_units(" Mxyz   = ", " Exyz   = ", tip.xyz);
  three("  shaft = ", tip.shaftvec);
  std::printf("  wrist = %f %f\n", tip.wrist[0], tip.wrist[1]);
  std::printf("  prbdia(M & E) = %f %f\n", tip.prbdia, inches(tip.prbdia));
  std::printf("  npmult= %f\n", tip.vcpole);
  matrix("  spmat = ", tip.spmat[0]);
  std::printf(">> adjustit (%d LEVELS for each of the %d POINTS)\n", kLevels, kPoints);
  for (int point = 0; point < kPoints; ++point) {
    std::printf("Points %d:", point);
    for (int level = 0; level < kLevels; ++level) std::printf("   %f", tip.vctable[level][point]);
    std::printf("\n");
  }
  if (kind == 26) return;
  both_units(" MRamxyz= ", " ERamxyz= ", tip.ram);
  three("  ijk   = ", tip.qualdir);
  std::printf(" Mform= %.3f dmin = %.3f dmax = %.3f dmean = %.3f sdev = %.3f\n", tip.formerr,
              tip.mindev, tip.maxdev, tip.meandev, tip.stddev);
  std::printf(" Eform= %.4f dmin = %.4f dmax = %.4f dmean = %.4f sdev = %.4f\n",
              inches(tip.formerr), inches(tip.mindev), inches(tip.maxdev), inches(tip.meandev),
              inches(tip.stddev));
  std::printf(" minpt = %d maxpt = %d pts = %d\n", tip.minidx, tip.maxidx, tip.npts);
  if ((kind == 2 || kind == 25) && tip.qualrefdia != 0)
    std::printf(" Mrefsphdiam = %f   Erefsphdiam = %f\n", tip.qualrefdia, inches(tip.qualrefdia));
}

void dump_point(int number, const SetPoint& hit, bool older) {
  std::printf("\nPoint %d : tipaddr = %d", number, hit.tip_address);
  if (!older) std::printf("; whichdiam = %s", hit.diameter_selector == 1 ? "SHAFT" : "BALL");
  std::printf("\n Mxyzw = %f %f %f %f\n", hit.xyz[0], hit.xyz[1], hit.xyz[2], hit.table_angle);
  std::printf(" Exyzw = %f %f %f %f\n", inches(hit.xyz[0]), inches(hit.xyz[1]), inches(hit.xyz[2]),
              hit.table_angle);
  three("  ijk  = ", hit.ijk);
  if (!older)
    std::printf("! MEASURE/; %.15f, %.15f, %.15f, %.15f, %.15f, %.15f\n", hit.xyz[0], hit.xyz[1],
                hit.xyz[2], hit.ijk[0], hit.ijk[1], hit.ijk[2]);
}

void time_stamp(const char* label, int32_t time) {
  std::printf("%s%d  %s", label, time, calendar(time).c_str());
}

void form_lines(double form, double dmin, double dmax, double dmean, double sdev) {
  std::printf(" Mform = %.3f dmin = %.3f dmax = %.3f dmean = %.3f sdev = %.3f\n", form, dmin, dmax,
              dmean, sdev);
  std::printf(" Eform = %.4f dmin = %.4f dmax = %.4f dmean = %.4f sdev = %.4f\n", inches(form),
              inches(dmin), inches(dmax), inches(dmean), inches(sdev));
}

void DumpFeature2(const char* suffix, const Fields& record) {
  const auto id = record.at<int32_t>(28);
  std::printf("\nFeature Name%s: %s\n  ID: %d\n", suffix, record.text(0, 25).c_str(), id);
  if (id & kCadTable) {
    std::printf("  String: %s\n", record.text(32, 100).c_str());
  } else {
    FeatureRec feature;
    MapFeatureToCurrentVersion(2, record.bytes.data(), feature);
    both_units(" Mxyz = ", " Exyz = ", feature.xyz);
    three("  ijk = ", feature.ijk);
    const double* scn = feature.scn;
    std::printf(" Mscn = %f %f %f(deg)\n", scn[0], scn[1], degrees(scn[2]));
    std::printf(" Escn = %f %f %f(rad)\n", inches(scn[0]), inches(scn[1]), scn[2]);
    std::printf(" Mdmin = %.3f dmax = %.3f dmean = %.3f sdev = %.3f\n", feature.dmin, feature.dmax,
                feature.dmean, feature.sdev);
    std::printf(" Edmin = %.4f dmax = %.4f dmean = %.4f sdev = %.4f\n", inches(feature.dmin),
                inches(feature.dmax), inches(feature.dmean), inches(feature.sdev));
  }
  time_stamp("  tstamp = ", record.at<int32_t>(136));
}

double vector_tolerance(const FeatureRec& feature) {
  double value;
  std::memcpy(&value, &feature.word208, sizeof value);
  return value;
}

void measured_lines(const FeatureRec& f) {
  both_units(" Mxyz  = ", " Exyz  = ", f.xyz);
  three("  ijk  = ", f.ijk);
  sizes_and_angle(f.scn);
  form_lines(f.form, f.dmin, f.dmax, f.dmean, f.sdev);
  std::printf(" minpt = %d maxpt = %d pts = %d\n", f.minpt, f.maxpt, f.pts);
  std::printf(" msystem = %s Probecomp = %s\n", f.system ? "D3" : "D2", f.probecomp ? "YES" : "NO");
  std::printf(" Mvecttol = %f    Evecttol = %f\n", vector_tolerance(f),
              inches(vector_tolerance(f)));
}

// Versions 3 and 4.
void DumpFeature3(const char* suffix, int version, const Fields& record) {
  FeatureRec feature;
  MapFeatureToCurrentVersion(version, record.bytes.data(), feature);
  const char* name = feature.name.c_str();
  if (feature.id & (kTextVariable | kCadTable)) {
    std::printf("\nFeature Name%s: %s\n  ID: %d\n", suffix, name, feature.id);
    std::printf("  String: %s\n", record.text(32, 100).c_str());
  } else {
    std::printf("\nFeature Name%s: %s\n  ID: %6d  RefPlane: %s\n", suffix, name, feature.id,
                feature.refplane.str().c_str());
    measured_lines(feature);
  }
  time_stamp(" tstamp = ", feature.time);
}

std::string line_type(int32_t type) {
  constexpr const char* kWords[] = {"SOLID", "DOTTED", "DASHED"};
  return type >= 0 && type < std::ssize(kWords) ? kWords[type] : std::to_string(type);
}

constexpr const char* kShown[] = {"HIDDEN", "CAD", "MEASURED", "ALL"};

void dump_cad_table(const CadTableRec& entry) {
  std::printf(" Trans = <%s>\n", entry.comment.str().c_str());
  const std::string line = entry.layer.line_table.str(), text = entry.layer.text_table.str();
  switch (entry.id) {
    case kCadLineTable:
      std::printf(" Type = %s  Width = %2d  Symbol = %d  Scaling = %s  Size = %f\n",
                  line_type(entry.line.type).c_str(), entry.line.width, entry.line.symbol,
                  entry.line.scales ? "YES" : "NO", entry.line.size);
      break;
    case kCadTextTable:
      std::printf(" XLFD = %s\n", entry.font.str().c_str());
      break;
    case kCadDimensionTable:
    case kCadFrameTable:
      std::printf(" Line = %s;  Text = %s;\n", line.c_str(), text.c_str());
      break;
    case kCadLayerTable:
      std::printf(" Line = %s;  Text = %s;  Color = %3d;  Displayed = %s\n", line.c_str(),
                  text.c_str(), entry.layer.colour, kShown[entry.layer.display & 3]);
      break;
    case kCadBlockTable:
      std::printf(" Layer = %s;  Basept = %f %f %f\n", entry.block.layer.str().c_str(),
                  entry.block.base[0], entry.block.base[1], entry.block.base[2]);
      break;
    default:
      break;
  }
}

// What a CAD command keeps beside its defining items: label and field of each value.
struct CadCommand {
  int32_t code;
  const char* format;  // gets the values below
  double CadShape::*values[4];
  bool filled;  // Fill and Method follow
  bool items;   // the defining items follow
};
constexpr auto kD1 = &CadShape::D1, kD2 = &CadShape::D2, kSA = &CadShape::SA, kEA = &CadShape::EA;
constexpr CadCommand kCadCommands[] = {
    {op::kCadArcrp, " ARCRP\n Diam = %f  Ang = %f %f\n", {kD1, kSA, kEA}, false, true},
    {op::kCadArcv, " ARCV\n Diam = %f  Ang = %f %f\n", {kD1, kSA, kEA}, false, true},
    {op::kCadCone2f, " CONE2F\n Ang = %f %f\n", {kSA, kEA}, false, true},
    {op::kCadCone2pts,
     " CONE2PTS\n Diam = %f %f  Ang = %f %f\n",
     {kD1, kD2, kSA, kEA},
     false,
     true},
    {op::kCadConev, " CONEV\n Angle = %f  Ang = %f %f\n", {kD1, kSA, kEA}, false, true},
    {op::kCadCyl2f, " CYL2F\n Ang = %f %f\n", {kSA, kEA}, false, true},
    {op::kCadCyl2pts, " CYL2PTS\n Diam = %f  Ang = %f %f\n", {kD1, kSA, kEA}, false, true},
    {op::kCadCyldelta, " CYLDELTA\n Offset = %f  Ang = %f %f\n", {kD2, kSA, kEA}, false, true},
    {op::kCadCylv, " CYLV\n Diam = %f  Ang = %f %f\n", {kD1, kSA, kEA}, false, true},
    {op::kCadDimension, " DIM\n", {}, false, true},
    {op::kCadFrame, " FCB\n", {}, false, true},
    {op::kCadLine2pts, " LINE2PTS\n", {}, false, true},
    {op::kCadLinev, " LINEV\n", {}, false, true},
    {op::kCadLinerp, " LINEV\n", {}, false, true},
    {op::kCadPlane4pts, " PLANE4PTS\n", {}, false, true},
    {op::kCadPlanef, " PLANEF\n", {}, false, true},
    {op::kCadPlanev, " PLANEV\n", {}, false, true},
    {op::kCadPoint, " POINT\n", {}, false, true},
    {op::kCadPointv, " POINT\n", {}, false, true},
    {op::kCadSlot2f, " SLOT2F\n WL = %f %f\n", {kD1, kD2}, true, true},
    {op::kCadSlotrp, " SLOTRP\n WL = %f %f\n", {kD1, kD2}, true, true},
    {op::kCadSphere, " SPHERE\n Diam = %f  Ang = %f %f\n", {kD1, kSA, kEA}, false, true}};

void dump_defining_items(const CadShape& shape) {
  for (int i = 0; i < CadShape::kBlocks; ++i) {
    const auto [x, y, z] = shape.block[i].xyz;
    if (shape.sw[i] == CadShape::kPoint) std::printf(" XYZ[%d] = %f %f %f\n", i, x, y, z);
    if (shape.sw[i] == CadShape::kDirection) std::printf(" IJK[%d] = %f %f %f\n", i, x, y, z);
    if (shape.sw[i] == CadShape::kReference)
      std::printf(" Ref[%d] = %s\n", i, shape.block[i].name.str().c_str());
  }
}

void dump_text_position(const CadText& text) {
  std::printf(" XYZ = %f %f %f\n", text.position[0], text.position[1], text.position[2]);
}

void dump_cad_feature(const CadFeatureRec& record) {
  std::printf(" Any = %s;  Layer = %s;  Block = %s;  View = %s;\n", record.table.str().c_str(),
              record.layer.str().c_str(), record.block.str().c_str(), record.view.str().c_str());
  std::printf(" Color = %3d  Displayed = %s  CMD =", record.colour,
              record.display < kCadByLayer ? kShown[record.display] : "LAYER");
  const int32_t code = record.comm_opt_num;
  if (code == op::kCadPolyline) {
    std::printf(" POLYLINE\n Filename = %s\n", record.polyline.file.str().c_str());
  } else if (code == op::kCadText) {
    std::printf(" TEXT\n");
    dump_text_position(record.text);
    std::printf(" Text = <%s>\n", record.text.text.str().c_str());
  } else if (code == op::kCadnameFeature) {
    std::printf(" CADNAME\n");
    dump_text_position(record.text);
    std::printf(" Name = <%s>  IsDefault = %d\n", record.text.text.str().c_str(),
                record.text.placed_by_default);
  }
  const auto command = std::find_if(std::begin(kCadCommands), std::end(kCadCommands),
                                    [&](const CadCommand& c) { return c.code == code; });
  if (command == std::end(kCadCommands)) return;
  double v[4];
  for (int i = 0; i < 4; ++i) v[i] = command->values[i] ? record.shape.*command->values[i] : 0;
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"
  std::printf(command->format, v[0], v[1], v[2], v[3]);
#pragma GCC diagnostic pop
  if (command->filled)
    std::printf(" Fill = %2d  Method = %2d\n", record.shape.fill, record.shape.slot_method);
  if (command->items) dump_defining_items(record.shape);
}

void dump_value_record(const FeatureRec& f, const Fields& record) {
  const auto number = [&](const char* name, double value) {
    std::printf(" .%s = %f\n", name, value);
  };
  switch (f.id) {
    case kCadPickRecord:  // a position picked in the CAD view
      both_units(" Mxyz  = ", " Exyz  = ", f.xyz);
      std::printf(" .QT7SEL = %s   .CADSEL = %s\n", record.text(152, 25).c_str(),
                  record.text(96, 25).c_str());
      break;
    case kStatValuesRecord:  // names in 4 bytes each, then their values
      for (std::size_t i = 0; i < 29; ++i) {
        const std::string name = record.text(48 + 4 * i, 4);
        if (!name.empty()) number(name.c_str(), record.at<double>(168 + 8 * i));
      }
      break;
    case kStatExceptionRecord:
      std::printf(" .VAR = %s   .FB = %d (%s)\n", record.text(152, 25).c_str(),
                  static_cast<int>(std::clamp(f.scn[0], -1e9, 1e9)), f.name.c_str());
      break;
    case kNumericSortResult:
    case kTextSortResult:
      std::printf(" (items sorted-no extension) = %d\n", f.pts);
      break;
    case kNumericSortArray:
      number("R1", f.xyz[0]);
      number("R2", f.xyz[1]);
      number("R3", f.xyz[2]);
      break;
    case kTextSortArray:
      std::printf(" .R1 = %s\n", record.text(120, 25).c_str());
      break;
    default:
      break;
  }
}

void DumpFeature(const char* suffix, const Fields& record) {
  FeatureRec f;
  MapFeatureToCurrentVersion(6, record.bytes.data(), f);
  const char* name = f.name.c_str();
  const auto id = static_cast<unsigned>(f.id);
  if (f.id == kCadComment) {
    std::printf("\nFeature Name%s: %s\n  ID: %d 0x%x  TRANSLATOR COMMENT\n", suffix, name, f.id,
                id);
    std::printf(" <%s>\n", record.text(184, 100).c_str());
    return time_stamp("  tstamp = ", f.time);
  }
  const bool value_record = f.id >= kCadPickRecord && f.id <= kTextSortArray;
  const bool special = (f.id & (kTextVariable | kCadTable | kCadFeature)) || value_record;
  if (!special) {
    std::printf("\nFeature Name%s: %s\n  ID: %d 0x%x  RefPlane: %s\n", suffix, name, f.id, id,
                f.refplane.str().c_str());
    measured_lines(f);
    return time_stamp(" tstamp = ", f.time);
  }
  std::printf("\nFeature Name%s: %s\n  ID: %d 0x%x\n", suffix, name, f.id, id);
  if (f.id & kTextVariable)
    std::printf("  String: %s\n", record.text(48, 100).c_str());
  else if (f.id & kCadTable)
    dump_cad_table(as_cad_table(f));
  else if (f.id & kCadFeature)
    dump_cad_feature(as_cad_feature(f));
  else
    dump_value_record(f, record);
  time_stamp("  tstamp = ", f.time);
}

void dump_feature(int kind, const char* suffix, const Fields& record) {
  switch (kind) {
    case 17:
      return DumpFeature(suffix, record);
    case 24:
      return DumpFeature2(suffix, record);
    default:
      return DumpFeature3(suffix, kind == 37 ? 3 : 4, record);
  }
}

// Two features, the extreme points (not in the first version), the number of hits, 360 hits.
void dump_form_plot(int kind, const Fields& record) {
  const int feature_kind = kind == 19 ? 17 : kind == 23 ? 24 : kind == 41 ? 40 : 37;
  const std::size_t size = feature_kind == 17   ? 400
                           : feature_kind == 24 ? 152
                           : feature_kind == 37 ? 288
                                                : 616;
  dump_feature(feature_kind, " (part)", record.part(0, size));
  dump_feature(feature_kind, " (form)", record.part(size, size));
  std::size_t at = 2 * size;
  if (kind != 23) {
    std::printf(" Min??  =  %f %f %f\n", record.at<double>(at + 24), record.at<double>(at + 32),
                record.at<double>(at + 40));
    std::printf(" Max?? =  %f %f %f (METRIC)\n", record.at<double>(at), record.at<double>(at + 8),
                record.at<double>(at + 16));
    at += 48;
  }
  const int count = std::clamp<int>(record.at<int32_t>(at), 0, kMaxHits);
  std::printf("\nNumber of points = %d\n", count);
  const std::size_t first = at + 4;
  for (int i = 0; i < count; ++i)
    dump_point(i + 1, record.at<SetPoint>(first + sizeof(SetPoint) * static_cast<std::size_t>(i)),
               kind == 23 || kind == 30);
}

void dump_axis(const Fields& record, char axis) {
  const double v[] = {record.at<double>(32), record.at<double>(40), record.at<double>(48),
                      record.at<double>(56)};
  const auto row = [](const char* label, const double* n, double divisor) {
    std::printf("%s%f nom = %f up = %f low = %f\n", label, n[0] / divisor, n[1] / divisor,
                n[2] / divisor, n[3] / divisor);
  };
  if (std::strchr("DFLRSTUXYZ", axis)) {
    row(" Mmeas = ", v, 1);
    row(" Emeas = ", v, kMmPerInch);
  } else if (axis == 'P') {
    row(" Mdev  = ", v, 1);
    row(" Edev  = ", v, kMmPerInch);
  } else if (std::strchr("AMNV", axis)) {
    row(" DEGmeas = ", v, CCDEGTORAD);
  } else {
    row(" meas = ", v, 1);
  }
}

void dump_statistics(const Fields& record) {
  switch (record.at<int32_t>(0)) {
    case 0:
      std::printf("\nH: CurPart = %s; delete = %d\n", record.text(4, 16).c_str(),
                  record.at<int8_t>(20));
      break;
    case 1:
      std::printf("\nT: text = %s\n", record.text(4, 60).c_str());
      break;
    case 2: {
      const char axis = record.at<char>(30);
      std::printf("\nM: CurFeat = %s; units = %s; axis = %c\n", record.text(4, 25).c_str(),
                  record.at<int8_t>(29) ? "INCH" : "MM", axis ? axis : ' ');
      dump_axis(record, axis ? axis : ' ');
      break;
    }
    default:
      break;
  }
}

constexpr int kAlignments[] = {1, 3, 5}, kTips[] = {2, 25, 26, 28, 31, 39}, kHitKinds[] = {16, 29},
              kFeatures[] = {17, 24, 37, 40}, kFormPlots[] = {19, 23, 30, 38, 41};
constexpr int kStatistics = 21;

bool is_one_of(int kind, std::span<const int> kinds) {
  return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}

int points_dumped = 0;

}  // namespace

void dump_record(int kind, std::span<const char> bytes) {
  const Fields record{bytes};
  if (is_one_of(kind, kAlignments)) return dump_alignment(record);
  if (is_one_of(kind, kTips)) return dump_tip(kind, record);
  if (is_one_of(kind, kHitKinds))
    return dump_point(++points_dumped, record.at<SetPoint>(0), kind == 29);
  if (is_one_of(kind, kFeatures)) return dump_feature(kind, "", record);
  if (is_one_of(kind, kFormPlots)) return dump_form_plot(kind, record);
  if (kind == kStatistics) dump_statistics(record);
}

void DumpJ2L() {
  FILE* file = TKfopen("dumper", kJumpFile, "r");
  if (!file) {
    std::printf("Unable to read file Jump2Line file: %s\n", kJumpFile);
    return;
  }
  std::printf("File: %s\n\n", kJumpFile);
  std::printf("Line   Byte J Text\n");
  char record[216];
  for (int i = 0; std::fread(record, sizeof record, 1, file) == 1; ++i) {
    const Fields fields{record};
    std::string text = fields.text(9, 207);
    text.erase(text.find_last_not_of("\r\n") + 1);
    std::printf("%3d: %6lld %d %s\n", i, static_cast<long long>(fields.at<int64_t>(0)),
                fields.at<char>(8), text.c_str());
  }
  TKfclose("dumper", file);
}

void dosizes() {
  std::printf(
      "Dumping size of structures:\n"
      " PlotTableLine     %6d\n PlotTableText     %6d\n PlotTableDim      %6d\n"
      " PlotTableFCB      %6d\n PlotTableLayer    %6d\n PlotTableBlock    %6d\n"
      " PlotTableView     %6d\n ut.PlotFeatEntity %6d\n ut.PlotFeatText   %6d\n"
      " ut.PlotFeatPoly   %6d\n PlotFeature       %6d\n NomStruct         %6d\n",
      184, 228, 200, 200, 208, 200, 148, 216, 160, 105, 400, 320);
  std::printf(
      " CTELEMENT 4 3 2   %6d %6d %6d %6d\n AutoInfo          %6d\n FILEHEAD          %6d\n"
      " RECHEAD           %6d\n StatValuesInfo    %6d\n CTTIP 5 4 3 1     %6d %6d %6d %6d %6d\n"
      " CTALIGNRW         %6d\n CTPOINTDATA 3     %6d %6d\n",
      400, 616, 288, 152, 240, 12, 36, 400, 584, 584, 536, 536, 400, 144, 64, 64);
  std::printf(
      " FORMRAW05 4 3 2 1   %6d %6d %6d %6d %6d\n STAT_DATA         %6d\n SHM_MAIN          %6d\n"
      " RINGBUFFER        %6d %6d\n",
      23896, 24328, 23672, 23672, 23352, 64, 1552, 27632, 184);
}

}  // namespace qt7
