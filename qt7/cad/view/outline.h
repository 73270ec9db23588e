// The lines that a CAD feature is shown with, in view coordinates.
#pragma once
#include "qt7/cad/model/shapes.h"

namespace qt7::cad {

// Who follows an outline: the plot, or the search for the model's bounds.
class Tracer {
 public:
  virtual ~Tracer() = default;
  // Else coarser chords will do, and symbols, whole arcs and dashes are left out.
  virtual bool draws() const = 0;
  virtual void move(const Vec3& point) = 0;
  virtual void line(const Vec3& point) = 0;
  virtual void arc(const Vec3& centre, double radius, const Span& span, bool filled) = 0;
  virtual void text(const Vec3& anchor, std::string_view text) = 0;
};

// Dimensions, frames, spheres and slots have none; a polyline goes as far as its file can be read.
void trace(const CadFeatureRec& record, Tables& tables, Tracer& tracer);

// The span that a ring shows in the view when it is seen face-on.
std::optional<Span> face_on_span(const Ring& ring, const Span& span);

}  // namespace qt7::cad
