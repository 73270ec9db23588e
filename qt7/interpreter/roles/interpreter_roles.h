// What the interpreter is for the folders below it.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/link/running_program.h"
#include "qt7/store/roles/language.h"
#include "qt7/store/roles/scan_recorder.h"

namespace qt7 {

class InterpretedLanguage : public Language {
 public:
  int expr(std::string_view text, double& value) override { return qt7::expr(text, value); }
  int GetExtValue(double& value, const FeatureRec& feature, std::string_view extension) override {
    return qt7::GetExtValue(value, feature, extension);
  }
  int FindStringFeature(std::string_view name, std::string_view extension,
                        std::string& value) override {
    return qt7::FindStringFeature(name, extension, value);
  }
  int BranchLoop(std::string_view label, int64_t& position) override {
    return qt7::BranchLoop(label, position);
  }
  int BuildRand(std::string_view name, std::string_view text_path, int32_t type,
                int library) override {
    return qt7::BuildRand(name, text_path, type, library == 1);
  }
};

class InterpretedProgram : public RunningProgram {
 public:
  bool ProgramRuns() override {
    return GuiInterFlag & (kCallHandler | kUseController | kWholeProgram);
  }
  int aerror(const char* caller, int code) override { return qt7::aerror(caller, code); }
  int tool_changer_port() override { return files().PortD[0].fd; }
};

class ScanPrograms : public ScanRecorder {
 public:
  int AppendScanPoint(const SetPoint& hit, int32_t code, bool new_line) override {
    return append_buffered_hit(hit, code, new_line);
  }
  int AppendMeasuredPoint(const SetPoint& hit, int32_t code, int targets) override {
    return qt7::AppendScanPoint("controller", hit, code, targets, 0);
  }
  int ScanBufferCommand(bool open) override { return qt7::ScanBufferCommand(open); }
  bool ScanAssocWithDONE() override { return qt7::ScanAssocWithDONE(); }
};

}  // namespace qt7
