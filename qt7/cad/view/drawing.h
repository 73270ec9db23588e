// The model in the plot window. Without a window, and while a model text is read, nothing is drawn.
#pragma once
#include "qt7/cad/model/records.h"

namespace qt7::cad {

bool has_window();
// Also after its window was closed, which ends the model's other business.
bool has_model();

enum Visibility { kAlways, kWhenDisplayed };

// In its own colour, with its name label.
void CadDisplayFeature(const CadFeatureRec& record, Visibility visibility = kWhenDisplayed);
void draw_in_colour(const CadFeatureRec& record, int colour, Visibility visibility);
void erase(const CadFeatureRec& record, Visibility visibility = kWhenDisplayed);
// Draws it when it is displayed; else erases it if it is hidden itself or may have been shown.
void CadHideOrDisplayToggle(const CadFeatureRec& record, bool may_be_shown);

// The whole picture anew. 0, an error of the plot file, or the operator's stop.
[[nodiscard]] int CadDisplayAllFeatures();
// The same once a record was defined; reset: fitted into the window anew.
[[nodiscard]] int CadRedraw(bool reset);
// Afterwards state().fit is there, unless there is no window or nothing to show.
[[nodiscard]] int fit_if_needed();

// What is drawn meanwhile stays out of the plot file.
Changed<int32_t> unrecorded();

}  // namespace qt7::cad
