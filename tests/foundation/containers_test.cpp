// Lists and tables in memory: order, cursor and ends, and who releases what.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qt7/foundation/containers/dlist.h"
#include "qt7/foundation/containers/hash.h"
#include "qt7/foundation/containers/line_list.h"
#include "qt7/foundation/containers/node_list.h"
#include "qt7/foundation/error_codes.h"
#include "tests/support/fakes.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Hash, ReplacesAndReleases) {
  std::vector<int> released;
  HashPointer table =
      HASH_init(37, [&](void* data) { released.push_back(*static_cast<int*>(data)); });
  int one = 1, two = 2, three = 3;
  EXPECT_EQ(hash_key("AB", 37), 20);
  HASH_set(*table, "AB", &one);
  HASH_set(*table, "BA", &two);  // the same chain
  HASH_set(*table, "AB", &three);
  EXPECT_THAT(released, ElementsAre(1));
  EXPECT_EQ(HASH_find(*table, "AB"), &three);
  EXPECT_EQ(HASH_find(*table, "ab"), nullptr);
  EXPECT_EQ(HASH_delete(*table, "AB"), 0);
  EXPECT_EQ(HASH_delete(*table, "AB"), kErrNoRecord);
  EXPECT_EQ(HASH_find(*table, "BA"), &two);
  EXPECT_EQ(HASH_fin(table), 0);
  EXPECT_EQ(HASH_fin(table), kErrNoMemory);
  EXPECT_THAT(released, ElementsAre(1, 3, 2));
}

std::vector<intptr_t> values(const dlist& list) {
  std::vector<intptr_t> forward, backward;
  intptr_t value;
  for (auto* node = rewind_dlist(list); (node = next_dlist(list, &value, node));)
    forward.push_back(value);
  for (auto* node = eol_dlist(list); (node = prev_dlist(list, &value, node));)
    backward.insert(backward.begin(), value);
  EXPECT_EQ(forward, backward);
  EXPECT_EQ(static_cast<int>(forward.size()), nel_dlist(&list));
  return forward;
}

TEST(Dlist, KeepsOrder) {
  std::vector<intptr_t> released;
  auto list = init_dlist("list", [&](intptr_t value) { released.push_back(value); });
  EXPECT_THAT(values(*list), IsEmpty());
  EXPECT_EQ(ainsert_index_dlist(*list, 2, 0), -1);
  push_dlist(*list, 1);
  EXPECT_EQ(ainsert_index_dlist(*list, 4, 9), -1);
  EXPECT_EQ(ainsert_index_dlist(*list, 3, 2), 0);
  binsert_dlist(*list, 0, rewind_dlist(*list));
  EXPECT_THAT(values(*list), ElementsAre(0, 1, 2, 3, 4));

  intptr_t value = -1;
  EXPECT_EQ(get_index_dlist(*list, &value, 6), -1);
  EXPECT_EQ(get_index_dlist(*list, &value, 0), -1);
  EXPECT_EQ(value, -1);
  EXPECT_EQ(get_index_dlist(*list, &value, 2), 0);
  EXPECT_EQ(value, 1);
  EXPECT_EQ(update_index_dlist(*list, 30, 4), 0);
  EXPECT_EQ(delete_index_dlist(*list, &value, 1), 0);
  EXPECT_EQ(list->current, kDlistEnd);
  EXPECT_EQ(delete_dlist(*list, &value, find_dlist(*list, 4))->value, 30);
  EXPECT_THAT(released, ElementsAre(3, 0, 4));
  pop_dlist(*list, &value);
  EXPECT_EQ(value, 1);
  EXPECT_THAT(values(*list), ElementsAre(2, 30));
  reinit_dlist(*list);
  EXPECT_THAT(values(*list), IsEmpty());
  EXPECT_THAT(released, ElementsAre(3, 0, 4, 2, 30));
}

TEST(Dlist, MissingNodeEndsProgram) {
  auto list = init_dlist();
  fakes().main_exit = [](int status) { _exit(status == -1 ? 42 : 0); };
  EXPECT_EXIT(update_dlist(*list, 1, nullptr), testing::ExitedWithCode(42), "");
  fakes() = {};
}

TEST(NodeList, LinksCallersNodes) {
  dl_node a, b, c;
  auto list = dl_init("nodes");
  dl_ainsert(*list, &b, nullptr);
  dl_binsert(*list, &a, &b);
  dl_ainsert(*list, &c, &b);
  EXPECT_EQ(dl_next(*list, &a), &b);
  EXPECT_EQ(dl_prev(*list, &c), &b);
  EXPECT_EQ(dl_delete(*list, &c, true), &b);
  EXPECT_EQ(dl_delete(*list, &a, false), &b);
  EXPECT_EQ(dl_delete(*list, &b, false), nullptr);
  EXPECT_EQ(dl_rewind(*list), nullptr);
}

TEST(LineList, ReadsFileByCursor) {
  const test::PrivateTree tree;
  tree.write("/u/tmp/macro", "a\r\n  \tb\n\n" + std::string(300, 'x') + "\ny\rz");
  tree.write("/u/tmp/empty", "");
  static int variables_emptied = 0;
  const auto StartMacro = [] { ++variables_emptied; };
  std::unique_ptr<bline> lines;
  EXPECT_EQ(bline_file(lines, "/u/tmp/none", StartMacro), kErrOpen);
  ASSERT_EQ(bline_file(lines, "/u/tmp/macro", StartMacro), 0);
  EXPECT_EQ(variables_emptied, 1);
  EXPECT_EQ(bline_lineno(lines.get()), 6);
  const std::string long_line(300, 'x');
  for (const char* text : {"a", "b", "", long_line.c_str(), "y z"})
    EXPECT_STREQ(bline_next(lines.get()), text);
  EXPECT_EQ(bline_next(lines.get()), nullptr);
  EXPECT_EQ(bline_lineno(lines.get()), 5);
  bline_prev(lines.get());
  EXPECT_STREQ(bline_next(lines.get()), "y z");
  bline_jumplineno(lines.get(), 2);
  EXPECT_STREQ(bline_next(lines.get()), "b");
  EXPECT_EQ(bline_lineno(lines.get()), 2);
  bline_rewind(lines.get());
  bline_ainsert(*lines, " new\n");
  EXPECT_STREQ(bline_prev(lines.get()), "new");
  EXPECT_STREQ(bline_prev(lines.get()), "a");
  bline_free(*lines);
  EXPECT_EQ(bline_next(lines.get()), nullptr);
  EXPECT_EQ(bline_file(lines, "/u/tmp/empty", StartMacro), 0);
  EXPECT_EQ(lines, nullptr);
  fakes() = {};
}

}  // namespace
}  // namespace qt7
