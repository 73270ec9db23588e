#include "qt7/ipc/keys.h"

#include <sys/ipc.h>
#include <sys/stat.h>

#include "qt7/foundation/paths.h"

namespace qt7 {

std::string instance_key_file(std::string_view name, int slot) {
  return "/usr/bin/" + std::string(name) + std::to_string(slot + 1);
}

int32_t ipc_key(std::string_view key_file) {
  constexpr int kProject = 113;
  const std::string path = real_path(key_file);
  if (path == key_file) {  // the installed system; other programs make the same keys
    const key_t key = ftok(path.c_str(), kProject);
    return key == 0 ? -1 : key;
  }
  // ftok keeps only 16 bits of a file's number, too few to tell the files of many trees apart.
  struct stat file;
  if (stat(path.c_str(), &file) != 0) return -1;
  uint64_t mixed = (file.st_ino ^ (static_cast<uint64_t>(file.st_dev) << 40)) + kProject;
  for (const uint64_t factor : {0xff51afd7ed558ccdULL, 0xc4ceb9fe1a85ec53ULL}) {
    mixed ^= mixed >> 33;
    mixed *= factor;
  }
  // Above every process id: the server's key is also the type of the messages to it.
  return static_cast<int32_t>((mixed >> 34) | 0x40000000);
}

}  // namespace qt7
