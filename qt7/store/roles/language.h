// What stored programs and features need of the interpreter.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

class Language {
 public:
  virtual ~Language() = default;

  virtual int expr(std::string_view text, double& value) = 0;
  virtual int GetExtValue(double& value, const FeatureRec& feature, std::string_view extension) = 0;
  virtual int FindStringFeature(std::string_view name, std::string_view extension,
                                std::string& value) = 0;
  // 1 when the label belongs to a loop, which has gone on or ended; 0 when it doesn't.
  virtual int BranchLoop(std::string_view label, int64_t& position) = 0;
  // Compiles a text into the current level's open set; library 1 packs it into a library.
  virtual int BuildRand(std::string_view name, std::string_view text_path, int32_t type,
                        int library) = 0;
};
Language& the_language();  // defined in each program's wiring.cpp

}  // namespace qt7
