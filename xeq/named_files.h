// The files that commands name in their arguments.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace qt7 {

// A command with its arguments as texts, which outlives its program's being open.
struct ListedCommand {
  struct Argument {
    std::string text;
    bool is_quoted = false;
  };
  int32_t code = 0;
  std::vector<Argument> arguments = {};  // those that are given

  // Positions count from 1.
  const Argument& at(int position) const;
  const std::string& text(int position) const { return at(position).text; }
  bool is_quoted(int position) const { return at(position).is_quoted; }
  int switch_at(int position) const;  // -1: none of its words
};

struct NamedFile {
  int kind;
  std::string name;
  // What follows when the name can't be a file's.
  enum { kProblem, kMessage, kNothing } otherwise = kProblem;

  auto operator<=>(const NamedFile&) const = default;
};
bool names_files(int32_t code);  // whether such a command can
std::vector<NamedFile> files_named_by(const ListedCommand& command);

// The paths that such a name may stand for in the default part, whether they exist or not.
[[nodiscard]] int paths_for(const NamedFile& file, std::vector<std::string>& paths);
// With an extension, and with small letters where its file has them.
std::string nominal_scan_name(const std::string& name);

}  // namespace qt7
