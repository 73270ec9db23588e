// Parts: their names, their folders, the lists from which they are chosen, and the current one.
// What is refused or fails here is shown to the operator.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qt7::qyd {

inline constexpr std::size_t kLongestPartName = 14;

bool CheckFile(const std::string& path);  // says on standard output when it is missing
bool CheckString(std::string_view name);
bool CheckInput(const std::string& name);

bool ValidPart();  // the part of the part-name file becomes the current one, or none
bool load_part(const std::string& name);
bool make_part(const std::string& name);  // and makes it the current one
void unselect_missing_part();             // after something was deleted
bool CheckDirs();                         // makes the current part's missing folders

// Of the current part's text, or of the stored program from which the measuring program makes it
// after a power cut. -1 without both.
int64_t program_size();

std::vector<std::string> GetDirList(const std::string& directory);
std::vector<std::string> GetPartList(const std::string& file);
// All parts or those of the shop's list, sorted without regard to case.
std::vector<std::string> loadable_parts();
bool CheckPart(const std::string& name);  // a typed name may be loaded

// The selection in a list that is shown page by page. Positions count from 0.
struct ListPages {
  static constexpr int kItems = 11;
  int count = 0, selected = 0;

  void step(int items) { selected = (selected + items + count) % count; }
  void turn(int pages);
  int top() const { return selected / kItems * kItems; }
};

}  // namespace qt7::qyd
