// The text of a scan program that measures one point a line.
#pragma once
#include <string>
#include <string_view>

#include "qt7/geometry/vector_matrix.h"
#include "xeq/translate/numbers.h"

namespace qt7 {

// The words of option files and scans, by the values below.
inline constexpr const char* SUnits[] = {"METRIC", "ENGLISH"};
inline constexpr const char* SScanType[] = {"PROFILE", "SURFACE"};
inline constexpr const char* SOpenClosed[] = {"OPEN", "CLOSED"};
inline constexpr const char* SRefFeatType[] = {"PLANE", "GRID"};
inline constexpr const char* SSetupMeas1[] = {"MANUAL", "DCC"};
inline constexpr const char* SNoYes[] = {"NO", "YES"};

// A drawing that asks for more has a wrong spacing or a wrong unit.
inline constexpr double kMostScanPoints = 10'000'000;

// Lengths are in the scan's unit.
struct ScanSettings {
  int ScanUnits = 0;
  int ScanType = 0;
  int OpenClosed = 0;
  int RefFeatType = 0;
  int SetupMeas = 1;
  int DecRes = kDefaultDecimals;
  std::string RefFeat;
  Vec3 RefFeatXYZ, RefFeatIJK = {0, 0, 1};
  int GridM = 0, GridN = 0;
  double UpTol = 0, LowTol = 0;
  double ScanDiameter = 0;
};

class ScanText {
 public:
  ScanText(std::string_view scan_name, const ScanSettings& settings);  // begins with the head

  void add_point(const Vec3& point, const Vec3& probing_direction);
  void add_line(std::string_view line);  // without its line end
  int points() const { return points_; }

  // Ends the scan and writes it. Answers the number of points, or kErrWithOwnText when it can't be
  // written. Without a point it answers kErrDrawingEmpty, and an old scan stays.
  [[nodiscard]] int write(const std::string& path, std::string_view input) &&;

 private:
  std::string text_;
  int decimals_;
  int points_ = 0;
  int unfit_point_ = 0;  // the first that no statement can hold, from 1
};

}  // namespace qt7
