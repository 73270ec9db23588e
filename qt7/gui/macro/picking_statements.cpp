// Statements that pick in the plot window and calculate with CAD features. Their first arguments
// name the variables that get the results.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/picking.h"
#include "qt7/gui/macro/language/recall_types.h"
#include "qt7/gui/macro/language/statement.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/store/program/program_number.h"

namespace qt7 {
namespace {

constexpr std::size_t kPickValues = 5;  // measured feature, CAD feature, X, Y, Z

Names texts_of(const Statement& s, std::size_t from, std::size_t count) {
  Names texts;
  for (std::size_t i = from; i < from + count; ++i) texts.push_back(s.text(i));
  return texts;
}

std::string number_text(double value) {
  constexpr int kRoom = 26;
  std::string text;
  (void)StripTrail0s(text, -1, value, kRoom);
  return text;
}

Names number_texts(std::span<const double> numbers) {
  Names texts;
  for (const double number : numbers) texts.push_back(number_text(number));
  return texts;
}

int store_all(const Names& variables, Names values) {
  values.resize(variables.size());
  for (std::size_t i = 0; i < variables.size(); ++i)
    if (const int error = stored(vartab_rput(variables[i], values[i]))) return error;
  return kOk;
}

// The variables are empty unless `find` gives their values and 0.
template <typename Find>
int fill_variables(const Statement& s, std::size_t count, Find find) {
  const Names variables = texts_of(s, 0, count);
  if (const int error = store_all(variables, {})) return error;
  Names values;
  const int result = find(values);
  return result ? std::min(result, 0) : store_all(variables, values);
}

int read_pick(const std::string& name, Names& values) {
  for (const char* extension : {"QT7SEL", "CADSEL"})
    if (FindStringFeature(name, extension, values.emplace_back())) values.back().clear();
  for (const char axis : {'X', 'Y', 'Z'}) {
    double coordinate = 0;
    if (const int error = expr(name + '.' + axis, coordinate)) return error;
    values.push_back(number_text(coordinate));
  }
  return kOk;
}

int macrocmd_GETCLICK(const Statement& s) {
  the_macros().MI_down();
  return fill_variables(s, 3, [&](Names& values) {
    double point[3] = {};
    const int result = the_plot_picking().plotMENUgetclick(s.text(3), point);
    for (const double coordinate : point) values.push_back(format_text("%f", coordinate));
    return result;
  });
}

int macrocmd_GETFEATCLICK(const Statement& s) {
  the_macros().MI_down();
  return fill_variables(s, kPickValues, [&](Names& values) {
    std::string type;
    if (const int error = parse_recallType(s.text(7), type)) return error;
    const int result =
        the_plot_picking().plotMENUgetfeatclick("getfeatclick", s.text(5), s.text(6), type[0]);
    return result ? result : read_pick("getfeatclick", values);
  });
}

int macrocmd_GETFEATCLICKMANY(const Statement& s) {
  the_macros().MI_down();
  std::string type;
  if (const int error = parse_recallType(s.text(4), type)) return error;
  return std::min(0, the_plot_picking().plotMENUgetfeatclickmany(s.text(0), s.text(1), s.text(2),
                                                                 s.text(3), type[0]));
}

int take_next_pick(PickLoop& loop) {
  Names values;
  const std::string name = format_text("%s[%d]", loop.series.c_str(), ++loop.index);
  if (const int error = read_pick(name, values)) return error;
  return store_all(loop.variables, values);
}

bool has_next_pick(const PickLoop& loop) { return loop.index + 1 <= loop.count; }

int macrocmd_FORGFCM(const Statement& s) {
  PickLoop& loop = top_frame()->picks;
  loop = {texts_of(s, 0, kPickValues), s.text(kPickValues), 0, 0, top_frame()->line + 1};
  if (const int error = store_all(loop.variables, {})) return error;
  if (const int error = expr(loop.series, loop.count)) return error;
  if (has_next_pick(loop)) return take_next_pick(loop);
  return macrocmd_skip({"ENDFORGFCM"}).empty() ? kErrNoEndIf : kOk;
}

// What a turn has learned is written while its variables still have their values.
int macrocmd_ENDFORGFCM(const Statement&) {
  PickLoop& loop = top_frame()->picks;
  if (!has_next_pick(loop)) return kOk;
  if (const int error = flush_macrofile("GetNextFORGFCM")) return error;
  if (const int error = take_next_pick(loop)) return error;
  bline_jumplineno(top_frame()->lines.get(), loop.first_line);
  resume_macro(0);
  return kMacroWaits;
}

int macrocmd_GETAPPROACH(const Statement& s) {
  return fill_variables(s, 3, [&](Names& values) {
    double vector[3] = {};
    const int result = the_cad_calculations().CalcApproachVector(texts_of(s, 3, 6), vector);
    values = number_texts(vector);
    return result;
  });
}

int macrocmd_GETIDODDIST(const Statement& s) {
  return fill_variables(s, 2, [&](Names& values) {
    std::string word;
    double distance = 0;
    const int result = the_cad_calculations().CalcIdOd(texts_of(s, 2, 6), word, distance);
    values = {word, number_text(distance)};
    return result;
  });
}

int macrocmd_GETANGLES(const Statement& s) {
  return fill_variables(s, 2, [&](Names& values) {
    double angles[2] = {};
    const int result = the_cad_calculations().CalcAngles(s.text(2), s.text(3), angles);
    for (const double angle : angles)
      values.push_back(angle == CadCalculations::kNoAngle ? "" : number_text(angle));
    return result;
  });
}

int macrocmd_GETPLANEPTS(const Statement& s) {
  return fill_variables(s, 13, [&](Names& values) {
    double points[12] = {};
    std::string axis;
    const int result = the_cad_calculations().GetPlanePoints(s.text(13), points, axis);
    values = number_texts(points);
    values.push_back(axis);
    return result;
  });
}

int macrocmd_PUTPTINBUFFER(const Statement& s) {
  return std::min(0, the_cad_calculations().PutPtInBuffer(texts_of(s, 0, 7)));
}

int macrocmd_REDRAW(const Statement& s) {
  return std::min(0, the_cad_calculations().RedrawFeature(s.text(0), s.text(1).starts_with('1')));
}

int macrocmd_SETREFPLANE(const Statement& s) { return std::min(0, UpdateRefplane(s.text(0))); }

constexpr StatementRow kRows[] = {
    {"GETCLICK", "WWWE", macrocmd_GETCLICK},
    {"GETFEATCLICK", "WWWWWEEE", macrocmd_GETFEATCLICK},
    {"GETFEATCLICKMANY", "WEEEE", macrocmd_GETFEATCLICKMANY},
    {"FORGFCM", "WWWWWE", macrocmd_FORGFCM},
    {"ENDFORGFCM", "", macrocmd_ENDFORGFCM},
    {"GETAPPROACH", "WWWEEEEEE", macrocmd_GETAPPROACH},
    {"GETIDODDIST", "WWEEEEEE", macrocmd_GETIDODDIST},
    {"GETANGLES", "WWEE", macrocmd_GETANGLES},
    {"GETPLANEPTS", "WWWWWWWWWWWWWE", macrocmd_GETPLANEPTS},
    {"PUTPTINBUFFER", "EEEEEEE", macrocmd_PUTPTINBUFFER},
    {"REDRAW", "EE", macrocmd_REDRAW},
    {"SETREFPLANE", "E", macrocmd_SETREFPLANE},
};

}  // namespace

std::span<const StatementRow> picking_statements() { return kRows; }

}  // namespace qt7
