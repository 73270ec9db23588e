#include "qt7/ipc/segments/segments.h"

#include <sys/sem.h>
#include <sys/shm.h>

#include <cerrno>

#include "qt7/ipc/owner_only.h"

namespace qt7 {
namespace {

bool is_key(int32_t key) {
  if (key != 0 && key != -1) return true;
  errno = ENOENT;
  return false;
}

int change_semaphore(int set, int number, short by) {
  sembuf change = {static_cast<unsigned short>(number), by, SEM_UNDO};
  int result;
  do result = semop(set, &change, 1);
  while (result != 0 && errno == EINTR);
  return result;
}

}  // namespace

int MakeShm(std::size_t size, int32_t key) {
  const int segment = is_key(key) ? shmget(key, size, IPC_CREAT | kOwnerOnly) : -1;
  shmid_ds state;
  if (segment < 0 || shmctl(segment, IPC_STAT, &state) != 0) return -1;
  return is_private(state.shm_perm) ? segment : -1;
}

int GetShm(std::size_t size, int32_t key) {
  return is_key(key) ? shmget(key, size, kOwnerOnly) : -1;
}

void* ShmAttach(int segment) {
  void* address = shmat(segment, nullptr, 0);
  return address == reinterpret_cast<void*>(-1) ? nullptr : address;
}

int ShmDetach(const void* address) { return shmdt(address); }

int RemoveShm(int segment) { return shmctl(segment, IPC_RMID, nullptr); }

std::size_t segment_size(int segment) {
  shmid_ds state;
  return shmctl(segment, IPC_STAT, &state) == 0 ? state.shm_segsz : 0;
}

int MakeSem(int32_t key, int count) {
  if (count > 25) return -2;
  const int set = is_key(key) ? semget(key, count, IPC_CREAT | kOwnerOnly) : -1;
  semid_ds state;
  if (set < 0 || semctl(set, 0, IPC_STAT, &state) != 0 || !is_private(state.sem_perm)) return -1;
  for (int i = 0; i < count; ++i)
    if (const int result = semctl(set, i, SETVAL, 1); result < 0) return result;
  return set;
}

int LockMem(int set, int number) { return change_semaphore(set, number, -1); }
int UnlockMem(int set, int number) { return change_semaphore(set, number, 1); }
int RemoveSem(int set) { return semctl(set, 0, IPC_RMID); }

}  // namespace qt7
