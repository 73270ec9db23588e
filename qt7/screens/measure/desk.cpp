#include "qt7/screens/measure/desk.h"

#include <cstdio>
#include <iterator>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/boxes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/screens/measure/measure_form.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

enum HitSource { kKeyedHits, kRandomHits, kGeneratedHits, kMachineHits };

constexpr struct {
  const char *color_class, *icon;
  int tip;
  const char* macro;
} kSources[] = {{"MeasOfflineKEY", "OFFKEY.ICN", 1415, "MEAS_HIT"},
                {"MeasOfflineRAN", "OFFRAN.ICN", 1416, nullptr},
                {"MeasOfflineGEN", "OFFGEN.ICN", 1417, "MEAS_GEN"}};

int OffPBv = kMachineHits;

Widget button() { return measure_form()["measOFFLINE"]; }

void Offline_pb() {
  OffPBv = (OffPBv + 1) % std::ssize(kSources);
  XdvName &= ~kLearnWithoutController;
  if (OffPBv == kRandomHits) XdvName |= kLearnWithoutController;
  Offline_updatepb();
}

}  // namespace

void Offline_init() {
  OffPBv = !without_controller()               ? kMachineHits
           : XdvName & kLearnWithoutController ? kRandomHits
                                               : kKeyedHits;
  on_press(button(), Offline_pb);
}

void Offline_updatepb() {
  const bool offered = OffPBv != kMachineHits && !acquires();
  manage(button(), offered);
  if (!offered) return;
  const auto& source = kSources[OffPBv];
  SetPixmapFGBG(button(), source.color_class, source.icon, kIconButton, kWhite, kBlue);
  set_tool_tip(button(), GetTextPtr(kText20, source.tip));
  ConfigMEAS_HIT();
}

void ConfigMEAS_HIT() {
  bind_hit_button(OffPBv != kMachineHits ? kSources[OffPBv].macro : IsTTP() ? "MEAS_HIT" : nullptr);
}

void F9_key() {
  constexpr int kNothing = 1, kUnexpectedHit = 320, kDisableProbe = -388, kOkValue = 4096;
  static bool asks = false;
  if (std::exchange(asks, true)) return;
  SelectionBox box("ServoError");
  box.box.width = 480, box.box.height = 294, box.box.fixed_size = true;
  box.items = {
      {"NOP", kNothing},        {"WAIT FOR SEATED", 265},   {"UNEXPECTED HIT", kUnexpectedHit},
      {"POINT NOT FOUND", 321}, {"AIR PRESSURE FAULT", 20}, {"DISABLE PROBE", kDisableProbe}};
  for (SelectionItem& item : box.items) item.foreground = kBlack, item.background = kGray;
  box.font = kFont18;
  box.default_value = kUnexpectedHit;
  box.commands.items = {{"OK", -1, kOkValue, kWhite, kGreen}};
  box.commands.default_value = kOkValue;
  const int answer = box.popup("OffErr");
  asks = false;
  std::printf("Offline Error = %d\n", answer);
  if (answer == kDisableProbe) {
    cv()->motion_check = 1;
    ++PointsRequested;
  } else if (answer > kOkValue + kNothing) {
    (void)PutJumpError(answer - kOkValue);
  }
}

}  // namespace qt7
