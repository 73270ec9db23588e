#include <gtest/gtest.h>

#include "qt7/interpreter/commands/feature_file_commands.h"

namespace qt7 {
namespace {

TEST(NamePatterns, StarsAndQuestionMarks) {
  const struct {
    const char* pattern;
    const char* name;
    bool matches;
  } cases[] = {{"C*1", "CIR1", true},   {"C*1", "C11", true},   {"C*1", "CIR12", false},
               {"C*1", "C1", false},    {"C?R*", "CIR1", true}, {"C?R*", "CAR", false},
               {"C?R*", "CAT1", false}, {"*", "A", true},       {"*", "", false},
               {"CIR?", "CIR1", true},  {"CIR?", "CIR", false}, {"A*B*", "AxB*", true},
               {"A*B*", "AxBy", false}, {"HOLE", "HOLE", true}};
  for (const auto& c : cases)
    EXPECT_EQ(name_matches(c.pattern, c.name), c.matches) << c.pattern << " " << c.name;
}

}  // namespace
}  // namespace qt7
