// The files of a conversion. Outputs take the place of the old ones only when all is done, and
// never that of the input. Every failure is kErrWithOwnText with a message.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

// A program that has said FILE/PATHS with a path keeps all its files in that one directory. The
// option file then has a line DIRECTORY with the path, which takes the place of the part's name.
bool take_directory(std::string_view line, std::string& directory);
[[nodiscard]] int locate_part(std::string& part, const std::string& directory);

// The path of a file in one of the part's directories. The part becomes the default part.
[[nodiscard]] int part_file(std::string_view part, std::string_view name, int kind,
                            std::string& path);

struct Output {
  std::string path;
  std::string bytes;
};

// The message is `refusal`, the path of the file that can't be written, and the reason. Nothing is
// replaced before all of them lie on the disk. The first is replaced last: when it is new, so are
// the rest. `when_cut_short` stands for refusal and path, where they differ, for a file that could
// be begun.
[[nodiscard]] int write_outputs(const std::vector<Output>& outputs, std::string_view input,
                                std::string_view refusal, std::string_view when_cut_short = {});
[[nodiscard]] int write_output(std::string path, std::string bytes, std::string_view input,
                               std::string_view refusal, std::string_view when_cut_short = {});

}  // namespace qt7
