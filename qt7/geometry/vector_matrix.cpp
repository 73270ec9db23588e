#include "qt7/geometry/vector_matrix.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"

namespace qt7 {
namespace {

void copy_matrix(const double from[3][3], double to[3][3]) {
  std::copy_n(&from[0][0], 9, &to[0][0]);
}

void set_rows(double m[3][3], const Vec3& a, const Vec3& b, const Vec3& c) {
  a.copy_to(m[0]);
  b.copy_to(m[1]);
  c.copy_to(m[2]);
}

}  // namespace

int largest_component(const Vec3& a) {
  int largest = 0;
  for (int i = 1; i < 3; ++i)
    if (std::fabs(a[i]) > std::fabs(a[largest])) largest = i;
  return largest;
}

double distance_to_leg(const Vec3& place, const Vec3& begin, const Vec3& end) {
  const Vec3 along = end - begin;
  const double part = dot(place - begin, along) / std::max(dot(along, along), D_EN12);
  return length(place - begin - std::clamp(part, 0.0, 1.0) * along);
}

double m_vectleng(const double v[3]) {
  const double squares = dot(v, v);
  return squares > 0 ? std::sqrt(squares) : 0;
}

int m_normvect(const double v[3], double out[3], double* length) {
  const Vec3 from = v;
  const double squares = dot(from, from);
  const bool too_long =
      std::any_of(from.v, from.v + 3, [](double c) { return std::fabs(c) > D_EP12; });
  if (too_long || !(squares > D_EN08)) {
    if (length) *length = too_long ? 0 : squares;
    std::fill_n(out, 3, 0.0);
    lprintf(trace::kMath, "m_normvect had E_MATH: denom = %25.20lf\n", squares);
    return kErrDegenerate;
  }
  const double size = std::sqrt(squares);
  if (length) *length = size;
  for (int i = 0; i < 3; ++i) out[i] = from[i] / size;
  return kOk;
}

int normalise(Vec3& v) { return m_normvect(v.v, v.v); }

void m_cross(const double a[3], const double b[3], double out[3]) { cross(a, b).copy_to(out); }
void M_addvect(const double a[3], const double b[3], double out[3]) {
  (Vec3(a) + Vec3(b)).copy_to(out);
}
void M_subvect(const double a[3], const double b[3], double out[3]) {
  (Vec3(a) - Vec3(b)).copy_to(out);
}
void sym_point(const double a[3], const double b[3], double out[3]) {
  (0.5 * (Vec3(a) + Vec3(b))).copy_to(out);
}

Vec3 spin(const double m[3][3], const Vec3& v) {
  return {dot(m[0], v), dot(m[1], v), dot(m[2], v)};
}

Vec3 spin_back(const double m[3][3], const Vec3& v) {
  return v[0] * Vec3(m[0]) + v[1] * Vec3(m[1]) + v[2] * Vec3(m[2]);
}

void m_vectspin(const double m[3][3], int transposed, const double v[3], double out[3]) {
  (transposed ? spin_back(m, v) : spin(m, v)).copy_to(out);
}

void m_pb_spin(const double m[3][3], std::span<SetPoint> hits) {
  for (SetPoint& hit : hits) spin(m, hit.xyz).copy_to(hit.xyz);
}

void m_matmult(const double a[3][3], const double b[3][3], double out[3][3]) {
  double product[3][3];
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      product[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j];
  copy_matrix(product, out);
}

void m_mattransp(const double m[3][3], double out[3][3]) {
  double turned[3][3];
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) turned[i][j] = m[j][i];
  copy_matrix(turned, out);
}

void m_minmax(std::span<const double> values, bool magnitudes, int& smallest, int& largest) {
  smallest = largest = 0;
  const auto value = [&](int i) { return magnitudes ? std::fabs(values[i]) : values[i]; };
  for (int i = 1; i < static_cast<int>(values.size()); ++i) {
    if (value(i) < value(smallest))
      smallest = i;
    else if (value(i) > value(largest))
      largest = i;
  }
}

void m_getrotmat(double degrees, int axis, double out[3][3]) {
  set_rows(out, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  double angle = std::fmod(degrees * CCDEGTORAD, D_2PI);
  if (!std::isfinite(angle)) return;
  if (angle < 0) angle += D_2PI;
  const int e = (axis + 1) % 3, f = (axis + 2) % 3;
  out[e][e] = out[f][f] = std::cos(angle);
  out[f][e] = std::sin(angle);
  out[e][f] = -out[f][e];
}

void Rotate2D(double radians, double point[2]) {
  const double c = std::cos(radians), s = std::sin(radians), x = point[0], y = point[1];
  point[0] = x * c - y * s;
  point[1] = x * s + y * c;
}

int m_gettransmat(const double n[3], double out[3][3]) {
  const Vec3 normal = n;
  Vec3 e = cross({0, 1, 0}, normal);
  if (const int result = normalise(e); result < 0) {
    lprintf(trace::kMath, "m_gettransmat had ERROR\n");
    std::fill_n(&out[0][0], 9, 0.0);
    return result;
  }
  set_rows(out, e, cross(normal, e), normal);
  return kOk;
}

void m_orthmat(double r[3][3], double rt[3][3], double n[3]) {
  if (std::fabs(n[0]) < D_EN12 && std::fabs(n[1]) < D_EN12) {
    set_rows(r, {0, 0, 1}, {0, -1, 0}, {1, 0, 0});
    copy_matrix(r, rt);
    return;
  }
  if (std::fabs(n[1]) < D_EN12) n[1] = D_EN12;
  const double across = std::hypot(n[0], n[1]);
  const Vec3 third = {n[1] / across, -n[0] / across, 0};
  const Vec3 second = cross(third, n);
  const double size = length(second);
  if (!std::isfinite(size) || size == 0) {
    set_rows(r, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    return;
  }
  set_rows(rt, n, (1 / size) * second, third);
  m_mattransp(rt, r);
}

int m_2vrotmat(const double a[3], const double b[3], double out[3][3]) {
  Vec3 x = a, z = b;
  int result = normalise(x);
  if (result == kOk) result = normalise(z);
  if (result == kOk && 1 - std::fabs(dot(x, z)) < D_EN06) result = kErrDegenerate;
  Vec3 y = cross(z, x);
  if (result == kOk) result = normalise(y);
  if (result < 0) {
    lprintf(trace::kMath, "m_2vrotmat had ERROR\n");
    return result;
  }
  set_rows(out, cross(y, z), y, z);
  m_mattransp(out, out);
  return kOk;
}

}  // namespace qt7
