// A VDA-FS file becomes a scan program that measures its points and carries its other lines.
#include <algorithm>
#include <optional>

#include "xeq/vda/conversions.h"
#include "xeq/vda/reader.h"

namespace qt7::vda {
namespace {

class ScanWriter : public Listener {
 public:
  explicit ScanWriter(const TranslatorOptions& options)
      : scan(options.ScanName, options), options_(options) {}

  void sequence_number(long long number) override {
    if (!last_number_) {
      put_comment(kFirstNumberComment, number);
    } else if (number - *last_number_ != increment_) {
      increment_ = number - *last_number_;
      FlushText();
      put_comment(kIncrementComment, increment_);
    }
    last_number_ = number;
  }

  void other_line(std::string_view line) override {
    // A brace would end the remark, and make commands of what follows.
    std::string carried(line);
    std::ranges::replace(carried, '{', '(');
    std::ranges::replace(carried, '}', ')');
    remark_ += carried + '\n';
    if (++remark_lines_ == kLinesInRemark || inside_element_) FlushText();
  }

  void points_begin(const PointElement& head) override {
    FlushText();
    const std::string count = head.element == kPoint ? "" : " " + std::to_string(head.count);
    scan.add_line(std::string(kElementComment) + std::to_string(head.element) + " " +
                  std::string(head.label) + count);
    inside_element_ = true;
  }

  void points_end(const PointElement& read) override {
    inside_element_ = false;
    put_comment(kLineCountComment, read.lines);
    for (std::size_t i = 0; i < read.points.size(); ++i) {
      const Vec3& point = read.points[i];
      // The file's directions point out of the part.
      scan.add_point(options_.DXFToScanUnits(point), read.element == kMdi
                                                         ? -read.directions[i]
                                                         : options_.probing_direction(point));
    }
  }

  // The probe would go straight from each point to the next, along the surface.
  bool probes() const override { return true; }

  void FlushText() {
    if (remark_lines_ > 0) scan.add_line(" TEXT/REMARK; {\n" + remark_ + " }");
    remark_.clear();
    remark_lines_ = 0;
  }

  ScanText scan;

 private:
  void put_comment(std::string_view word, long long number) {
    scan.add_line(std::string(word) + std::to_string(number));
  }

  const TranslatorOptions& options_;
  std::optional<long long> last_number_;
  long long increment_ = 0;
  std::string remark_;
  int remark_lines_ = 0;
  bool inside_element_ = false;
};

}  // namespace

int VDAPointsToScan(const TranslatorOptions& options, const ConversionPaths& paths) {
  ScanWriter writer(options);
  if (const int bad = VDAReadEntireFile(paths.drawing, options.DXFUnits, writer)) return bad;
  writer.FlushText();
  return std::move(writer.scan).write(paths.other, paths.drawing);
}

}  // namespace qt7::vda
