// The files that commands name in their arguments.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "qt7/store/records.h"

namespace qt7 {

// A command with its arguments as texts, which outlives its program's being open.
struct ListedCommand {
  Co co;
  std::vector<std::string> texts;  // of each slot, quoted or not

  const std::string& text(int position) const { return texts.at(position - 1); }  // from 1
  bool is_quoted(int position) const { return co.ar[position - 1].ArgKind != kPlainArgument; }
  int switch_at(int position) const;  // -1: none of its words
};

struct NamedFile {
  int kind;
  std::string name;
  // What follows when the name can't be a file's.
  enum { kProblem, kMessage, kNothing } otherwise = kProblem;
};
std::vector<NamedFile> files_named_by(const ListedCommand& command);

// The paths that such a name may stand for in the default part, whether they exist or not.
[[nodiscard]] int paths_for(const NamedFile& file, std::vector<std::string>& paths);
std::string nominal_scan_name(const std::string& name);  // one with an extension stays

}  // namespace qt7
