// A list of word-sized values (numbers or pointers) with a current node.
//
// A link that leads nowhere holds an end marker, not null, so that a loop can use a value for as
// long as next_dlist gives a link:
//
//   for (auto* node = rewind_dlist(list); (node = next_dlist(list, &value, node));) use(value);
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace qt7 {

struct dlist_node {
  dlist_node* next;
  dlist_node* prev;
  intptr_t value;
};
extern dlist_node* const kDlistEnd;

struct dlist {
  dlist_node* first = kDlistEnd;
  dlist_node* last = kDlistEnd;
  dlist_node* current = nullptr;
  int count = 0;
  std::function<void(intptr_t)> release;  // gets each value that is replaced or removed
  std::string name;

  dlist() = default;
  dlist(const dlist&) = delete;
  dlist& operator=(const dlist&) = delete;
  ~dlist();
};

std::unique_ptr<dlist> init_dlist(std::string_view name = {},
                                  std::function<void(intptr_t)> release = {});
void fin_dlist(std::unique_ptr<dlist>& list);
dlist_node* reinit_dlist(dlist& list);  // removes all nodes

dlist_node* rewind_dlist(const dlist& list);  // first node, null when empty
dlist_node* eol_dlist(const dlist& list);     // last node, null when empty
// Null when node is null or the end marker, else the link behind (before) it.
dlist_node* next_dlist(const dlist& list, intptr_t* value, dlist_node* node);
dlist_node* prev_dlist(const dlist& list, intptr_t* value, dlist_node* node);
int nel_dlist(const dlist* list);
bool isempty_dlist(const dlist& list);
dlist_node* find_dlist(const dlist& list, intptr_t value);

// After and before a node; without one at the end and at the front. Give the new node.
dlist_node* ainsert_dlist(dlist& list, intptr_t value, dlist_node* node);
dlist_node* binsert_dlist(dlist& list, intptr_t value, dlist_node* node);
void update_dlist(dlist& list, intptr_t value, dlist_node* node);
// The value is stored and also handed to the release function. Gives the link before the node.
dlist_node* delete_dlist(dlist& list, intptr_t* value, dlist_node* node);
// A stack at the front. A popped value belongs to the caller; without value it is released.
int push_dlist(dlist& list, intptr_t value);
int pop_dlist(dlist& list, intptr_t* value);

// By position, counted from 1. They make the node current and give 0; -1 when there is no such
// node, and then the last one is current.
int find_index_dlist(dlist& list, int n);
int get_index_dlist(dlist& list, intptr_t* value, int n);
int ainsert_index_dlist(dlist& list, intptr_t value, int n);  // with -1 it was put at the end
int update_index_dlist(dlist& list, intptr_t value, int n);
int delete_index_dlist(dlist& list, intptr_t* value, int n);  // the node before becomes current

}  // namespace qt7
