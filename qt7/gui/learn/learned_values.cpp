// Filling a learned command's arguments from what a screen has measured or chosen.
#include <algorithm>
#include <array>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/program.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/store/program/program_number.h"
#include "qt7/store/roles/measuring.h"

namespace qt7 {
namespace {

constexpr int kPositionText = 4321, kNumberRoom = 80;

std::string text_of(const LearnedValues& values, std::size_t i) {
  return i < values.texts.size() ? values.texts[i] : "";
}
double number_of(const LearnedValues& values, std::size_t i) {
  return i < values.numbers.size() ? values.numbers[i] : 0;
}

int put_texts(pcd& p, int first, const LearnedValues& values, std::size_t from, int count) {
  for (int i = 0; i < count; ++i)
    if (const int bad = varlate_put(p, first + i, text_of(values, from + i))) return bad;
  return kOk;
}

int put_numbers(pcd& p, int first, const LearnedValues& values, int count) {
  for (int i = 0; i < count; ++i)
    if (const int bad = varlate_fputTrail0s(p, first + i, number_of(values, i))) return bad;
  return kOk;
}

int put_exact_numbers(pcd& p, int first, const LearnedValues& values, int count, NumberText write) {
  std::string text;
  for (int i = 0; i < count; ++i) {
    if (const int bad = write(text, number_of(values, i), kNumberRoom)) return bad;
    if (const int bad = varlate_put(p, first + i, text)) return bad;
  }
  return kOk;
}

int put_text_block(pcd& p, const LearnedValues& values) {
  if (const int bad = put_texts(p, 0, values, 0, 1)) return bad;
  return buf_save_text(p, p.argtext, text_of(values, 1));
}

int put_measured_point(pcd& p, LearnedValues values) {
  values.numbers.resize(6);
  double* n = values.numbers.data();
  mp(3, "to_meas-MEASURE_: newpart[] = %f %f %f %f %f %f\n", n[0], n[1], n[2], n[3], n[4], n[5]);
  if (const int bad = the_measuring().AdjustMEASUREMDP(n)) return bad;
  return put_exact_numbers(p, 0, values, 6, touched_number);
}

}  // namespace

int fill_from_report(pcd& p, const LearnedValues& values) {
  switch (p.minor) {
    case op::kReportNominal:
      if (const int bad = varlate_put(p, 0, {&values.letter, 1})) return bad;
      return put_exact_numbers(p, 1, values, 3, judged_number);
    case op::kReportFormat:
      return put_texts(p, 0, values, 0, 3);
    case op::kReportFeature:
      set_slot_text(p, 0, text_of(values, 0));
      return put_texts(p, 1, values, 1, 3);
    case op::kReportStdPlane:
      return put_texts(p, 0, values, 0, 1);
    case op::kTextWrite:
      return put_text_block(p, values);
    default:
      mp(5, "Assertion Fail: file=%s, line=%d\n", "i_to", 122);
      the_program().main_exit(-1);
      return kErrBadRequest;
  }
}

int fill_from_result(pcd& p, const LearnedValues& values) {
  switch (p.minor) {
    case op::kReportStdPlane:
    case op::kRecallFeature:
    case op::kMacroIcon:
      return put_texts(p, 0, values, 0, 1);
    case op::kProgramPause:
      return varlate_put(p, 0,
                         format_text("%s %f, %f", GetSID(kPositionText).c_str(),
                                     number_of(values, 0), number_of(values, 1)));
    case op::kScanStart:
      set_slot_text(p, 0, text_of(values, 0));
      return kOk;
    case op::kTextWrite:
      return put_text_block(p, values);
    case op::kManualHits:
      return varlate_put(p, 0, "1");
    case op::kMeasure:
      return put_measured_point(p, values);
    case op::kMoveProbe:
    case op::kMoveRelative:
      return put_numbers(p, 0, values, 3);
    case op::kMoveWrist:
      return put_numbers(p, 0, values, 2);
    case op::kSetupPrehit:
      return put_texts(p, 0, values, 0, 3);
    default:
      return kOk;
  }
}

}  // namespace qt7
