// What the CAD commands read alike. An argument's error is also left in its slot.
#pragma once
#include "qt7/cad/cad_roles.h"
#include "qt7/cad/model/records.h"
#include "qt7/interpreter/run/dispatch_table.h"

namespace qt7::cad {

// Three slots in displayed coordinates.
Vec3 CadCo2Stored(const Co& co, int slot, Quantity quantity);
inline double length_mm(const Co& co, int slot) { return CadDisplayed2Store1(co.ar[slot].u.d); }
// A switch or a whole number.
inline int choice(const Co& co, int slot, int usual = 0) {
  return given(co, slot) ? co.ar[slot].u.i : usual;
}
inline std::string_view word(const Co& co, int slot) {
  return given(co, slot) ? co.ar[slot].arg.view() : "";
}
[[nodiscard]] int read_text(Co& co, int slot, std::string& text);
[[nodiscard]] int read_feature(Co& co, int slot, int32_t need, CadFeatureRec& record);
// A name that is left out leaves the field as it is; one that may be defined later is no error.
[[nodiscard]] int read_table_name(Co& co, int slot, int32_t id, FixedText<25>& field);
// Display, layer, table and colour.
Appearance read_appearance(const Co& co, int slot);
// The label, with its indexes worked out.
[[nodiscard]] int read_label(Co& co, std::string& name);
// InitCadFeature for a command whose appearance begins at that slot.
[[nodiscard]] int begin_feature(Co& co, int slot, NewFeature wanted, CadFeatureRec& record);

void register_table_commands();
void register_feature_commands();
void register_change_commands();
void register_name_commands();
void register_show_commands();
void register_view_commands();
void register_model_commands();
void register_pick_commands(PickInWindow pick);

}  // namespace qt7::cad
