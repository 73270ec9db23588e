#include "qyd/files/archive.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <set>

#include "qt7/foundation/paths.h"
#include "qyd/files/staging.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"

namespace qt7::qyd {
namespace {

enum Text { kNoArchive = 401 };

// Whatever the account's settings are, and though a device's name has a colon in it.
const std::string kTar = "env -u TAR_OPTIONS LC_ALL=C tar --force-local --numeric-owner ";
const std::string kExactlyThese = " --no-recursion --no-wildcards --no-unquote --null -T ";

std::string word_for(const std::string& path) { return literal(real_path(path)); }

void fail_for_scratch(Job& job) { job.fail("/u/tmp: " + GetLabText(kCannotWrite)); }

bool run_tar(const std::string& arguments, const std::string& device, Job& job) {
  const ScratchFile complaints;
  std::printf("cmdstring = %s\n", (kTar + arguments).c_str());
  if (job.run(kTar + arguments + " 2>" + complaints.word()) == 0) return true;
  if (!job.goes_on()) return false;
  job.fail(device);
  const Paths lines = complaints.lines();
  for (const std::string& line : lines) job.fail(line);
  if (lines.empty() && !complaints.write("?")) fail_for_scratch(job);
  return false;
}

bool write_names(const ScratchFile& file, const Paths& names, Job& job) {
  std::string bytes;
  for (const std::string& name : names) (bytes += name) += '\0';
  if (file.write(bytes)) return true;
  fail_for_scratch(job);
  return false;
}

// The first text in double quotes, which is written as in C.
std::string quoted_name(std::string_view line) {
  constexpr std::string_view kLetters = "abfnrtv", kControls = "\a\b\f\n\r\t\v";
  std::string name;
  for (std::size_t i = line.find('"') + 1; i < line.size() && line[i] != '"'; ++i) {
    if (line[i] != '\\' || ++i == line.size()) {
      name += line[std::min(i, line.size() - 1)];
    } else if (line[i] >= '0' && line[i] <= '3') {
      name += static_cast<char>(std::stoi(std::string(line.substr(i, 3)), nullptr, 8));
      i += 2;
    } else {
      const std::size_t letter = kLetters.find(line[i]);
      name += letter == kLetters.npos ? line[i] : kControls[letter];
    }
  }
  return name;
}

Member member_of(std::string_view line) {
  Member member = {.name = quoted_name(line), .path = {}, .is_folder = line[0] == 'd'};
  member.path = normalised_path("/" + member.name);
  const bool leads_to_tree = member.is_folder && kTree.starts_with(member.path + "/");
  member.is_safe = (member.is_folder || line[0] == '-') &&
                   (is_in_tree(member.path) || leads_to_tree) &&
                   !contains("/" + member.name + "/", "/../");
  return member;
}

// tar chooses by name, so a namesake would come out too.
void distrust_namesakes(Members& members) {
  std::set<std::string> unsafe;
  for (const Member& member : members)
    if (!member.is_safe) unsafe.insert(member.path);
  for (Member& member : members) member.is_safe &= !unsafe.contains(member.path);
}

bool has_namesakes(const Members& members) {
  std::set<std::string_view> seen;
  return !std::ranges::all_of(
      members, [&seen](const Member& member) { return seen.insert(member.path).second; });
}

// The medium may have been changed since it was listed, and its folders may be closed ones.
void check_extracted(const std::string& staging, Job& job) {
  namespace fs = std::filesystem;
  const std::string real = real_path(staging);
  std::error_code error;
  for (fs::recursive_directory_iterator entry(real, error), end; !error && entry != end;
       entry.increment(error)) {
    if (entry->is_symlink() || !(entry->is_directory() || entry->is_regular_file()))
      job.fail("/" + entry->path().string().substr(real.size()), EPERM);
    else if (entry->is_directory())
      fs::permissions(*entry, fs::perms::owner_all, fs::perm_options::add, error);
  }
  if (error) job.fail(kTree + ".", error.value());
}

// While no stick is there, the folder on which it is mounted belongs to this computer's own disk.
bool lacks_medium(const std::string& folder) {
  const auto disk_of = [](const std::string& path) {
    return identity_of(path).value_or(Identity()).first;
  };
  std::error_code ignored;
  const std::string real = std::filesystem::weakly_canonical(real_path(folder), ignored) / "";
  return real.starts_with("/media/") && disk_of(real) == disk_of("/");
}

}  // namespace

void write_archive(const std::string& device, const Paths& paths, Job& job) {
  Paths names;
  for (const std::string& path : paths) names.push_back(path.substr(1));
  const ScratchFile list;
  if (!write_names(list, names, job)) return;
  // The only links among the paths are those that the operator chose for their content.
  const auto write_to = [&](const std::string& file) {
    return run_tar("-cf " + word_for(file) + " --dereference --hard-dereference -C " +
                       literal(folder_of(real_path("/u"))) + kExactlyThese + list.word(),
                   device, job);
  };
  const std::string target = behind_links(device);
  const Kind kind = StatFile(target);
  if (kind == Kind::kMissing && target.starts_with("/dev/")) return job.fail(device, ENOENT);
  if (kind != Kind::kMissing && kind != Kind::kFile) return (void)write_to(target);
  if (lacks_medium(folder_of(target))) return job.fail(device, ENOMEDIUM);

  {
    const Staging staging(folder_of(target));
    if (staging.error_number()) return job.fail(device, staging.error_number());
    const std::string archive = staging.path() + "archive";
    if (!write_to(archive)) return;
    chmod(real_path(archive).c_str(), S_IRUSR | S_IWUSR);  // it may hold the passwords
    put_in_place(archive, target, job);
  }
  // Who reads that the backup is written may pull out the stick.
  if (const int error = job.has_failed() ? 0 : settle_names(folder_of(target)))
    job.fail(device, error);
}

Members list_archive(const std::string& device, Job& job) {
  const ScratchFile listing;
  Members members;
  if (!run_tar("-tvf " + word_for(device) + " --quoting-style=c >" + listing.word(), device, job))
    return members;
  for (const std::string& line : listing.lines()) members.push_back(member_of(line));
  distrust_namesakes(members);
  if (members.empty()) job.fail(device + ": " + GetLabText(kNoArchive));
  return members;
}

void extract(const std::string& device, const Members& members, Job& job) {
  Paths names;
  for (const Member& member : members)
    if (member.chosen && member.is_safe) names.push_back(member.name);
  const ScratchFile list;
  if (names.empty() || !write_names(list, names, job)) return;
  const Staging staging(kTree);
  if (staging.error_number()) return job.fail(kTree + ".", staging.error_number());
  // Told that the names are in its order, tar needn't compare each with all.
  run_tar("-xf " + word_for(device) + (has_namesakes(members) ? "" : " --same-order") +
              " --no-same-owner --no-same-permissions -C " + word_for(staging.path()) +
              kExactlyThese + list.word(),
          device, job);
  check_extracted(staging.path(), job);
  if (job.has_failed()) return;
  const std::string tree = normalised_path(kTree), staged = normalised_path(staging.path() + tree);
  if (file_exists(staged)) put_in_place(staged, tree, job);
}

}  // namespace qt7::qyd
