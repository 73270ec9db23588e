#include "qt7/geometry/fits/flatness.h"

#include <algorithm>
#include <array>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/solvers.h"

namespace qt7 {
namespace {

constexpr int kContacts = 4;
constexpr int kMostExchanges = 2000, kPlainExchanges = 200;
constexpr int kMostTilts = 20;

// Heights z over x and y. The sheet z = slope_x x + slope_y y + offset leaves all of them within
// half_width, and no other sheet does with less.
struct Sheet {
  double slope_x = 0, slope_y = 0, offset = 0, half_width = 0;
};

// A hit that touches the upper (1) or lower (-1) side of the zone.
struct Contact {
  int hit;
  double side;
};

using Weights = std::array<double, kMostUnknowns>;

// The linear program behind it, solved over its contacts: four of them, with weights that balance,
// carry a sheet; the hit that sticks out furthest takes the place of the contact that its own
// balance uses up first. The width grows with each exchange, so that the search ends.
class NarrowestZone {
 public:
  explicit NarrowestZone(std::span<const Vec3> hits) : hits_(hits) {
    for (const Vec3& hit : hits) {
      across_ = std::max({across_, std::fabs(hit[0]), std::fabs(hit[1])});
      height_ = std::max(height_, std::fabs(hit[2]));
    }
  }

  bool solve(Sheet& sheet) {
    if (!choose_first_contacts()) return false;
    for (int exchange = 0; exchange < kMostExchanges; ++exchange) {
      if (!sheet_through_contacts(sheet)) return false;
      Contact entering;
      if (!furthest_out(sheet, exchange >= kPlainExchanges, entering)) break;
      if (!exchange_contact(entering)) break;
    }
    sheet.slope_x *= height_ / across_;
    sheet.slope_y *= height_ / across_;
    sheet.offset *= height_;
    sheet.half_width *= height_;
    return true;
  }

 private:
  Weights column(const Contact& contact) const {
    const Vec3& hit = hits_[contact.hit];
    return {contact.side * hit[0] / across_, contact.side * hit[1] / across_, contact.side, 1};
  }
  double height_of(const Contact& contact) const {
    return contact.side * hits_[contact.hit][2] / height_;
  }

  // Three hits that span a triangle; the first stands on both sides of a zone without width.
  bool choose_first_contacts() {
    const int count = static_cast<int>(hits_.size());
    const auto furthest = [&](auto measure) {
      int best = 0;
      for (int i = 1; i < count; ++i)
        if (measure(hits_[i]) > measure(hits_[best])) best = i;
      return best;
    };
    const auto flat = [](const Vec3& v) { return Vec3(v[0], v[1], 0); };
    const int first = furthest([&](const Vec3& p) { return length(flat(p)); });
    const int second = furthest([&](const Vec3& p) { return length(flat(p - hits_[first])); });
    const Vec3 side = flat(hits_[second] - hits_[first]);
    const int third =
        furthest([&](const Vec3& p) { return std::fabs(cross(side, p - hits_[first])[2]); });
    if (std::fabs(cross(side, hits_[third] - hits_[first])[2]) <= D_EN08 * dot(side, side))
      return false;
    contacts_ = {{{first, 1}, {first, -1}, {second, 1}, {third, 1}}};
    weights_ = {0.5, 0.5, 0, 0};
    return true;
  }

  bool solve_system(bool transposed, Weights& values) const {
    double m[kMostUnknowns][kMostUnknowns], sign;
    int rows[kMostUnknowns];
    for (int i = 0; i < kContacts; ++i) {
      const Weights c = column(contacts_[i]);
      for (int j = 0; j < kContacts; ++j) (transposed ? m[i][j] : m[j][i]) = c[j];
    }
    if (ludcmp(m, kContacts, rows, sign) != 0) return false;
    lubksb(m, kContacts, rows, values.data());
    return true;
  }

  bool sheet_through_contacts(Sheet& sheet) const {
    Weights values = {};
    for (int i = 0; i < kContacts; ++i) values[i] = height_of(contacts_[i]);
    if (!solve_system(true, values)) return false;
    sheet = {values[0], values[1], values[2], values[3]};
    return true;
  }

  // plain: the first hit that is out at all, which can't go round in circles.
  bool furthest_out(const Sheet& sheet, bool plain, Contact& entering) const {
    double most = 1e-12;
    bool found = false;
    for (int i = 0; i < static_cast<int>(hits_.size()); ++i) {
      const double above = hits_[i][2] / height_ - sheet.slope_x * hits_[i][0] / across_ -
                           sheet.slope_y * hits_[i][1] / across_ - sheet.offset;
      if (std::fabs(above) - sheet.half_width <= most) continue;
      entering = {i, above > 0 ? 1.0 : -1.0};
      found = true;
      if (plain) break;
      most = std::fabs(above) - sheet.half_width;
    }
    return found;
  }

  bool exchange_contact(const Contact& entering) {
    Weights share = column(entering);
    if (!solve_system(false, share)) return false;
    int leaving = -1;
    double step = 0;
    for (int i = 0; i < kContacts; ++i) {
      if (share[i] <= 1e-11) continue;
      const double until = weights_[i] / share[i];
      if (leaving < 0 || until < step ||
          (until == step && contacts_[i].hit < contacts_[leaving].hit)) {
        leaving = i;
        step = until;
      }
    }
    if (leaving < 0) return false;
    for (int i = 0; i < kContacts; ++i) weights_[i] = std::max(weights_[i] - step * share[i], 0.0);
    contacts_[leaving] = entering;
    weights_[leaving] = step;
    return true;
  }

  std::span<const Vec3> hits_;
  double across_ = 0, height_ = 0;
  std::array<Contact, kContacts> contacts_;
  Weights weights_ = {};
};

}  // namespace

int Flatness(std::span<const SetPoint> hits, const FeatureRec& plane, double& flatness) {
  flatness = 0;
  if (const int error = check_hits(hits, 3, kErrPlaneFit)) return error;
  if (hits.size() == 3) return kOk;
  const HitPositions positions(hits);
  const Vec3 middle = centroid(positions);
  std::array<Vec3, kMaxHits> turned;
  const std::span<const Vec3> heights(turned.data(), hits.size());
  Vec3 normal = plane.ijk;

  // Widths are measured along z first. The zone's own normal becomes the next z until it stays.
  for (int tilt = 0; tilt < kMostTilts; ++tilt) {
    double frame[3][3];
    const Vec3 reference = 1 - std::fabs(normal[2]) < 1e-4 ? Vec3(0, 1, 0) : Vec3(0, 0, 1);
    if (const int result = m_2vrotmat(reference.v, normal.v, frame); result < 0) return result;
    double lowest = 1000000, highest = -1000000;
    for (int i = 0; i < positions.size(); ++i) {
      turned[i] = spin_back(frame, positions[i] - middle);
      lowest = std::min(lowest, turned[i][2]);
      highest = std::max(highest, turned[i][2]);
    }
    if (tilt == 0) flatness = highest - lowest;
    if (highest - lowest < D_EN06) {
      flatness = 0;
      return kOk;
    }
    Sheet sheet;
    if (!NarrowestZone(heights).solve(sheet)) return kOk;
    Vec3 up = {-sheet.slope_x, -sheet.slope_y, 1};
    const double size = length(up);
    flatness = std::min(flatness, 2 * sheet.half_width / size);
    if (size - 1 < 1e-14) break;
    normal = spin(frame, 1 / size * up);
  }
  lprintf(trace::kMath, "flatness = %lf\n", flatness);
  return kOk;
}

}  // namespace qt7
