// Who shows the feature that is being measured, and takes hits by hand.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/store/records.h"

namespace qt7 {

class MeasureDisplay {
 public:
  virtual ~MeasureDisplay() = default;

  virtual void UpdateMeasure(const Co& co) = 0;
  virtual void UpdateMeasureScan(const Co& co) = 0;
  virtual int UpdateManual(int hits) = 0;
  // The form error of a completed feature is shown; 1: it is to be measured again.
  virtual int ReMeasure(const FeatureRec& feature, const Co& co) = 0;
  virtual void UpdateMacro(bool on) = 0;
  virtual void UpdateTitle(std::string_view text) = 0;
  // An empty path: the usual picture.
  virtual void UpdateIcon(std::string_view path) = 0;
  // -1: as it is.
  virtual void UpdateIconArrow(int x, int y) = 0;
  virtual void tool_changed() = 0;
};
MeasureDisplay& the_measure_display();  // defined in each program's wiring.cpp

// Nobody can take a hit by hand.
class NoMeasureDisplay : public MeasureDisplay {
 public:
  void UpdateMeasure(const Co&) override {}
  void UpdateMeasureScan(const Co&) override {}
  int UpdateManual(int) override { return kErrNoHits; }
  int ReMeasure(const FeatureRec&, const Co&) override { return kOk; }
  void UpdateMacro(bool) override {}
  void UpdateTitle(std::string_view) override {}
  void UpdateIcon(std::string_view) override {}
  void UpdateIconArrow(int, int) override {}
  void tool_changed() override {}
};

}  // namespace qt7
