// The pool: how it splits, joins and refuses, and that freed variables are null.
#include "qt7/foundation/alloc.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <random>
#include <vector>

#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

char* take(int size) { return static_cast<char*>(TKmalloc("test", "block", size)); }

// In a process of its own, because a pool that is on stays on.
void in_pool(void (*checks)()) {
  const auto run = [&] {
    {
      const test::PrivateTree tree;
      tree.write("/u/tmp/ZMALLOC", "");
      TKmallocinit("/temp/QT7.MALLOC");
    }
    checks();
    _exit(testing::Test::HasFailure());
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(Alloc, PoolSplitsAndJoins) {
  in_pool([] {
    char* first = take(1);
    char* second = take(24);
    char* third = take(25);
    char* fourth = take(8);
    EXPECT_EQ(second - first, 32);
    EXPECT_EQ(third - second, 32);
    EXPECT_EQ(fourth - third, 40);

    char* a = take(200);
    char* b = take(200);
    char* c = take(200);
    TKfree("", "", a);
    TKfree("", "", b);
    std::memset(c, 'c', 200);
    EXPECT_EQ(take(300), a);  // the place of a and b together; the rest of 104 is free again
    EXPECT_EQ(take(90), a + 312);
    EXPECT_EQ(c[0], 'c');

    char* d = take(200);
    char* e = take(200);
    TKfree("", "", d);
    EXPECT_EQ(take(104), d);  // leaves 96, which stays with the block
    EXPECT_GT(take(80), e);
  });
}

TEST(Alloc, PoolLimits) {
  in_pool([] {
    char* small = take(39992);
    char* after = take(8);
    EXPECT_EQ(after - small, 40000);
    char* large = take(39993);
    EXPECT_TRUE(large < small || large > small + 400000);
    TKfree("", "", large);
    char* inside = after + 2;  // starts no block
    TKfreeptr("", "", &inside);
    EXPECT_EQ(inside, after + 2);
    char* twice = after;
    TKfreeptr("", "", &after);
    EXPECT_EQ(after, nullptr);
    TKfreeptr("", "", &twice);
    EXPECT_NE(twice, nullptr);
  });
}

TEST(Alloc, PoolBlocksNeverOverlap) {
  in_pool([] {
    std::mt19937 random(7);
    std::vector<std::pair<char*, int>> blocks;
    for (int step = 0; step < 40000; ++step) {
      if (blocks.size() < 300 && random() % 5 < 3) {
        const int size = static_cast<int>(random() % 3000);
        char* block = take(size);
        for (int i = 0; i < size; ++i)
          if (block[i] != 0) return ADD_FAILURE() << "not zeroed";
        std::memset(block, size & 0x7f, size);
        blocks.emplace_back(block, size);
      } else if (!blocks.empty()) {
        std::swap(blocks[random() % blocks.size()], blocks.back());
        auto [block, size] = blocks.back();
        blocks.pop_back();
        for (int i = 0; i < size; ++i)
          if (block[i] != (size & 0x7f)) return ADD_FAILURE() << "overwritten";
        TKfreeptr("", "", &block);
        if (block) return ADD_FAILURE() << "not freed";
      }
    }
  });
}

TEST(Alloc, CopiesTexts) {
  char* text = nullptr;
  TKstrdup("", "", &text, "a longer text");
  TKstrdup("", "", &text, text + 2);  // a part of the text that it replaces
  EXPECT_STREQ(text, "longer text");
  TKstrfree("", "", &text);
  EXPECT_EQ(text, nullptr);
  TKstrfree("", "", &text);
}

}  // namespace
}  // namespace qt7
