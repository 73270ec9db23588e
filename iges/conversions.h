// What igesxlate does. Each answers the number of its reply, or a negative status whose message
// GetError has. Outputs are replaced on success only.
#pragma once
#include "iges/options.h"

namespace qt7::iges {

[[nodiscard]] int iges_to_model(const Options& options);  // IGESTOLLF
[[nodiscard]] int iges_to_scan(const Options& options);   // POINTSTOSCAN, CURVESTOSCAN
// LLFTOIGES, SCANTOPOINT and SCANTOLINE, after InitToolGen and ResetLibGT.
[[nodiscard]] int LLFToIGES(const Options& options);

// The author of our files, and the version of their preprocessor. Those without a version are said
// to be in millimetres when they were made from a model in inches, too.
inline constexpr char kOurName[] = "TOVIN & KERROW MFG CO", kOurVersion[] = "2";

// The colours of a model's statements, by their IGES numbers less one.
inline constexpr std::string_view kColorNames[] = {"BLACK",  "RED",     "GREEN", "BLUE",
                                                   "YELLOW", "MAGENTA", "CYAN",  "WHITE"};

}  // namespace qt7::iges
