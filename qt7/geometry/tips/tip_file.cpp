#include "qt7/geometry/tips/tip_file.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/tips/tip_machine.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/records.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/sheet_metal.h"

namespace qt7 {
namespace {

// What older versions of a tip's record have in common with the present one: its beginning.
struct TipLayout {
  int kind;
  std::size_t length;
};
constexpr int kFirstVersion = 25;
constexpr TipLayout kLayouts[] = {{kTipFile, sizeof(TipRecord)},
                                  {kFirstVersion, 400},
                                  {26, 400},
                                  {28, 504},
                                  {31, 520},
                                  {39, 560}};

int done(const char* operation, int result) {
  lprintf(trace::kTip, ">> %s: RetVal = %d\n", operation, result);
  return result;
}

int read_tips(std::string_view file, FileHead& head, std::vector<TipRecord>& tips) {
  const TipLayout* layout = std::begin(kLayouts);
  int result = f_ReadOpen(file, layout->kind, head);
  while (result == kErrFileVersion && ++layout != std::end(kLayouts))
    result = f_ReadOpen(file, layout->kind, head);
  if (result < 0) return result;
  char record[sizeof(TipRecord)];
  while (f_ReadNext(record) == kOk) {
    TipRecord tip = {};
    std::memcpy(static_cast<void*>(&tip), record, layout->length);
    if (layout->kind == kFirstVersion) tip.probetype = 1;
    // Older records were shorter, so all but the first stand elsewhere now.
    tip.rbyteoffset = static_cast<int32_t>(sizeof head + tips.size() * sizeof tip);
    tips.push_back(tip);
  }
  f_ReadClose();
  std::string path;
  if (const int bad = f_MakeName(file, layout->kind, path)) return bad;
  const int64_t whole = sizeof head + tips.size() * file_kind(layout->kind)->record_size;
  return file_size(path) == whole ? kOk : error_about(kErrRead, path);
}

int write_tips(std::string_view file, FileHead& head, const std::vector<TipRecord>& tips) {
  std::string path;
  if (const int bad = f_MakeName(file, kTipFile, path)) return bad;
  head.version = file_kind(kTipFile)->version;
  std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
  bytes.append(reinterpret_cast<const char*>(tips.data()), tips.size() * sizeof(TipRecord));
  return replace_file(path, bytes);
}

void remember_diameter() {
  the_argument_defaults().SaveArgDefD(cv()->tip.data.prbdia, kLength, kRememberedBallDiameter);
}

void keep_written(const FileHead& head, const TipRecord& tip) {
  cv()->tip.data = tip;
  cv()->tip.header = head;
  remember_diameter();
}

int ask_for_wrist_move(const TipRecord& tip) {
  constexpr int kSkip = 1;  // without such a wrist the tip is used all the same
  Co wrist;
  for (int i = 0; i < 2; ++i) wrist.ar[i].u.d = tip.wrist[i];
  const int answer = the_tip_machine().allow_wrist_move(wrist, kSkip);
  return answer == kSkip ? kOk : answer;
}

int make_current(const FileHead& head, const TipRecord& tip, bool move) {
  if (tip.probetype != cv()->tip.data.probetype) return kErrOtherProbe;
  if (tip.wristtype != the_tip_machine().wrist_in_use()) return kErrOtherWrist;
  const char first = tip.rname.c_str()[0];
  const bool numbered = first >= '1' && first <= '9';
  if (!numbered)
    if (const int refused = the_sheet_metal().CheckSM_Overhang(tip.shaftoverhang)) return refused;
  if (const int refused = ask_for_wrist_move(tip)) return refused;
  TipBlock& current = cv()->tip;
  current.data = tip;
  current.header = head;
  current.comp = 1;
  tip_StandList(kProbeValues);
  const int result = tip_move(move);
  remember_diameter();
  return result;
}

bool has_located_sphere(const TipRecord& first) { return first.qualrefdia != 0; }

// The reference sphere that the first tip of a file located.
void take_sphere_of(const TipRecord& first) {
  TipBlock& current = cv()->tip;
  current.firstqual = 1;
  current.refsphdia = first.qualrefdia;
  M_addvect(first.xyz, first.ram, current.refsph);
  tip_qualsetup(kDiameterKnown | kOffsetKnown);
  lprintf(trace::kTip, "refsph: %lf; xyz = %lf %lf %lf\n", current.refsphdia, current.refsph[0],
          current.refsph[1], current.refsph[2]);
}

int take_reference(std::string_view file) {
  if (const int bad = tip_recall(file); bad < 0) return bad;
  FileHead head;
  TipRecord first;
  const int found = f_ReadRecByte(kTempTip, sizeof head, kTipFile, head, &first);
  if (const int bad = f_TruncFile(kTempTip, kTipFile); bad < 0) return bad;
  if (found < 0 || !has_located_sphere(first)) return kErrNoTip;
  tip_init();
  take_sphere_of(first);
  return kOk;
}

}  // namespace

int tip_read(std::string_view file, std::string_view name, int32_t offset, bool move) {
  lprintf(trace::kTip, "<< tip_read\n");
  FileHead head;
  TipRecord tip;
  int result = offset == 0 ? f_ReadRecName(file, name, kTipFile, head, &tip)
                           : f_ReadRecByte(file, offset, kTipFile, head, &tip);
  if (result >= 0)
    result = make_current(head, tip, move);
  else if (result == kErrHeadUnreadable)
    result = kErrNoTip;
  return done("tip_read", result);
}

int tip_mirror(std::string_view file, std::string_view first, std::string_view second) {
  lprintf(trace::kTip, "<< tip_mirror\n");
  const auto& m = cv()->part_alignment.matrix;
  const Vec3 x = {m[0][0], m[1][0], m[2][0]}, y = {m[0][1], m[1][1], m[2][1]},
             z = {m[0][2], m[1][2], m[2][2]};
  return done("tip_mirror", tip_read(file, dot(z, cross(x, y)) >= 0 ? first : second, 0, true));
}

int tip_smart(std::string_view file, const double direction[3], double tolerance_rad,
              const double wrist[2]) {
  lprintf(trace::kTip, "<< tip_smart\n");
  Vec3 wanted = direction;
  if (const int bad = normalise(wanted); bad < 0) return done("tip_smart", bad);
  FileHead head;
  if (const int bad = f_ReadOpen(file, kTipFile, head); bad < 0)
    return done("tip_smart", bad == kErrHeadUnreadable ? kErrNoTip : bad);

  const auto fits = [&](const TipRecord& tip) {
    const auto at = [&](int i) { return wrist[i] == -1.0 || tip.wrist[i] == wrist[i]; };
    return tip.vectcomp && at(0) && at(1);
  };
  double best = -99;
  FixedText<28> best_name;
  int32_t best_offset = 0;
  TipRecord tip;
  for (int32_t offset = sizeof head; f_ReadNext(&tip) == kOk; offset += sizeof tip) {
    if (!fits(tip)) continue;
    const double along = dot(wanted, {tip.spmat[0][2], tip.spmat[1][2], tip.spmat[2][2]});
    if (along > best || (along == best && tip.rname.view() < best_name.view())) {
      best = along;
      best_name = tip.rname;
      best_offset = offset;
    }
  }
  f_ReadClose();
  if (best_offset == 0 || std::cos(tolerance_rad) > best) return done("tip_smart", kErrNoTip);
  return done("tip_smart", tip_read(file, best_name, best_offset, true));
}

int tip_recall(std::string_view file) {
  lprintf(trace::kTip, "<< tip_recall\n");
  FileHead head;
  std::vector<TipRecord> tips;
  int result = read_tips(file, head, tips);
  if (result == kOk) result = write_tips(kTempTip, head, tips);
  if (result == kOk) {
    cv()->tip.file_name = file;
    cv()->tip.header = head;
    if (!tips.empty() && has_located_sphere(tips.front())) {
      take_sphere_of(tips.front());
      reference_came_with_tips();
    }
  }
  return done("tip_recall", result);
}

int tip_assoc(std::string_view file) {
  lprintf(trace::kTip, "<< tip_assoc\n");
  const int result = take_reference(file);
  if (result < 0) tip_init();
  return done("tip_assoc", result);
}

bool tips_at_hand() {
  FileHead head;
  const bool found = f_ReadOpen(kTempTip, kTipFile, head) == kOk;
  f_ReadClose();
  return found;
}

int tip_save(std::string_view file, int question) {
  lprintf(trace::kTip, "<< tip_save\n");
  int result = tips_at_hand() ? kOk : kErrNoTip;
  if (result == kOk) result = f_Copy(kTempTip, file, question, kTipFile);
  if (result == kOk) cv()->tip.file_name = file;
  return done("tip_save", result);
}

int tip_update(std::string_view file) {
  FileHead head;
  const int state = f_ReadOpen(file, kTipFile, head);
  f_ReadClose();
  if (state != kErrFileVersion) return kOk;
  std::vector<TipRecord> tips;
  const int result = read_tips(file, head, tips);
  return result == kOk ? write_tips(file, head, tips) : result;
}

int tip_write(std::string_view file, std::string_view name) {
  lprintf(trace::kTip, "<< tip_write\n");
  if (const int bad = tip_update(file); bad < 0) return done("tip_write", bad);
  FileHead head;
  TipRecord place;  // the name's record, or the one prepared for it
  const int found = f_ReadRecName(file, name, kTipFile, head, &place);
  if (found >= 0)
    place.rdated = time_now();
  else if (found == kErrFileMissing || found == kErrHeadUnreadable)
    f_SetFileHead(kTipFile, head);
  else if (found != kErrNoRecord && found != kErrOnlyHead)
    return done("tip_write", kErrBadRequest);

  TipRecord tip = cv()->tip.data;
  tip.rname = place.rname;
  tip.rbyteoffset = place.rbyteoffset;
  tip.rdated = qualified_since_merge(tip) = place.rdated;
  const int result = f_WriteRec(file, kTipFile, head, &tip);
  if (result == kOk) keep_written(head, tip);
  return done("tip_write", result);
}

int tip_write_alone(std::string_view file, std::string_view name) {
  lprintf(trace::kTip, "<< tip_write_alone\n");
  FileHead head;
  f_SetFileHead(kTipFile, head);
  TipRecord tip = cv()->tip.data;
  tip.rname = FixedText<25>(name);
  tip.rbyteoffset = sizeof head;
  tip.rdated = qualified_since_merge(tip) = time_now();
  const int result = write_tips(file, head, {tip});
  if (result == kOk) keep_written(head, tip);
  return done("tip_write_alone", result);
}

int tip_change(std::string_view file, std::string_view name, double diameter) {
  lprintf(trace::kTip, "<< tip_change\n");
  FileHead head;
  TipRecord stored;
  const bool exists = f_ReadRecName(file, name, kTipFile, head, &stored) >= 0;
  if (exists && stored.npts != 0 && stored.rname != cv()->tip.data.rname) {
    stored.prbdia = diameter;
    stored.rdated = qualified_since_merge(stored) = time_now();
    return done("tip_change", f_WriteRec(file, kTipFile, head, &stored));
  }
  cv()->tip.data.prbdia = diameter;
  cv()->tip.comp = 1;
  tip_StandList(kProbeValues);
  return done("tip_change", tip_write(file, name));
}

void set_shaft(TipRecord& tip, const TipShaft& shaft) {
  Vec3(shaft.direction).copy_to(tip.shaftvec);
  tip.shaftdiam = shaft.diameter;
  tip.shaftoverhang = shaft.overhang;
}

int tip_shaft(std::string_view name, const TipShaft& shaft) {
  lprintf(trace::kTip, "<< tip_shaft\n");
  FileHead head;
  TipRecord tip;
  int result = f_ReadRecName(kTempTip, name, kTipFile, head, &tip);
  if (result >= 0) {
    set_shaft(tip, shaft);
    result = f_WriteRec(kTempTip, kTipFile, head, &tip);
  }
  if (result == kOk) set_shaft(cv()->tip.data, shaft);
  return done("tip_shaft", result);
}

}  // namespace qt7
