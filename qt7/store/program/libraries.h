// Subroutine libraries: files with many stored programs, and the order in which they are searched.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/foundation/text/text.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {

struct Library {
  FileHeadRTL head;
  std::vector<LookUp> programs;
  std::string path;  // empty when the slot is free
  std::string description;
};

inline constexpr int kLibrarySlots = 6;
inline constexpr int kSearchPlaces = kLibrarySlots + 1;
inline constexpr int kOwnPrograms = -1;  // in the search order: the part's own subroutine files
inline constexpr int kNoLibrary = -2;

Library& library_slot(int slot);
int search_place(int place);  // a slot, kOwnPrograms or kNoLibrary

void OpenStdLibsRTL();  // the search order that each execution pass begins with
// where: 0 the shipped subroutines, 1 the user's, 2 the name is a path.
int library_path(int where, std::string_view name, std::string& path);
int OpenLibPriRTL(int slot, std::string_view description, int where, std::string_view name);
[[nodiscard]] int OpenLibRTL(std::string_view description, std::string_view path, Library& library);
int CloseLibRTL(bool free, Library& library);
int CloseLibPriRTL(int slot);
void CloseAllLibsRTL();
void clear_libraries();  // slots and search order

int FindLDRTL(std::string_view description);                         // slot, or an error
int FindLDSlotRTL();                                                 // a free slot, or -1
int SearchLibRTL(std::string_view program, const Library& library);  // index, or -1
int ListOpenLibsRTL(int room, std::vector<NameRecord>& names);
int ListSubsRTL(int room, std::vector<NameRecord>& names);

}  // namespace qt7
