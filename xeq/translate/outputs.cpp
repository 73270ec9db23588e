#include "xeq/translate/outputs.h"

#include <stdlib.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <filesystem>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "xeq/translate/reply.h"
#include "xeq/translate/text_lines.h"

namespace qt7 {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view kWaiting = ".new-";  // then the writer's process, a dash and the name

// Clears away what killed translators have left. A living one has its files there for seconds.
void clear_left_files(const fs::path& folder) {
  std::error_code error, ignored;
  const auto long_ago = fs::file_time_type::clock::now() - std::chrono::hours(1);
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string name = entry->path().filename().string();
    if (!name.starts_with(kWaiting) || name.find('-', kWaiting.size()) == name.npos) continue;
    if (const auto written = entry->last_write_time(ignored); !ignored && written < long_ago)
      fs::remove(entry->path(), ignored);
  }
}

// Files that wait beside their targets. A drawing has more point files than a process may keep
// open, so these aren't SafeFiles.
class WaitingFiles {
 public:
  WaitingFiles() = default;
  WaitingFiles(const WaitingFiles&) = delete;
  ~WaitingFiles() {
    for (const std::string& path : paths_) unlink(path.c_str());
  }

  bool add(const Output& output) {
    const fs::path target = real_path(output.path);
    std::error_code ignored;
    if (fs::exists(target, ignored) &&
        (!fs::is_regular_file(target, ignored) || access(target.c_str(), W_OK) != 0))
      return false;
    if (paths_.empty()) clear_left_files(target.parent_path());
    const std::string name =
        std::string(kWaiting) + std::to_string(getpid()) + "-" + target.filename().string();
    paths_.push_back(target.parent_path() / name);
    SafeFile file;
    return file.open(paths_.back()) == kOk && file.write(output.bytes) == kOk &&
           file.commit(false) == kOk;
  }
  bool put_in_place(std::size_t index, const Output& output) {
    return rename(paths_[index].c_str(), real_path(output.path).c_str()) == 0;
  }

 private:
  std::vector<std::string> paths_;
};

}  // namespace

bool take_directory(std::string_view line, std::string& directory) {
  if (take_word(line) != "DIRECTORY") return false;
  directory = line.substr(std::min(line.find_first_not_of(" \t"), line.size()));
  return true;
}

int locate_part(std::string& part, const std::string& directory) {
  if (part == "." || part == ".." || part.find('/') != part.npos)
    return failure("Not the name of a part: " + part);
  if (!directory.empty()) part = directory.ends_with('/') ? directory : directory + '/';
  return kOk;
}

int part_file(std::string_view part, std::string_view name, int kind, std::string& path) {
  if (!part.ends_with('/'))
    f_MakeDefPart(part);
  else if (const int bad = f_MakePath(part))
    return failure(GetError(bad) + ": " + std::string(part));
  if (const int bad = f_MakeName(name, kind, path))
    return failure(GetError(bad) + ": " + std::string(name));
  if (kind == kScanFile) path = path_in_any_case(path);
  return kOk;
}

int write_outputs(const std::vector<Output>& outputs, std::string_view input,
                  std::string_view refusal, std::string_view when_cut_short) {
  const auto refuse = [&](const Output& output, const std::string& why) {
    return failure(std::string(refusal) + output.path + why);
  };
  std::error_code ignored;
  for (const Output& output : outputs)
    if (fs::equivalent(real_path(output.path), real_path(input), ignored))
      return refuse(output, " (it is the input)");

  const Output& first = outputs.front();
  SafeFile file;
  errno = 0;
  if (file.open(first.path) != kOk) return refuse(first, system_reason());
  const auto cut_short = [&] {
    const std::string why = system_reason();
    return when_cut_short.empty() ? refuse(first, why) : failure(std::string(when_cut_short) + why);
  };
  if (file.write(first.bytes) != kOk || std::fflush(file.stream()) != 0) return cut_short();
  WaitingFiles others;
  for (std::size_t i = 1; i < outputs.size(); ++i) {
    if (outputs[i].path == first.path) return refuse(first, " (another output has this name)");
    if (!others.add(outputs[i])) return refuse(outputs[i], system_reason());
  }
  // One wait for the disk serves all of them.
  if (outputs.size() > 1 && syncfs(fileno(file.stream())) != 0) return cut_short();
  for (std::size_t i = 1; i < outputs.size(); ++i)
    if (!others.put_in_place(i - 1, outputs[i])) return refuse(outputs[i], system_reason());
  return file.commit() == kOk ? kOk : cut_short();
}

int write_output(std::string path, std::string bytes, std::string_view input,
                 std::string_view refusal, std::string_view when_cut_short) {
  std::vector<Output> outputs;
  outputs.push_back({std::move(path), std::move(bytes)});
  return write_outputs(outputs, input, refusal, when_cut_short);
}

}  // namespace qt7
