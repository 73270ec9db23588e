#include "qt7/interpreter/run/dispatch_table.h"

#include <gtest/gtest.h>

#include "qt7/foundation/option_codes.h"

namespace qt7 {
namespace {

int run(int32_t code) {
  Co co;
  co.comm_opt_num = code;
  const Handler handler = FindFunc(co);
  return handler ? handler(co, 0) : 1;
}

TEST(DispatchTable, FindsHandlersByCode) {
  register_text_handlers();
  const int rows = FuncTabSize();
  const HandlerRow more[] = {{999001, [](Co&, int) { return -5; }},
                             {1, [](Co&, int) { return -6; }},
                             {999001, [](Co&, int) { return -7; }}};
  add_handlers(more);
  EXPECT_EQ(FuncTabSize(), rows + 2);
  EXPECT_EQ(run(1), -6);
  EXPECT_EQ(run(999001), -7);  // the later row counts
  EXPECT_EQ(run(op::kComment), 0);
  EXPECT_EQ(run(op::kDeleted), 0);
  EXPECT_EQ(run(op::kKeptLine), -3);
  EXPECT_EQ(run(2), 1);
  EXPECT_EQ(run(999002), 1);
}

}  // namespace
}  // namespace qt7
