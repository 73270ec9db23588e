#include "tests/older/twins.h"

#include <utility>

namespace qt7::test {
namespace {

using Rows = std::vector<Twins>;

const std::string kDone = "DONE/;";
const std::string kSphere = "OUTER, 3, 4, 10, 11, 12, 25, 0, 0, 1";
const std::string kBall =
    "TIPQUAL/DIAMETER; 25\nTIPQUAL/POSITION; 0, 0, 0\nB = TIPQUAL/SPHERE; , " + kSphere + "\n" +
    kDone;
const std::string kHits =
    "HITS = GEOM/SETPOINT;\nMEASURE/; 0,0,1, 0,0,-1\nMEASURE/; 5,0,1, 0,0,-1\n"
    "MEASURE/; 5,5,2, 0,0,-1\nMEASURE/; 0,5,3, 0,0,-1\nDONE/;\nF = GEOM/PLANE;";
const std::string kCircle = "F = GEOM/CIRCLE; , INNER, 5, 1, 2, 3, 9\n" + kDone;

// Only the words differ.
Twins renamed(const std::string& older, const std::string& native, const std::string& arguments,
              const std::string& before = "", const std::string& after = "") {
  return {older + "; " + arguments, native + "; " + arguments, before, after};
}

Rows features() {
  const std::string place = "1, 2, 3, 0, 0.6, 0.8";
  return {
      renamed("F = AUTO/CIRCLE", "F = GEOM/CIRCLE", ", INNER, 5, 1, 2, 3, 9", "", kDone),
      renamed("F = AUTO/SPHERE", "F = GEOM/SPHERE", kSphere, "", kDone),
      renamed("F = AUTO/CYLINDER", "F = GEOM/CYLINDER", "OUTER, 8, 1, 2, 3, 9, 1, 2, 7", "", kDone),
      renamed("F = AUTO/CONE", "F = GEOM/CONE", "OUTER, 8, 1, 2, 3, 9, 1, 2, 7, 6", "", kDone),
      renamed("F = AUTO/SLOT", "F = GEOM/SLOT", ", 1, 2, 3, 1, 0, 0, 8, 20", "", kDone),
      renamed("F = AUTO/TIP", "F = TIPQUAL/SPHERE", ", " + kSphere, "", kDone),
      renamed("F = AUTO/SHAFT", "F = TIPQUAL/SPHERE", ", " + kSphere, "", kDone),
      renamed("F = THEORETICAL/LINE", "F = DEFINE/LINE", place),
      renamed("F = THEORETICAL/CIRCLE", "F = DEFINE/CIRCLE", place + ", 7, OUTER"),
      renamed("F = THEORETICAL/PLANE", "F = DEFINE/PLANE", place),
      renamed("F = THEORETICAL/SPHERE", "F = DEFINE/SPHERE", "1, 2, 3, 7"),
      renamed("F = THEORETICAL/CONE", "F = DEFINE/CONE", place + ", 40"),
      renamed("F = THEORETICAL/POINT", "F = DEFINE/POINT", place),
      {"F = NOMINAL/CYLINDER; " + place + ", 7, OUTER",
       "F = DEFINE/CYLINDER; " + place + ", 7, OUTER", "", "", kSameResult},
      {"F = NOMINAL/CIRCLE; " + place + ", 3.5, OUTER, 10, 80",
       "F = DEFINE/CIRCLE; " + place + ", 7, OUTER", "", "", kSameResult},
      {"F = NOMINAL/SLOT; 5, " + place + ", 1, 0, 0, 7, 9", "F = DEFINE/SLOT; " + place + ", 7, 9",
       "", "", kSameResult},
      renamed("STORE/KEEP", "FEATURE/SAVE", "KEPT", kCircle),
      renamed("STORE/FETCH", "FEATURE/MERGE", "KEPT", kCircle + "\nFEATURE/SAVE; KEPT"),
      renamed("STORE/CLEAR", "FEATURE/KEEP", "1", kCircle),
      renamed("F.XYZ = STORE/VALUE", "F.XYZ = FEATURE/SET", "4, 5, 6"),
      {"STORE/IMPORT; POINTS, P", "P = FEATURE/READ; POINTS"},
      {"STORE/RECALL; P", "RECALL/FEATURE; P", "P = DEFINE/POINT; " + place + "\nF = GEOM/POINT;",
       kDone},
      {"STORE/RECALL; HITS, 2, 3", "RECALL/BUFFER; HITS, 2, 3", kHits, kDone, kSameResult},
      {"STORE/RECALL; HITS", "RECALL/BUFFER; HITS, 1", kHits, kDone, kSameResult}};
}

// The hits of a feature that a form error is taken of aren't all on it.
void add_form_errors(Rows& rows) {
  const std::string plane =
      "P = GEOM/PLANE;\nMEASURE/; 0,0,1, 0,0,-1\nMEASURE/; 9,0,1.1, 0,0,-1\n"
      "MEASURE/; 9,9,1, 0,0,-1\nMEASURE/; 0,9,1.1, 0,0,-1\nDONE/;";
  for (const std::string kind : {"STRAIGHT", "FLAT", "ROUND", "CYLINDRIC", "CONIC", "SPHERIC"})
    rows.push_back({"E = DEVIATION/" + kind + "; P\nF = E.D", "F = P.F", plane, "", kSameResult});
  rows.push_back({"E = DEVIATION/FLAT; P, YES\nF = E.D", "F = P.F", "SETUP/OPTION; ON\n" + plane,
                  "", kSameResult});
}

void add_calculations(Rows& rows) {
  const std::pair<std::string, std::string> kPairs[] = {{"ADD; 7, 2", "9"},
                                                        {"SUBTRACT; 7, 2", "5"},
                                                        {"DIVIDE; 7, 2", "3.5"},
                                                        {"MULTIPLY; 7, 2", "14"},
                                                        {"MULTIPLY; 7, 2 + 1", "21"},
                                                        {"POWER; 7, 2", "49"},
                                                        {"ATAN2; 1, 2", "1.10714872"},
                                                        {"ABS; -7", "7"},
                                                        {"SIN; 30", "0.5"},
                                                        {"COS; 60", "0.5"},
                                                        {"TAN; 45", "1"},
                                                        {"LINES; {\nA = 3\nF = A * 2\n}", "6"}};
  for (const auto& [older, value] : kPairs)
    rows.push_back({(older.starts_with("LINES") ? "CALCULATE/" : "F = CALCULATE/") + older,
                    "F = " + value, "", "", kSameResult});
}

void add_flow(Rows& rows) {
  const std::string skipped = "FILE/WRITE; SCREEN, \"no jump\\n\"\nL = FILE/SKIP; 1, SCREEN";
  const std::string set = "MEMORY/BIT_SET; 7, ASSIGN, 1\nMEMORY/BYTE_SET; 9, ASSIGN, 5";
  for (const std::string test : {"EQ", "NE", "GT", "LT", "GE", "LE"})
    rows.push_back(
        {"WHEN/" + test + "; 3, 2, L", "BRANCH/TEST; 3, " + test + ", 2, L", "", skipped});
  const Rows more = {renamed("PERFORM/NEXT", "LOOP/END", "",
                             "LOOP/START; 3\nBRANCH/TEST; LOOP.COUNT, EQ, 2, LOOP.EXIT"),
                     renamed("PERFORM/CALL", "EXEC/SUBROUTINE", "SUB, 4"),
                     renamed("SUB = PERFORM/START", "SUB = SUBROUTINE/START", ""),
                     renamed("PERFORM/RETURN", "SUBROUTINE/END", ""),
                     renamed("PERFORM/JUMP", "GOTO/", "L", "", skipped),
                     renamed("PERFORM/ON_ERROR", "ON_ERROR/GENERAL", "L", "",
                             "FILE/OPEN; D, READ, \"NONE\"\n" + skipped),
                     {"PERFORM/STOP; \"unread\"", "PROGRAM/PAUSE;"},
                     renamed("PERFORM/WAIT", "PROGRAM/DELAY", "2"),
                     {"PERFORM/MARK; 1\nPERFORM/SYNC;\nPERFORM/NOTHING;", "", "", "", kSameResult},
                     {"PERFORM/TERMINAL; tool, a, b", "EXEC/EXTERNAL; tool, TERMINAL, a, b"},
                     {"PERFORM/BACKGROUND; tool", "EXEC/EXTERNAL; tool, BACKGROUND"},
                     {"SIGNAL/BIT; 7, 1", "MEMORY/BIT_SET; 7, ASSIGN, 1"},
                     {"SIGNAL/BYTE; 7, 200", "MEMORY/BYTE_SET; 7, ASSIGN, 200"},
                     {"SIGNAL/IFBIT; 7, 1, L", "MEMORY/BIT_TEST; 7, EQ, 1, L", set, skipped},
                     {"SIGNAL/WAITBIT; 7, 1", "MEMORY/BIT_WAIT; 7, EQ, 1, 1", set},
                     renamed("SIGNAL/IFBYTE", "MEMORY/BYTE_TEST", "9, GT, 4, L", set, skipped)};
  rows.insert(rows.end(), more.begin(), more.end());
}

void add_machine(Rows& rows) {
  for (const std::string way : {"SHORTEST", "CLOCKWISE", "COUNTERCLOCK", "BY_ANGLE"})
    rows.push_back({"ROTARY/" + way + "; 40", "MOVE/TABLE; " + way + ", 40"});
  for (const std::string request : {"EXTEND", "RETRACT", "RESET", "ENABLE", "DISABLE"})
    rows.push_back({"RACK/" + request + ";", "TOOL/RACK; " + request});
  const Rows more = {{"ROTARY/ALIGN_ON;", "SETUP/COMPENSATE; , , ON"},
                     {"ROTARY/ALIGN_OFF;", "SETUP/COMPENSATE; , , OFF"},
                     renamed("RACK/CHANGE", "TOOL/CHANGE", "FINE"),
                     renamed("CONTROL/NO_ALIGNMENT", "ALIGN/OFF", ""),
                     renamed("CONTROL/SPHERE_SIZE", "TIPQUAL/DIAMETER", "25"),
                     renamed("CONTROL/SPHERE_PLACE", "TIPQUAL/POSITION", "1, 2, 3"),
                     renamed("CONTROL/TIP_ALONG", "QUALIFY/DIRECTION", "0, 0.6, 0.8, 5"),
                     renamed("CONTROL/TIP_MIRROR", "QUALIFY/MIRROR", "BALL, BALL"),
                     renamed("CONTROL/TIP_RESET", "QUALIFY/RESET", "YES"),
                     renamed("CONTROL/TIP_NEW", "TIPQUAL/TIP", "F, B", kBall),
                     {"CONTROL/TIP_RELATE; T2, B, T1", "TIPQUAL/RELATE; T2, B, T1",
                      kBall + "\nTIPQUAL/TIP; T1, B", "", kSameResult},
                     {"CONTROL/SPEED_RESET;", "SETUP/DEVICE; 0"},
                     {"CONTROL/SPEED_FULL;", "SETUP/DEVICE; 1"},
                     {"CONTROL/JOYSTICK;", "SERVO/CONTROL; JOYSTICK"},
                     {"CONTROL/PROBE_OFF;", "PROBE/STATE; OFF"},
                     {"CONTROL/PROBE_ON;", "PROBE/STATE; ON"},
                     {"CONTROL/TOUCH_PROBE;", "PROBE/TYPE; TTP"},
                     {"CONTROL/FORMS; YES, NO", "SETUP/DEFAULT; , , YES, NO"},
                     {"CONTROL/PAUSE_OFF; PAUSE", "SETUP/DEVICE; , NO"},
                     {"CONTROL/PAUSE_ON; BLOCKS", "SETUP/DEVICE; , , YES"}};
  rows.insert(rows.end(), more.begin(), more.end());
}

void add_reports(Rows& rows) {
  for (const std::string axis : {"X", "Y", "Z", "R", "D", "A", "L", "M", "T"}) {
    rows.push_back({"AXISNOMINAL/" + axis + "; 1.5", "REPORT/NOMINAL; " + axis + ", 1.5"});
    rows.push_back({"TOLRANGE/" + axis + "; 0.2, -0.1",
                    "REPORT/NOMINAL; " + axis + ", , 0.2, -0.1" +
                        (axis == "D" ? "\nREPORT/NOMINAL; P, , 0.2, -0.1" : "")});
  }
  const std::string axes = "REPORT/GLOBAL; , , , , XYD", automatic = "\nREPORT/AUTO; , , , , ";
  const std::string text = "{\nSome text\n}";
  const Rows more = {
      {"LISTING/SUMMARY;", "FILE/SUMMARY; YES, PRINTER"},
      {"LISTING/BANNER;", "FILE/BANNER; PRINTER"},
      {"LISTING/PAGE; 4", "FILE/NEW_PAGE; 4, PRINTER"},
      {"LISTING/SKIP; 3", "FILE/SKIP; 3, PRINTER"},
      {"LISTING/HEADER; HEAD", "FILE/PART_HEADER; HEAD, PRINTER"},
      {"LISTING/DECIMALS; 5, 2", "FILE/CONFIGURE; , , , 5, 2, PRINTER"},
      {"LISTING/LAYOUT; SCREEN, 40, 2, EACH_PAGE, NO",
       "FILE/CONFIGURE; 40, 2, EACH_PAGE, , , SCREEN, NO"},
      {"LISTING/FORMAT; MINE",
       "REPORT/GLOBAL; , , , , , , MINE\nREPORT/GLOBAL; , , , , , , MEASURED"},
      {"LISTING/FEATURE; F", "REPORT/FEATURE; F, XYD, , PRINTER", kCircle + "\n" + axes},
      {"LISTING/SCREEN; " + text, "TEXT/WRITE; SCREEN, " + text},
      {"LISTING/PRINTER; " + text, "TEXT/WRITE; PRINTER, " + text},
      {"LISTING/BOTH; " + text, "TEXT/WRITE; SCREEN, " + text + "\nTEXT/WRITE; PRINTER, " + text},
      {"LISTING/DIRECTORY; {\nOTHER\n}", "FILE/PATHS; \"OTHER\"", "", "", kSameResult},
      {"LISTING/VALUES; 1.5, 2, {\nfirst\nmore\n}",
       "FILE/NEW_PAGE; 0, SCREEN\nFILE/WRITE; SCREEN, \"first %f\\nmore %f\\n\", 1.5, 2", "", "",
       kSameResult},
      {"LISTING/AXES; YZX",
       "REPORT/GLOBAL; , , , , YZX" + automatic + "YES\nREPORT/STD_PLANE; YZ_PLANE"},
      {"LISTING/AXES; NONE", "REPORT/GLOBAL; , , , , 0" + automatic + "NO"},
      {"LISTING/STATAXES; XY",
       "REPORT/GLOBAL; STATISTICS, , , , , XY\nREPORT/AUTO; STATISTICS, , , , YES"},
      {"LISTING/TOLERANCES; MMC", "REPORT/GLOBAL; , , , , XYDT, , , TP_MMC", axes},
      {"LISTING/TOLERANCES; VECT-TOL", "REPORT/GLOBAL; , , , , XYDP, , , BY_AXIS", axes},
      {"LISTING/STYLE; TOLERANCE", "REPORT/GLOBAL; , , , , , , TOLERANCE" + automatic + "YES", axes,
       kCircle},
      {"LISTING/STYLE; NONE", automatic + "NO"},
      {"LISTING/DIRECTORY; {\nOTHER\n}\nLISTING/DIRECTORY; {\n \n}", "", "", "", kSameResult},
      {"LISTING/RESET;", "REPORT/GLOBAL; , , , , 0, 0, MEASURED, BY_AXIS\nPRINTER/REDIRECT; P1"},
      {"LISTING/ERASE; OLD", "FILE/DELETE; \"OLD\", NO"},
      {"LISTING/REDIRECT; PAPER", "PRINTER/REDIRECT; PAPER, WRITE"},
      {"LISTING/REDIRECT; PRINTER", "PRINTER/REDIRECT; P1"},
      {"LISTING/SPOOL;", "", "", "", kSameResult},
      {"LISTING/SPOOL;", "FILE/PRINT; \"SPOOL\"",
       "PRINTER/REDIRECT; SPOOL\nFILE/WRITE; PRINTER, \"kept\\n\"", "", kSameResult},
      {"LISTING/CHART; F, X", "STATISTICS/CHART; TALLYSET, 0, 0, 7 * MILLI, 9.5 * MILLI, F, X"}};
  rows.insert(rows.end(), more.begin(), more.end());
}

void add_sheet_metal(Rows& rows) {
  const std::string shaft = "SHEET_METAL/SHAFT; , 0, 0.1, 1, 0.06, 0";
  const std::string top = shaft + "\nTOP = DEFINE/PLANE; 0, 0, 2.5, 0, 0, 1";
  const std::string at = "1, 2, 3, ", up = "0, 0.6, 0.8", out = "0.8, 0.6, 0";
  const auto measured = [&](const std::string& older, const std::string& native) {
    rows.push_back({"F = METAL/" + older, "F = SHEET_METAL/" + native, top, kDone});
  };
  rows.push_back({"METAL/SETUP; 1, 0.3, 1", "SHEET_METAL/SETUP; 4, 1, 0.3, , , NO, ALONG"});
  rows.push_back(
      {"METAL/SHAFT; BALL, 7, 8, 0, 0.6, 0.8", "SHEET_METAL/SHAFT; BALL, 0, 0.6, 0.8, 0, 0"});
  measured("SURFACE; VECTOR, " + at + up, "SURFACE; , NO, VECTOR, " + at + up);
  measured("SURFACE; AXIS, " + at + up + ", Z", "SURFACE; , NO, Z_AXIS, " + at + up);
  measured("SURFACE; EXECUTE, " + at + up, "SURFACE; , EXECUTE, VECTOR, " + at + up);
  measured("SURFACE; LEARN, " + at + up, "SURFACE; , LEARN, VECTOR, " + at + up);
  measured("EDGE; VECTOR, " + at + out + ", , , , ZX_PLANE, EXECUTE",
           "EDGE; , NO, VECTOR, " + at + out);
  measured("EDGE; BOTH, " + at + out + ", , , , ZX_PLANE, EXECUTE",
           "EDGE; , EXECUTE, Y_AXIS, " + at + out);
  rows.push_back({"F = METAL/EDGE_SHAFT; SAMPLE, " + at + out + ", TOP, , 4, , EXECUTE\n" + kDone,
                  "SHEET_METAL/SETUP; , 4\nF = SHEET_METAL/EDGE; TOP, EXECUTE, VECTOR, " + at +
                      out + "\nDONE/;\nSHEET_METAL/SETUP; , BALL",
                  top, "", kSameResult});
  measured("HOLE; 5, " + at + "9, " + up, "HOLE; , NO, 5, " + at + up + ", 9, 0, 270");
  measured("HOLE; 5, " + at + "9, " + up + ", TOP, 10, 200",
           "HOLE; TOP, NO, 5, " + at + up + ", 9, 10, 200");
  measured("STUD; 4, " + at + "9, " + up + ", 12", "STUD; , NO, 6, " + at + up + ", 9, 12");
  measured("STUD; 8, " + at + "9, " + up + ", 12, TOP, 10, 200",
           "STUD; TOP, NO, 8, " + at + up + ", 9, 12, 10, 200");
  measured("SLOT; " + at + "1, 0, 0, 8, 20, " + up + ", TOP, 6_POINTS",
           "SLOT; TOP, NO, 6_POINTS, YES, " + at + up + ", 1, 0, 0, 8, 20");

  // FN is the nominal feature; IN and UP only give a direction.
  const auto at_nominal = [&](const std::string& nominal, const std::string& older,
                              const std::string& native) {
    rows.push_back({"NOMINAL/AFFIX; BEHIND, N\nF = METAL/" + older, "F = SHEET_METAL/" + native,
                    shaft +
                        "\nIN = DEFINE/POINT; 1, 2, 3, -0.8, -0.6, 0\nUP = DEFINE/LINE; 0, 0, 0, " +
                        up + "\nFN = " + nominal,
                    kDone, kSameResult});
  };
  const std::string point = "DEFINE/POINT; " + at + up, upright = at + "0, 0, 1, ";
  const std::string hole = "HOLE; , NO, 5, " + at + up + ", 9";
  const std::string stud = "NOMINAL/CYLINDER; " + at + up + ", 9, OUTER, 12";
  const std::string slot = "SLOT; , NO, 5_POINTS, , " + at + up + ", 1, 0, 0, 8, 20";
  at_nominal(point, "NOMSURFACE; 4", "SURFACE; , EXECUTE, , " + at + up);
  at_nominal(point, "REFSURFACE; IN, X", "SURFACE; , NO, X_AXIS, " + at + out);
  at_nominal(point, "REFEDGE; IN, VECTOR", "EDGE; , NO, VECTOR, " + at + out);
  at_nominal("NOMINAL/CIRCLE; " + at + up + ", 4.5", "NOMHOLE; 5, 1, 1", hole);
  at_nominal("NOMINAL/CIRCLE; " + at + up + ", 4.5", "NOMHOLE2; 5, 1, 2", hole);
  at_nominal("NOMINAL/CIRCLE; " + upright + "4.5", "REFHOLE; 5, UP", hole);
  at_nominal("NOMINAL/CIRCLE; " + at + up + ", 4.5", "PLAINHOLE; 5", hole);
  at_nominal(stud, "NOMSTUD; 8, 1, 1", "STUD; , NO, 8, " + at + up + ", 9, 12");
  at_nominal("NOMINAL/CYLINDER; " + upright + "9, OUTER, 12", "REFSTUD; 8, UP",
             "STUD; , NO, 8, " + at + "0, -0.6, -0.8, 9, 12");
  at_nominal("NOMINAL/SLOT; 0, " + at + up + ", 1, 0, 0, 8, 20", "NOMSLOT; 1, 1", slot);
  at_nominal("NOMINAL/SLOT; 0, " + upright + "1, 0, 0, 8, 20", "REFSLOT; UP", slot);
}

}  // namespace

std::vector<Twins> twins() {
  Rows rows = features();
  for (const auto add :
       {add_form_errors, add_calculations, add_flow, add_machine, add_reports, add_sheet_metal})
    add(rows);
  return rows;
}

}  // namespace qt7::test
