#include "qt7/gui/learn/learned_commands.h"

#include <algorithm>
#include <array>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/hook_commands.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/learn/pcd_line.h"
#include "qt7/gui/learn/tips_while_learning.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/learn/ways/way_here.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/frame.h"
#include "qt7/measure/features/typed_point.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {

Co TextCommandCo;

namespace {

bool writing = false;  // the command buffer, into the program

constexpr int kCheckLine = kParseLine | kExecute, kRunLine = kCheckLine | kCallHandler,
              kWriteLine = kWriteCommand | kBuildViewBlocks,
              kStoreLearnedText = kCallHandler | kWriteLine;

// In the order of Interpret. The words are those of the log.
struct Request {
  int code;
  const char* name;
  const char* word;
};
constexpr Request kRequests[] = {{0, "NOP", "nop"},
                                 {kCheckLine, "PARSEONLY", "0"},
                                 {kCheckLine, "PARSEONLY", "0v"},
                                 {kRunLine, "EXECONLY", "1"},
                                 {kRunLine | kKeepPointBuffer, "EXECSAVEPB", "2"},
                                 {kRunLine | kUseController, "EXECDCC", "3"},
                                 {kRunLine | kUseController, "EXECDCC", "3w"},
                                 {kRunLine | kWriteLine, "EXECWRITE", "4"},
                                 {kRunLine | kUseController | kWriteLine, "EXECDCCWRITE", "5"},
                                 {kCheckLine | kWriteLine, "PARSEWRITE", "6"},
                                 {kParseLine | kWriteLine, "PARSENOCHECKWRITE", "7"}};
static_assert(std::size(kRequests) == static_cast<std::size_t>(Interpret::kWrite) + 1);
constexpr const char* kSourceWords[] = {"nop", "bnd", "arg", "mea", "rpt"};
constexpr const char* kBufferWords[] = {"nop", "ins", "upd", "dxi", "bxd"};
constexpr const char* kScreenWords[] = {"nop", "var", "spd", "ins", "pc ", "uto"};

template <typename Row, std::size_t N, typename Choice>
constexpr const Row& row_of(const Row (&rows)[N], Choice choice) {
  return rows[static_cast<std::size_t>(choice)];
}

bool moves_machine(const pcd& p, Interpret mode) {
  return p.servo != 0 && (row_of(kRequests, mode).code & kUseController);
}

bool is_error(int status) { return status != kOk && !is_warning(status); }

int finish(pcd& p, int status) {
  p.error = static_cast<int16_t>(status);
  return status;
}

// An empty argument is an error from here on.
int refuse_empty_arguments(pcd& p) {
  for (int i = 0; i < p.nargs; ++i)
    if (in_use(p, i) && p.ArgError[i] == kErrArgumentEmpty) p.ArgError[i] = kErrAutoArgumentEmpty;
  return finish(p, kErrAutoArgumentEmpty);
}

void print_gm(const char* title, int status) {
  mp(3, "print_gm- %s: %s\n", title, gm->line.c_str());
  mp(3, "    error= %d,  %s\n", status, status == kOk ? "" : GetError(status).c_str());
  if (status == kErrServo || gm->result == kErrServoFatal || status == kErrLabelCharacter) return;
  const Co& co = gm->co;
  mp(3, "    line:%d, %s/%s;\n", co.Lineno, co.Command.c_str(), co.Option.c_str());
  mp(3, "    num_args_req:%d, num_args_act: %d\n", co.num_args_req, co.num_args_act);
  mp(3, "    [--] %s >>>> [%d] %s\n", co.Label.c_str(), co.LabelStatus,
     co.LabelStatus == kOk ? "" : GetError(co.LabelStatus).c_str());
  for (int i = 0; i < std::clamp(co.num_args_act, 0, kMaxArguments); ++i)
    mp(3, "    [%d] %s -- %s\n", i, co.ar[i].arg.c_str(),
       co.ar[i].ArgError == kOk ? "" : GetError(co.ar[i].ArgError).c_str());
}

int write_manual(Interpret mode, int hits) {
  gm->line = pcd_manual(hits);
  return the_frame().TestFatal(GuiInter(row_of(kRequests, mode).code, *gm));
}

int all_hits() { return PointsRequested + PointsInFile; }

// The interpreter counts a hit when it sends the probe off, whether or not that finds the part.
void take_back_hits(int hits) {
  if (hits <= 0) return;
  PointsRequested = std::max(PointsRequested - hits, 0);
  while (NumberToBeReadPB() > PointsRequested && ClearLastHit() == kOk) {
  }
}

bool same_texts(const pcd& a, const pcd& b) {
  return std::equal(std::begin(a.data), std::end(a.data), b.data);
}

// state: the machine's before the command ran; hits: how many it has counted; as_run: MbNode's.
int after_interpreter(pcd& p, InBuffer action, int32_t state, int hits, int32_t as_run,
                      uint32_t extra) {
  switch (action) {
    case InBuffer::kInsert:
      if (const int bad = buf_insert(p, state, extra)) return take_back_hits(hits), bad;
      if (hits > 1) buf_current()->hits = hits;
      buf_current()->as_run = as_run;
      return insertAdditionalCo();
    case InBuffer::kUpdate:
      return buf_update(p);
    case InBuffer::kInsertAfterMark:
    case InBuffer::kInsertBeforeMark:
      return buf_insert_at_mark(p, action == InBuffer::kInsertBeforeMark);
    case InBuffer::kNothing:
      return kOk;
  }
  fatal("buf_after_intp");
}

// CAD/READ leaves the model's statements in its place when it is asked to. With both, the program
// would still need the file.
bool has_written_itself(const pcd& p) {
  constexpr int kYesWord = 251;
  return p.minor == op::kA321Align ||
         (p.minor == op::kCadRead && slot_text(p, first_argument(p) + 1) == GetSwitch(kYesWord));
}

// Writing the buffer: points taken by hand are counted and become one line.
class BlockWriter {
 public:
  int operator()(pcd& p, int step, uint32_t attributes) {
    if (step == 1) points_ = 0;
    if (step == 2)
      return points_ ? write_manual(Interpret::kRunAndWrite, std::exchange(points_, 0)) : kOk;
    return step == 3 ? write(p, attributes & kBufRunsLater) : kOk;
  }

 private:
  int write(pcd& p, bool runs_now) {
    if (p.major == cmd::kManual) {
      ++points_;
      return kOk;
    }
    if (points_)
      if (const int bad = write_manual(Interpret::kCheckAndWrite, std::exchange(points_, 0)))
        return bad;
    if (has_written_itself(p)) return skip("", p.minor);
    if (p.major == cmd::kReport)
      return intp_pcd(p, runs_now ? Interpret::kRunAndWrite : Interpret::kCheckAndWrite);
    if (p.major == cmd::kText) return write_text(p);
    const OptionFields option = fields_of(p);
    if (option.option_class == kEndOfProgram || option.option_class == kEndOfCalledProgram)
      return intp_pcd(p, Interpret::kRunAndWrite);
    if (p.major == cmd::kMacro && IntConf(setting::kWriteMacros) == 0)
      return skip("MACRO", p.minor);
    if (option.controller & option_bit::kNeverWritten) return skip("", p.minor);
    if (p.major == cmd::kPlot && program_settings().WritePLOTtoLLF == 0) {
      mp(3, "pcd_write: Do not write PLOT cmd\n");
      return kOk;
    }
    const bool is_position = p.minor == op::kMeasure || p.minor == op::kMoveProbe;
    return intp_pcd(p, is_position ? Interpret::kWrite : Interpret::kCheckAndWrite);
  }

  static int skip(const char* what, int32_t code) {
    mp(3, "pcd_write: Do not write %s%s%d\n", what, *what ? " " : "", code);
    return kOk;
  }

  static int write_text(pcd& p) {
    std::string text;
    if (const int bad = buf_get_text(p, p.argtext, text)) return bad;
    if (const int bad = SaveTextBufferRTL(gm->co, text)) return bad;
    TextCommandCo = gm->co;
    if (const int bad = intp_pcd(p, Interpret::kRun)) return bad;
    return the_frame().TestFatal(GuiInter(kStoreLearnedText, *gm));
  }

  int points_ = 0;
};

// The results screen only leaves its reports in the buffer, where they run as they are written.
// Settings run then too, in their turn among them.
bool runs_later(const pcd& p, Interpret mode) {
  if (p.major != cmd::kReport) return false;
  const bool runs_now = mode > Interpret::kCheckWithGaps;
  return !runs_now || p.minor != op::kReportFeature || buf_runs_later();
}

struct Busy {
  Busy() { the_operator().BusyCursor(true); }
  ~Busy() { the_operator().BusyCursor(false); }
};

int show_points() { return IP == ShownPoints::kNone ? kOk : the_learn_screens().show_points(IP); }

// The notes and comments of a model may be longer than what can be typed.
int store_long_texts(pcd& p, const Co& co) {
  const int first = first_argument(p);
  std::string text;
  if (co.comm_opt_num == op::kComment) {
    const int bad = GetQuotedString(co.txt, text);
    return bad ? bad : buf_save_text(p, first, text);
  }
  for (int i = first; i < p.nargs; ++i) {
    const CoArg& argument = co.ar[i - first];
    if (p.ArgError[i] != kErrTooLong || argument.ArgKind != kQuotedArgument) continue;
    if (const int bad = GetQuotedStringWithQuotes(argument.u.position, text)) return bad;
    if (const int bad = buf_save_text(p, i, text)) return bad;
    p.ArgError[i] = kOk;
  }
  return check_room(p, co.num_args_act, kErrTooManyArguments);
}

int insert_generated(const Co& co, int command, uint32_t extra) {
  pcd p;
  const int state = state_with_arguments(co.comm_opt_num, co.num_args_act);
  if (const int bad = pcd_new(p, command, co.comm_opt_num, kFromMacro, state)) return bad;
  int copied = pcd_cocpy(p, co, kOk);
  if (copied == kErrTooLong) copied = store_long_texts(p, co);
  // A nominal command is only shown.
  if (copied != kOk && !(extra & kBufNominal)) return copied;
  if (command == cmd::kReport) extra |= kBufRunsLater;
  return buf_insert(p, st_put(), extra);
}

int take_user_point(const pcd& p) {
  std::array<std::string, 9> texts;
  for (int i = 0; i < 9; ++i) texts[i] = varlate_get(p, i).substr(0, 24);
  for (int i = 3; i < 6; ++i)  // the direction may be left out
    if (texts[i].empty()) texts[i] = "0";
  return PutUserPoint(texts, p.minor == op::kMeasure ? texts[6] : "");
}

int start_geometry(const pcd& p, OnScreen action) {
  EE.required = static_cast<int16_t>(the_learn_screens().GeomPoints(p.minor));
  if (action != OnScreen::kRedraw) {
    EE.taken = static_cast<int16_t>(PointsRequested);
    EE.required = std::max(EE.required, EE.taken);
  }
  the_learn_screens().refresh_geometry();
  if (action == OnScreen::kRedraw) return kOk;
  IP = ShownPoints::kGeometry;
  return show_points();
}

int start_automatic(const pcd& p) {
  if (const int bad = ResetPB()) return bad;
  EE.required = static_cast<int16_t>(the_learn_screens().AutoPoints(p.minor));
  PointsRequested = 0;
  EE.taken = 0;
  the_learn_screens().refresh_geometry();
  IP = ShownPoints::kAutomatic;
  return show_points();
}

int count_point(const pcd& p, OnScreen action) {
  int result = kOk;
  if (action == OnScreen::kTakePosition) result = take_user_point(p);
  if (action == OnScreen::kUpdate) {
    if (PointsRequested >= kMaxHits) return as_warning(kErrTooManyHits);
    ++PointsRequested;
  }
  return result == kOk ? show_points() : result;
}

// The commands of a frame that goes: taken back after an error, else freed from its variables.
int close_frame(int rc) {
  if (rc != 0) return (void)buf_del(kMarkMacro), rc;
  return the_learn_screens().IsAcqOk() ? do_buffer(0) : buf_realize(0);
}

}  // namespace

void take_learned_text(Co& co) {
  if (COMM_ID != cmd::kText || TextCommandCo.NumLines == 0) return;
  co.NumLines = std::exchange(TextCommandCo.NumLines, 0);
  co.txt = std::exchange(TextCommandCo.txt, 0);
}

int do_pcd(pcd& p, LearnAction action, Interpret mode, int command, int32_t code,
           const LearnedValues& values) {
  mp(3, "----do_pcd: [%s%s%s %s]\n", row_of(kSourceWords, action.values),
     row_of(kBufferWords, action.buffer), row_of(kScreenWords, action.screen),
     row_of(kRequests, mode).word);
  const int filled = to_pcd(p, action.values, command, code, values);
  if (filled != kOk) return finish(p, filled == 1 ? kOk : filled);

  const int32_t state = action.buffer == InBuffer::kInsert ? st_put() : 0;
  if (state < 0) return finish(p, state);

  int warning = kOk;
  const auto goes_on = [&](int status) {
    if (is_warning(status)) warning = status;
    return !is_error(status);
  };
  const bool later = runs_later(p, mode);
  const int hits_before = all_hits();
  const bool waits = later && p.minor == op::kReportFeature && mode != Interpret::kNothing;
  if (moves_machine(p, mode)) read_scales();  // the last bit of the hand's way isn't the machine's
  const WayHere before(p);
  if (action.buffer == InBuffer::kInsert && !before.may_be_learned()) return finish(p, kErrAborted);
  const Vec3 scales_before = scales_now();
  const double table_before = cv()->table_angle;
  const int run = intp_pcd(p, waits ? Interpret::kCheck : mode);  // nothing is printed twice
  const int hits = p.type & kPointRecord ? all_hits() - hits_before : 0;
  if (!goes_on(run)) {  // the record has the interpreter's error
    before.note_failure(p);
    take_back_hits(hits);
    return run;
  }
  const pcd ran = mode == Interpret::kNothing ? p : with_values(p, gm->co);
  const int shown = var_pcd(p, action.screen);
  if (!goes_on(shown)) return finish(p, shown);
  const bool refused = warning == as_warning(kErrTooManyHits);  // a hit that isn't counted
  const bool inserts = action.buffer == InBuffer::kInsert && !refused;
  if (inserts) {
    if (const int bad = before.learn(p, state)) return finish(p, bad);
    if (measures_by_itself(p) && moves_machine(p, mode)) note_measured_from_here();
  }
  const int kept = refused ? kOk
                           : after_interpreter(p, action.buffer, state, hits,
                                               same_texts(ran, p) ? -1 : buf_save_data(ran),
                                               later ? uint32_t{kBufRunsLater} : 0);
  if (!goes_on(kept)) return finish(p, kept);
  if (inserts)
    note_place_in_run(p, moves_machine(p, mode), scales_before, cv()->table_angle != table_before);

  if (warning == kOk || warning == as_warning(kErrNoProgram)) return warning;
  the_learn_screens().MsgeWarningPCD("ARGWARNING", p, as_error(warning));
  if (!refused) return kOk;
  p.error = 0;
  return warning;
}

int to_pcd(pcd& p, ValuesFrom source, int command, int32_t code, const LearnedValues& values) {
  constexpr uint32_t kKeptTypes = 0x633;
  const uint32_t type = kOneShot | (D1 ? D1->type & kKeptTypes : 0);
  switch (source) {
    case ValuesFrom::kFields:
      return the_learn_screens().pcd_fdget(p);
    case ValuesFrom::kVariables:
      return bind_args(p);
    case ValuesFrom::kMeasured:
      if (const int bad = pcd_new(p, command, code, type, kUnderControl)) return bad;
      return fill_from_result(p, values);
    case ValuesFrom::kReport:
      if (const int bad = pcd_new(p, command, code, type, 0)) return bad;
      return fill_from_report(p, values);
    case ValuesFrom::kRecord:
      break;
  }
  return kOk;
}

int intp_pcd(pcd& p, Interpret mode) {
  std::string line;
  if (const int bad = pcd_llf(p, line)) return finish(p, bad);
  gm->line = line;
  mp(3, "-----[%s]  %s\n", row_of(kRequests, mode).name, line.c_str());
  return mode == Interpret::kNothing ? kOk : exec_pcd(p, mode);
}

int exec_pcd(pcd& p, Interpret mode) {
  const int request = row_of(kRequests, mode).code;
  const bool moves = moves_machine(p, mode);
  const bool shows_wait = moves && mode == Interpret::kRunOnMachineAndWait;
  if (moves) the_frame().SetInDCC(true);
  if (shows_wait) the_learn_screens().AutoWait(p, true);
  int status = the_frame().TestFatal(GuiInter(request, *gm));
  print_gm("exec_pcd", status);
  status = CopyArgErr(p, gm->co, status);
  if (status == kErrArgumentEmpty)  // the record's error still tells
    status = mode == Interpret::kCheckWithGaps ? kOk : refuse_empty_arguments(p);
  if (moves) {
    if (status == kOk) status = finish(p, fpxvaltalk(CCVALWAIT));
    if (status == kOk) read_scales();
    the_frame().SetInDCC(false);
    if (shows_wait) the_learn_screens().AutoWait(p, false);
    the_frame().dcc_manual();
  }
  return status;
}

int var_pcd(pcd& p, OnScreen action) {
  if (action == OnScreen::kNothing) return kOk;
  if (action == OnScreen::kStartPattern) return start_automatic(p);
  if (p.type & kGeometric) return start_geometry(p, action);
  if (p.type & kAcquires) {
    if (const int bad = ResetPB()) return bad;
    the_learn_screens().refresh_acquisition();
    IP = ShownPoints::kAcquisition;
    return show_points();
  }
  if (p.type & kScan) return show_points();
  if (p.type & kPointBuffer) return count_point(p, action);
  if (p.type & kTipRecord) {
    if (EE.up_for_feature) the_learn_screens().EEtip_set();
    return kOk;
  }
  if (p.major == '=' || p.major == '#') return show_points();
  if (p.minor == op::kMacroTitle) EE.title = StripQuote(slot_text(p, 0));
  if (p.minor == op::kMacroIcon) EE.name = slot_text(p, 0);
  if (p.minor == op::kMacroArrow)
    the_learn_screens().meas_IconArrow(leading_integer(slot_text(p, 0)),
                                       leading_integer(slot_text(p, 1)));
  return kOk;
}

int var_arg_execute() {
  IP = ShownPoints::kNone;
  return fpxvaltalk(CCVALWAIT);
}

int do_buffer(int rc) {
  const Busy busy;
  const bool scan_finished = the_learn_screens().IsAcqOk();
  ResetBlock();
  keep_place_in_run();
  pcd p;
  writing = true;
  int result = buf_traverse(p, BlockWriter(), 0xFFF0);
  writing = false;
  if (result == kOk) result = FlushBlock();
  if (result < 0) the_macros().merr_set_pcd(p, result);
  if (scan_finished)
    (void)buf_Mbdel(kBufScanStart, kBufScanEnd);
  else
    (void)buf_reset(0);
  mp(3, "do_buffer: %d\n", result);
  return result < 0 ? result : rc;
}

int write_buffer_only() {
  if (writing) return kErrBadRequest;  // a fatal error came while it was written
  BlockWriter writer;
  const auto write = [&writer](pcd& p, int step, uint32_t attributes) {
    if (step == 3 && p.major == cmd::kMacro) return int{kOk};
    if (step == 3 && p.major == cmd::kReport) return intp_pcd(p, Interpret::kCheckAndWrite);
    return writer(p, step, attributes);
  };
  pcd p;
  return buf_reset(buf_traverse(p, write, 0xFFF0));
}

int discard_buffer(int rc) {
  if (!writing && learning() && buf_keep_in_force()) (void)do_buffer(0);
  return buf_reset(rc);
}

int InsertNomCo(const Co& co, int command) {
  constexpr int kBusy = 1001, kNoLongerBusy = 1002;  // in place of a command's number
  if (command == kBusy || command == kNoLongerBusy) {
    the_operator().BusyCursor(command == kBusy);
    return kOk;
  }
  return insert_generated(co, command, kBufNominal);
}

int insertAdditionalCo() {
  Co co;
  int command = 0;
  for (std::string line; GetAdditionalCo(co, line, command) == 1;)
    if (const int bad = insert_generated(co, command, 0)) {
      (void)DeleteAppendBuffer();  // the rest doesn't belong to the next command
      return bad;
    }
  return kOk;
}

int buf_hook(int32_t step, int rc, int32_t& subscription) {
  void** const first = the_macros().macro_first_command();
  const bool has_commands = first && *first;
  switch (step) {
    case QT_STARTUP:
      subscription |=
          QT_INIT | QT_FIN | QT_NEW | QT_DEL | QT_ENTER | QT_LEAVE | QT_FLUSH | QT_CLEAR;
      return rc;
    case QT_INIT:
      return buf_init();
    case QT_FIN:
      buf_fin();
      return rc;
    case QT_NEW:
      buf_enter_frame();
      return rc;
    case QT_DEL:
      if (has_commands) rc = close_frame(rc);
      buf_leave_frame();
      return rc;
    case QT_ENTER:
    case QT_CLEAR:
      return buf_reset(rc);
    case QT_LEAVE:
    case QT_FLUSH:
      if (!has_commands) return rc;
      return rc == 0 ? do_buffer(0) : discard_buffer(rc);
    default:
      return rc;
  }
}

int st_hook(int32_t step, int rc, int32_t& subscription) {
  if (step == QT_STARTUP) subscription |= QT_ENTER | QT_SESSION;
  if (step == QT_SESSION) forget_place_in_run(), ask_about_tip_again();
  return step == QT_ENTER ? st_enter(rc) : rc;
}

}  // namespace qt7
