// Vectors of three doubles, 3 x 3 matrices row by row, and the limits that the geometry compares
// against. An output may be the same array as an input.
#pragma once
#include <cmath>
#include <span>

#include "qt7/foundation/text/units.h"
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

inline constexpr double D_0 = 0, D_PT5 = 0.5, D_1 = 1, D_180 = 180, D_360 = 360;
inline constexpr double D_PI = 3.14159265358979323846, D_2PI = 2 * D_PI, D_PI2 = D_PI / 2,
                        D_PI4 = D_PI / 4, D_PI6 = D_PI / 6;
inline constexpr double RADI = 180 / D_PI;  // CCDEGTORAD is its opposite
inline constexpr double D_EN03 = 1e-3, D_EN06 = 1e-6, D_EN08 = 1e-8, D_EN09 = 1e-9, D_EN10 = 1e-10,
                        D_EN12 = 1e-12, D_EP12 = 1e12;
inline constexpr double D_EXPR_EPSILON = 1e-7, D_TEST_EPSILON = 1e-6, D_HOUSE_EPSILON = 1e-10,
                        D_CIRCLE_EPSILON = 1e-5, D_SPHERE_EPSILON = 1e-5, D_CONE_EPSILON = 1e-5,
                        D_CONE_EPSILON1 = 5e-6, D_CYLINDER_EPSILON = 1e-4, D_ANGLE_EPSILON = 1e-8,
                        D_HEIGHT_EPSILON = 5e-8;
inline constexpr double D_LINELINE_EPS = 1e-6, D_LINECIRCLE_EPS = 1e-3, D_LINEPLANE_EPS = 1e-6,
                        D_PLANEPLANE_EPS = 1e-6, D_PLANESPHERE_EPS = 1e-6,
                        D_CYLINDERCYLINDER_EPS = 1e-6;
inline constexpr double D_SIN15 = 0.25881904510252076, D_SIN45 = 0.70710678118654752,
                        D_SIN67P5 = 0.92387953251128674, D_SIN75 = 0.96592582628906829;

// What the geometry computes with; records hold plain arrays.
struct Vec3 {
  double v[3] = {};

  constexpr Vec3() = default;
  constexpr Vec3(double x, double y, double z) : v{x, y, z} {}
  constexpr Vec3(const double from[3]) : v{from[0], from[1], from[2]} {}
  constexpr double operator[](int i) const { return v[i]; }
  constexpr double& operator[](int i) { return v[i]; }
  constexpr void copy_to(double to[3]) const { to[0] = v[0], to[1] = v[1], to[2] = v[2]; }
};

constexpr Vec3 operator+(const Vec3& a, const Vec3& b) {
  return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
constexpr Vec3 operator-(const Vec3& a, const Vec3& b) {
  return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
constexpr Vec3 operator-(const Vec3& a) { return {-a[0], -a[1], -a[2]}; }
constexpr Vec3 operator*(double s, const Vec3& a) { return {s * a[0], s * a[1], s * a[2]}; }
constexpr double dot(const Vec3& a, const Vec3& b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
constexpr Vec3 cross(const Vec3& a, const Vec3& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
inline double length(const Vec3& a) { return std::sqrt(dot(a, a)); }
int largest_component(const Vec3& a);  // by magnitude, the first on ties

double distance_to_leg(const Vec3& place, const Vec3& begin, const Vec3& end);

double m_vectleng(const double v[3]);
// kErrDegenerate, and a zeroed output, for vectors shorter than 1e-4 or with a component over 1e12.
int m_normvect(const double v[3], double out[3], double* length = nullptr);
int normalise(Vec3& v);  // m_normvect in place

void m_cross(const double a[3], const double b[3], double out[3]);
void M_addvect(const double a[3], const double b[3], double out[3]);
void M_subvect(const double a[3], const double b[3], double out[3]);  // a - b
void sym_point(const double a[3], const double b[3],
               double out[3]);  // the middle

void m_vectspin(const double m[3][3], int transposed, const double v[3], double out[3]);
Vec3 spin(const double m[3][3], const Vec3& v);
Vec3 spin_back(const double m[3][3], const Vec3& v);  // by the transposed matrix
void m_pb_spin(const double m[3][3], std::span<SetPoint> hits);
void m_matmult(const double a[3][3], const double b[3][3], double out[3][3]);
void m_mattransp(const double m[3][3], double out[3][3]);

// Indexes of the smallest and the largest value, the first of equal ones.
void m_minmax(std::span<const double> values, bool magnitudes, int& smallest, int& largest);

void m_getrotmat(double degrees, int axis, double out[3][3]);
void Rotate2D(double radians, double point[2]);

// Four frames, each with its own signs. Rows e, n x e, n, where e is the unit of Y x n.
int m_gettransmat(const double n[3], double out[3][3]);
// The first column of r is n, so that rt takes n to X. A component Y below 1e-12 is raised in n.
void m_orthmat(double r[3][3], double rt[3][3], double n[3]);
// Columns: X is a, made perpendicular to b; Z is b. kErrDegenerate for parallel directions.
int m_2vrotmat(const double a[3], const double b[3], double out[3][3]);

}  // namespace qt7
