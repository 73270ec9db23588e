// Words, quotes and numbers: what the operator types must come out the same everywhere.
#include "qt7/foundation/text/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/words.h"

namespace qt7 {
namespace {

using testing::ElementsAre;

TEST(Text, RecognisesNumbers) {
  for (const char* number : {"12", " -1.5 ", "1.5-", "+3."})
    EXPECT_TRUE(StrIsNum(number)) << number;
  for (const char* other : {"", "  ", "1.2.3", "+-1", "1e5", "A"})
    EXPECT_FALSE(StrIsNum(other)) << other;
}

TEST(Text, ReadsNumbersAsSpelled) {
  EXPECT_EQ(parse_number(" -12.5 "), -12.5);
  EXPECT_EQ(parse_number("+1e3"), 1000.0);
  for (const char* other : {"", "1,5", "1.5x", "nan", "inf", "+-1", "1e999", "0x10"})
    EXPECT_FALSE(parse_number(other)) << other;
  EXPECT_EQ(parse_integer("+42"), 42);
  EXPECT_FALSE(parse_integer("99999999999999999999"));
  EXPECT_EQ(leading_number("  2.5mm"), 2.5);
  EXPECT_EQ(leading_number("nancy"), 0.0);
  EXPECT_EQ(leading_integer("-7 of 9"), -7);
  EXPECT_EQ(leading_integer("99999999999"), 2147483647);
}

TEST(Text, DecodesQuotes) {
  std::string text;
  EXPECT_EQ(get_a_quote("  \"a\\tb\\\"c\\d\" rest", text, false), " rest");
  EXPECT_EQ(text, "a\tb\"cd");
  get_a_quote("\"say \\\"hi\\\"\"", text, true);
  EXPECT_EQ(text, "\"say \\\"hi\\\"\"");
  EXPECT_EQ(get_a_quote(" plain text", text, false), "");
  EXPECT_EQ(text, "plain text");
  EXPECT_EQ(StripQuote("\"never closed"), "never closed");
  EXPECT_EQ(StripQuote("\"ends in a backslash\\"), "ends in a backslash\\");
}

TEST(Text, JapaneseKeepsItsBytes) {
  set_japanese_case(true);
  EXPECT_EQ(upper("ab\xc3\xe9"), "AB\xc3\xe9");
  set_japanese_case(false);
}

TEST(Text, SortsNames) {
  NameRecord records[] = {{{"B"}, 5}, {{"A"}, 5}, {{"C"}, 9}, {{"A"}, 7}};
  const auto order = [&] {
    std::string names;
    for (const NameRecord& record : records)
      names += record.name.str() + std::to_string(record.key);
    return names;
  };
  DOSORT(records, 4, 1);
  EXPECT_EQ(order(), "C9A7A5B5");
  DOSORT(records, 4, 0);
  EXPECT_EQ(order(), "A7A5B5C9");
}

TEST(Text, CutsBufferIntoSlots) {
  alignas(char*) char buffer[200];
  const int count = u_FmtBuf(buffer, sizeof buffer, 25);
  ASSERT_EQ(count, 6);
  const char* const* slots = reinterpret_cast<char**>(buffer);
  EXPECT_EQ(slots[0], buffer + count * sizeof(char*));
  EXPECT_LE(slots[count - 1] + 25, buffer + sizeof buffer);
}

TEST(Words, SplitsLines) {
  const struct {
    const char *line, *delimiters;
    std::vector<std::string> words;
  } cases[] = {
      {"PASS  FILES !comment", " \t!", {"PASS", "FILES"}},
      {"a,b", ",", {"a", "b"}},
      {"a,,b", ",", {"a", "", "b"}},
      {"a , b", " ,", {"a", "b"}},
      {"one two,three\r\nnext line", ",", {"one two", "three"}},
      {"\"a b\\\"c\\n\"tail x", " ", {"\"a b\"c\\n\"", "tail", "x"}},
      {"\"not closed, ever", ",", {"\"not closed, ever"}},
      {"  ", " ", {}},
      {"1 2 3 4", " ", {"1", "2", "3"}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(get_n_words(c.line, 3, c.delimiters, '!'), c.words) << c.line;
}

TEST(Words, TakesOneAfterAnother) {
  std::string_view rest = "\"a b\"c;";
  std::string word;
  EXPECT_TRUE(get_a_word(rest, word, ";"));
  EXPECT_EQ(word, "\"a b\"");
  EXPECT_EQ(rest, "c;");
  EXPECT_TRUE(GET_A_WORD(rest, word, ";"));
  EXPECT_EQ(word, "C");
  EXPECT_FALSE(get_a_word(rest, word, ";"));
  EXPECT_EQ(word, ";");
  EXPECT_FALSE(get_a_word(rest, word, ";"));
  EXPECT_EQ(word, "");
}

TEST(Words, SplitsOlderLanguage) {
  std::vector<std::string> words;
  EXPECT_EQ(get_dalvo_words("p1 = circ/;1, 2", words), 6);
  EXPECT_THAT(words, ElementsAre("P1", "=", "CIRC", "", "1", "2"));
  EXPECT_EQ(get_dalvo_words("CIRC/IN; 1,,2 ! three", words), 5);
  EXPECT_THAT(words, ElementsAre("CIRC", "IN", "1", "", "2"));
  const struct {
    const char* line;
    int result;
  } cases[] = {{"", 0},
               {"! comment", 0},
               {"CIRC", kErrSyntax},
               {"CIRC/", -177},
               {"A = CIRC", 3},
               {"A = B = C", kErrSyntax},
               {"CIRC/IN 4", kErrSyntax},
               {"CIRC/!", 1},
               {"C/O;1,2,3,4,5,6,7,8,9,0,1,2,3,4,5,6,7,8,9", kErrTooManyArguments}};
  for (const auto& c : cases) EXPECT_EQ(get_dalvo_words(c.line, words), c.result) << c.line;
}

}  // namespace
}  // namespace qt7
