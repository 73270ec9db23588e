// What the screens of scans answer to the folders below them.
#pragma once
#include "qt7/screens/automatic/scan_progress.h"
#include "qt7/screens/run/scan_screens.h"
#include "qt7/screens/scan/acquisition.h"
#include "qt7/screens/scan/profile_start.h"
#include "qt7/screens/scan/scan_error.h"
#include "qt7/screens/scan/scan_questions.h"

namespace qt7 {

class ScanWindows : public ScanScreens {
 public:
  bool ScanExecStart() override { return qt7::ScanExecStart(); }
  int GetScanErrOption() override { return qt7::GetScanErrOption(); }
  int SetDoSync(int option) override { return qt7::SetDoSync(option); }
  int xscan_entry(std::string_view title) override { return qt7::xscan_entry(title); }
  int LearnScanErrProc(int option) override { return qt7::LearnScanErrProc(option); }
  void AppendAcqNext(int action) override { qt7::AppendAcqNext(action); }
  void ExecAcqNext(int action) override { qt7::ExecAcqNext(action); }
};

}  // namespace qt7
