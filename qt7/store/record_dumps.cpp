#include "qt7/store/record_dumps.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <string>

#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/store/features/cad_records.h"

namespace qt7 {
namespace {

std::string three(const char* name, const double (&values)[3]) {
  return format_text("  %s = %lf %lf %lf\n", name, values[0], values[1], values[2]);
}

std::string calendar_text(int32_t seconds) {
  const time_t time = static_cast<uint32_t>(seconds);
  char text[32] = "\n";
  return ctime_r(&time, text) ? text : "\n";
}

std::string measured_values(const FeatureRec& feature) {
  return three("xyz", feature.xyz) + three("ijk", feature.ijk) + three("scn", feature.scn) +
         format_text("  form = %lf dmin = %lf dmax = %lf dmean = %lf\n", feature.form, feature.dmin,
                     feature.dmax, feature.dmean) +
         format_text("  sdev = %lf minpt = %d maxpt = %d pts = %d\n", feature.sdev, feature.minpt,
                     feature.maxpt, feature.pts) +
         format_text("  system = %d probecomp = %d\n", feature.system, feature.probecomp) +
         format_text("  refplane = %s\n", feature.refplane.str().c_str());
}

// A text variable keeps its text where others have their position.
std::string text_value(const FeatureRec& feature) {
  const char* text = reinterpret_cast<const char*>(&feature) + offsetof(FeatureRec, xyz);
  return std::string(text, strnlen(text, 100));
}

std::string cad_table_values(const CadTableRec& entry) {
  std::string text;
  if (entry.id == kCadLayerTable)
    text = format_text(" Plot Table Name: %s   Displayed = %s\n", entry.name.str().c_str(),
                       entry.layer.display ? "YES" : "NO");
  return text + format_text(" Trans = <%s>\n", entry.comment.str().c_str());
}

std::string cad_feature_values(const CadFeatureRec& record) {
  std::string text = format_text(
      " Plot Feature Name: %s\n Any = %s;  Layer = %s;  Block = %s;  View = %s;  Displayed: %s\n"
      " Color = %3d  CMD =",
      record.name.str().c_str(), record.table.str().c_str(), record.layer.str().c_str(),
      record.block.str().c_str(), record.view.str().c_str(), record.display ? "YES" : "NO",
      record.colour);
  for (int i = 0; i < 4; ++i) {
    const CadShape::Block& block = record.shape.block[i];
    const int16_t kind = record.shape.sw[i];
    if (kind == CadShape::kPoint || kind == CadShape::kDirection)
      text += format_text(" %s[%d] = %lf %lf %lf\n", kind == CadShape::kPoint ? "XYZ" : "IJK", i,
                          block.xyz[0], block.xyz[1], block.xyz[2]);
    if (kind == CadShape::kReference)
      text += format_text(" Ref[i] = %s\n", block.name.str().c_str());
  }
  return text;
}

void dump_feature(uint32_t mask, const char* label, const void* record, intptr_t) {
  const auto& feature = *static_cast<const FeatureRec*>(record);
  std::string text = format_text("\n%s : CTELEMENT - Feature Name: %s\n  ID: %d\n", label,
                                 feature.name.str().c_str(), feature.id);
  if (feature.id & kTextVariable)
    text += format_text("  str = %s\n", text_value(feature).c_str());
  else if (feature.id & kNumericVariable)
    text += format_text("  assign = %lf\n", feature.scn[0]);
  else if (feature.id & kCadTable)
    text += cad_table_values(as_cad_table(feature));
  else if (feature.id & kCadFeature)
    text += cad_feature_values(as_cad_feature(feature));
  else
    text += measured_values(feature);
  text += format_text("  FeatOffset = %d   CommAddr = %d\n", feature.FeatOffset, feature.CommAddr);
  text += format_text("  time = %u  %s", static_cast<uint32_t>(feature.time),
                      calendar_text(feature.time).c_str());
  lprintf(mask, "%s", text.c_str());
}

std::string axis_rows(const AxisTable& table) {
  constexpr char letters[] = "XYZUVLMNIJKRDAFST ";
  std::string text;
  for (int i = 0; i < 18; ++i)
    text += format_text(" %c: %12.5lf %12.5lf %12.5lf\n", letters[i], table.values[0][i],
                        table.values[1][i], table.values[2][i]);
  return text;
}

void dump_tolerance(uint32_t mask, const char* label, const void* record, intptr_t) {
  const auto& table = *static_cast<const AxisTable*>(record);
  lprintf(mask, "\n%s : TOLERANCE - stdplane = %d\n%s", label, table.stdplane,
          axis_rows(table).c_str());
}

void dump_results(uint32_t mask, const char* label, const void* record, intptr_t) {
  const auto& table = *static_cast<const AxisTable*>(record);
  lprintf(mask, "\n%s : TOLRESULTS - bonus = %12.5lf\n%s", label, table.bonus,
          axis_rows(table).c_str());
}

void dump_reference(uint32_t mask, const char* label, const void* record, intptr_t) {
  const auto& reference = *static_cast<const CommandReference*>(record);
  const Co& co = *reference.record;
  lprintf(mask, "\n%s : Command - Lineno = %d; ByteOffset = %lld\n   %s%s%s %s\n", label,
          reference.line, static_cast<long long>(reference.byte_offset), co.Label.str().c_str(),
          co.Label.empty() ? "" : " ", co.Command.str().c_str(), co.Option.str().c_str());
}

void dump_checked(uint32_t mask, const char* label, const void* record, intptr_t result) {
  const Co& co = *static_cast<const Co*>(record);
  std::string text = format_text("\n%s : (%s %s) act = %d req = %d RetVal = %d\n", label,
                                 co.Command.str().c_str(), co.Option.str().c_str(), co.num_args_act,
                                 co.num_args_req, static_cast<int>(result));
  for (int i = 0; i < std::min(co.num_args_req, kMaxArguments); ++i)
    if (co.ar[i].ArgError != 0)
      text += format_text("  %2d) %s %s\n", i, co.ar[i].arg.str().c_str(),
                          GetError(co.ar[i].ArgError).c_str());
  lprintf(mask, "%s", text.c_str());
}

}  // namespace

void register_record_dumps() {
  set_record_dump(kDumpFeature, dump_feature);
  set_record_dump(kDumpTolerance, dump_tolerance);
  set_record_dump(kDumpToleranceResults, dump_results);
  set_record_dump(kDumpCommandReference, dump_reference);
  set_record_dump(kDumpCheckedCommand, dump_checked);
}

}  // namespace qt7
