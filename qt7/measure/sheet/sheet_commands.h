// SHEET_METAL: points, holes, studs and slots of thin sheet, and the settings they are measured
// with.
#pragma once
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/roles/sheet_metal.h"

namespace qt7 {

void register_sheet_metal_handlers();

int N_38803(Co& co, int done);  // SHEET_METAL/SETUP
int N_38805(Co& co, int done);  // SHEET_METAL/SHAFT

// Another tip is selected. While learning the operator may refuse its overhang: kErrAborted.
[[nodiscard]] int CheckSM_Overhang(double overhang);

// Refuses an overhang that the current tip has no shaft direction for.
[[nodiscard]] int check_overhang();

class SheetMetalCommands : public SheetMetal {
 public:
  void sm_init() override { qt7::sm_init(); }
  int CheckSM_Overhang(double overhang) override { return qt7::CheckSM_Overhang(overhang); }
};

}  // namespace qt7
