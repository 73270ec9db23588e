// Which surface was touched, when the hits are so few that several go through all of them? The one
// that faces the pushes and was touched on levels. The deviations alone would leave it to chance.
#pragma once
#include <vector>

#include "qt7/geometry/fits/axial_solver.h"

namespace qt7 {

class FewHits {
 public:
  FewHits(std::span<const SetPoint> touched, const Scatter& scatter);

  // Collects the surfaces that these hits can lie on.
  void search(const AxialHits& hits);

  // kErrDegenerate when the hits don't tell.
  [[nodiscard]] int choose(AxialSurface& surface);

 private:
  struct Candidate {
    AxialSurface surface;
    AxialHits hits;
    double deviation;                           // root mean square
    double turned = 0, unlevel = 0, score = 0;  // the lower, the better
    bool none_left() const { return hits.count() == hits.unknowns(); }
  };
  void consider(const AxialHits& hits, const Vec3& axis, const Vec3& middle);
  const Candidate& best_that_fits();
  const Candidate* rough_one_that_was_meant(const Candidate& best) const;
  double least_lead(const Candidate& best) const;
  bool is_ambiguous(const Candidate& best) const;

  std::span<const SetPoint> touched_;
  const Scatter& scatter_;
  bool pushes_differ_;
  std::vector<Candidate> found_;
};

}  // namespace qt7
