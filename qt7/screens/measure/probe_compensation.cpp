#include "qt7/screens/measure/probe_compensation.h"

#include <iterator>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/screens/measure/fields.h"
#include "qt7/screens/measure/measure_form.h"
#include "qt7/screens/measure/measure_screen.h"

namespace qt7 {
namespace {

constexpr int kModeArgument = 1, kFirstModeWord = 757, kNoYesWords = 250, kFirstModeText = 1420;
constexpr int kLineRecord = 32, kPointRecords[] = {980, 1068};

constexpr struct {
  const char *color_class, *icon;
} kModes[] = {{"MeasProbeCompNO", "PRBCPN.ICN"},      {"MeasProbeCompYES", "PRBCPY.ICN"},
              {"MeasProbeCompVECTOR", "PRBCP1D.ICN"}, {"MeasProbeComp3AXES", "PRBCP3D.ICN"},
              {"MeasProbeCompPOLAR", "PRBCPPO.ICN"},  {"MeasProbeCompSPHERE", "PRBCPSP.ICN"}};

int chosen_mode = 0, original_mode = 0;

Widget button() { return measure_form()["measPROBECOMP"]; }
bool is_line() { return D1->minor == op::kGeom3dLine; }
bool has_choice() { return is_line() || D1->minor == op::kGeomPoint || D1->minor == op::kGeomAfr; }
int mode_count() { return is_line() ? 2 : std::size(kModes); }
int first_word() { return is_line() ? kNoYesWords : kFirstModeWord; }

void set_default(int mode) {
  if (is_line()) return (void)SetArgDef(kLineRecord, mode);
  for (const int record : kPointRecords) (void)SetArgDef(record, mode);
}

void geom_UpdateProbeCompIcon() {
  const auto& look = kModes[chosen_mode];
  SetPixmapFGBG(button(), look.color_class, look.icon, kIconButton, kWhite, kBlue);
  set_tool_tip(button(), GetTextPtr(kText20, kFirstModeText + chosen_mode));
  ShowWorkPlane();
}

void geom_ProbeComp_pb() {
  if (!is_measuring()) return;
  chosen_mode = (chosen_mode + 1) % mode_count();
  set_slot_text(*D1, kModeArgument, GetSwitch(first_word() + chosen_mode));
  set_default(chosen_mode);
  GEOMAdjustProbeCompState(chosen_mode);
  geom_UpdateProbeCompIcon();
}

}  // namespace

int ProbeCompv() { return chosen_mode; }
void create_probe_compensation() { on_press(button(), geom_ProbeComp_pb); }

void geom_InitProbeComp() {
  if (!has_choice()) return manage(button(), false);
  const std::string word = varlate_get(*D1, kModeArgument);
  chosen_mode = word.empty() ? 1 : 0;  // as the command takes an empty argument
  for (int mode = 0; mode < mode_count(); ++mode)
    if (word == GetSwitch(first_word() + mode) || word == GetSwitchENG(first_word() + mode))
      chosen_mode = mode;
  original_mode = chosen_mode;
}

void geom_UpdateProbeComp(int taken) {
  const bool offered = has_choice() && taken == 0;
  if (offered) geom_UpdateProbeCompIcon();
  manage(button(), offered);
}

void geom_ResetProbeComp() {
  if (has_choice()) set_default(original_mode);
}

}  // namespace qt7
