#include "qt7/foundation/language/keywords.h"

#include <array>

namespace qt7 {
namespace {

using namespace token;

struct Keyword {
  std::string_view name;
  int token;
};
constexpr Keyword kKeywords[] = {
    {"IDENTIFIER", kIdentifier},
    {"SIN", kSin},
    {"COS", kCos},
    {"TAN", kTan},
    {"ASIN", kAsin},
    {"ACOS", kAcos},
    {"ATAN", kAtan},
    {"ATAN2", kAtan2},
    {"INSIDE", kInside},
    {"DEG", kDeg},
    {"RAD", kRad},
    {"RADIAN", kRadian},
    {"SQRT", kSqrt},
    {"LOG", kLog},
    {"LOG10", kLog10},
    {"EXP", kExp},
    {"ABS", kAbs},
    {"TRUNC", kTrunc},
    {"DEG2RAD", kDeg2Rad},
    {"DMS2RAD", kDms2Rad},
    {"RAD2DEG", kRad2Deg},
    {"DMS2DEG", kDms2Deg},
    {"RAD2DMS", kRad2Dms},
    {"DEG2DMS", kDeg2Dms},
    {"_DIST3D", kDist3d},
    {"_VECTDOT", kVectDot},
    {"_RANDOM", kRandom},
    {"PI", kPi},
    {"sin", kSin},
    {"cos", kCos},
    {"tan", kTan},
    {"asin", kAsin},
    {"acos", kAcos},
    {"atan", kAtan},
    {"atan2", kAtan2},
    {"inside", kInside},
    {"deg", kDeg},
    {"rad", kRad},
    {"radian", kRadian},
    {"sqrt", kSqrt},
    {"log", kLog},
    {"log10", kLog10},
    {"exp", kExp},
    {"abs", kAbs},
    {"trunc", kTrunc},
    {"pi", kPi},
    {"bit", kBit},
    {"BIT", kBit},
    {"byte", kByte},
    {"BYTE", kByte},
    {"NUMBER", kNumber},
};

// Most names of a program are no keywords, which their first two letters tell.
constexpr unsigned pair_code(std::string_view word) { return (word[0] & 31) << 5 | (word[1] & 31); }

bool begins_like_a_keyword(std::string_view word) {
  static constexpr auto kBeginnings = [] {
    std::array<bool, 1024> beginnings = {};
    for (const Keyword& keyword : kKeywords) beginnings[pair_code(keyword.name)] = true;
    return beginnings;
  }();
  return word.size() >= 2 && kBeginnings[pair_code(word)];
}

}  // namespace

int iskwd(std::string_view word) {
  if (!begins_like_a_keyword(word)) return kIdentifier;
  for (const Keyword& keyword : kKeywords)
    if (keyword.name == word) return keyword.token;
  return kIdentifier;
}

bool IsItMath(std::string_view name) {
  if (!begins_like_a_keyword(name)) return false;
  for (const Keyword& keyword : kKeywords) {
    if (!name.starts_with(keyword.name)) continue;
    const std::string_view rest = name.substr(keyword.name.size());
    if (rest.empty() || rest[0] == '(' || rest[0] == '.' || rest[0] == '[') return true;
  }
  return false;
}

}  // namespace qt7
