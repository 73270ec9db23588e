// What the logic of the screens is for the folders below it.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/link/move_consent.h"
#include "qt7/screens/arguments/defaults.h"
#include "qt7/screens/display/display_screens.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/lists/name_lists.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/command_history.h"
#include "qt7/screens/run/run_loop.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measure_display.h"
#include "qt7/store/roles/program_view.h"

namespace qt7 {

class ScreenDisplay : public RunDisplay {
 public:
  int InitExecDisplay() override { return qt7::InitExecDisplay(); }
  void ReleaseExecDisplay(bool for_good) override { qt7::ReleaseExecDisplay(for_good); }
  void x_down(const char* reason) override { display_screens().x_down(reason); }
  void UpdateText(std::string_view text) override { qt7::UpdateText(text); }
  void UpdateTextControl() override { qt7::UpdateTextControl(false); }
  int UpdateTextWrite(const Co& co) override { return qt7::UpdateTextWrite(co); }
  int UpdateSummary(int position, std::string_view text) override {
    return qt7::UpdateSummary(position, text);
  }
  int UpdatePPV(std::string_view feature, std::string_view text) override {
    return qt7::UpdatePPV(feature, text);
  }
  int DisplayFile(std::string_view path, std::string_view name) override {
    return wait_for_operator(Driving::kAside,
                             [&] { return display_screens().DisplayFile(path, name); });
  }
  int UpdatePause(std::string_view text) override { return qt7::UpdatePause(text); }
  int UpdatePrompt(const Co& co, std::string& answer) override {
    return qt7::UpdatePrompt(co, answer);
  }
  int UpdateKeyboard(std::string& line) override { return line.clear(), kOk; }
  int UpdateHeader(std::string_view path, int device) override {
    return qt7::UpdateHeader(path, device);
  }
  void HistUpdateUI(const Co& co) override { qt7::HistUpdateUI(co); }
  void HistoryError(std::string_view error) override { qt7::HistoryError(error); }
  void HIST_reset() override { display_screens().HIST_reset(); }
  int x_delay(const char* caller, int seconds, std::string_view text) override {
    return display_screens().x_delay(caller, seconds, text);
  }
};

class ScreenMeasureDisplay : public MeasureDisplay {
 public:
  void UpdateMeasure(const Co& co) override { qt7::UpdateMeasure(co); }
  void UpdateMeasureScan(const Co& co) override { qt7::UpdateMeasureScan(co); }
  int UpdateManual(int hits) override { return qt7::UpdateManual(hits); }
  int ReMeasure(const FeatureRec& feature, const Co& co) override {
    return qt7::ReMeasure(feature, co);
  }
  void UpdateMacro(bool on) override { qt7::UpdateMacro(on); }
  void UpdateTitle(std::string_view text) override { qt7::UpdateTitle(text); }
  void UpdateIcon(std::string_view path) override { qt7::UpdateIcon(path); }
  void UpdateIconArrow(int x, int y) override { qt7::UpdateIconArrow(x, y); }
  void tool_changed() override { note_tool_in_use(); }
};

class AskedMoves : public MoveConsent {
 public:
  int consent(const MoveQuestion& move, const Co& co, int first, int skip) override {
    return ask_before_move(move, co, first, skip);
  }
  void SetPromptForDCC(int move_class, int setting) override {
    qt7::SetPromptForDCC(move_class, setting);
  }
  void PromptForDCC(bool ask) override { qt7::PromptForDCC(ask); }
  int UpdateExternalTable(double degrees) override { return qt7::UpdateExternalTable(degrees); }
};

class RememberedDefaults : public ArgumentDefaults {
 public:
  void InitArgDefaults() override { qt7::InitArgDefaults(); }
  int ArgDefault(int argument_record, std::string& text) override {
    return qt7::ArgDefault(argument_record, text);
  }
  void ArgDefSaveArgIds(int slot, int argument) override { qt7::ArgDefSaveArgIds(slot, argument); }
  void ArgDefUpdateDb(const Co& co) override { (void)qt7::ArgDefUpdateDb(co); }
  void SaveArgDefD(double value, int unit, int slot) override {
    qt7::SaveArgDefD("*", value, 'R', unit, slot);
  }
  int GetDefNameItem(std::string_view name, int item, std::string& next) override {
    return qt7::GetDefNameItem(name, item, next);
  }
};

class BlockListView : public ProgramView {
 public:
  int AddBlock(const BlockInfo& info, std::string_view text) override {
    return qt7::AddBlock(info, text), kOk;
  }
  int DeleteAllBlocks() override { return qt7::DeleteAllBlocks(), kOk; }
  void LocateBlock(int64_t command, bool) override { set_block_position(command); }
  int SubLevelInc() override { return qt7::SubLevelInc(); }
};

}  // namespace qt7
