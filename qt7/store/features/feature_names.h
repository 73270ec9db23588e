// The names of all stored features: look-up, counts and lists by kind, new names, renaming.
#pragma once
#include <cstdio>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/foundation/text/text.h"
#include "qt7/store/records.h"

namespace qt7 {

using ListItem = NameRecord;  // name and time of change

void InitTnode();  // forgets all names
[[nodiscard]] int AddNode(std::string_view name, const FeatureRec& feature);
// Fills name, id, and the place in the working file or, for a variable, time and value.
int FindNode(std::string_view name, FeatureRec& feature);
int DelNode(std::string_view name);

// The short way to a plain numeric variable. Both are false when the name is none.
bool read_variable(std::string_view name, double& value);
bool change_variable(std::string_view name, double value);

// Places in the working file that no name leads to any more. -1: there is none. The place stays on
// offer until a name is added with it.
int32_t free_place();
void forget_free_places();

// Every live name in the order of lists and files.
struct NamedFeature {
  std::string_view name;
  int32_t id, time;
  int64_t stored;  // counts up with every record that is stored
};
void for_each_feature(const std::function<void(const NamedFeature&)>& visit);
int64_t last_stored(std::string_view name);  // on that count; 0: no such name
int64_t last_stored();                       // of all

bool ElementMatches(int32_t id, int32_t kind);
int GetNameCnt(std::string_view prefix);
// SaveGetIdCntNames: 0 no list, 97 the counted names are appended to the count file, else it is
// made anew; 2 also counts every live name for kind 0. Back to 0 after each count.
extern int SaveGetIdCntNames;
int GetIdCnt(int32_t kind);
int GetIdCntBit(int32_t flags);
std::string GetIdCntFileName();

// Live names of a kind; CAD names come without their first letter.
void FindNodeNamesData(int32_t kind, int& index, ListItem* items);
std::vector<ListItem> names_of_kind(int32_t kind);
// Entries of the count file that aren't older than least_time, newest first; count: how many are
// read at most, then how many were kept.
int FindTimeNames(int32_t least_time, int& count, ListItem* items);

// Append features to an open file; an unreadable one is an error.
[[nodiscard]] int DumpFeaturesToFile(FILE* file);
[[nodiscard]] int DumpOneFeatureToFile(FILE* file, std::string_view name);

// The next free default name of an option; with code 0 of the name given.
int GetNewName(int32_t code, std::string& name);
int FindNewSuffix(std::string_view prefix, int start = 0);
[[nodiscard]] int ChangeNodeName(std::string_view old_name, std::string_view new_name);

}  // namespace qt7
