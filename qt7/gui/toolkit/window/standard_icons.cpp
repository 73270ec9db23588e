#include "qt7/gui/toolkit/window/standard_icons.h"

#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/interface_files.h"

namespace qt7 {
namespace {

constexpr struct {
  const char* name;
  Pixmap StandardIcons::*picture;
  PaletteColor background, foreground = kWhite;
} kIcons[] = {
    {"icon_logo", &StandardIcons::logo, kBlue},
    {"icon_decor", &StandardIcons::decor, kBlue},
    {"icon_help", &StandardIcons::help, kBlue},
    {"icon_a", &StandardIcons::a, kBlue},
    {"icon_b", &StandardIcons::b, kBlue},
    {"icon_key", &StandardIcons::key, kBlue},
    {"icon_esc", &StandardIcons::esc, kRed},
    {"icon_reset", &StandardIcons::reset, kForestGreen},
    {"icon_reset", &StandardIcons::blue_reset, kBlue},
    {"icon_ok", &StandardIcons::ok, kForestGreen},
    {"icon_xno", &StandardIcons::xno, kForestGreen},
    {"icon_xyes", &StandardIcons::xyes, kForestGreen},
    {"icon_learn", &StandardIcons::learn, kForestGreen},
    {"icon_append", &StandardIcons::append, kForestGreen},
    {"icon_execute", &StandardIcons::execute, kForestGreen},
    {"icon_next_tip", &StandardIcons::next_tip, kForestGreen},
    {"icon_blank", &StandardIcons::blank, kGray, kGray},
};

}  // namespace

StandardIcons& standard_icons() {
  static StandardIcons icons;
  return icons;
}

void xqt7_init() {
  StandardIcons& icons = standard_icons();
  for (const auto& row : kIcons)
    if (mrm_FetchIcon(row.name, palette_color(row.foreground), palette_color(row.background),
                      icons.*row.picture) != 1)
      mp(5, "xqt7_init: %s is missing\n", row.name);
  icons.icon_recall.fill(icons.blank);
}

}  // namespace qt7
