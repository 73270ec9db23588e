// The functions and constants of the expression language, whose names nothing else may take.
#pragma once
#include <string_view>

namespace qt7 {

namespace token {
enum Token : int {
  kEnd = 0,  // one-character tokens are the character
  kIdentifier = 257,
  kSin,
  kCos,
  kTan,
  kAsin,
  kAcos,
  kAtan,
  kAtan2,
  kBit,
  kByte,
  kSqrt,
  kLog,
  kLog10,
  kExp,
  kRad,
  kDeg,
  kPi,
  kRadian,
  kAbs,
  kInside,
  kTrunc,
  kDeg2Rad,
  kDms2Rad,
  kRad2Deg,
  kDms2Deg,
  kRad2Dms,
  kDeg2Dms,
  kDist3d,
  kVectDot,
  kRandom,
  kNumber
};
}  // namespace token

// The name is, or starts with, one of them: "SIN", "PI[2]".
bool IsItMath(std::string_view name);
// Token of the word; that of an identifier for every other word.
int iskwd(std::string_view word);

}  // namespace qt7
