#include "qt7/foundation/containers/dlist.h"

#include "qt7/foundation/log.h"

namespace qt7 {
namespace {

dlist_node end_marker = {&end_marker, &end_marker, 0};

bool is_node(const dlist_node* node) { return node && node != kDlistEnd; }

dlist_node* link_between(dlist& list, dlist_node* before, intptr_t value, dlist_node* after) {
  auto* node = new dlist_node{after, before, value};
  (is_node(before) ? before->next : list.first) = node;
  (is_node(after) ? after->prev : list.last) = node;
  ++list.count;
  return node;
}

void unlink(dlist& list, dlist_node* node) {
  (is_node(node->prev) ? node->prev->next : list.first) = node->next;
  (is_node(node->next) ? node->next->prev : list.last) = node->prev;
  if (list.current == node) list.current = node->prev;
  --list.count;
  delete node;
}

}  // namespace

dlist_node* const kDlistEnd = &end_marker;

dlist::~dlist() {
  while (is_node(first)) delete_dlist(*this, nullptr, first);
}

std::unique_ptr<dlist> init_dlist(std::string_view name, std::function<void(intptr_t)> release) {
  auto list = std::make_unique<dlist>();
  list->name = name;
  list->release = std::move(release);
  return list;
}

void fin_dlist(std::unique_ptr<dlist>& list) { list.reset(); }

dlist_node* reinit_dlist(dlist& list) {
  mp(3, "reinit_dlist: %d\n", list.count);
  while (is_node(list.first)) delete_dlist(list, nullptr, list.first);
  return list.first;
}

dlist_node* rewind_dlist(const dlist& list) { return is_node(list.first) ? list.first : nullptr; }

dlist_node* eol_dlist(const dlist& list) { return is_node(list.last) ? list.last : nullptr; }

dlist_node* next_dlist(const dlist&, intptr_t* value, dlist_node* node) {
  if (!is_node(node)) return nullptr;
  if (value) *value = node->value;
  return node->next;
}

dlist_node* prev_dlist(const dlist&, intptr_t* value, dlist_node* node) {
  if (!is_node(node)) return nullptr;
  if (value) *value = node->value;
  return node->prev;
}

int nel_dlist(const dlist* list) { return list ? list->count : 0; }

bool isempty_dlist(const dlist& list) { return list.count == 0; }

dlist_node* find_dlist(const dlist& list, intptr_t value) {
  for (dlist_node* node = list.first; is_node(node); node = node->next)
    if (node->value == value) return node;
  return nullptr;
}

dlist_node* ainsert_dlist(dlist& list, intptr_t value, dlist_node* node) {
  if (!is_node(node)) node = list.last;
  return link_between(list, node, value, is_node(node) ? node->next : kDlistEnd);
}

dlist_node* binsert_dlist(dlist& list, intptr_t value, dlist_node* node) {
  if (!is_node(node)) node = list.first;
  return link_between(list, is_node(node) ? node->prev : kDlistEnd, value, node);
}

void update_dlist(dlist& list, intptr_t value, dlist_node* node) {
  if (!is_node(node)) assertion_failed("u_dlist", 354);
  if (list.release) list.release(node->value);
  node->value = value;
}

dlist_node* delete_dlist(dlist& list, intptr_t* value, dlist_node* node) {
  if (!is_node(node)) return nullptr;
  const intptr_t removed = node->value;
  dlist_node* before = node->prev;
  unlink(list, node);
  if (value) *value = removed;
  if (list.release) list.release(removed);
  return before;
}

int push_dlist(dlist& list, intptr_t value) {
  binsert_dlist(list, value, nullptr);
  return 0;
}

int pop_dlist(dlist& list, intptr_t* value) {
  if (!is_node(list.first)) return 0;
  if (value) {
    *value = list.first->value;
    unlink(list, list.first);
  } else {
    delete_dlist(list, nullptr, list.first);
  }
  return 0;
}

int find_index_dlist(dlist& list, int n) {
  list.current = list.last;
  if (n < 1 || n > list.count) return -1;
  list.current = list.first;
  for (int i = 1; i < n; ++i) list.current = list.current->next;
  return 0;
}

int get_index_dlist(dlist& list, intptr_t* value, int n) {
  const int result = find_index_dlist(list, n);
  if (result == 0 && value) *value = list.current->value;
  return result;
}

int ainsert_index_dlist(dlist& list, intptr_t value, int n) {
  const int result = find_index_dlist(list, n);
  list.current = ainsert_dlist(list, value, list.current);
  return result;
}

int update_index_dlist(dlist& list, intptr_t value, int n) {
  const int result = find_index_dlist(list, n);
  if (result == 0) update_dlist(list, value, list.current);
  return result;
}

int delete_index_dlist(dlist& list, intptr_t* value, int n) {
  const int result = find_index_dlist(list, n);
  if (result == 0) list.current = delete_dlist(list, value, list.current);
  return result;
}

}  // namespace qt7
