#include "qt7/screens/measure/fields.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/screens/arguments/text_rules.h"
#include "qt7/screens/common/feature_icon.h"
#include "qt7/screens/macro/recall_screen.h"
#include "qt7/screens/measure/desk.h"
#include "qt7/screens/measure/measure_form.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/measure/probe_compensation.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

constexpr int kRecognitionTitle = 463, kFirstPlaneWord = 187, kStandardPlanes = 3;
constexpr int kNameColumns = 24, kTextColumns = 72, kListedNames = 1600;

struct Fields {
  FeatureIcon icon;
  int arrow[2] = {-1, -1};
  int standard_plane = 0;
  bool plane_editable = false;
} fields;

Widget part(std::string_view name) { return measure_form()[name]; }
bool is_shown(const char* name) { return XtIsManaged(part(name)); }

std::string typed_name(const char* field) {
  std::string name = upper(text_value(part(field)));
  std::erase(name, ' ');
  return name;
}

void EEtitle_set() {
  std::string title = D1->type & kFromMacro ? EE.title : "";
  if (D1->minor == op::kGeomAfr) title = GetTextPtr(kText20, kRecognitionTitle);
  if (title.empty()) title = command_text(D1->major, D1->minor);
  show_fitted(part("measTITLE"), title, kFont24);
}

// The icon

void draw_icon() {
  EEicon_draw(fields.icon, EE.name, fields.arrow[0], fields.arrow[1]);
  meas_IconArrow(-1, -1);
}

void choose_icon(std::string_view file) {
  EE.name = file;
  meas_IconArrow(-1, -1);
}

void EEicon_set() {
  if (!(D1->type & kMeasureIcon)) return;
  D1->type &= ~kMeasureIcon;
  show_default_icon();
}

// The standard plane

std::string standard_plane_word() { return GetSwitch(kFirstPlaneWord + fields.standard_plane); }

void meas_ToggleStdPlane(int plane) {
  fields.standard_plane = plane;
  choose_icon(standard_plane_word());
  draw_icon();
}

void EEstdplan_set() {
  manage(part("measSTDPLANEbox"), D1->type & kStandardPlane);
  if (!is_shown("measSTDPLANEbox")) return;
  meas_ToggleStdPlane(std::clamp(Tolerance.stdplane, 0, kStandardPlanes - 1));
  p_RadioBoxSetIndex(part("measSTDPLANEbox"), fields.standard_plane);
}

// The work plane. For a point the same field names the feature that gives its direction.

struct PlaneWords {
  int list_title, label;
};

bool names_a_direction() { return D1->minor == op::kGeomPoint && ProbeCompv() != kPolarComp; }
PlaneWords plane_words() {
  return names_a_direction() ? PlaneWords{237, 238} : PlaneWords{218, 185};
}

void EEwkplan_set() {
  const bool is_standard = (D1->type & kFromMacro) && is_shown("measSTDPLANEbox");
  fields.plane_editable = (D1->type & kMeasuresInWorkPlane) && !is_standard;
  manage(part("measWKPLAN"), !is_standard);
  manage(part("measWKPLANRECALL"), !is_standard);
  manage(part("measWKPLANDISP"), is_standard);
  LabelSetString(part("measWKPLANDISP"), vartab_map("%STD_PLANE"));
  text_set(part("measWKPLAN"),
           D1->type & kPointCircle ? vartab_map("%LAST_PLANE") : varlate_get(*D1, D1->argwkplan));
  ShowWorkPlane();
}

int list_planes(NameList& list) {
  const bool polar = D1->minor == op::kGeomPoint && !names_a_direction();
  if (polar || D1->argwkplan < 0) return ListFeatureId(kPlane, true, kListedNames, list);
  return ListFeatureArg(fields_of(*D1).fields[D1->argwkplan].id, kListedNames, list);
}

void meas_ListWkplan() {
  if (!is_measuring()) return;
  recall_entry(GetTextPtr(kText20, plane_words().list_title), typed_name("measWKPLAN"), list_planes,
               [](std::string_view answer, std::string_view name) {
                 if (answer.starts_with('o')) text_set(part("measWKPLAN"), name);
                 meas_resume();
               });
}

// The machine's state

void show_status(const char* name, const char* color_class, const char* icon, int tip) {
  SetPixmapFGBG(part(name), color_class, icon, kIconButton, kBlack, kGray);
  set_tool_tip(part(name), GetTextPtr(kText20, tip));
}

void EEtool_set() {
  const std::size_t slot = ToolData.slot_of_tool;
  const bool known = IntConf(setting::kToolRack) && slot < std::size(ToolData.tool_names);
  show_fitted(part("measTOOLNAME"),
              known ? "Tool Name:     " + ToolData.tool_names[slot].str() : "", kFont14);
}

}  // namespace

void create_fields() {
  fields = {.icon = {part("measICON")}};
  for (const char* name : {"measLABEL", "measWKPLAN", "measREFLEN", "measTEXT"}) {
    AdjustXmTextColumns(name, part(name),
                        name == std::string_view("measTEXT") ? kTextColumns : kNameColumns);
    text_AddFocus(part(name), nullptr);
  }
  text_vColor(part("measTEXT"), "SBKeyinField", kGray, kWhite);
  for (int plane = 0; plane < kStandardPlanes; ++plane) {
    Widget toggle = part("measSTDPLANE" + std::to_string(plane));
    XtVaSetValues(toggle, XmNindicatorType, XmONE_OF_MANY_ROUND, XmNshadowThickness, 0,
                  XmNselectColor, palette_color(kBlue), nullptr);
    on_callback(toggle, XmNvalueChangedCallback, [toggle, plane](void*) {
      if (XmToggleButtonGetState(toggle)) meas_ToggleStdPlane(plane);
    });
  }
  on_press(part("measWKPLANRECALL"), meas_ListWkplan);
  on_callback(part("measREFLEN"), XmNvalueChangedCallback,
              [](void*) { screen_values().reference_length = text_value(part("measREFLEN")); });
}

void fill_fields() {
  EEtitle_set();
  EEicon_set();
  manage(part("measLABELform"), is_labelled(*D1) && !(D1->type & kStandardPlane));
  text_set(part("measLABEL"), varlate_get(*D1, 0));
  EEwkplan_set();
  EEstdplan_set();
  manage(part("measREFLENform"), screen_values().reference_length_on);
  text_set(part("measREFLEN"), std::string(screen_values().reference_length));
  text_set(part("measTEXT"), "");
  EEstatus_set();
  EEtip_set();
  EEtool_set();
}

void forget_macro_settings() {
  EE.title.clear();
  screen_values().reference_length_on = false;
  screen_values().reference_length.clear();
}

void show_default_icon() {
  if (!(D1->type & kFromMacro) || !top_frame() || top_frame()->newIcon) {
    std::string icon, path;
    (void)GetDefIcon(D1->minor, icon, path);  // names one even when its file is missing
    choose_icon(sep_varext(icon).base);
  }
  draw_icon();
}

void ShowWorkPlane() {
  const bool unused =
      D1->minor == op::kGeomPoint && ProbeCompv() != kVectorComp && ProbeCompv() != kPolarComp;
  LabelSetString(part("measWKPLANLABEL"), GetTextPtr(kText20, plane_words().label));
  manage(part("measWKPLANform"), (D1->type & kMeasuresInWorkPlane) && !unused);
}

std::string typed_label() { return is_shown("measLABELform") ? typed_name("measLABEL") : ""; }

std::string PlaneFromUIMeasScreen() {
  return fields.plane_editable && D1->argwkplan >= 0 ? typed_name("measWKPLAN") : "";
}

int EEstdplan_get() {
  if (!is_shown("measSTDPLANEbox")) return kOk;
  const LearnedValues word{{standard_plane_word()}, {}};
  pcd Dt;
  buf_mark(kBufFeature);
  if (const int error =
          do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsertBeforeMark, OnScreen::kUpdate},
                 Interpret::kRun, cmd::kMacro, op::kMacroIcon, word))
    return error;
  return do_pcd(Dt, kLearnMeasured, Interpret::kRun, cmd::kReport, op::kReportStdPlane, word);
}

int learn_screen_text(int mark) {
  const std::string text = text_value(part("measTEXT"));
  if (text.empty()) return kOk;
  pcd Dt;
  buf_mark(mark);
  return do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kInsertAfterMark, OnScreen::kUpdate},
                Interpret::kNothing, cmd::kText, op::kTextWrite,
                {{files().FD[kTextArea].FileDesc.str(), TruncateText(text, kTextColumns)}, {}});
}

void EEtip_set() {
  show_fitted(part("measTIPNAME"), "Tip Name:      " + cv()->tip.data.rname.str(), kFont14);
}

void EEstatus_set() {
  if (cv()->inch)
    show_status("measUNITS", "MeasUnitsIN", "ENGLISH.ICN", 1410);
  else
    show_status("measUNITS", "MeasUnitsMM", "METRIC.ICN", 1411);
  if (!Misc.manordcc)
    show_status("measMODE", "MeasModeMAN", "MANUAL.ICN", 1412);
  else if (Misc.autostate == 1)
    show_status("measMODE", "MeasModeDCCON", "DCC_ON.ICN", 1413);
  else
    show_status("measMODE", "MeasModeDCCOFF", "DCC_OFF.ICN", 1414);
  Offline_updatepb();
}

void meas_IconArrow(int x, int y) { fields.arrow[0] = x, fields.arrow[1] = y; }

}  // namespace qt7
