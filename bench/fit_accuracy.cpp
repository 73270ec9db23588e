// Prints how near the fits come to features whose least-squares answer is known: the first half of
// docs/accuracy.md.
#include <cstdio>
#include <functional>

#include "qt7/geometry/fits/feature_fits.h"
#include "tests/support/reference_features.h"

namespace {

using namespace qt7;
using reference::Random;
using reference::Shape;
using reference::Truth;

constexpr int kSets = 2000;

struct Worst {
  int refused = 0, better = 0;
  double position = 0, direction = 0, size = 0, form = 0;
};

enum Touched { kLevelByLevel, kManyLevels, kInAnyOrder, kFromOneSide };

struct Row {
  const char* name;
  int32_t kind;
  int least_hits;
  bool in_space;
  std::function<int(const Truth&, std::vector<SetPoint>&, FeatureRec&)> fit;
  Touched touched = kLevelByLevel;
};

double off_axis(const Vec3& a, const Vec3& b) {
  return std::asin(std::min(length(cross(a, b)), 1.0));
}

Shape random_shape(const Row& row, double smallest, double largest, Random& random) {
  Shape shape;
  shape.kind = row.kind;
  shape.in_space = row.in_space;
  shape.axis = random.direction();
  shape.place = random.between(0, 1500) * random.direction();
  shape.radius = smallest / 2 * std::pow(largest / smallest, random.between(0, 1));
  shape.height = shape.radius * random.between(0.5, 4);
  shape.half_angle = random.between(5, 70) * CCDEGTORAD;
  if (row.kind == kCone)
    shape.height = shape.radius / std::tan(shape.half_angle) * random.between(0.3, 1.5);
  shape.arc = random.between(0, 1) < 0.5 ? D_2PI : random.between(30, 330) * CCDEGTORAD;
  shape.levels = row.kind == kCircle || row.kind == kLine ? 1 : random.whole(2, 5);
  shape.hits = std::min(shape.levels * random.whole(std::max(4, row.least_hits), 72), kMaxHits);
  if (row.touched == kManyLevels) {
    const int per_level = random.whole(3, 6);
    shape.levels = random.whole(0, 1) ? 60 : random.whole(6, kMaxHits / per_level);
    shape.hits = shape.levels * per_level;
  }
  if (row.touched == kFromOneSide) {  // a few hits on a narrow collar
    shape.height *= random.between(0.1, 1);
    shape.levels = 3;
    shape.hits = shape.levels * random.whole(3, 8);
  }
  // What makes an arc different from a straight line must stand out of the noise.
  const double bend = shape.radius * (1 - std::cos(std::min(shape.arc, D_PI) / 2));
  shape.noise = std::min(0.005, 0.02 * bend);
  return shape;
}

void measure(const Row& row, double smallest, double largest) {
  Random random(static_cast<uint64_t>(row.kind * 1000 + row.in_space) + 77);
  Worst worst;
  for (int i = 0; i < kSets; ++i) {
    const Shape shape = random_shape(row, smallest, largest, random);
    const Truth truth = reference::make_truth(shape, random);
    std::vector<SetPoint> hits = truth.hits;
    if (row.touched == kInAnyOrder) reference::shuffle(hits, random);
    if (row.touched == kFromOneSide)
      for (SetPoint& hit : hits) truth.axis.copy_to(hit.ijk);
    FeatureRec found;
    if (row.fit(truth, hits, found) != 0) {
      ++worst.refused;
      continue;
    }
    // Few hits on a narrow strip may lie nearer to another surface than to the one they came from.
    const int spare = shape.hits - (row.kind == kCone ? 6 : 5);
    if (row.touched == kFromOneSide && found.sdev * found.sdev * spare < 0.9999 * truth.squares) {
      ++worst.better;
      continue;
    }
    const Vec3 from = Vec3(found.xyz) - truth.place;
    double position = length(from), size = 0;
    if (row.kind == kPlane) position = std::fabs(dot(from, truth.axis));
    if (row.kind == kLine || row.kind == kCylinder)
      position = length(from - dot(from, truth.axis) * truth.axis);
    if (row.kind == kCircle || row.kind == kCylinder || row.kind == kSphere)
      size = std::fabs(found.scn[1] - 2 * truth.radius);
    if (row.kind == kCone) size = std::fabs(found.scn[2] - 2 * truth.half_angle) * truth.radius;
    worst.position = std::max(worst.position, position);
    worst.size = std::max(worst.size, size);
    if (row.kind != kSphere)
      worst.direction = std::max(worst.direction, off_axis(found.ijk, truth.axis));
    worst.form = std::max(worst.form, std::fabs(found.form - truth.form));
  }
  std::printf("| %s | %g to %g mm | %d | %d", row.name, smallest, largest, worst.refused,
              worst.better);
  for (const double value :
       {worst.position * 1e6, worst.direction * 1e9, worst.size * 1e6, worst.form * 1e6}) {
    if (value == 0)
      std::printf(" | -");
    else if (value < 0.001)
      std::printf(" | under 0.001");
    else
      std::printf(" | %.3f", value);
  }
  std::printf(" |\n");
}

FeatureRec workplane_of(const Truth& truth, const Vec3& normal) {
  FeatureRec plane;
  plane.id = kPlane;
  normal.copy_to(plane.ijk);
  plane.scn[0] = plane.scn[1] = dot(truth.place, normal);
  return plane;
}

int cylinder(const Truth&, std::vector<SetPoint>& hits, FeatureRec& out) {
  FeatureRec seed;
  return cylinder_meas(seed, hits, out);
}

int cone(const Truth&, std::vector<SetPoint>& hits, FeatureRec& out) {
  FeatureRec seed;
  return cone_meas(false, seed, hits, out);
}

}  // namespace

int main() {
  const Row rows[] = {
      {"Line in the work plane", kLine, 2, false,
       [](const Truth& truth, std::vector<SetPoint>& hits, FeatureRec& out) {
         const FeatureRec plane = workplane_of(truth, cross(truth.axis, hits[0].ijk));
         return line_meas(false, plane, false, hits, out);
       }},
      {"Line in space", kLine, 2, true,
       [](const Truth&, std::vector<SetPoint>& hits, FeatureRec& out) {
         return line3d_meas(0, hits, out);
       }},
      {"Plane", kPlane, 3, false,
       [](const Truth&, std::vector<SetPoint>& hits, FeatureRec& out) {
         return plane_meas(false, false, hits, out);
       }},
      {"Circle", kCircle, 3, false,
       [](const Truth& truth, std::vector<SetPoint>& hits, FeatureRec& out) {
         FeatureRec seed;
         return circle_meas(false, workplane_of(truth, truth.axis), false, seed, hits, out);
       }},
      {"Sphere", kSphere, 4, false,
       [](const Truth&, std::vector<SetPoint>& hits, FeatureRec& out) {
         FeatureRec seed;
         return sphere_meas(true, seed, hits, out);
       }},
      {"Cylinder", kCylinder, 5, false, cylinder},
      {"Cylinder, many levels of 3 to 6 hits", kCylinder, 5, false, cylinder, kManyLevels},
      {"Cylinder, hits in any order", kCylinder, 5, false, cylinder, kInAnyOrder},
      {"Cylinder, 9 to 24 hits from one side", kCylinder, 5, false, cylinder, kFromOneSide},
      {"Cone", kCone, 6, false, cone},
      {"Cone, many levels of 3 to 6 hits", kCone, 6, false, cone, kManyLevels},
      {"Cone, hits in any order", kCone, 6, false, cone, kInAnyOrder},
      {"Cone, 9 to 24 hits from one side", kCone, 6, false, cone, kFromOneSide},
  };
  std::printf(
      "# Accuracy of the fits\n\n"
      "How far the fitted features are, at worst, from features whose least-squares answer is\n"
      "known. `bench_fit_accuracy` measures it and prints these lines.\n\n"
      "Each row stands for %d random features in all orientations, up to 1.5 m from the origin,\n"
      "touched by up to 360 hits on arcs from 30 degrees to the full circumference. The "
      "deviations\n"
      "of the hits, up to 5 um, are at right angles to everything that a fit can change, so the\n"
      "least-squares feature is the nominal one. From one side, all hits come along the axis.\n\n"
      "Positions (across the feature; of a cone its apex), sizes (diameters; of a cone the angle\n"
      "times the mean radius) and form errors are in nm, directions in nrad.\n\n"
      "Other: sets of a few hits that another surface fits better than the nominal one, which is\n"
      "then the answer. Only between fits that are equally good do the probing directions decide;\n"
      "when the hits come from several sides, that is within chance or within 0.01 mm.\n\n"
      "| Feature | Size | Refused | Other | Position | Direction | Size | Form |\n"
      "|---|---|---|---|---|---|---|---|\n",
      kSets);
  for (const Row& row : rows) {
    measure(row, 1, 30);
    measure(row, 30, 3000);
  }
}
