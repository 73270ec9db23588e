// The calls that go upwards: what lower folders ask of screens, controller link and CAD model.
//
// The defaults are harmless and are what console tools run with. The measuring program fills the
// struct at start-up; a test fills just what it watches. Whoever needs a further call adds a line
// here, with a default that lets a program without screens and machine go on.
#pragma once
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/foundation/learn_calls.h"

namespace qt7 {

struct Co;
struct FeatureRec;
struct BlockInfo;
struct SetPoint;
int f_MakeName(std::string_view name, int kind, std::string& path);
int IntConf(int item);

struct Upcalls;
Upcalls& upcalls();

struct Upcalls {
  // Asking the operator. Answers 0 for yes, kErrRefused or kErrAborted for no.
  std::function<int(int question, std::string_view text, std::string_view file)> DoFileConfirm =
      [](int, std::string_view, std::string_view) { return 0; };
  std::function<int(int text1, std::string_view with1, int text2, std::string_view with2, bool ask)>
      DoPrompt = [](int, std::string_view, int, std::string_view, bool) { return 0; };
  std::function<bool(std::string_view title, std::string_view question)> PrteAskOk =
      [](std::string_view, std::string_view) { return true; };

  // A text that the operator acknowledges. help: key of the help page, or empty.
  std::function<void(std::string_view help, std::string_view text)> MsgeWarning =
      [](std::string_view, std::string_view) {};
  // Whether to try again after a failure that the operator can mend.
  std::function<bool(std::string_view question)> AskRetry = [](std::string_view) { return false; };
  std::function<bool(std::string_view help, std::string_view question)> MsgeConfirm =
      [](std::string_view, std::string_view) { return true; };

  // Requests of the operator and the server, polled between commands: 0 go on, kJumped, else stop.
  std::function<int(const char* caller)> CheckForAction = [](const char*) { return 0; };

  // What the waiting loop serves beside the server's messages: windows (true when there was
  // something), then deferred calls and counters.
  std::function<bool()> ServeDisplay = [] { return false; };
  std::function<void(bool polling)> ServeIdleTurn = [](bool) {};
  // The operating modes, entered on a request, and the pause screen.
  std::function<void()> qt7_execute = [] {};
  std::function<void()> qt7_learn = [] {};
  std::function<void()> qt7_append = [] {};
  std::function<void()> qt7_terminate = [] {};
  std::function<void()> qt7_kill = [] { upcalls().main_exit(-1); };
  std::function<void(std::string_view text)> DisplayPauseScreen = [](std::string_view) {};
  std::function<void()> ClearPauseScreen = [] {};
  // The screens of the modes, which the main loop starts.
  std::function<void()> x_entry = [] {};
  std::function<void()> learn_entry = [] {};
  std::function<void()> append_entry = [] {};
  std::function<void()> edit_program = [] {};  // the program's text, in the editor
  std::function<void(const char* mode)> block_edit_manage = [](const char*) {};
  // Whether the part program handles an error itself: kJumped when it does.
  std::function<int(const char* caller, int code)> aerror = [](const char*, int code) {
    return code;
  };
  std::function<bool()> ScanAssocWithDONE = [] { return false; };

  // Server, compensation and controller of a running instance. A program without them goes on.
  std::function<int()> InitSys = [] { return 0; };  // attaches to the server
  std::function<void()> CloseDalvo = [] {};         // and detaches
  std::function<void(bool on)> MessageState = [](bool) {};
  std::function<int()> GetAttachedCompData = [] { return 0; };
  std::function<int()> InitCompData = [] { return 0; };
  std::function<void()> KillComp = [] {};
  std::function<void(int on)> comp_force = [](int) {};  // volumetric compensation on or off
  // The probe offset that the compensation applies; already 0 when it is called.
  std::function<int(double offsets[3])> comp_offsets = [](double*) { return 0; };
  // Corrects a machine position that was read with a probe offset; towards_machine: one to move to.
  std::function<int(const double point[3], double table_angle, const double probe_offset[3],
                    int towards_machine, double corrected[3])>
      dovolcomp = [](const double* point, double, const double*, int, double* corrected) {
        for (int i = 0; i < 3; ++i) corrected[i] = point[i];
        return 0;
      };
  // a - b as the compensated machine sees it.
  std::function<int(const double a[3], const double b[3], double offset[3])> dovoloffset =
      [](const double* a, const double* b, double* offset) {
        for (int i = 0; i < 3; ++i) offset[i] = a[i] - b[i];
        return 0;
      };
  std::function<bool()> CheckDeath = [] { return true; };     // the controller link has ended
  std::function<int()> CheckIplError = [] { return 0; };      // a pending error of the controller
  std::function<int()> CheckCtllinkError = [] { return 0; };  // one of its link process
  std::function<bool()> ProgramRuns = [] { return false; };   // a part program is being executed
  std::function<void()> sm_init = [] {};                      // sheet-metal settings to defaults
  // Has the operator turn the table; 0 when that is done.
  std::function<int(double degrees)> UpdateExternalTable = [](double) { return 0; };
  // The marker of the probe in the CAD view. from_machine: not in part coordinates yet; to_display:
  // in mm.
  std::function<void(const double point[3], bool from_machine, bool to_display)> FlyingProbe =
      [](const double*, bool, bool) {};
  std::function<int()> servo_kind = [] { return 0; };
  std::function<double(int parameter)> GETservovalue = [](int) { return 1000.0; };
  std::function<bool()> FlyCapable = [] { return false; };

  std::function<int()> wrist_in_use = [] { return IntConf(21); };
  // Asks before a move under computer control. check: number of the question's text; the values
  // from first_argument on are shown. skip: the answer on machines that can't make the move.
  std::function<int(int check, const Co&, int first_argument, int skip)> OkayToDoDCC =
      [](int, const Co&, int, int) { return 0; };
  std::function<void(bool ignore)> IgnoreOkayToDoDCC = [](bool) {};
  // A 3-2-1 alignment is being made, which moves the machine itself.
  std::function<bool()> ForceDccIn321 = [] { return false; };
  // The overhang of the tip's shaft that sheet metal is measured with has another value.
  std::function<int(double overhang)> CheckSM_Overhang = [](double) { return 0; };
  // Reads the head alignment that this station got from the others, or stores it for them.
  std::function<int(bool write)> MergeAlign = [](bool) { return 0; };

  // The execute screen.
  std::function<void(std::string_view text)> UpdateText = [](std::string_view) {};
  std::function<void()> UpdateTextControl = [] {};  // empties the text area at a page break
  // Shows a text block; 1: not shown, its lines are to go through UpdateText.
  std::function<int(const Co&)> UpdateTextWrite = [](const Co&) { return 1; };
  // Position 0 replaces the summary, 1 appends and shows it, 2 appends.
  std::function<int(int position, std::string_view text)> UpdateSummary =
      [](int, std::string_view text) { return upcalls().UpdateText(text), 0; };
  std::function<int(std::string& line)> UpdateKeyboard = [](std::string&) { return -23; };
  std::function<int(std::string_view path, int device)> UpdateHeader = [](std::string_view, int) {
    return 0;
  };
  std::function<int(std::string_view path, std::string_view name)> DisplayFile =
      [](std::string_view, std::string_view) { return 0; };
  std::function<void(bool on)> BusyCursor = [](bool) {};
  std::function<int()> InitExecDisplay = [] { return 0; };
  std::function<void(bool for_good)> ReleaseExecDisplay = [](bool) {};
  std::function<void(const char* reason)> x_down = [](const char*) {};
  std::function<int(std::string_view text)> UpdatePause = [](std::string_view) { return 0; };
  std::function<void(bool allowed)> SetCanDoAPause = [](bool) {};
  std::function<void(int64_t command, bool only_when_shown)> LocateBlock = [](int64_t, bool) {};
  std::function<void(const Co&)> HistUpdateUI = [](const Co&) {};
  std::function<void()> HIST_reset = [] {};
  // The step dialog: its choice for the command, and a command shown for some seconds.
  std::function<int(const char* caller, const Co&, std::string_view next)> xstep_up =
      [](const char*, const Co&, std::string_view) { return 0; };
  std::function<int(const char* caller, int seconds, std::string_view text)> x_delay =
      [](const char*, int, std::string_view) { return 1; };
  std::function<void(const char* caller)> STEP_resetUI = [](const char*) {};
  std::function<void(const char* caller, int mode)> STEP_toggle = [](const char*, int) {};
  std::function<void(const char* caller)> arg_SkipArgScreen = [](const char*) {};
  std::function<void(bool on)> PromptForDCC = [](bool) {};
  // The answer to the question that a prompt command keeps as its text block.
  std::function<int(const Co&, std::string& answer)> UpdatePrompt = [](const Co&, std::string&) {
    return -197;
  };
  // When the operator is asked before moves of a class: 0 never, 1 always, 2 as it is.
  std::function<void(int move_class, int setting)> SetPromptForDCC = [](int, int) {};
  // Has the operator take hits by hand.
  std::function<int(int hits)> UpdateManual = [](int) { return -104; };
  // The work plane that the measure screen shows; without a screen the reference plane counts.
  std::function<std::string()> PlaneFromUIMeasScreen;
  std::function<void(bool on)> UpdateMacro = [](bool) {};
  std::function<void(std::string_view text)> UpdateTitle = [](std::string_view) {};
  std::function<void(std::string_view path)> UpdateIcon = [](std::string_view) {};  // empty: usual
  std::function<void(int x, int y)> UpdateIconArrow = [](int, int) {};              // -1: as it is
  std::function<void(int type)> SetHWbWrist = [](int) {};
  std::function<void(std::string_view text)> UpdateQT7TitleBar = [](std::string_view) {};
  std::function<void(bool at_once)> CloseDraw = [](bool) {};  // the plot window

  // The learn screens: the list of commands being learned, and values remembered as defaults.
  std::function<void(const Co&, std::string_view line, int command)> InsertNomCo =
      [](const Co&, std::string_view, int) {};
  std::function<void()> InitArgDefaults = [] {};
  std::function<void(const Co&)> ArgDefUpdateDb = [](const Co&) {};
  std::function<void(double value, int unit, int slot)> SaveArgDefD = [](double, int, int) {};

  // View blocks of a program, for the program screens.
  std::function<int(const BlockInfo&, std::string_view text)> AddBlock =
      [](const BlockInfo&, std::string_view) { return 0; };
  std::function<int()> DeleteAllBlocks = [] { return 0; };

  // What the stored programs need of the interpreter; its folder fills these in.
  // Compiles a text into the current level's open set; library 1 packs it into a library.
  std::function<int(std::string_view name, std::string_view text_path, int32_t type, int library)>
      BuildRand = [](std::string_view, std::string_view, int32_t, int) { return -46; };
  // 1 when the label belongs to a loop, which has gone on or ended; 0 when it doesn't.
  std::function<int(std::string_view label, int64_t& position)> BranchLoop =
      [](std::string_view, int64_t&) { return 0; };
  std::function<int()> SubLevelInc = [] { return 0; };  // a program level was entered

  // Empties the macro engine's numeric variables, before a macro file is read.
  std::function<void()> StartMacro = [] {};

  // Ends the program in good order, after an internal mistake with status -1.
  std::function<void(int status)> main_exit = [](int status) { std::exit(status == 0 ? 0 : 1); };

  std::function<int()> tool_changer_port = [] { return -1; };  // its open serial line
  std::function<int()> rackinit = [] { return 0; };  // the tool rack after its port was opened
  // 0 disable, 1 enable, 2 reset, 3 retract, 4 extend the rack.
  std::function<int(int action)> move_tool_rack = [](int) { return 0; };
  std::function<void()> tool_changed = [] {};  // the screens show another tool
  // The controller: request codes of the link; 0 or an error.
  std::function<int(int request)> fpxvaltalk = [](int) { return 0; };
  // Offered by some controllers only.
  std::function<int(bool check_type)> DoServoReinit = [](bool) { return -129; };
  std::function<int(std::string_view command)> DoTormexCmd = [](std::string_view) { return -129; };

  // The printers: request 10 prints a file and removes it, 33 prints a piece of text.
  std::function<int(int request, std::string_view text)> SendToPrinter = [](int, std::string_view) {
    return -113;
  };
  std::function<void()> ResetPrinterRedirection = [] {};
  std::function<void()> InitPrinterSettings = [] {};
  std::function<bool(int printer)> HavePrinter = [](int) { return false; };
  std::function<int(int printer, bool program_ends, int count)> SendFormFeeds = [](int, bool, int) {
    return 0;
  };

  // Runs a command of the statistics link; -258: the statistics package isn't there.
  std::function<int(Co&)> statistics_command = [](Co&) { return -258; };
  std::function<bool()> SFileEnabled = [] { return false; };  // the statistics exchange file
  // Shows a reported feature on the execute screen.
  std::function<int(std::string_view feature, std::string_view text)> UpdatePPV =
      [](std::string_view, std::string_view text) { return upcalls().UpdateText(text), 0; };
  // Text on a device of the file table, with its pages, as the interpreter writes it.
  std::function<int(int lines, int device, int blank)> CheckNewPage = [](int, int, int) {
    return 0;
  };
  std::function<int(std::string_view text, int line_count, int device)> WriteNLine =
      [](std::string_view, int, int) { return 0; };
  std::function<int(int device, int form_feed_mode, std::string_view text)> CheckFormFeed =
      [](int, int, std::string_view) { return 0; };
  // One reported value for the statistics: value, nominal, upper and lower tolerance.
  std::function<int(std::string_view feature, char axis, const double values[4])> TS_axes =
      [](std::string_view, char, const double*) { return 0; };

  // What the store needs of the interpreter: values of expressions and of names with extensions.
  std::function<int(std::string_view text, double& value)> expr = [](std::string_view, double&) {
    return -74;
  };
  std::function<int(double& value, const FeatureRec&, std::string_view extension)> GetExtValue =
      [](double&, const FeatureRec&, std::string_view) { return -30; };
  std::function<int(std::string_view name, std::string_view extension, std::string& value)>
      FindStringFeature = [](std::string_view, std::string_view, std::string&) { return -29; };
  std::function<bool(std::string_view name)> IsItMath = [](std::string_view) { return false; };
  // Reports a stored feature on every device that wants all features of this kind.
  std::function<int(const FeatureRec&)> AutoReport = [](const FeatureRec&) { return 0; };

  // A measuring command starts its feature.
  std::function<void()> ResetMDP = [] {};  // forgets the measured datum point
  std::function<void(const Co&)> UpdateMeasure = [](const Co&) {};
  std::function<void(const Co&)> UpdateMeasureScan = [](const Co&) {};
  // The form error of a completed feature is shown; 1: it is to be measured again.
  std::function<int(const FeatureRec&, const Co&)> ReMeasure = [](const FeatureRec&, const Co&) {
    return 0;
  };
  std::function<bool()> FakeDCCInLearn = [] { return false; };
  std::function<void()> UpdatePlane = [] {};  // the reference plane has another name
  std::function<int(int flags)> StartErrorRecovery = [](int) { return 0; };

  // Hits that are read from a file or pass through the buffer. AppendScanPoint answers 1 when no
  // scan program is being recorded, 2 when the hit was taken.
  std::function<int(SetPoint&)> AdjustMDP = [](SetPoint&) { return 0; };
  std::function<int(SetPoint&, std::string_view file)> RecallForMDP =
      [](SetPoint&, std::string_view) { return 0; };
  std::function<int(const SetPoint&, int32_t code, bool new_line)> AppendScanPoint =
      [](const SetPoint&, int32_t, bool) { return 1; };
  // Hits of a running scan. targets: bit 0x10 the learned program, 0x40 the measured one.
  std::function<int(const SetPoint&, int32_t code, int targets)> AppendMeasuredPoint =
      [](const SetPoint&, int32_t, int) { return 1; };
  std::function<int(bool open)> ScanBufferCommand = [](bool) { return 0; };
  // Waits for as many hits; 0 seconds: as long as it takes.
  std::function<int(int hits, int seconds)> CheckPoints = [](int, int) { return 0; };
  std::function<int(SetPoint&)> CompensateHit = [](SetPoint&) { return 0; };
  std::function<void(FeatureRec&, const SetPoint&, bool compensated)> SetProbeCompInfo =
      [](FeatureRec&, const SetPoint&, bool) {};

  // Default names and values that the learn screens keep.
  std::function<int(int argument_record, std::string& text)> ArgDefault =
      [](int, std::string& text) { return text.clear(), 0; };
  // The next free name in a list of the screens; without them the feature database counts.
  std::function<int(std::string_view name, int item, std::string& next)> GetDefNameItem;
  // The program store names the files of a part's program; the path is theirs without a suffix.
  std::function<int(std::string_view program, int kind, std::string& path)> MakeSupportFilesRTL =
      [](std::string_view program, int kind, std::string& path) {
        return f_MakeName(program.substr(0, 12), kind, path);
      };

  // Names of the reserved variables, loaded and freed with the databases.
  std::function<int()> InitRsvData = [] { return 0; };
  std::function<void()> FreeRsvData = [] {};

  // Whether an automatic command may be learned with this many arguments left to the operator.
  std::function<int(Co&, int& learn_nulls, int flags)> CheckAutoCo = [](Co&, int&, int) {
    return -47;
  };
  // The argument record that describes a slot of the command being checked.
  std::function<void(int slot, int argument)> ArgDefSaveArgIds = [](int, int) {};

  // Values of CAD features and CAD table entries; subscript 0: the extension has none.
  using CadGetNumber = std::function<int(int index, const FeatureRec&, int subscript, double&)>;
  using CadPutNumber = std::function<int(int index, FeatureRec&, int subscript, double)>;
  using CadGetText = std::function<int(int index, const FeatureRec&, int start, std::string&)>;
  using CadPutText = std::function<int(int index, FeatureRec&, int start, std::string_view)>;
  CadGetNumber CadGetFeatAxisValue = [](int, const FeatureRec&, int, double&) { return -30; };
  CadGetNumber CadGetTableAxisValue = CadGetFeatAxisValue;
  CadPutNumber CadPutFeatAxisValue = [](int, FeatureRec&, int, double) { return -30; };
  CadPutNumber CadPutTableAxisValue = CadPutFeatAxisValue;
  CadGetText StrCadGetFeatAxisValue = [](int, const FeatureRec&, int, std::string&) { return -30; };
  CadGetText StrCadGetTableAxisValue = StrCadGetFeatAxisValue;
  CadPutText StrCadPutFeatAxisValue = [](int, FeatureRec&, int, std::string_view) { return -30; };
  CadPutText StrCadPutTableAxisValue = StrCadPutFeatAxisValue;

  // A stored feature is shown to the CAD model.
  std::function<int(const FeatureRec&)> QT7FeatToCad = [](const FeatureRec&) { return 0; };
  std::function<void(bool ignore)> QT7FeatToCadIgnore = [](bool) {};
  std::function<void(const Co&, const FeatureRec&)> CadNominalColor = [](const Co&,
                                                                         const FeatureRec&) {};
  std::function<int(std::string_view scan)> RunContourAnalysis = [](std::string_view) { return 0; };
  std::function<int(bool reset_view)> CadRedraw = [](bool) { return 0; };
  // The CAD view's alignment follows that of the part; without a model there is nothing to do.
  std::function<int(std::string_view file, std::string_view name)> CadAlignSave =
      [](std::string_view, std::string_view) { return 0; };
  std::function<int(std::string_view file, std::string_view name)> CadAlignRecall =
      [](std::string_view, std::string_view) { return 0; };
  std::function<int(bool on)> CadAlignState = [](bool) { return 0; };
  std::function<int(const double point[3])> CadAlignTranslate = [](const double*) { return 0; };
  std::function<int(double degrees, const FeatureRec&)> CadAlignRotate =
      [](double, const FeatureRec&) { return 0; };

  LearnCalls learn;
};

}  // namespace qt7
