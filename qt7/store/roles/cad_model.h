// The CAD model and its view, as features and alignments meet them.
#pragma once
#include <string>
#include <string_view>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

class CadModel {
 public:
  virtual ~CadModel() = default;

  virtual void InitCadData() = 0;  // a new run begins

  // Values of CAD features and table entries; subscript 0: the extension has none.
  virtual int CadGetFeatAxisValue(int index, const FeatureRec& record, int subscript,
                                  double& value) = 0;
  virtual int CadGetTableAxisValue(int index, const FeatureRec& record, int subscript,
                                   double& value) = 0;
  virtual int CadPutFeatAxisValue(int index, FeatureRec& record, int subscript, double value) = 0;
  virtual int CadPutTableAxisValue(int index, FeatureRec& record, int subscript, double value) = 0;
  virtual int StrCadGetFeatAxisValue(int index, const FeatureRec& record, int start,
                                     std::string& text) = 0;
  virtual int StrCadGetTableAxisValue(int index, const FeatureRec& record, int start,
                                      std::string& text) = 0;
  virtual int StrCadPutFeatAxisValue(int index, FeatureRec& record, int start,
                                     std::string_view text) = 0;
  virtual int StrCadPutTableAxisValue(int index, FeatureRec& record, int start,
                                      std::string_view text) = 0;

  // A feature was stored.
  virtual int QT7FeatToCad(const FeatureRec& feature) = 0;
  virtual void QT7FeatToCadIgnore(bool ignore) = 0;
  virtual void CadNominalColor(const Co& co, const FeatureRec& feature) = 0;
  virtual int CadRedraw(bool reset_view) = 0;
  // The probe's marker. from_machine: not in part coordinates yet; to_display: in mm. At a desk
  // it pauses, and may answer with the operator's stop.
  virtual int FlyingProbe(const double point[3], bool from_machine, bool to_display) = 0;

  // The view's alignment follows that of the part.
  virtual int CadAlignSave(std::string_view file, std::string_view name) = 0;
  virtual int CadAlignRecall(std::string_view file, std::string_view name) = 0;
  virtual int CadAlignState(bool on) = 0;
  virtual int CadAlignTranslate(const double point[3]) = 0;
  virtual int CadAlignRotate(double degrees, const FeatureRec& axis) = 0;
  virtual AlignRec CadAlignment() = 0;
  virtual void TakeCadAlignment(const AlignRec& alignment) = 0;
};
CadModel& the_cad_model();  // defined in each program's wiring.cpp

}  // namespace qt7
