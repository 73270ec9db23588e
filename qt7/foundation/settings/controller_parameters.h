// The machine controller's own parameters: their definitions and labels, and the files that hold
// their values. kind is 1 or 2 for "syspar.bin" and "syspar.asc", 3 for "constant.asc".
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

inline constexpr const char* kParameterDefinitions = "/u/qt7/database/ctlparmed.data";
inline constexpr const char* kParameterWords = "/u/qt7/sys_data/files/syspar.bin";
inline constexpr const char* kBrandConstants = "/u/qt7/sys_data/files/constant.asc";
inline constexpr int kFirstTableWord = 96;  // a file of words may end before it, but no earlier

struct CtlParamDef {
  int32_t slot = 0;
  char type = 'I';  // I integer, D real, T choice, A placeholder, H hidden text
  char unused1[3] = {};
  int32_t label = 0;  // its line in the label file, from 0
  int32_t choices = 0;
  FixedText<25> choice[9];
  char unused2[7] = {};
  char value[8] = {};  // as its slot begins; set by FillParam
};
static_assert(sizeof(CtlParamDef) == 256 && offsetof(CtlParamDef, choice) == 16 &&
              offsetof(CtlParamDef, value) == 248);

// The definition's type says which of them counts.
struct ParameterSlot {
  int32_t whole = 0;
  double real = 0;
  FixedText<78> text;
};

class ControllerParameters {
 public:
  // Definitions and labels. Empty, or what is wrong: then there are none, and nothing is written.
  [[nodiscard]] std::string load(int kind, char language_letter);
  std::string label_of(const CtlParamDef&) const;

  int ReadSysParamFile();                       // 1, or 0 with all slots at zero
  [[nodiscard]] int WriteSysParamFile() const;  // 1, or 0
  void FillParam();

  std::vector<CtlParamDef> definitions;  // in the order of display
  std::vector<ParameterSlot> slots;
  int displines = 0;  // how many values were read

 private:
  void read_constants(const std::string& text);
  std::string constants_text() const;

  int kind_ = 0;
  std::vector<std::string> labels_;
};

}  // namespace qt7
