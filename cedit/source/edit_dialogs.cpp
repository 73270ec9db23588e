// The point editor, and the dialogs of the menus Edit and Config.
#include <span>

#include "cedit/source/dialog.h"
#include "cedit/source/editor.h"
#include "cedit/source/texts.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"

namespace qt7::cedit {
namespace {

bool refuse(int message) {
  contourpad_err(lang_line(message));
  return false;
}

bool has_points() { return editor().contour.total_points() > 0 || refuse(line::kNoPoints); }

// From `least` to the number of points.
std::optional<int> point_number(Widget field, int least) {
  const long long number = parse_integer(text_value(field)).value_or(-1);
  if (number < least || number > editor().contour.total_points()) return {};
  return static_cast<int>(number);
}

// All of it or nothing. A field that wasn't touched leaves its argument as it is written.
bool pointCfgCb(Dialog& dialog, int point, std::span<const Widget> fields, bool interrupted) {
  Contour& contour = editor().contour;
  std::optional<double> values[kPointValues];
  for (int i = 0; i < kPointValues; ++i) {
    const std::string text = text_value(fields[i]);
    if (text == contour.shown_value(point, i)) continue;
    values[i] = parse_number(text);
    if (values[i] && Contour::can_hold(*values[i])) continue;
    dialog.focus_on(fields[i]);
    contourpad_err(lang_line(line::kHeadingX + i) + ": \"" + text + "\" " +
                   lang_line(line::kNotANumber));
    return false;
  }
  for (int i = 0; i < kPointValues; ++i)
    if (values[i]) contour.set_value(point, i, *values[i]);
  if (!contour.ModifyInterrupt(point, interrupted)) refuse(line::kNoRoom);
  return true;
}

std::string numbers(std::span<const double> values) {
  std::string text;
  for (const double value : values) text += fixed_text(value, 0, 4) + "  ";
  return text;
}

}  // namespace

void pointPbCb(int row) {
  const Contour& contour = editor().contour;
  const int point = editor().rows.first_point + row;
  if (point >= contour.total_points()) return;
  Dialog dialog("ptedit", "cfgDialog", lang_line(line::kPointTitle));
  dialog.add_message(format_text("%s %d", lang_line(line::kPoint).c_str(), point + 1));
  Widget fields[kPointValues];
  for (int i = 0; i < kPointValues; ++i)
    fields[i] = dialog.add_field(line::kHeadingX + i, format_text("ptext%d", i).c_str(),
                                 contour.shown_value(point, i));
  Widget mark =
      dialog.add_choice(line::kInterruption, "pdRadio", {"radioFalse", line::kNotInterrupted},
                        {"radioTrue", line::kInterrupted}, contour.points()[point].interrupted);
  if (dialog.ask([&] { return pointCfgCb(dialog, point, fields, second_is_set(mark)); }))
    show_contour();
}

void deleteCallback() {
  if (!has_points()) return;
  std::optional<int> first, last;
  {
    Dialog dialog("deleteShell", "deleteForm", lang_line(line::kDeleteTitle));
    Widget from = dialog.add_field(line::kFirstPoint, "slineText");
    Widget to = dialog.add_field(line::kLastPoint, "elineText");
    if (!dialog.ask([] { return true; }, Dialog::kOfferEscape)) return;
    first = point_number(from, 1);
    last = point_number(to, 1);
  }
  if (!first || !last)
    refuse(first ? line::kBadLast : line::kBadFirst);
  else if (!editor().contour.DeletePoints(*first - 1, *last - *first + 1))
    refuse(line::kBadOrder);
  show_contour();
}

void insertCallback() {
  if (!has_points()) return;
  std::optional<int> after;
  {
    Dialog dialog("insertShell", "insertForm", lang_line(line::kInsertTitle));
    Widget field = dialog.add_field(line::kInsertAfter, "slineText");
    if (!dialog.ask()) return;
    after = point_number(field, 0);
  }
  if (!after)
    refuse(line::kBadFirst);
  else if (!editor().contour.AddPoint(*after - 1))
    refuse(line::kNoRoom);
  show_contour();
}

void configDisplayCallback() {
  Representation& shown = editor().representation;
  Dialog dialog("displayShell", "displayForm", lang_line(line::kDisplayTitle));
  Widget polar =
      dialog.add_choice(line::kRepresentation, "representRadio", {"xyzTog", line::kCartesian},
                        {"rPhiTog", line::kPolar}, shown.polar);
  Widget radians = dialog.add_choice(line::kAngleUnit, "angleRadio", {"degTog", line::kDegrees},
                                     {"radTog", line::kRadians}, shown.radians);
  if (!dialog.ask()) return;
  shown = {second_is_set(polar), second_is_set(radians)};
  update_numeric();
}

void configContourCallback() {
  constexpr int kTypeLines[] = {line::kProfileType, line::kSurfaceType, line::kCurveType,
                                line::kCylindricType};
  Contour& contour = editor().contour;
  const Header& header = contour.header();
  const bool grid = header.type == kSurfaceScan;
  Dialog dialog("configShell", "configForm", lang_line(line::kSettingsTitle), 560);
  Widget open =
      dialog.add_choice(line::kProfile, "profileRadio", {"closedTog", line::kClosedProfile},
                        {"openTog", line::kOpenProfile}, !header.closed);
  dialog.add_value(line::kType, header.type < 0 ? "?" : lang_line(kTypeLines[header.type]));
  dialog.add_value(line::kUnits, lang_line(header.units == 0 ? line::kMetric : line::kEnglish));
  dialog.add_value(line::kRows, grid ? std::to_string(header.rows) : "", grid);
  dialog.add_value(line::kColumns, grid ? std::to_string(header.columns) : "", grid);
  dialog.add_value(line::kReference, header.name);
  dialog.add_value(line::kPosition, numbers(std::span(header.reference).first(3)));
  dialog.add_value(line::kDirection, numbers(std::span(header.reference).last(3)));
  dialog.add_value(line::kProbeRadius, numbers({&header.probe_radius, 1}));
  if (!dialog.ask() || second_is_set(open) != header.closed) return;
  if (!contour.ModifySetupProfile(!header.closed)) refuse(line::kNoSetup);
  update_graphic();
}

}  // namespace qt7::cedit
