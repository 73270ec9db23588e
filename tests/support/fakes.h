// What a test answers in the place of a role. An empty function leaves the answer to whoever the
// test program has wired. To fake a further method, add it here and in fake_roles.h.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

namespace qt7 {

struct BlockInfo;
struct Co;
struct FeatureRec;
struct MoveQuestion;
struct SetPoint;
struct pcd;
class MachineController;
enum class ShownPoints;

struct Fakes {
  // The controller as a whole, or single answers of the brand's.
  MachineController* controller = nullptr;
  std::function<int(int)> fpxvaltalk;
  std::function<int(int, int)> CheckPoints;
  std::function<int(char)> CanDoDCC;
  std::function<bool()> FlyCapable;
  std::function<double(int)> GETservovalue;

  // Program
  std::function<void(int)> main_exit;

  // Operator
  std::function<bool(std::string_view, std::string_view)> PrteAskOk;
  std::function<bool(std::string_view, std::string_view)> MsgeConfirm;
  std::function<void(std::string_view, std::string_view)> MsgeWarning;
  std::function<int(int, std::string_view, std::string_view)> DoFileConfirm;

  // Station
  std::function<int(const char*)> CheckForAction;
  std::function<int()> CheckCtllinkError;
  std::function<int(const double*, double, const double*, int, double*)> dovolcomp;

  // Language
  std::function<int(std::string_view, double&)> expr;
  std::function<int(double&, const FeatureRec&, std::string_view)> GetExtValue;
  std::function<int(std::string_view, std::string_view, std::string&)> FindStringFeature;
  std::function<int(std::string_view, std::string_view, int32_t, int)> BuildRand;

  // ScanRecorder
  std::function<int(const SetPoint&, int32_t, bool)> AppendScanPoint;
  std::function<int(const SetPoint&, int32_t, int)> AppendMeasuredPoint;

  // Measuring
  std::function<int(int)> StartErrorRecovery;
  std::function<bool()> ForceDccIn321;
  std::function<bool(int, int)> ArgState;

  // ProgramView
  std::function<int(const BlockInfo&, std::string_view)> AddBlock;
  std::function<int()> DeleteAllBlocks;

  // MeasureDisplay
  std::function<int(int)> UpdateManual;

  // Output
  std::function<int(const FeatureRec&)> AutoReport;
  std::function<int(int, std::string_view)> SendToPrinter;

  // CadModel
  std::function<int(const FeatureRec&)> QT7FeatToCad;

  // TipMachine
  std::function<int()> wrist_in_use;

  // SheetMetal
  std::function<int(double)> CheckSM_Overhang;

  // MoveConsent
  std::function<int(const MoveQuestion&, const Co&, int, int)> consent;
  std::function<void(int, int)> SetPromptForDCC;

  // Frame
  std::function<bool()> ServeDisplay;
  std::function<void(bool)> ServeIdleTurn;
  std::function<void()> qt7_execute;
  std::function<void()> qt7_learn;
  std::function<void()> qt7_append;
  std::function<void()> qt7_terminate;
  std::function<void()> qt7_kill;
  std::function<void(std::string_view)> DisplayPauseScreen;

  // RunningProgram
  std::function<int()> tool_changer_port;

  // RunDisplay
  std::function<void(std::string_view)> UpdateText;
  std::function<int(std::string_view)> UpdatePause;
  std::function<int(const Co&, std::string&)> UpdatePrompt;
  std::function<int(std::string&)> UpdateKeyboard;

  // Stepping
  std::function<int(const char*, const Co&, std::string_view)> xstep_up;

  // Learning
  std::function<void(const Co&, std::string_view, int)> InsertNomCo;

  // Statistics
  std::function<int(std::string_view, char, const double*)> TS_axes;

  // Macros
  std::function<int(const std::string&, bool, bool, bool)> run_macro;
  std::function<void**()> macro_first_command;
  std::function<int(std::string_view, std::string&)> vartab_get;
  std::function<int(std::string&, std::string_view)> vartab_putlabel;

  // LearnScreens
  std::function<int(pcd&)> pcd_fdget;
  std::function<void(const char*, const pcd&, int)> MsgeWarningPCD;
  std::function<void()> arg_repeat;
  std::function<int(ShownPoints)> show_points;
  std::function<bool()> IsAcqOk;
};
Fakes& fakes();

// For its life, a fake has another value.
template <class Fake>
class Replaced {
 public:
  template <class Value>
  Replaced(Fake& fake, Value value) : fake_(fake), before_(std::exchange(fake, std::move(value))) {}
  ~Replaced() { fake_ = std::move(before_); }
  Replaced(const Replaced&) = delete;

 private:
  Fake& fake_;
  Fake before_;
};

}  // namespace qt7
