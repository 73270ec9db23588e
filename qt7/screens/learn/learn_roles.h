// What the learning and correcting screens answer to the folders below them.
#pragma once
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/companions.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/measure/learning/point_counts.h"
#include "qt7/screens/arguments/argument_screen.h"
#include "qt7/screens/arguments/palette.h"
#include "qt7/screens/automatic/auto_window.h"
#include "qt7/screens/automatic/learned_moves.h"
#include "qt7/screens/automatic/scan_progress.h"
#include "qt7/screens/blocks/block_editor.h"
#include "qt7/screens/blocks/block_screens.h"
#include "qt7/screens/blocks/block_view.h"
#include "qt7/screens/correct/learn_loop.h"
#include "qt7/screens/learn/next_steps.h"
#include "qt7/screens/measure/counter_window.h"
#include "qt7/screens/measure/fields.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/results/results_screen.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/scan/acquisition.h"
#include "qt7/screens/scan/scan_error.h"

namespace qt7 {

class LearnWindows : public LearnScreens {
 public:
  // The argument screen and the palette
  int pcd_fdget(pcd& record) override { return qt7::pcd_fdget(record); }
  void MsgeWarningPCD(const char* help, const pcd&, int code) override {
    qt7::MsgeWarningPCD(help, gm->co, code);  // the record's line is the one that was read last
  }
  void AutoWait(const pcd& record, bool on) override { qt7::AutoWait(record, on); }
  bool arg_scanerr() override { return qt7::arg_scanerr(); }
  void arg_repeat() override { qt7::arg_repeat(); }
  void arg_popdown() override { qt7::arg_popdown(); }
  int arg_manage(bool with_errors) override { return qt7::arg_manage(with_errors); }
  int pal_activate(int command, int32_t option) override {
    return qt7::pal_activate(command, option);
  }
  int go_on(NextStep step, pcd& record) override { return take_next_step(step, record); }
  int GeomPoints(int32_t code) override { return qt7::GeomPoints(code); }
  int AutoPoints(int32_t code) override { return qt7::AutoPoints(code); }

  // The measure screen
  int meas_entry(const char* caller) override { return qt7::meas_entry(caller); }
  int CN_on() override { return qt7::CN_on(); }
  int meascmds_hit() override { return qt7::meascmds_hit(); }
  int meas_recall_features(std::span<const std::string> names) override {
    return qt7::meas_recall_features(names);
  }
  void refresh_geometry() override { prepare_work_area(); }
  void refresh_acquisition() override { prepare_work_area(); }
  int show_points(ShownPoints kind) override {
    return kind == ShownPoints::kAutomatic ? auto_disppoints() : show_work_area_hits();
  }
  void EEtip_set() override { qt7::EEtip_set(); }
  void EEstatus_set() override { qt7::EEstatus_set(); }
  void meas_IconArrow(int x, int y) override { qt7::meas_IconArrow(x, y); }
  std::string PlaneFromUIMeasScreen() override { return qt7::PlaneFromUIMeasScreen(); }

  // The results screen
  int res_entry(pcd& record) override { return qt7::res_entry(record); }

  // Scans
  bool IsAcqOk() override { return qt7::IsAcqOk(); }
  int GetDoSync() override { return qt7::GetDoSync(); }
  void SetDoSync(int choice) override { (void)qt7::SetDoSync(choice); }  // the scan ends anyway
};

class CorrectionWindows : public Corrections {
 public:
  // Stepping and appending
  void a_entry(RunRequest& request) override { qt7::a_entry(request); }
  void a_loop(RunRequest& request) override { qt7::a_loop(request); }

  // Blocks
  int block_entry(const char* purpose, const char* caller) override {
    return qt7::block_entry(purpose, caller);
  }

  // Arguments
  int arg_entry(pcd& record, int origin, const char* word) override {
    return qt7::arg_entry(record, static_cast<ArgumentOrigin>(origin), word);
  }
  void close_arguments() override { Xarg_close(); }
};

class CompanionWindows : public Companions {
 public:
  // The palette
  void pal_up() override { qt7::pal_up(); }
  void pal_down() override { qt7::pal_down(); }
  void destroy_palette() override { pal_destroy(); }

  // Blocks
  void view_up() override { qt7::view_up(); }
  void view_down() override { qt7::view_down("work area"); }
  void block_edit_manage(const char* mode) override { qt7::block_edit_manage(mode); }
};

}  // namespace qt7
