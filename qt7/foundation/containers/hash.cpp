#include "qt7/foundation/containers/hash.h"

#include <algorithm>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"

namespace qt7 {
namespace {

struct Entry {
  std::string key;
  void* data;
};

}  // namespace

struct HASH {
  std::vector<std::vector<Entry>> chains;
  std::function<void(void*)> release;

  std::vector<Entry>& chain(std::string_view key) {
    return chains[hash_key(key, static_cast<int>(chains.size()))];
  }
  void let_go(void* data) const {
    if (release) release(data);
  }
};

namespace {

auto find_key(std::vector<Entry>& chain, std::string_view key) {
  return std::find_if(chain.begin(), chain.end(), [&](const Entry& e) { return e.key == key; });
}

}  // namespace

void HashDeleter::operator()(HASH* table) const {
  for (const auto& chain : table->chains)
    for (const Entry& entry : chain) table->let_go(entry.data);
  delete table;
}

HashPointer HASH_init(int size, std::function<void(void*)> release) {
  if (size < 1) return nullptr;
  return HashPointer(new HASH{std::vector<std::vector<Entry>>(size), std::move(release)});
}

int HASH_set(HASH& table, std::string_view key, void* data) {
  auto& chain = table.chain(key);
  const auto entry = find_key(chain, key);
  if (entry == chain.end()) {
    chain.push_back({std::string(key), data});
  } else {
    table.let_go(entry->data);
    entry->data = data;
  }
  return kOk;
}

void* HASH_find(const HASH& table, std::string_view key) {
  auto& chain = const_cast<HASH&>(table).chain(key);
  const auto entry = find_key(chain, key);
  return entry == chain.end() ? nullptr : entry->data;
}

int HASH_delete(HASH& table, std::string_view key) {
  auto& chain = table.chain(key);
  const auto entry = find_key(chain, key);
  if (entry == chain.end()) return kErrNoRecord;
  void* data = entry->data;
  chain.erase(entry);
  table.let_go(data);
  return kOk;
}

int HASH_fin(HashPointer& table) {
  if (!table) return kErrNoMemory;
  table.reset();
  return kOk;
}

int hash_key(std::string_view key, int size) {
  unsigned sum = 0;
  for (const char c : key) sum += static_cast<unsigned char>(c);
  return static_cast<int>(sum % static_cast<unsigned>(size));
}

}  // namespace qt7
