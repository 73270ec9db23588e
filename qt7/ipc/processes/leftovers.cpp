#include "qt7/ipc/processes/leftovers.h"

#include <sys/msg.h>
#include <sys/sem.h>
#include <sys/shm.h>

#include "qt7/ipc/keys.h"

namespace qt7 {

bool remove_ipc_objects(std::string_view key_file) {
  const int32_t key = ipc_key(key_file);
  if (key == -1) return false;
  bool removed = false;
  if (const int queue = msgget(key, 0); queue >= 0)
    removed |= msgctl(queue, IPC_RMID, nullptr) == 0;
  if (const int segment = shmget(key, 0, 0); segment >= 0)
    removed |= shmctl(segment, IPC_RMID, nullptr) == 0;
  if (const int set = semget(key, 0, 0); set >= 0) removed |= semctl(set, 0, IPC_RMID) == 0;
  return removed;
}

void remove_instance_objects(int slot) {
  for (const SegmentRow& row : kSegmentRows) {
    remove_ipc_objects(instance_key_file(row.segment_name, slot));
    remove_ipc_objects(instance_key_file(row.semaphore_name, slot));
  }
  remove_ipc_objects(instance_key_file(kControllerQueueName, slot));
}

void remove_compensation_objects() {
  remove_ipc_objects(kCompensationKeyFile);
  remove_ipc_objects(kErrorTableKeyFile);
}

}  // namespace qt7
