// Scratch files of records: their layout on disk, links between nodes, and damaged content.
#include "qt7/foundation/files/record_store.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

using testing::ElementsAre;

struct Record {
  int16_t size = sizeof(Record);
  char text[8] = {};
  Record() = default;
  explicit Record(const char* value) { std::strncpy(text, value, sizeof text - 1); }
};
static_assert(sizeof(Record) == 10);

TEST(ListFile, LinksNodesByOffset) {
  const test::PrivateTree tree;
  tree.write("/u/tmp/list", "an older and longer file");
  std::unique_ptr<flist> list;
  ASSERT_EQ(init_list("/u/tmp/list", list), 0);
  EXPECT_EQ(tree.read("/u/tmp/list"), std::string("qnVOT\0", 6));
  struct stat status;
  stat(tree("/u/tmp/list").c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0600u);

  const int32_t b = ainsert_list(*list, Record("b"), 0);
  EXPECT_EQ(b, 6);
  const std::string node = tree.read("/u/tmp/list").substr(6);
  EXPECT_EQ(node, std::string("\1\0\0\0\1\0\0\0\x0a\0b\0\0\0\0\0\0\0", 18));
  const int32_t c = ainsert_list(*list, Record("c"), b);
  EXPECT_EQ(c, 24);
  const int32_t a = binsert_list(*list, Record("a"), b);
  EXPECT_EQ(rewind_list(*list), a);

  const auto texts = [&] {
    std::string all;
    Record record;
    for (int32_t at = rewind_list(*list); at >= 6;) {
      at = next_list(*list, record, at);
      all += record.text;
    }
    return all;
  };
  EXPECT_EQ(texts(), "abc");
  EXPECT_EQ(update_list(*list, Record("B"), b), 0);
  Record record;
  EXPECT_EQ(prev_list(*list, record, c), b);
  RecordRoom room = record;
  EXPECT_EQ(delete_list(*list, &room, b), a);
  EXPECT_STREQ(record.text, "B");
  EXPECT_EQ(texts(), "ac");
  EXPECT_EQ(delete_list(*list, nullptr, a), 1);
  EXPECT_EQ(delete_list(*list, nullptr, c), 1);
  EXPECT_EQ(list->first, 0);
  EXPECT_EQ(list->count, 0);
  EXPECT_EQ(next_list(*list, record, 1), 0);
  EXPECT_EQ(next_list(*list, record, kErrRead), kErrRead);
}

TEST(ListFile, HoldsPlainRecords) {
  const test::PrivateTree tree;
  std::unique_ptr<flist> list;
  ASSERT_EQ(init_list("/u/tmp/blocks", list), 0);
  EXPECT_EQ(put_data(*list, Record("one")), 6);
  EXPECT_EQ(put_data(*list, Record("two")), 16);
  EXPECT_EQ(std::filesystem::file_size(tree("/u/tmp/blocks")), 26u);
  EXPECT_EQ(update_data(*list, Record("ONE"), 6), 0);
  Record record;
  EXPECT_EQ(get_data(*list, record, 6), 0);
  EXPECT_STREQ(record.text, "ONE");
  record = Record();
  record.size = 4;  // only its beginning
  EXPECT_EQ(get_fixed_data(*list, record, 16), 0);
  EXPECT_STREQ(record.text, "tw");
  EXPECT_EQ(get_data(*list, record, 26), kErrRead);

  struct {
    int16_t size = sizeof(*this);
    char bytes[30] = {};
  } longer;
  EXPECT_EQ(update_data(*list, longer, 6), kErrWrite);
  const int32_t at = put_data(*list, longer);
  EXPECT_EQ(get_data(*list, record, at), kErrRead);  // larger than the room for it
  reinit_list(*list);
  EXPECT_EQ(put_data(*list, Record("new")), 6);
}

TEST(RecordList, KeepsRecordsInFile) {
  const test::PrivateTree tree;
  std::vector<std::string> released;
  struct Node : ListNode {
    std::string name;
  } one, two, three;
  one.name = "one";
  std::unique_ptr<List> list, shared;
  ASSERT_EQ(List_new({"mb",
                      [&](ListNode* node) { released.push_back(static_cast<Node*>(node)->name); },
                      {},
                      {}},
                     list),
            0);
  EXPECT_EQ(List_ainsert(*list, &one, Record("one"), nullptr), 0);
  EXPECT_EQ(List_ainsert(*list, &three, Record("three"), &one), 0);
  EXPECT_EQ(List_binsert(*list, &two, Record("two"), &three), 0);
  EXPECT_EQ(List_next(*list, &one), &two);
  EXPECT_EQ(List_data_put(*list, &one, Record("1")), 0);
  EXPECT_EQ(List_data_put(*list, &one, Record("uno")), 0);
  EXPECT_EQ(one.record_offset, 40);
  EXPECT_EQ(std::filesystem::file_size(tree("/temp/mb")), 50u);
  Record record;
  EXPECT_EQ(List_data_get(*list, &one, record), 0);
  EXPECT_STREQ(record.text, "uno");
  EXPECT_EQ(ListData_get(*list, record, 50), kErrRead);

  EXPECT_EQ(List_dup(*list, shared), 0);
  EXPECT_EQ(ListData_put(*shared, Record("more")), 50);
  List_reset(*shared);
  EXPECT_EQ(ListData_put(*list, Record("more")), 60);
  EXPECT_EQ(List_delete(*list, &one, true), &two);
  EXPECT_THAT(released, ElementsAre("one"));
  List_del(list);
  EXPECT_EQ(ListData_get(*shared, record, 60), 0);  // the records live as long as a list uses them

  std::filesystem::remove_all(tree("/temp"));
  EXPECT_EQ(List_new({"mb", {}, {}, {}}, list), kErrOpen);
  EXPECT_EQ(list, nullptr);
}

}  // namespace
}  // namespace qt7
