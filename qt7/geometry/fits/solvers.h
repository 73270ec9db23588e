// Dense linear algebra of the fits, in arrays of the caller.
#pragma once
#include <complex>

namespace qt7 {

inline constexpr int kMostUnknowns = 6;

// Least squares solution x of a x = b; both are overwritten. 0, or the number (from 1) of the last
// column that depends on the others, with x as it was.
[[nodiscard]] int householder(double a[][kMostUnknowns], double b[], double x[], int columns,
                              int rows);

// a = U diag(w) V-transposed, U in place of a; w is not sorted. 1: fewer rows than columns, or no
// convergence.
[[nodiscard]] int svdcmp(double a[][3], double w[3], double v[3][3], int rows, int columns);

// Triangular factors in place, the order of rows, and the sign of that order. -1: singular.
[[nodiscard]] int ludcmp(double a[][kMostUnknowns], int order, int rows[], double& sign);
void lubksb(const double a[][kMostUnknowns], int order, const int rows[], double b[]);

// Roots of x^3 + a x^2 + b x + c; a complex pair is replaced by the real root.
void Cubic(double a, double b, double c, double& r1, double& r2, double& r3);
// The cube root with the smallest imaginary part.
std::complex<double> ccroot(std::complex<double> z);
double angle3d(std::complex<double> z);  // from 0 to 2 pi

}  // namespace qt7
