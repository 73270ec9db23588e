// Tracked allocation and the file wrappers. Owner and tag say who asks and what for.
#pragma once
#include <cstdio>

namespace qt7 {

// Heap, or a pool of 400000 bytes when "/u/tmp/ZMALLOC" exists. Before any other call here.
void TKmallocinit(const char* path);

// Zero-filled bytes, aligned to 8 only; null when there is no memory.
void* TKmalloc(const char* owner, const char* tag, int size);
void TKfree(const char* owner, const char* tag, void* block);
void TKfree_variable(void** variable);  // what TKfreeptr does for any type
template <typename T>
void TKfreeptr(const char*, const char*, T** variable) {
  void* block = *variable;
  TKfree_variable(&block);
  *variable = static_cast<T*>(block);
}
void TKstrfree(const char* owner, const char* tag, char** variable);
// Frees the old text after copying, so text may be a part of it.
char* TKstrdup(const char* owner, const char* tag, char** variable, const char* text);
char* TKstrdupInit(const char* owner, const char* tag, char** variable, const char* text);

void TKfopeninit(const char* path);
// The standard open and close; the path goes through real_path.
FILE* TKfopen(const char* owner, const char* path, const char* mode);
int TKfclose(const char* owner, FILE* file);

}  // namespace qt7
