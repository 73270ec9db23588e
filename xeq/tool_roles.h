// Who answers in a console tool, which compiles programs but runs none.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/operator.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/store/roles/language.h"

namespace qt7 {

// A tool replaces the files that its script names, and agrees to nothing else.
class AgreeingOperator : public Operator {
 public:
  bool PrteAskOk(std::string_view, std::string_view) override { return false; }
  bool MsgeConfirm(std::string_view, std::string_view) override { return false; }
  void MsgeWarning(std::string_view, std::string_view) override {}
  int DoFileConfirm(int, std::string_view, std::string_view) override { return kOk; }
  void BusyCursor(bool) override {}
};

// There are no features, values or loops: each counts as 0.
class ToolLanguage : public Language {
 public:
  int expr(std::string_view, double& value) override { return value = 0, kOk; }
  int GetExtValue(double& value, const FeatureRec&, std::string_view) override {
    return value = 0, kOk;
  }
  int FindStringFeature(std::string_view, std::string_view, std::string& value) override {
    return value.clear(), kOk;
  }
  int BranchLoop(std::string_view, int64_t&) override { return 0; }
  int BuildRand(std::string_view name, std::string_view text_path, int32_t type,
                int library) override {
    return qt7::BuildRand(name, text_path, type, library == 1);
  }
};

}  // namespace qt7
