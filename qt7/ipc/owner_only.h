// Whoever may write to a queue or a segment can move the machine, so they are their owner's alone.
#pragma once
#include <sys/ipc.h>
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

}  // namespace qt7
