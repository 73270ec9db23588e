#include "qt7/interpreter/values/expression.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/loop_stack.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

using namespace token;

constexpr double kDegreesPerRadian = 57.29577951308232;
constexpr double kSmallestDivisor = 1e-7;
constexpr std::size_t kLongestName = 24;
constexpr int kStackSize = 150;

struct State {
  std::string expr_name;
  uint64_t random = 0;
  bool random_seeded = false;
};
State state;

// The 48-bit linear congruential generator of POSIX, seeded with 1958.
double next_random() {
  if (!state.random_seeded) state.random = uint64_t{1958} << 16 | 0x330e;
  state.random_seeded = true;
  state.random = (state.random * 0x5deece66d + 0xb) & 0xffffffffffff;
  return std::ldexp(static_cast<double>(state.random), -48);
}

bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool starts_name(char c) {
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' || c == '\'' || c == '`' ||
         static_cast<unsigned char>(c) >= 128;
}
bool continues_name(char c) { return starts_name(c) || is_digit(c) || c == '.'; }

// Levels of binding, from loose to tight. Operators of one level group from the left.
enum Binding { kLowest, kSum, kProduct, kPower, kLogic, kComparison, kCondition };

class Evaluator {
 public:
  explicit Evaluator(std::string_view text) : text_(text) { advance(); }

  int run(double& result) {
    if (token_ == kEnd && !bad_number_) return 0;
    const double value = expression(kLowest);
    if (token_ != kEnd || bad_number_) fail(kErrExpression);
    if (!error_) result = value;
    return error_;
  }

 private:
  // Keeps the first error and ends the input, so that everything returns.
  double fail(int code) {
    if (!error_) error_ = code;
    position_ = text_.size();
    token_ = kEnd;
    return 0;
  }
  double checked(double value, int code) { return std::isfinite(value) ? value : fail(code); }

  void advance() {
    while (position_ < text_.size() && (text_[position_] == ' ' || text_[position_] == '\t'))
      ++position_;
    const std::size_t start = position_;
    const char c = start < text_.size() ? text_[start] : '\0';
    if (c == '\0' || c == '\n' || c == '\r') {
      token_ = kEnd;
    } else if (is_digit(c) || c == '.') {
      read_number(start);
    } else if (!starts_name(c)) {
      token_ = static_cast<unsigned char>(c);
      ++position_;
    } else {
      while (position_ < text_.size() && continues_name(text_[position_])) ++position_;
      word_ = text_.substr(start, position_ - start);
      token_ = iskwd(word_);
      if (token_ == kNumber) token_ = kIdentifier;  // the word itself is no number
    }
  }

  void read_number(std::size_t start) {
    int points = 0;
    while (position_ < text_.size() && (is_digit(text_[position_]) || text_[position_] == '.'))
      points += text_[position_++] == '.';
    if (points > 1) {  // a number with two points is none
      bad_number_ = true;
      token_ = kEnd;
      return;
    }
    if (position_ - start == 1 && points == 1) {
      token_ = '.';
      return;
    }
    number_ = leading_number(text_.substr(start, std::min(position_ - start, kLongestName)));
    token_ = kNumber;
  }

  bool accept(int token) {
    if (token_ != token) return false;
    advance();
    return true;
  }
  void expect(int token) {
    if (!accept(token)) fail(kErrExpression);
  }

  // Room that the part in hand takes until it is complete.
  class Pending {
   public:
    Pending(Evaluator& e, int entries) : e_(e), entries_(entries) {
      if ((e_.stacked_ += entries_) > kStackSize) e_.fail(kErrGeneral);
    }
    ~Pending() { e_.stacked_ -= entries_; }
    Pending(const Pending&) = delete;

   private:
    Evaluator& e_;
    int entries_;
  };

  struct Operator {
    int token = kEnd;  // the second character times 256 for operators of two
    Binding binding = kLowest;
  };

  static constexpr int pair(char first, char second) { return first | second << 8; }

  // Looks at the operator that comes next, which may be two characters with blanks between.
  Operator next_operator() const {
    std::size_t after = position_;
    while (after < text_.size() && (text_[after] == ' ' || text_[after] == '\t')) ++after;
    const char second = after < text_.size() ? text_[after] : '\0';
    switch (token_) {
      case '+':
      case '-':
        return {token_, kSum};
      case '*':
      case '/':
        return {token_, kProduct};
      case '^':
        return second == '|' ? Operator{pair('^', '|'), kLogic} : Operator{token_, kPower};
      case '|':
      case '&':
        return {second == token_ ? pair(second, second) : token_, kLogic};
      case '<':
      case '>':
        return {
            second == token_ || second == '=' ? pair(static_cast<char>(token_), second) : token_,
            kComparison};
      case '=':
      case '!':
        if (second == '=') return {pair(static_cast<char>(token_), '='), kComparison};
        return {};
      case '?':
        return {token_, kCondition};
      default:
        return {};
    }
  }

  double expression(Binding around) {
    double value = operand();
    for (;;) {
      const Operator next = next_operator();
      if (next.binding <= around) return value;
      const Pending pending(*this, next.token > 255 ? 3 : 2);
      advance();
      if (next.token > 255) advance();
      if (next.token == '?') {
        const double when_true = expression(kLowest);
        expect(':');
        const double when_false = expression(kCondition);
        value = value != 0 ? when_true : when_false;
      } else {
        const double right = expression(next.binding);
        if (error_) return 0;
        value = combined(next.token, value, right);
      }
      if (error_) return 0;
    }
  }

  double combined(int operation, double a, double b) {
    switch (operation) {
      case '+':
        return a + b;
      case '-':
        return a - b;
      case '*':
        return a * b;
      case '/':
        return std::abs(b) < kSmallestDivisor ? fail(kErrDivision) : a / b;
      case '^':
        return checked(std::pow(a, b), kErrPower);
      case '|':
        return cut_number(a) | cut_number(b);
      case '&':
        return cut_number(a) & cut_number(b);
      case pair('^', '|'):
        return cut_number(a) ^ cut_number(b);
      case pair('|', '|'):
        return cut_number(a) || cut_number(b);
      case pair('&', '&'):
        return cut_number(a) && cut_number(b);
      case pair('>', '>'):
        return cut_number(a) >> (cut_number(b) & 31);
      case pair('<', '<'):
        return static_cast<int32_t>(static_cast<uint32_t>(cut_number(a)) << (cut_number(b) & 31));
      case '<':
        return a < b;
      case pair('<', '='):
        return a <= b;
      case '>':
        return a > b;
      case pair('>', '='):
        return a >= b;
      case pair('=', '='):
        return a == b;
      default:
        return a != b;
    }
  }

  double operand() {
    const Pending pending(*this, 1);
    const int token = token_;
    if (token == kNumber) {
      const double value = number_;
      advance();
      return value;
    }
    if (token == kIdentifier) return named_value();
    if (token == kEnd) return fail(kErrExpression);
    advance();
    switch (token) {
      case '(': {
        const double value = expression(kLowest);
        expect(')');
        return value;
      }
      case '-':
        return -expression(kPower);
      case '+':
        return expression(kPower);
      case kPi:
        return 3.141592653589793;
      case kRadian:
        return kDegreesPerRadian;
      case kRandom:
        return next_random();
      case kDist3d:
      case kVectDot:
        return of_two_features(token);
      default:
        return token > kIdentifier ? function(token) : fail(kErrExpression);
    }
  }

  double function(int token) {
    const std::size_t wanted = token == kAtan2 || token == kTrunc ? 2 : token == kInside ? 6 : 1;
    const Pending pending(*this, 1);
    expect('(');
    std::array<double, 6> a = {};
    for (std::size_t i = 0; i < wanted && !error_; ++i) {
      if (i > 0) expect(',');
      const Pending earlier(*this, static_cast<int>(2 * i));
      a[i] = expression(kLowest);
    }
    expect(')');
    if (error_) return 0;
    switch (token) {
      case kSin:
        return checked(std::sin(a[0]), kErrSine);
      case kCos:
        return checked(std::cos(a[0]), kErrCosine);
      case kTan:
        return checked(std::tan(a[0]), kErrTangent);
      case kAcos:
        return checked(std::acos(a[0]), kErrArcCosine);
      case kAsin:
        return checked(std::asin(a[0]), kErrArcSine);
      case kAtan:
        return checked(std::atan(a[0]), kErrArcTangent);
      case kAtan2:
        if (std::abs(a[1]) < kSmallestDivisor) return fail(kErrArcTangent);
        return checked(std::atan2(a[0], a[1]), kErrArcTangent);
      case kBit:
      case kByte:
        return memory_cell(token == kBit ? kBitBank : kByteBank, cut_number(a[0]));
      case kSqrt:
        return a[0] > 0 ? checked(std::sqrt(a[0]), kErrRoot) : fail(kErrRootArgument);
      case kLog:
        return checked(std::log(a[0]), kErrLog);
      case kLog10:
        return checked(std::log10(a[0]), kErrLog10);
      case kExp:
        return checked(std::exp(a[0]), kErrExponential);
      case kAbs:
        return std::abs(a[0]);
      case kDeg:
      case kRad2Deg:
        return a[0] * kDegreesPerRadian;
      case kRad:
      case kDeg2Rad:
        return a[0] / kDegreesPerRadian;
      case kDms2Deg:
        return getdeg(a[0]);
      case kDms2Rad:
        return getdeg(a[0]) / kDegreesPerRadian;
      case kRad2Dms:
        return getdms(a[0] * kDegreesPerRadian);
      case kDeg2Dms:
        return getdms(a[0]);
      case kTrunc:
        return cut_to_decimals(a[0], cut_number(a[1]));
      case kInside:
        return a[0] <= a[4] && a[4] <= a[0] + a[2] && a[1] <= a[5] && a[5] <= a[1] + a[3];
      default:
        return fail(kErrExpression);
    }
  }

  double cut_to_decimals(double value, int decimals) {
    if (decimals > 10) return fail(kErrPower);
    const double factor = std::pow(10, std::abs(static_cast<double>(decimals)));
    const double size = std::floor(factor * std::abs(value)) / factor;
    return checked(value >= 0 ? size : -size, kErrPower);
  }

  double memory_cell(int bank, int cell) {
    int value = 0;
    if (const int error = XprocAction(bank, kReadCell, cell, 0, 0, 0, value)) return fail(error);
    return value;
  }

  // NAME, NAME.EXT or NAME[n]...[m].EXT with the indexes worked out.
  std::string whole_name() {
    std::string name(word_);
    advance();
    while (token_ == '[' && !error_) {
      const Pending pending(*this, 2);
      advance();
      const double index =
          token_ == ']' ? LoopCounter : RoundEpsilonForInteger(expression(kLowest));
      expect(']');
      name += '[' + std::to_string(cut_number(index)) + ']';
    }
    if (accept('.')) {
      if (token_ != kIdentifier) fail(kErrExpression);
      name += '.';
      name += word_;
      advance();
    }
    return name;
  }

  double named_value() {
    const std::string name = whole_name();
    if (error_) return 0;
    int error = 0;
    const double value = DoIdent(name, error);
    if (error && error != kErrNoFeature) error_about(error, name);
    return error ? fail(error) : value;
  }

  bool read_feature(FeatureRec& feature) {
    if (token_ != kIdentifier) return fail(kErrFeatureKind), false;
    const std::string name = whole_name();
    if (error_) return false;
    const int error = FindFeature(name, feature);
    if (error && error != kErrStandardFeature) return fail(error), false;
    if (const int missing = refuse_unmeasured(Measurement::kValues, GetElementName(name)))
      return fail(missing), false;
    if ((token_ != ',' && token_ != ')') || name.find('.') != std::string::npos ||
        !is_feature(feature.id))
      return fail(kErrFeatureKind), false;
    return true;
  }

  double of_two_features(int token) {
    FeatureRec a, b;
    expect('(');
    if (error_ || !read_feature(a)) return 0;
    expect(',');
    if (error_ || !read_feature(b)) return 0;
    expect(')');
    if (error_) return 0;
    const bool positions = token == kDist3d;
    if (GetXYZIJKinfo(a, positions) || GetXYZIJKinfo(b, positions)) return fail(kErrFeatureKind);
    if (positions) return std::hypot(a.xyz[0] - b.xyz[0], a.xyz[1] - b.xyz[1], a.xyz[2] - b.xyz[2]);
    return a.ijk[0] * b.ijk[0] + a.ijk[1] * b.ijk[1] + a.ijk[2] * b.ijk[2];
  }

  std::string_view text_;
  std::size_t position_ = 0;
  int token_ = kEnd;
  std::string_view word_;
  double number_ = 0;
  bool bad_number_ = false;
  int error_ = 0;
  int stacked_ = 0;
};

}  // namespace

int expr(std::string_view text, double& value) {
  value = 0;
  const int result = Evaluator(text).run(value);
  if (debuglevel & trace::kExpr)
    lprintf(trace::kExpr, "Expr: retval = %d  expression = %lf\n", result, value);
  return result;
}

double DoIdent(std::string_view identifier, int& error) {
  error = 0;
  const auto [name, extension] = split_name(identifier);
  if (name.size() > kLongestName) return 0;
  state.expr_name = name;
  if (IsItRsvName(name)) {
    RsvValue value;
    error = GetRsvInfo(name, extension, value);
    if (error) return 0;
    if (value.utype == kHeldDouble) return value.number;
    if (value.utype == kHeldInteger || value.utype == kHeldTime) return value.integer;
    error = kErrQuotedText;
    return 0;
  }
  double value = 0;
  if (extension.empty() && read_variable(name, value)) return value;
  FeatureRec feature;
  error = FindFeature(name, feature);
  if (error && error != kErrStandardFeature) return 0;
  error = refuse_unmeasured(Measurement::kValues, GetElementName(name));
  if (!error) error = GetExtValue(value, feature, extension);
  return error ? 0 : value;
}

const std::string& ExprName() { return state.expr_name; }

int GetXYZIJKinfo(FeatureRec& feature, bool position) {
  const StatusSegment& now = *cv();
  if (position) {
    if (!(feature.id & kHasAnyPosition)) return -1;
    a_mach2part(feature.xyz, true, now.part_alignment, feature.xyz);
    for (double& coordinate : feature.xyz) UserAxis(kLength, coordinate);
    return 0;
  }
  if (!(feature.id & kHasDirection) && feature.id != kPoint) return -1;
  a_mach2part(feature.ijk, false, now.part_alignment, feature.ijk);
  return 0;
}

void reset_expressions() { state = {}; }

}  // namespace qt7
