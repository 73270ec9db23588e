// Which of many features lies nearest to the cursor. Distances are measured in the picture; at an
// equal distance the one nearer to the viewer wins.
#pragma once
#include "qt7/cad/model/shapes.h"

namespace qt7::cad {

// What the tests need of a feature, in view coordinates, so that a move of the cursor reads and
// maps nothing.
struct Target {
  Target(const CadFeatureRec& record, Tables& tables);

  // Where on its line of sight a click meets the feature: in the plane of its circle, or as deep
  // as its line.
  Vec3 meet(Vec3 click) const;

  struct Circle {
    Vec3 centre, normal;
    double radius;
    std::optional<Span> span;  // when it is seen face-on; else it counts all around
  };
  std::vector<Vec3> path;
  std::vector<Circle> circles;
  std::optional<Vec3> anchor;
};

class Nearness {
 public:
  // trigger: the largest distance that counts. front: the z from which depths are measured.
  Nearness(const Vec3& cursor, double trigger, double front)
      : cursor_(cursor), trigger_(trigger), front_(front) {}

  bool is_best_so_far(const Target& target);

 private:
  static constexpr double kNone = 9999999;

  bool CadCheckLine(const Vec3& from, const Vec3& to);
  bool CadCheckArc(const Target::Circle& circle);
  bool CadCheckPlotFeat(double distance);

  Vec3 cursor_;
  double trigger_, front_;
  double depth_ = kNone;  // of the last test; a text has none of its own
  double best_distance_ = kNone, best_depth_ = kNone;
};

}  // namespace qt7::cad
