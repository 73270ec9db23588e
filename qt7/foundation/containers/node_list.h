// A list whose nodes belong to the caller: records that begin with their links.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace qt7 {

// Callers derive their node from this.
struct dl_node {
  dl_node* next = nullptr;
  dl_node* prev = nullptr;
};

struct dl {
  dl_node* first = nullptr;
  dl_node* last = nullptr;
  int count = 0;
  std::function<void(dl_node*)> release;  // gets each node that is unlinked
  std::string name;

  dl() = default;
  dl(const dl&) = delete;
  dl& operator=(const dl&) = delete;
  ~dl();
};

std::unique_ptr<dl> dl_init(std::string_view name = {}, std::function<void(dl_node*)> release = {});
void dl_fin(std::unique_ptr<dl>& list);
dl_node* dl_reinit(dl& list);  // unlinks all nodes

// Null at the ends, for a null node and for an empty list.
dl_node* dl_rewind(const dl& list);
dl_node* dl_eol(const dl& list);
dl_node* dl_next(const dl& list, const dl_node* node);
dl_node* dl_prev(const dl& list, const dl_node* node);
int dl_nel(const dl& list);

// Links node after or before reference; without one at the end or at the front.
dl_node* dl_ainsert(dl& list, dl_node* node, dl_node* reference);
dl_node* dl_binsert(dl& list, dl_node* node, dl_node* reference);
// Gives a neighbour: the following node first when following is set, else the one before first.
dl_node* dl_delete(dl& list, dl_node* node, bool following);

}  // namespace qt7
