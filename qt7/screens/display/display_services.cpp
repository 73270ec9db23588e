#include "qt7/screens/display/display_services.h"

#include <array>
#include <cmath>
#include <optional>
#include <set>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/part_header.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/move_start.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/measure/align321/state.h"
#include "qt7/measure/learning/announced_moves.h"
#include "qt7/plot/report/report.h"
#include "qt7/screens/display/display_screens.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/roles/scan_recorder.h"

namespace qt7 {
namespace {

constexpr std::size_t kTextRoom = 40000;
constexpr int kMachineMoves = 644, kHowToRefuse = 645, kTouchTheReference = 1419, kNextPlace = 1570;
constexpr int kMoveToPlace = 146, kMoveByDistance = 147, kTurnsLater = 1743,
              kStandsAsLearned = 1744;
constexpr double kNotTurned_deg = 1;

// When the operator is asked before moves of a class.
enum AskBefore { kNever = 0, kAlways = 1, kAsItIs = 2, kAsItIsButNoAnalogServo = 3 };

struct DisplayState {
  std::string LastText;
  std::array<int, kMoveClasses> DCCPromptList = {kAsItIs, kAsItIs, kAsItIs, kAsItIs, kAsItIs};
  bool DCCPrompt = false;  // the next move that can be confirmed must be
  bool asks_to_move = false;
  bool has_moved = false;  // since the run began
  bool DidManual = false;  // the measure screen was shown, and no move came since
  bool Macro = false;      // the measure screen keeps the macro's icon
  bool titled = false;     // and the title that the program gives it
  int Curr_comm_opt_num = 0;
  PromptSetup prompt;
  MEASSCREEN measure;
};
DisplayState state;

// Programs with the angles at which their first move was agreed to: the next part, and the rest of
// a batch, go on without that question.
std::set<std::string> agreed_when_turned;

std::string text(int n) { return GetTextPtr(kText20, n); }

// Moves

// Where a move by a distance begins while the probe stands elsewhere. Then its end is asked about.
std::optional<Vec3> begins_elsewhere(const MoveQuestion& move) {
  if (move.text != kMoveByDistance || !interrupted_start.probe || interrupted_start.returns)
    return std::nullopt;
  Vec3 place;
  a_mach2part(interrupted_start.probe->v, true, cv()->part_alignment, place.v);
  return cv()->inch ? 1 / kMmPerInch * place : place;
}

std::string shown_values(const MoveQuestion& move, const Co& co, int first, const Vec3& begin) {
  if (move.values == 0) {
    const std::string planned = announced_moves(co);
    return CurLabel.str() + (planned.empty() ? "" : ": " + planned);
  }
  if (move.move_class == kRackMoves) return co.ar[first].arg.str();
  std::string shown;
  for (int i = 0; i < move.values && first + i < kMaxArguments; ++i) {
    const int decimals =
        static_cast<int>(cv()->resolution[cv()->inch ? 1 : 0][move.first_decimals + i]);
    double value = co.ar[first + i].u.d + begin[i];
    if (move.move_class == kTableMoves && cv()->second_angle_format == 2)
      value = rounded_dms(value, decimals);
    shown += (i ? " " : "") + fixed_text(value, 0, decimals);
  }
  return shown;
}

// Waits for the pause screen, with the text beside the drawing too.
int pause_with(const std::string& shown) {
  the_plot_view().UpdatePWPrompt(true, shown);
  const int answer = display_screens().PauseScreen(shown);
  the_plot_view().UpdatePWPrompt(false, "");
  return answer;
}

std::string next_place(const Co& co) {
  const int decimals = static_cast<int>(cv()->resolution[cv()->inch ? 1 : 0][0]);
  std::string place = text(kNextPlace);
  for (int i = 0; i < 3; ++i) {
    double value = 0;
    if (expr(co.ar[i].arg, value)) break;
    place += std::string("  ") + "XYZ"[i] + ' ' + fixed_text(value, 0, decimals);
  }
  return place;
}

bool opens_feature(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && option->kind_letter == 'D';
}

// Behind touches by hand a run goes up first, and then to where its way is known. That may be the
// first place in the next feature.
std::string place_behind_lift() {
  const KeptPlace kept;
  Co next;
  if (!ReadCoRTL(next) || (opens_feature(next) && !ReadCoRTL(next))) return "";
  return next.comm_opt_num == op::kMoveProbe ? next_place(next) + "\n" : "";
}

bool turns_wrist(const MoveQuestion& move, const Co& co, int first) {
  return move.move_class == kWristMoves &&
         (std::abs(co.ar[first].u.d - cv()->counter_a) >= kNotTurned_deg ||
          std::abs(co.ar[first + 1].u.d - cv()->counter_b) >= kNotTurned_deg);
}

// turns: the wrist, which swings the probe wherever that stands.
int confirm_move(const MoveQuestion& move, const std::string& values, bool turns) {
  if (learning()) return 0;
  const int setting = state.DCCPromptList[move.move_class];
  // A program that hasn't said how head and table stand may have been learned with others. Most go
  // up before they turn the table.
  std::string turned;
  const bool is_first = !std::exchange(state.has_moved, true);
  if (is_first) {
    const bool table_stays =
        move.move_class != kTableMoves && (state.DidManual || !table_is_turned_first());
    const std::string table = turned_text(false, table_stays);
    turned = turned_text(move.move_class != kWristMoves, false) + table;
    if (!table.empty()) turned += text(kTurnsLater) + "\n" + text(kStandsAsLearned) + "\n";
  }
  // The move may stand in a subroutine, which other programs call, too.
  const std::string program_and_turned = program_level(0).base_path + "\n" + turned;
  const bool asks_once = is_first && (turns || !turned.empty());
  if (asks_once && !agreed_when_turned.contains(program_and_turned)) state.DCCPrompt = true;
  if (setting != kAsItIs && setting != kAsItIsButNoAnalogServo) state.DCCPrompt = setting != kNever;
  if (probe_is_aside()) state.DCCPrompt = true;
  if (!state.DCCPrompt) {
    if (std::exchange(state.DidManual, false)) display_screens().MeasureScreenClear();
    return 0;
  }
  state.DidManual = state.DCCPrompt = false;
  state.asks_to_move = true;
  const int32_t commanded = vtalk.commanded;
  const int result =
      pause_with(text(kMachineMoves) + "\n" + turned + text(move.text) + "\n" + values + "?\n" +
                 (move.text == kMoveByDistance ? place_behind_lift() : "") + text(kHowToRefuse));
  state.asks_to_move = false;
  vtalk.commanded = commanded;  // the screen has only switched buttons; a move may be refused
  if (result == 0) agree_to_way();
  if (result == 0 && asks_once) agreed_when_turned.insert(program_and_turned);
  return result;
}

// Empty where the machine hasn't got it.
std::string wrist_line(int label) {
  const StatusSegment& status = *cv();
  if (without_controller() || CanDoDCC('W') != 0) return {};
  return text(label) + " A " + fixed_text(status.counter_a, 0, status.wrist_decimals) + "  B " +
         fixed_text(status.counter_b, 0, status.wrist_decimals) + "\n";
}
std::string table_line(int label) {
  const StatusSegment& status = *cv();
  if (without_controller() || CanDoDCC('T') < 0) return {};
  return text(label) + " " + fixed_text(status.table_angle, 0, status.table_decimals) + "\n";
}

// The measure screen

std::string option_name(int32_t code) {
  const OptionRec* option = GetOptId(code);
  if (!option || option->name.view().starts_with('*')) return " ";
  return option->name.str();
}

std::string command_title(const CommandRec* command, const std::string& option) {
  return (command ? command->name.str() : "") + "/" + option + ";";
}

void set_title(std::string title) {
  state.measure.Title = std::move(title);
  state.measure.TitleFlag = true;
}

void set_icon(std::string path) {
  state.measure.Icon = std::move(path);
  state.measure.Arrow[0] = state.measure.Arrow[1] = -1;
  state.measure.IconFlag = true;
}

void set_instruction(std::string instruction) {
  state.measure.Instruct = std::move(instruction);
  state.measure.LabelFlag = true;
}

std::string default_icon(int32_t code) {
  std::string icon, path;
  return GetDefIcon(code, icon, path) == kOk ? path : "";
}

void update_if_changed(std::string& field, bool& flag, std::string value) {
  if (field == value) return;
  field = std::move(value);
  flag = true;
}

// Of the points that stand behind a scan's command; the program stays where it is.
std::vector<std::string> places_that_follow() {
  std::vector<std::string> places;
  int64_t start = 0;
  if (learning() || GetPosRTL(kCommandSection, false, start)) return places;
  for (Co co; ReadCoRTL(co);) {
    if (co.comm_opt_num == op::kComment) continue;
    if (co.comm_opt_num != op::kMeasure) break;
    places.push_back(next_place(co));
  }
  (void)SetPosRTL(kCommandSection, start);
  return places;
}

void describe_manual_hits() {
  MEASSCREEN& screen = state.measure;
  if (screen.ScreenType & kScanScreen && !the_scan_recorder().ScanAssocWithDONE())
    set_instruction(text(62) + " " + option_name(op::kGeomPoint));
  // While samples of a sheet are taken, the kind holds the command that they serve.
  if (screen.ScreenType & kFeatureScreen && CurFeat.id != 0) {
    set_title(text(330) + " " +
              command_title(GetComRec(cmd::kSheetMetal), option_name(CurFeat.id)));
    set_instruction(text(state.Curr_comm_opt_num == op::kGeomPlane ? 331 : 332) + " " +
                    CurFeat.name.str());
  }
}

}  // namespace

int InitExecDisplay() {
  state = {};
  return 0;
}

void ReleaseExecDisplay(bool) { state.LastText.clear(); }

void SetPromptForDCC(int move_class, int setting) {
  if (move_class >= 0 && move_class < kMoveClasses) state.DCCPromptList[move_class] = setting;
}

void PromptForDCC(bool ask) { state.DCCPrompt = ask; }
bool asks_whether_to_move() { return state.asks_to_move; }

std::string turned_text(bool wrist, bool table) {
  constexpr int kWristStandsAt = 1722, kTableStandsAt = 1726;
  const StatusSegment& status = *cv();
  std::string turned;
  if (wrist && std::abs(status.counter_a) >= kNotTurned_deg) turned += wrist_line(kWristStandsAt);
  if (table && std::abs(std::remainder(status.table_angle, 360)) >= kNotTurned_deg)
    turned += table_line(kTableStandsAt);
  return turned;
}

std::string angles_now() {
  constexpr int kTable = 1741, kHead = 1742;
  std::string lines = table_line(kTable) + wrist_line(kHead);
  if (!lines.empty()) lines.pop_back();
  return lines;
}

int ask_before_move(const MoveQuestion& move, const Co& co, int first, int skip) {
  if (move.ability == 'W' && CanDoDCC('X') != 0) state.DCCPrompt = true;
  if (move.ability == 'X' && state.DCCPromptList[kServoMoves] == kAsItIsButNoAnalogServo &&
      CanDoDCC('P') != 0)
    return skip;
  MoveQuestion asked = move;
  const std::optional<Vec3> begin = begins_elsewhere(move);
  if (begin) asked.text = kMoveToPlace;
  return confirm_move(asked, shown_values(move, co, first, begin.value_or(Vec3())),
                      turns_wrist(move, co, first));
}

void UpdateMeasure(const Co& co) {
  state.DidManual = false;
  state.measure.ScreenType = kFeatureScreen;
  state.measure.Places.clear();
  state.measure.FlushPoints = co.comm_opt_num == op::kGeomSetpoint;
  const std::string option = option_name(co.comm_opt_num);
  if (!state.titled) set_title(command_title(GetComName(co.Command), option));
  if (!state.Macro) set_icon(default_icon(co.comm_opt_num));
  state.measure.Label = CurFeat.name.str();
  const std::string asked = IsQualifyTip(co.comm_opt_num) ? text(kTouchTheReference)
                                                          : TextBuild(62, 20, "", " " + option);
  set_instruction(state.titled ? state.measure.Title + ": " + asked : asked);
  state.Curr_comm_opt_num = co.comm_opt_num;
}

void UpdateMeasureScan(const Co& co) {
  const bool analog = co.comm_opt_num == op::kScanManual && CanDoDCC('P') != 0;
  state.measure.ScreenType = analog ? kScanScreen | kAnalogScan : kScanScreen;
  state.measure.FlushPoints = true;
  set_title(command_title(GetComRec(cmd::kScan), option_name(ScanFile.code)));
  set_icon(default_icon(ScanFile.code));
  state.measure.Label = ScanInfo.nominal_name.str();
  set_instruction(text(62) + " " + (ScanFile.code == co.comm_opt_num ? "?" : CurFeat.name.str()));
  // Not again at each of its points, which may be thousands.
  if (co.comm_opt_num != op::kMeasure) state.measure.Places = places_that_follow();
  state.Curr_comm_opt_num = co.comm_opt_num;
}

void note_tool_in_use() {
  MEASSCREEN& screen = state.measure;
  if (IntConf(setting::kToolRack) && ToolData.slot_of_tool >= 0 && ToolData.slot_of_tool <= 8)
    update_if_changed(screen.Tool, screen.ToolFlag,
                      ToolData.tool_names[ToolData.slot_of_tool].str());
}

int UpdateManual(int required) {
  MEASSCREEN& screen = state.measure;
  state.DidManual = state.DCCPrompt = true;
  screen.Required = required;
  screen.Taken = 0;
  update_if_changed(screen.Tip, screen.TipFlag, cv()->tip.data.rname.str());
  note_tool_in_use();
  describe_manual_hits();
  DumpMEASSCREEN("UpdateManual-Enter", screen);
  the_plot_view().UpdatePWPrompt(false, screen.Label + ": " + screen.Instruct);
  const int result = display_screens().MeasureScreen(screen);
  the_plot_view().UpdatePWPrompt(false, "");
  DumpMEASSCREEN("UpdateManual-Exit ", screen);
  return result;
}

int ReMeasure(const FeatureRec& feature, const Co& co) {
  note_feature_of_run(state.DidManual);
  double form_error = 0;
  if (!state.DidManual || co.comm_opt_num == op::kGeomSetpoint || GetComId(co.Command) == -1 ||
      GetExtValue(form_error, feature, "F") != 0)
    return 0;
  return display_screens().FormErrScreen(form_error);
}

void UpdateMacro(bool on) {
  state.Macro = on;
  state.titled = false;
  state.measure.Title.clear();
  if (on && Tolerance.stdplane >= 0 && Tolerance.stdplane < kStandardFeatures)
    Misc.refpl = StandList[Tolerance.stdplane];
}

void UpdateTitle(std::string_view title) {
  set_title(std::string(title));
  state.titled = state.Macro && !title.empty();
}

void UpdateIcon(std::string_view path) {
  set_icon(path.empty() ? default_icon(-1) : std::string(path));
}

void UpdateIconArrow(int first, int second) {
  const int arrows[] = {first, second};
  for (int i = 0; i < 2; ++i) {
    int& stored = state.measure.Arrow[i];
    if (arrows[i] == -1 || arrows[i] == stored) continue;
    stored = arrows[i];
    state.measure.IconFlag = true;
  }
}

void DumpMEASSCREEN(const char* where, const MEASSCREEN& ms) {
  constexpr uint32_t kMask = trace::kFeat;
  lprintf(kMask, "DumpMEASSCREEN(%s): PointsRequested = %d; Required = %d, Taken = %d\n", where,
          PointsRequested, ms.Required, ms.Taken);
  lprintf(kMask, " TitleFlag = %d; Title = %s\n", ms.TitleFlag, ms.Title.c_str());
  lprintf(kMask, " Arrow = %d %d; IconFlag = %d; Icon = %s\n", ms.Arrow[0], ms.Arrow[1],
          ms.IconFlag, ms.Icon.c_str());
  lprintf(kMask, " TipFlag = %d; Tip = %s\n", ms.TipFlag, ms.Tip.c_str());
  lprintf(kMask, " ToolFlag = %d; Tool = %s\n", ms.ToolFlag, ms.Tool.c_str());
  lprintf(kMask, " LabelFlag = %d; Label = %s\n", ms.LabelFlag, ms.Label.c_str());
  lprintf(kMask, " Instruct = %s\n", ms.Instruct.c_str());
  lprintf(kMask, " ScreenType = %d; FlushPoints = %d\n", ms.ScreenType, ms.FlushPoints);
}

const MEASSCREEN& measure_screen() { return state.measure; }

// Texts and questions

// False when there was no room, and the text begins anew.
bool add_to_text(std::string_view added) {
  const bool fits = state.LastText.size() + added.size() < kTextRoom;
  if (!fits) state.LastText.clear();
  state.LastText += added;
  return fits;
}

int UpdateText(std::string_view added) {
  return add_to_text(added) ? display_screens().append_text(added)
                            : display_screens().TextScreen(state.LastText);
}

int UpdateTextControl(bool keep) {
  if (keep) return 0;
  state.LastText.clear();
  return display_screens().TextScreen("");
}

int UpdateSummary(int mode, std::string_view summary) {
  enum { kReplace, kAppendAndShow, kAppend };
  if (mode == kReplace) state.LastText = summary;
  if (mode == kAppend || mode == kAppendAndShow) state.LastText += summary;
  return mode == kAppendAndShow ? display_screens().TextScreen(state.LastText) : 0;
}

int UpdateTextWrite(const Co& co) {
  ReadTextBufferRTLFlag = true;
  std::string block;
  if (const int error = ReadTextBufferRTL(co, block)) return error;
  state.LastText = std::move(block);
  return display_screens().TextScreen(state.LastText);
}

int UpdatePrompt(const Co& co, std::string& reply) {
  ReadTextBufferRTLFlag = true;
  std::string question;
  if (const int error = ReadTextBufferRTL(co, question)) return error;
  state.DCCPrompt = false;
  return display_screens().PromptScreenReply(co.comm_opt_num, state.prompt, question, reply);
}

int UpdatePause(std::string_view shown) {
  state.DCCPrompt = false;
  return pause_with(std::string(shown));
}

int UpdateExternalTable(double degrees) {
  const int decimals = static_cast<int>(cv()->resolution[cv()->inch ? 1 : 0][3]);
  const std::string question =
      text(149) + "\n" + fixed_text(degrees, 0, decimals) + " DEGREES\n" + text(150);
  return display_screens().ask_large(question) ? 0 : kErrAborted;
}

int UpdatePPV(std::string_view name, std::string_view report_text) {
  FeatureRec feature;
  if (const int error = GetResUser(name, feature)) return error;
  Device& device = files().FD[kTextArea];
  PreviewRecord record;
  record.name = name;
  record.has_form_error = feature.id & kHasAnyPosition;
  record.deviation = feature.sdev;
  record.minimum = feature.dmin;
  record.maximum = feature.dmax;
  record.form_error = feature.form;
  record.axes = device.PrtAxes.str();
  record.tolerance_mode = device.TolMode;
  record.format = device.TolFormat;
  record.custom_format = device.UserFmt.str();
  record.standard_plane = Tolerance.stdplane;
  record.report = report_text;
  add_to_text(report_text);
  device.NeedBanner = device.BannerMode != 0;  // the next report has the screen to itself
  return wait_for_operator(Driving::kAside, [&] { return display_screens().PPVScreen(record); });
}

int UpdateHeader(std::string_view path, int device) {
  if (learning() && !display_screens().ask_done("Press DONE to execute the\n Part Header File"))
    return 1;
  std::string header;
  if (const int result = display_screens().HeaderScreenReply(path, header)) return result;
  if (device == kTextArea)
    if (const int result = UpdateTextControl(false)) return result;
  return write_header(device, header);
}

std::string ExecuteMsg(const Co& co) {
  constexpr struct {
    int code, text;
    bool name_always;
  } kQuestions[] = {{op::kToolChange, 229, false},
                    {op::kExecSubroutine, 226, true},
                    {op::kA321Execute, 230, true}};
  if (co.comm_opt_num == op::kA321Align) return Text321InLearn();
  for (const auto& row : kQuestions) {
    if (row.code != co.comm_opt_num) continue;
    const bool named = row.name_always || co.ar[0].ArgError == 0;
    return text(row.text) + (named ? ": " + co.ar[0].arg.str() : "") + " ?\n";
  }
  return text(226) + " ?\n";
}

}  // namespace qt7
