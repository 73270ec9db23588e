#include "qt7/geometry/fits/solvers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdarg>
#include <limits>
#include <memory>

#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/geometry/vector_matrix.h"

namespace qt7 {
namespace {

constexpr int kMostIterations = 30;

// Intermediate values go to a file of their own while a switch file exists.
class SolverLog {
 public:
  SolverLog(const char* switch_file, const char* log_file, const char* solver) {
    if (!file_exists(switch_file)) return;
    file_ = open_scratch(log_file, "a");
    std::printf("%s() debug is turned on - see %s!\n", solver, log_file);
  }
  ~SolverLog() {
    if (file_) std::fclose(file_);
  }
  SolverLog(const SolverLog&) = delete;
  explicit operator bool() const { return file_ != nullptr; }

  __attribute__((format(printf, 2, 3))) void write(const char* format, ...) const {
    if (!file_) return;
    va_list values;
    va_start(values, format);
    std::vfprintf(file_, format, values);
    va_end(values);
  }

 private:
  FILE* file_ = nullptr;
};

struct Rotation {
  double c = 1, s = 0, length = 0;
  // Takes (a, b) to (length, 0).
  Rotation(double a, double b) : length(std::hypot(a, b)) {
    if (length != 0) c = a / length, s = b / length;
  }
};

template <typename Rows>
void rotate_columns(Rows m, int rows, int first, int second, const Rotation& by) {
  for (int r = 0; r < rows; ++r) {
    const double a = m[r][first], b = m[r][second];
    m[r][first] = by.c * a + by.s * b;
    m[r][second] = by.c * b - by.s * a;
  }
}

// a = U B V-transposed with B upper bidiagonal: w its diagonal, e[k] right of w[k].
void bidiagonalise(double a[][3], double w[3], double e[3], double v[3][3], int rows, int columns) {
  std::array<double, 3> weights = {};  // of the reflections that stand in the columns of a
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) v[i][j] = i == j;
  std::fill_n(e, 3, 0.0);

  for (int k = 0; k < columns; ++k) {
    double squares = 0;
    for (int r = k; r < rows; ++r) squares += a[r][k] * a[r][k];
    w[k] = a[k][k] > 0 ? -std::sqrt(squares) : std::sqrt(squares);
    a[k][k] -= w[k];
    const double product = -w[k] * a[k][k];  // half the squared length of the reflection's vector
    weights[k] = product > 0 ? 1 / product : 0;
    for (int j = k + 1; j < columns; ++j) {
      double p = 0;
      for (int r = k; r < rows; ++r) p += a[r][k] * a[r][j];
      p *= weights[k];
      for (int r = k; r < rows; ++r) a[r][j] -= p * a[r][k];
    }
    // With three columns only the first row has two elements right of the diagonal.
    if (k + 2 < columns) {
      const Rotation across(a[k][k + 1], a[k][k + 2]);
      rotate_columns(a + k, 1, k + 1, k + 2, across);
      rotate_columns(a + k + 1, rows - k - 1, k + 1, k + 2, across);
      rotate_columns(v, 3, k + 1, k + 2, across);
    }
    if (k + 1 < columns) e[k] = a[k][k + 1];
  }

  // The reflections, applied to the unit columns, give U.
  for (int k = columns - 1; k >= 0; --k) {
    for (int j = k + 1; j < columns; ++j) a[k][j] = 0;
    for (int j = k + 1; j < columns; ++j) {
      double p = 0;
      for (int r = k; r < rows; ++r) p += a[r][k] * a[r][j];
      p *= weights[k];
      for (int r = k; r < rows; ++r) a[r][j] -= p * a[r][k];
    }
    const double scale = weights[k] * a[k][k];
    for (int r = k; r < rows; ++r) a[r][k] *= -scale;
    a[k][k] += 1;
  }
}

}  // namespace

int householder(double a[][kMostUnknowns], double b[], double x[], int columns, int rows) {
  lprintf(trace::kHouse, "<< householder\n");
  if (debuglevel & trace::kHouse)
    for (int r = 0; r < rows; ++r) {
      dbgprintf(trace::kHouse, 2, "val    ", columns, a[r]);
      dbgprintf(trace::kHouse, 2, "vector ", 1, &b[r]);
    }
  int error = 0;
  double diagonal[kMostUnknowns] = {};
  for (int s = 0; s < columns; ++s) {
    double squares = 0;
    for (int r = s; r < rows; ++r) squares += a[r][s] * a[r][s];
    if (!(squares >= D_HOUSE_EPSILON)) {
      error = s + 1;
      lprintf(trace::kHouse, "result %d\n", error);
      continue;
    }
    const double sigma = std::sqrt(squares);
    diagonal[s] = a[s][s] >= 0 ? -sigma : sigma;
    const double beta = std::sqrt(sigma * (std::fabs(a[s][s]) + sigma));
    a[s][s] -= diagonal[s];
    for (int r = s; r < rows; ++r) a[r][s] /= beta;
    for (int t = s + 1; t < columns; ++t) {
      double p = 0;
      for (int r = s; r < rows; ++r) p += a[r][s] * a[r][t];
      for (int r = s; r < rows; ++r) a[r][t] -= p * a[r][s];
    }
  }
  if (error == 0) {
    for (int s = 0; s < columns; ++s) {
      double p = 0;
      for (int r = s; r < rows; ++r) p += a[r][s] * b[r];
      for (int r = s; r < rows; ++r) b[r] -= p * a[r][s];
    }
    for (int s = columns - 1; s >= 0; --s) {
      double value = b[s];
      for (int t = s + 1; t < columns; ++t) value -= a[s][t] * x[t];
      x[s] = value / (diagonal[s] == 0 ? D_HOUSE_EPSILON : diagonal[s]);
    }
  }
  lprintf(trace::kHouse, ">> householder\n");
  return error;
}

int svdcmp(double a[][3], double w[3], double v[3][3], int rows, int columns) {
  if (rows < columns) return 1;
  const SolverLog log("/u/tmp/ZSVDDEBUG", "/temp/svd.dbg", "svdcmp");
  double e[3];
  bidiagonalise(a, w, e, v, rows, columns);
  for (int i = 0; i < columns; ++i)
    for (int j = 0; j < columns; ++j) log.write("AA: v[%d][%d] = %e\n", i, j, v[i][j]);
  double size = 0;
  for (int k = 0; k < columns; ++k) size = std::max(size, std::fabs(w[k]) + std::fabs(e[k]));
  // Each step leaves rounding errors of a few units in the last place, which would never go away.
  const double least = 4 * std::numeric_limits<double>::epsilon() * size;
  const auto negligible = [least](double value) { return std::fabs(value) <= least; };

  // Implicitly shifted steps on the block that ends at q, until its last element stands alone.
  for (int q = columns - 1; q >= 0; --q) {
    for (int iteration = 0;; ++iteration) {
      int first = q;
      while (first > 0 && !negligible(e[first - 1]) && !negligible(w[first - 1])) --first;
      if (first > 0 && !negligible(e[first - 1])) {
        // w[first - 1] is null: rotations of rows carry e[first - 1] out of the block.
        double f = e[first - 1];
        e[first - 1] = 0;
        for (int k = first; k <= q && !negligible(f); ++k) {
          const Rotation by(w[k], f);
          w[k] = by.length;
          f = -by.s * e[k];
          e[k] *= by.c;
          rotate_columns(a, rows, k, first - 1, by);
        }
      }
      if (first == q) break;
      if (iteration == kMostIterations) return 1;

      const double last = w[q], before = w[q - 1], g = q > 1 && first < q - 1 ? e[q - 2] : 0,
                   h = e[q - 1];
      double f = ((before - last) * (before + last) + (g - h) * (g + h)) / (2 * h * before);
      f += std::copysign(std::hypot(f, 1.0), f);
      f = ((w[first] - last) * (w[first] + last) + h * (before / f - h)) / w[first];
      double beside = e[first];
      for (int k = first; k < q; ++k) {
        const Rotation right(f, beside);
        if (k > first) e[k - 1] = right.length;
        log.write("z = %e c = %e s = %e\n", right.length, right.c, right.s);
        rotate_columns(v, 3, k, k + 1, right);
        f = right.c * w[k] + right.s * e[k];
        e[k] = right.c * e[k] - right.s * w[k];
        const double below = right.s * w[k + 1];
        w[k + 1] *= right.c;

        const Rotation left(f, below);
        w[k] = left.length;
        rotate_columns(a, rows, k, k + 1, left);
        f = left.c * e[k] + left.s * w[k + 1];
        w[k + 1] = left.c * w[k + 1] - left.s * e[k];
        if (k + 1 < q) {
          beside = left.s * e[k + 1];
          e[k + 1] *= left.c;
        }
        e[k] = f;
      }
    }
    if (w[q] < 0) {
      w[q] = -w[q];
      for (int i = 0; i < columns; ++i) v[i][q] = -v[i][q];
    }
  }
  for (int i = 0; i < columns; ++i)
    for (int j = 0; j < columns; ++j) log.write("GG: v[%d][%d] = %e\n", i, j, v[i][j]);
  return 0;
}

int ludcmp(double a[][kMostUnknowns], int order, int rows[], double& sign) {
  const SolverLog log("/u/tmp/ZLUDDEBUG", "/temp/lud.dbg", "ludcmp");
  const auto dump = [&](const char* stage, int column) {
    if (!log) return;
    log.write("%s %d\n", stage, column);
    for (int i = 0; i < order; ++i)
      for (int j = 0; j < order; ++j) log.write("mat(%d,%d) %.15lf\n", i, j, a[i][j]);
  };
  sign = 1;
  double scale[kMostUnknowns];
  for (int i = 0; i < order; ++i) {
    double big = 0;
    for (int j = 0; j < order; ++j) big = std::max(big, std::fabs(a[i][j]));
    if (!(big >= D_EN12)) {
      log.write("ERROR: big=%.15lf\n", big);
      return -1;
    }
    scale[i] = 1 / big;
  }
  for (int j = 0; j < order; ++j) {
    dump("start", j);
    for (int i = 0; i < order; ++i) {
      if (i == j) dump("top half", j);
      for (int k = 0; k < std::min(i, j); ++k) a[i][j] -= a[i][k] * a[k][j];
    }
    dump("middle", j);
    int pivot = j;
    for (int i = j; i < order; ++i)
      if (scale[i] * std::fabs(a[i][j]) >= scale[pivot] * std::fabs(a[pivot][j])) pivot = i;
    if (pivot != j) {
      std::swap_ranges(a[pivot], a[pivot] + order, a[j]);
      scale[pivot] = scale[j];
      sign = -sign;
    }
    rows[j] = pivot;
    if (std::fabs(a[j][j]) < D_EN12) {
      log.write("PROBLEM: mat(%d,%d)=%.15lf\n", j, j, a[j][j]);
      a[j][j] = D_EN12;
    }
    dump("bottom half", j);
    for (int i = j + 1; i < order; ++i) a[i][j] /= a[j][j];
    dump("end", j);
  }
  return 0;
}

void lubksb(const double a[][kMostUnknowns], int order, const int rows[], double b[]) {
  for (int i = 0; i < order; ++i) {
    std::swap(b[i], b[rows[i]]);
    for (int j = 0; j < i; ++j) b[i] -= a[i][j] * b[j];
  }
  for (int i = order - 1; i >= 0; --i) {
    for (int j = i + 1; j < order; ++j) b[i] -= a[i][j] * b[j];
    b[i] /= a[i][i];
  }
}

double angle3d(std::complex<double> z) {
  if (std::fabs(z.real()) < D_EN12) return z.imag() >= 0 ? D_PI2 : 3 * D_PI2;
  const double angle = std::atan(z.imag() / z.real()) + (z.real() < 0 ? D_PI : 0);
  return angle < 0 ? angle + D_2PI : angle;
}

std::complex<double> ccroot(std::complex<double> z) {
  const double modulus = std::cbrt(std::abs(z)), angle = angle3d(z) / 3;
  std::complex<double> best;
  for (int i = 0; i < 3; ++i) {
    const std::complex<double> root = std::polar(modulus, angle + i * D_2PI / 3);
    if (i == 0 || std::fabs(root.imag()) <= std::fabs(best.imag())) best = root;
  }
  return best;
}

void Cubic(double a, double b, double c, double& r1, double& r2, double& r3) {
  using Complex = std::complex<double>;
  const double p = b - a * a / 3;
  const double q = c - a * b / 3 + 2 * a * a * a / 27;
  const double d = q * q / 4 + p * p * p / 27;
  Complex u, v;
  if (d >= 0) {
    u = ccroot(q / 2 + std::sqrt(d));
    v = ccroot(q / 2 - std::sqrt(d));
  } else {
    // Chosen apart, the two roots need not belong together.
    u = ccroot({q / 2, std::sqrt(-d)});
    v = std::conj(u);
  }
  const Complex w = std::polar(1.0, D_2PI / 3);
  const Complex roots[3] = {-(u + v) - a / 3, -(w * u + std::conj(w) * v) - a / 3,
                            -(std::conj(w) * u + w * v) - a / 3};
  const Complex& reference = *std::min_element(
      roots, roots + 3,
      [](const Complex& x, const Complex& y) { return std::fabs(x.imag()) < std::fabs(y.imag()); });
  const auto real_part = [&](const Complex& root) {
    return (std::fabs(root.imag()) > 0.005 ? reference : root).real();
  };
  r1 = real_part(roots[0]);
  r2 = real_part(roots[1]);
  r3 = real_part(roots[2]);
}

}  // namespace qt7
