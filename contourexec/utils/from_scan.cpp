// A scan program becomes a contour file, a DMIS text or a list of points.
#include <utility>

#include "contourexec/utils/conversions.h"
#include "contourexec/utils/scan_reader.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "xeq/tool_driver.h"

namespace qt7::contourconv {
namespace {

constexpr int kUnknownType = -1;

// Writes the commands of a scan in another form.
class Writer {
 public:
  explicit Writer(Job& to) : job(to) {}
  virtual ~Writer() = default;

  bool convert() {
    if (InitToolGen("CONTOURCONV")) return job.fail("InitToolGen()");
    const ScanFault fault =
        read_scan_program(job.input, [this](const ScanCommand& next) { return take(next); });
    if (fault && refusal.empty()) {
      const std::string place = fault.line ? format_text(", line %d", fault.line) : "";
      job.fail("could not read " + job.input);
      refusal = job.input + place + ": " + GetError(fault.error);
    }
    CloseToolGen();
    return !fault || job.fail(refusal);
  }

 protected:
  using Point = std::array<double, 6>;  // with the direction as the other forms have it

  virtual void point(const Point&, int32_t code) = 0;
  virtual void other(const ScanCommand&) {}

  // Arguments from `first` on. One that is no number ends the conversion.
  template <std::size_t N>
  std::array<double, N> numbers(const ScanCommand& command, int first) {
    std::array<double, N> values;
    for (double& value : values) {
      const std::optional<double> number = command.number(first++);
      if (!number && refusal.empty())
        refusal = format_text("%s, line %d: argument %d is not a number", job.input.c_str(),
                              command.line, first);
      value = number.value_or(0);
    }
    return values;
  }

  Job& job;
  std::string refusal;

 private:
  int take(const ScanCommand& command) {
    ++job.records_read;
    if (const std::optional<int> first = first_point_slot(command.code())) {
      const auto [x, y, z, i, j, k] = numbers<6>(command, *first);
      point({x, y, z, -i, -j, -k}, command.code());
      ++job.points;
    } else {
      other(command);
    }
    return refusal.empty() ? kOk : kErrFileLine;
  }
};

class ContourFileWriter : public Writer {
 public:
  using Writer::Writer;

 private:
  void point(const Point& p, int32_t code) override {
    job.write("%c %f %f %f %f %f %f %f", code == op::kScanPoint || manual_ ? 'A' : 'C', p[0], p[1],
              p[2], p[3], p[4], p[5], radius_);
  }

  void other(const ScanCommand& command) override {
    switch (command.code()) {
      case op::kSetupMeasurement:
        manual_ = command.choice(0, !manual_) == 0;
        return;
      case op::kScanSetup:
        return setup(command);
      case op::kScanTolerance: {
        const auto [upper, lower] = numbers<2>(command, 0);
        return job.write("l %f %f", upper, lower);
      }
      case op::kScanReference:
        return reference(command);
      case op::kScanDiameter:
        radius_ = numbers<1>(command, 0)[0] / 2;
        return;
      case op::kMoveProbe:
      case op::kMoveRelative:
      case op::kMoveWrist:
      case op::kMoveAll:
      case op::kMoveTable:
      case op::kQualifyTip:
        job.write("d ");
        [[fallthrough]];
      case op::kScanInterrupt:
        job.write("i ");
    }
  }

  void setup(const ScanCommand& command) {
    constexpr const char* kTypes[] = {"profile", "surface", "curve", "cylindric"};
    type_ = command.choice(1);
    if (type_ < 0 || type_ > kCylindricScan) type_ = kCylindricScan;
    job.write("u %s", command.choice(0) == 0 ? "mm" : "inch");
    job.write("t %s", kTypes[type_]);
    job.write("o %s", command.choice(2) == 0 ? "open" : "closed");
  }

  void reference(const ScanCommand& command) {
    if (type_ == kSurfaceScan) {
      const auto [along, across] = numbers<2>(command, 2);
      job.write("r %10s %f %f %f %f %f %f", "SPACE", 0.0, 0.0, 0.0, along, across, 0.0);
    } else if (type_ == kProfileScan || type_ == kCylindricScan) {
      auto [x, y, z, i, j, k, radius] = numbers<7>(command, 2);
      normalise(i, j, k);
      job.write("r %10s %f %f %f %f %f %f%s", std::string(command.word(0)).c_str(), x, y, z, i, j,
                k, type_ == kCylindricScan ? format_text(" %f", radius).c_str() : "");
    }
  }

  bool manual_ = false;
  int type_ = kUnknownType;
  double radius_ = 0;
};

class DmisWriter : public Writer {
 public:
  using Writer::Writer;

 private:
  void point(const Point& p, int32_t) override {
    if (type_ == kSurfaceScan) begin_surface();  // a scan needn't have a grid
    job.write("/ %f, %f, %f", p[0], p[1], p[2]);
  }

  void begin_surface() {
    if (!std::exchange(has_begun_, true)) job.write("FA(%s)=FEAT/GSURF", job.input.c_str());
  }

  void other(const ScanCommand& command) override {
    if (command.code() == op::kScanSetup) {
      type_ = command.choice(1);
      if (type_ != kProfileScan && type_ != kSurfaceScan) refusal = "invalid contour type";
    }
    if (command.code() != op::kScanReference) return;
    if (type_ == kSurfaceScan) begin_surface();
    if (type_ != kProfileScan) return;
    auto [i, j, k] = numbers<3>(command, 5);
    normalise(i, j, k);
    job.write("FA(%s)=FEAT/GCURVE, CART, %f, %f, %f", job.input.c_str(), i, j, k);
  }

  int type_ = kUnknownType;
  bool has_begun_ = false;
};

class PositionWriter : public Writer {
 public:
  using Writer::Writer;

 private:
  void point(const Point& p, int32_t) override { job.write("%f %f %f", p[0], p[1], p[2]); }
};

class PointWriter : public Writer {
 public:
  using Writer::Writer;

 private:
  void point(const Point& p, int32_t) override {
    job.write("%f %f %f %f %f %f", p[0], p[1], p[2], p[3], p[4], p[5]);
  }
};

}  // namespace

bool to_contour_file(Job& job) {
  job.write("y %s", date_and_time().c_str());
  job.write("n old");
  if (!ContourFileWriter(job).convert()) return false;
  job.write(". ");
  return true;
}

bool to_dmis(Job& job) {
  if (!DmisWriter(job).convert()) return false;
  job.write("ENDAT");
  return true;
}

bool to_positions(Job& job) { return PositionWriter(job).convert(); }
bool to_positions_and_directions(Job& job) { return PointWriter(job).convert(); }

}  // namespace qt7::contourconv
