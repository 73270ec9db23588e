// Fits of 360 hits, next to the same fits written with a well-known linear algebra library.
#include <Eigen/Dense>
#include <unsupported/Eigen/AutoDiff>

#include "bench/timed.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "tests/support/reference_features.h"

namespace {

using namespace qt7;
using reference::Random;
using reference::Shape;
using reference::Truth;

constexpr int kTimes = 200;

// Distance of a point from a feature near its nominal place. Unknowns: shifts, tilts, size, angle.
template <typename T>
T deviation(int32_t kind, const Truth& truth, const Vec3& at, const T p[6]) {
  const Vec3 d = at - truth.place;
  const Vec3 side = reference::detail::beside(truth.axis), other = cross(truth.axis, side);
  const double x = dot(d, side), y = dot(d, other), z = dot(d, truth.axis);
  if (kind == kCircle) return sqrt((x - p[0]) * (x - p[0]) + (y - p[1]) * (y - p[1])) - p[2];
  if (kind == kSphere)
    return sqrt((x - p[0]) * (x - p[0]) + (y - p[1]) * (y - p[1]) + (z - p[2]) * (z - p[2])) - p[3];
  const T dx = x - p[0], dy = y - p[1], size = sqrt(p[2] * p[2] + p[3] * p[3] + 1.0);
  const T h = (dx * p[2] + dy * p[3] + z) / size;
  const T radius = sqrt(dx * dx + dy * dy + z * z - h * h);
  return kind == kCylinder ? T(radius - p[4]) : T(radius * cos(p[5]) + h * sin(p[5]) - p[4]);
}

template <int kUnknowns>
double fit_with_library(int32_t kind, const Truth& truth, Eigen::Matrix<double, kUnknowns, 1> p) {
  using Derivatives = Eigen::Matrix<double, kUnknowns, 1>;
  using Scalar = Eigen::AutoDiffScalar<Derivatives>;
  const int count = static_cast<int>(truth.hits.size());
  Eigen::Matrix<double, Eigen::Dynamic, kUnknowns> rows(count, kUnknowns);
  Eigen::VectorXd right(count);
  double step = 1;
  for (int iteration = 0; iteration < 50 && step > 1e-11; ++iteration) {
    Scalar unknowns[6];
    for (int i = 0; i < 6; ++i)
      unknowns[i] = i < kUnknowns ? Scalar(p[i], kUnknowns, i) : Scalar(0);
    for (int i = 0; i < count; ++i) {
      const Scalar e = deviation(kind, truth, truth.hits[i].xyz, unknowns);
      rows.row(i) = e.derivatives();
      right[i] = -e.value();
    }
    const Derivatives change = rows.householderQr().solve(right);
    p += change;
    step = change.cwiseAbs().maxCoeff();
  }
  return p[kUnknowns == 6 ? 5 : kUnknowns - 1];
}

double plane_with_library(const Truth& truth) {
  Eigen::MatrixXd rows(truth.hits.size(), 3);
  for (size_t i = 0; i < truth.hits.size(); ++i)
    rows.row(i) = Eigen::Map<const Eigen::RowVector3d>(truth.hits[i].xyz);
  const Eigen::RowVector3d middle = rows.colwise().mean();
  rows.rowwise() -= middle;
  return rows.jacobiSvd(Eigen::ComputeThinV).matrixV().col(2).dot(middle);
}

struct Row {
  const char* name;
  int32_t kind;
  double allowed_ms;  // for one fit
  int (*fit)(const Truth&, std::span<SetPoint>, FeatureRec&);
  double (*with_library)(const Truth&);
};

FeatureRec workplane(const Truth& truth) {
  FeatureRec plane;
  truth.axis.copy_to(plane.ijk);
  plane.scn[1] = dot(truth.axis, truth.place);
  return plane;
}

const Row kRows[] = {
    {"plane", kPlane, 0.1,
     [](const Truth&, std::span<SetPoint> hits, FeatureRec& out) {
       return plane_meas(false, false, hits, out);
     },
     plane_with_library},
    {"plane with its minimum zone", kPlane, 1000,
     [](const Truth&, std::span<SetPoint> hits, FeatureRec& out) {
       return plane_meas(false, true, hits, out);
     },
     nullptr},
    {"line in space", kLine, 5,
     [](const Truth&, std::span<SetPoint> hits, FeatureRec& out) {
       return line3d_meas(0, hits, out);
     },
     nullptr},
    {"circle", kCircle, 0.1,
     [](const Truth& truth, std::span<SetPoint> hits, FeatureRec& out) {
       FeatureRec seed;
       return circle_meas(false, workplane(truth), false, seed, hits, out);
     },
     [](const Truth& truth) {
       return fit_with_library<3>(kCircle, truth, {0.01, 0.01, 24.9});
     }},
    {"sphere", kSphere, 5,
     [](const Truth&, std::span<SetPoint> hits, FeatureRec& out) {
       FeatureRec seed;
       return sphere_meas(true, seed, hits, out);
     },
     [](const Truth& truth) {
       return fit_with_library<4>(kSphere, truth, {0.01, 0.01, 0.01, 24.9});
     }},
    {"cylinder", kCylinder, 5,
     [](const Truth&, std::span<SetPoint> hits, FeatureRec& out) {
       FeatureRec seed;
       return cylinder_meas(seed, hits, out);
     },
     [](const Truth& truth) {
       return fit_with_library<5>(kCylinder, truth, {0.01, 0.01, 0.001, 0.001, 24.9});
     }},
    {"cone", kCone, 5,
     [](const Truth&, std::span<SetPoint> hits, FeatureRec& out) {
       FeatureRec seed;
       return cone_meas(false, seed, hits, out);
     },
     [](const Truth& truth) {
       Eigen::Matrix<double, 6, 1> start;
       start << 0.01, 0.01, 0.001, 0.001, 0.01, 0.52;
       return fit_with_library<6>(kCone, truth, start);
     }},
};

}  // namespace

int main() {
  std::printf("%d fits of %d hits each\n", kTimes, kMaxHits);
  for (const Row& row : kRows) {
    Random random(9);
    Shape shape;
    shape.kind = row.kind;
    shape.axis = random.direction();
    shape.place = 500 * random.direction();
    shape.radius = 25;
    shape.height = 30;
    shape.hits = kMaxHits;
    shape.levels = row.kind == kCircle || row.kind == kLine ? 1 : 10;
    shape.noise = 0.0002;
    shape.in_space = row.kind == kLine;
    const Truth truth = reference::make_truth(shape, random);
    int refused = 0;
    bench::timed(row.name, row.allowed_ms * kTimes / 1000, [&] {
      for (int i = 0; i < kTimes; ++i) {
        std::vector<SetPoint> hits = truth.hits;
        FeatureRec out;
        refused += row.fit(truth, hits, out) != 0;
      }
    });
    if (refused) std::printf("  %d refused!\n", refused);
    if (!row.with_library) continue;
    double sum = 0;
    bench::timed("  with the library", row.allowed_ms * kTimes / 1000, [&] {
      for (int i = 0; i < kTimes; ++i) sum += row.with_library(truth);
    });
    std::printf("  its result: %.9f\n", sum / kTimes);
  }
}
