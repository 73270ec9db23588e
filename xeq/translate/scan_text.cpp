#include "xeq/translate/scan_text.h"

#include <initializer_list>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/reply.h"

namespace qt7 {
namespace {

constexpr const char* SSetupMeas[] = {"MANUAL, AUTO_OFF", "DCC, AUTO_ON"};

std::string number_list(std::initializer_list<double> values, int decimals) {
  std::string list;
  for (const double value : values)
    list.append(list.empty() ? "" : ", ").append(fixed_number(value, decimals));
  return list;
}

std::string number_list(const Vec3& a, const Vec3& b, int decimals) {
  return number_list({a[0], a[1], a[2], b[0], b[1], b[2]}, decimals);
}

}  // namespace

ScanText::ScanText(std::string_view scan_name, const ScanSettings& s) : decimals_(s.DecRes) {
  add_line(std::string(scan_name) + " = SCAN/START;");
  add_line(format_text(" SCAN/SETUP; %s, %s, %s, NO", SUnits[s.ScanUnits], SScanType[s.ScanType],
                       SOpenClosed[s.OpenClosed]));
  add_line(" SCAN/TOL; " + number_list({s.UpTol, s.LowTol}, decimals_));
  add_line(" SCAN/REFERENCE; " + s.RefFeat + ", " + SRefFeatType[s.RefFeatType] + ", " +
           (s.RefFeatType == 0 ? number_list(s.RefFeatXYZ, s.RefFeatIJK, decimals_)
                               : format_text("%d, %d", s.GridM, s.GridN)));
  add_line(" SCAN/DIAMETER; " + fixed_number(s.ScanDiameter, decimals_) + ", NO");
  add_line(std::string(" SETUP/MEASUREMENT; ") + SSetupMeas[s.SetupMeas]);
}

void ScanText::add_point(const Vec3& point, const Vec3& probing_direction) {
  ++points_;
  text_ += " MEAS/;";
  for (const Vec3& values : {point, probing_direction}) {
    for (const double value : values.v) {
      const std::string number = fixed_number(value, decimals_);
      if (!is_argument(number) && unfit_point_ == 0) unfit_point_ = points_;
      text_.append(1, ' ').append(number).push_back(',');
    }
  }
  text_.back() = '\n';
}

void ScanText::add_line(std::string_view line) { text_.append(line).push_back('\n'); }

int ScanText::write(const std::string& path, std::string_view input) && {
  if (points_ == 0 && file_exists(path)) return kErrDrawingEmpty;
  if (unfit_point_ != 0)
    return failure(format_text("Point %d has too many digits for a scan: ", unfit_point_) +
                   std::string(input));
  add_line(" SCAN/END;");
  if (const int bad = write_output(path, std::move(text_), input, "Could not create SCAN file: "))
    return bad;
  return points_ > 0 ? points_ : kErrDrawingEmpty;
}

}  // namespace qt7
