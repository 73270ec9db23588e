#include "qt7/foundation/alloc.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {
namespace {

constexpr int32_t kArenaSize = 400000;
constexpr int32_t kSlots = 5000;
constexpr int32_t kHeader = 8;
constexpr int32_t kSmallestBlock = 32;
constexpr int32_t kSmallestRest = 100;  // a smaller one stays with its block
constexpr int32_t kHeapFrom = 40000;    // requests that round up to this and more use the heap

// A stretch of the arena. Slots are ordered by offset and cover the arena without gaps.
struct Slot {
  int32_t offset, size, used;
};

struct Pool {
  char* mem = nullptr;  // null: everything comes from the heap
  Slot* ptrlist = nullptr;
  int32_t ptrct = 0;
  int32_t firstfree = 0;  // the lowest slot that may be free

  bool holds(const void* block) const {
    const auto address = reinterpret_cast<uintptr_t>(block);
    const auto start = reinterpret_cast<uintptr_t>(mem);
    return mem && address >= start + kHeader && address < start + kArenaSize;
  }
  void* take(int32_t size);
  bool give_back(void* block);

 private:
  int32_t find(int32_t need);
  void place_rest(int32_t index, int32_t rest);
};

Pool pool;

// First fit. A free slot that is too small absorbs the free ones right behind it; those stay in the
// table with size 0.
int32_t Pool::find(int32_t need) {
  for (int32_t i = firstfree; i < ptrct; ++i) {
    if (ptrlist[i].used) continue;
    int32_t after = i + 1;
    if (ptrlist[i].size < need) {
      for (; after < ptrct && !ptrlist[after].used; ++after) {
        ptrlist[i].size += ptrlist[after].size;
        ptrlist[after].size = 0;
      }
      for (int32_t k = i + 1; k < after; ++k)
        ptrlist[k].offset = ptrlist[i].offset + ptrlist[i].size;
    }
    if (ptrlist[i].size >= need) return i;
    i = after - 1;
  }
  return -1;
}

void Pool::place_rest(int32_t index, int32_t rest) {
  if (rest == 0) return;
  Slot& slot = ptrlist[index];
  if (index + 1 < ptrct && !ptrlist[index + 1].used) {
    ptrlist[index + 1].offset -= rest;
    ptrlist[index + 1].size += rest;
  } else if (rest < kSmallestRest || ptrct >= kSlots) {
    slot.size += rest;
  } else {
    std::memmove(&ptrlist[index + 2], &ptrlist[index + 1],
                 static_cast<std::size_t>(ptrct - index - 1) * sizeof(Slot));
    ptrlist[index + 1] = {slot.offset + slot.size, rest, 0};
    ++ptrct;
  }
}

void* Pool::take(int32_t size) {
  const int32_t rounded = (size + 7) / 8 * 8;
  const int32_t need = rounded + kHeader < kSmallestBlock ? kSmallestBlock : rounded + kHeader;
  const int32_t index = find(need);
  if (index < 0) return nullptr;
  Slot& slot = ptrlist[index];
  const int32_t rest = slot.size - need;
  slot.used = 1;
  slot.size = need;
  char* start = mem + slot.offset;
  std::memcpy(start, &index, sizeof index);
  place_rest(index, rest);
  while (firstfree < ptrct && ptrlist[firstfree].used) ++firstfree;
  std::memset(start + kHeader, 0, static_cast<std::size_t>(size));
  return start + kHeader;
}

// False when no block starts there. Slots only move up, so the search begins at the index that the
// block noted; a damaged note costs a search from the front. Nothing is written to the block: it
// may lie inside a live one.
bool Pool::give_back(void* block) {
  const auto offset = static_cast<int32_t>(static_cast<char*>(block) - mem - kHeader);
  int32_t noted;
  std::memcpy(&noted, mem + offset, sizeof noted);
  for (int32_t start : {noted, 0}) {
    for (int32_t i = start < 0 ? 0 : start; i < ptrct; ++i) {
      if (ptrlist[i].offset != offset || !ptrlist[i].used) continue;
      ptrlist[i].used = 0;
      if (i < firstfree) firstfree = i;
      return true;
    }
  }
  return false;
}

}  // namespace

void TKmallocinit(const char*) {
  if (pool.mem) return;  // its blocks are in use, so the pool stays for the life of the process
  if (!file_exists("/u/tmp/ZMALLOC")) {
    std::fputs("QT7 using standard memory allocation\n", stdout);
    return;
  }
  std::fputs("QT7 using modified T&K memory allocation\n", stdout);
  static Slot table[kSlots] = {{0, kArenaSize, 0}};
  pool.ptrlist = table;
  pool.ptrct = 1;
  pool.firstfree = 0;
  pool.mem = static_cast<char*>(std::malloc(kArenaSize));
}

void* TKmalloc(const char*, const char*, int size) {
  if (size < 0) return nullptr;
  if (pool.mem && size <= kHeapFrom - 8)
    if (void* block = pool.take(size)) return block;
  return std::calloc(1, size > 0 ? static_cast<std::size_t>(size) : 1);
}

void TKfree_variable(void** variable) {
  if (pool.holds(*variable)) {
    if (pool.give_back(*variable)) *variable = nullptr;
    return;
  }
  std::free(*variable);
  *variable = nullptr;
}

void TKfree(const char*, const char*, void* block) { TKfree_variable(&block); }

void TKstrfree(const char* owner, const char* tag, char** variable) {
  TKfreeptr(owner, tag, variable);
}

char* TKstrdup(const char* owner, const char* tag, char** variable, const char* text) {
  const std::size_t size = std::strlen(text) + 1;
  char* copy = size <= INT32_MAX ? static_cast<char*>(TKmalloc(owner, tag, static_cast<int>(size)))
                                 : nullptr;
  if (copy) std::memcpy(copy, text, size);
  TKstrfree(owner, tag, variable);
  return *variable = copy;
}

char* TKstrdupInit(const char* owner, const char* tag, char** variable, const char* text) {
  *variable = nullptr;
  return TKstrdup(owner, tag, variable, text);
}

void TKfopeninit(const char* path) {
  // Nothing is traced; an old trace is emptied, so that nobody takes it for this run's.
  if (!path) return;
  if (FILE* trace = open_scratch(path, "w")) std::fclose(trace);
}

FILE* TKfopen(const char*, const char* path, const char* mode) {
  return std::fopen(real_path(path).c_str(), mode);
}

int TKfclose(const char*, FILE* file) { return std::fclose(file); }

}  // namespace qt7
