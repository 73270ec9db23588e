// A table that finds data by a text key, as the macro engine's statements and variables are found.
#pragma once
#include <functional>
#include <memory>
#include <string_view>

namespace qt7 {

struct HASH;
struct HashDeleter {
  void operator()(HASH* table) const;
};
using HashPointer = std::unique_ptr<HASH, HashDeleter>;

// release gets the data of each entry that is replaced or removed. Null when size is below 1.
HashPointer HASH_init(int size, std::function<void(void*)> release = {});
int HASH_set(HASH& table, std::string_view key, void* data);
void* HASH_find(const HASH& table, std::string_view key);  // null when no entry has the key
int HASH_delete(HASH& table, std::string_view key);        // 0 or kErrNoRecord
int HASH_fin(HashPointer& table);                          // kErrNoMemory when there is none

// The sum of the key's bytes modulo size: which of the table's chains holds the key.
int hash_key(std::string_view key, int size);

}  // namespace qt7
