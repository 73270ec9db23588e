// Texts and numbers on their way to people and from them.
#include <gtest/gtest.h>

#include <cmath>

#include "qt7/foundation/text/latin1.h"
#include "qt7/foundation/text/number_text.h"

namespace qt7 {
namespace {

TEST(ShownText, UTF8BecomesLatin1AndLatin1Stays) {
  const std::pair<const char*, const char*> cases[] = {
      {"\xef\xbb\xbf\xc3\x98 20 \xc2\xb5m", "\xd8 20 \xb5m"},
      {"\xe2\x8c\x80 \xe2\x88\x92 \xe2\x82\xac", "\xd8 - ?"},
      {"\xd8 20 \xb5m", "\xd8 20 \xb5m"},
      {"\xc3\x98 and \xd8", "\xc3\x98 and \xd8"},
      {"\xc0\xa2", "\xc0\xa2"}};
  for (const auto& [bytes, text] : cases) EXPECT_EQ(latin1_if_utf8(bytes), text);
  EXPECT_EQ(utf8_of("\xd8 20 \xb5m"), "\xc3\x98 20 \xc2\xb5m");
}

TEST(ShownText, ZeroHasNoSign) {
  EXPECT_EQ(fixed_text(-0.00004, 8, 4), "  0.0000");
  EXPECT_EQ(fixed_text(-0.0, 0, 0), "0");
  EXPECT_EQ(fixed_text(-0.00006, 8, 4), " -0.0001");
}

// With a width the C library does the work; without one it mostly doesn't.
TEST(ShownText, HalvesAndTheirNeighboursRoundAsInTheCLibrary) {
  for (int decimals = 0; decimals <= 10; ++decimals)
    for (double units = 0; units < 1e17; units = std::floor(units * 1.07) + 1)
      for (const double part : {0.0, 0.498, 0.49999, 0.5, 0.50001, 0.502, 0.9999})
        for (const double sign : {1, -1}) {
          const double value = sign * (units + part) / std::pow(10, decimals);
          ASSERT_EQ(fixed_text(value, 0, decimals), fixed_text(value, 1, decimals));
        }
  EXPECT_EQ(fixed_text(-100, 0, 1), "-100.0");
}

}  // namespace
}  // namespace qt7
