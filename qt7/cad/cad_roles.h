// The CAD model as the rest of a program meets it.
#pragma once
#include "qt7/plot/commands/shown_model.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7::cad {

CadModel& model();
plot::ShownModel& shown_model();

// Shows a prompt and the buttons of a pick, and lets the shown model pick.
using PickInWindow = int (*)(const plot::FeatureClick& click, std::string_view prompt);
// Without a way to pick, CADMAN/PICK and PICKMANY fail.
void register_cad_handlers(PickInWindow pick = nullptr);

}  // namespace qt7::cad
