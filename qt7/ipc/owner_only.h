// Whoever may write to a queue or a segment can move the machine, so they are their owner's alone.
#pragma once
#include <sys/ipc.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace qt7 {

inline constexpr int kOwnerOnly = 0600;

// Keys are well known: somebody else may have made the object first. Then errno is EACCES.
inline bool is_private(const ipc_perm& rights) {
  if (rights.cuid == geteuid() && (rights.mode & 077) == 0) return true;
  errno = EACCES;
  return false;
}

// Whoever can read a file or a folder can lock it, and keep its owner out.
inline void leave_lock_to_owner(int descriptor) {
  constexpr mode_t kReadOrWrite = S_IRGRP | S_IWGRP | S_IROTH | S_IWOTH;
  struct stat file;
  if (fstat(descriptor, &file) == 0 && (file.st_mode & kReadOrWrite))
    (void)fchmod(descriptor, file.st_mode & 07777 & ~kReadOrWrite);
}

}  // namespace qt7
