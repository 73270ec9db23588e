#include "qt7/foundation/containers/node_list.h"

namespace qt7 {
namespace {

dl_node* link_between(dl& list, dl_node* before, dl_node* node, dl_node* after) {
  node->prev = before;
  node->next = after;
  (before ? before->next : list.first) = node;
  (after ? after->prev : list.last) = node;
  ++list.count;
  return node;
}

}  // namespace

dl::~dl() { dl_reinit(*this); }

std::unique_ptr<dl> dl_init(std::string_view name, std::function<void(dl_node*)> release) {
  auto list = std::make_unique<dl>();
  list->name = name;
  list->release = std::move(release);
  return list;
}

void dl_fin(std::unique_ptr<dl>& list) { list.reset(); }

dl_node* dl_reinit(dl& list) {
  while (list.first) dl_delete(list, list.first, true);
  return list.first;
}

dl_node* dl_rewind(const dl& list) { return list.first; }
dl_node* dl_eol(const dl& list) { return list.last; }
dl_node* dl_next(const dl&, const dl_node* node) { return node ? node->next : nullptr; }
dl_node* dl_prev(const dl&, const dl_node* node) { return node ? node->prev : nullptr; }
int dl_nel(const dl& list) { return list.count; }

dl_node* dl_ainsert(dl& list, dl_node* node, dl_node* reference) {
  if (!reference) reference = list.last;
  return link_between(list, reference, node, reference ? reference->next : nullptr);
}

dl_node* dl_binsert(dl& list, dl_node* node, dl_node* reference) {
  if (!reference) reference = list.first;
  return link_between(list, reference ? reference->prev : nullptr, node, reference);
}

dl_node* dl_delete(dl& list, dl_node* node, bool following) {
  if (!node) return nullptr;
  dl_node* const before = node->prev;
  dl_node* const after = node->next;
  (before ? before->next : list.first) = after;
  (after ? after->prev : list.last) = before;
  node->next = node->prev = nullptr;
  --list.count;
  if (list.release) list.release(node);
  if (following) return after ? after : before;
  return before ? before : after;
}

}  // namespace qt7
