// The key files of a private tree, so that processes and tests on it can use queues and segments;
// all of these are removed at the end.
#pragma once
#include <sys/msg.h>
#include <sys/sem.h>
#include <sys/shm.h>

#include <vector>

#include "qt7/ipc/keys.h"
#include "tests/support/private_tree.h"

namespace qt7::test {

class KeyFiles {
 public:
  explicit KeyFiles(const PrivateTree& tree) {
    for (const std::string_view name : {kServerKeyFile, kCompensationKeyFile, kErrorTableKeyFile})
      names_.emplace_back(name);
    for (const SegmentRow& row : kSegmentRows)
      for (const char* name : {row.segment_name, row.semaphore_name})
        names_.push_back(instance_key_file(name, 0));
    names_.push_back(instance_key_file(kControllerQueueName, 0));
    for (const std::string& name : names_) tree.write(name, "");
  }
  ~KeyFiles() {
    for (const std::string& name : names_) {
      const int key = ipc_key(name);
      if (const int id = msgget(key, 0); id >= 0) msgctl(id, IPC_RMID, nullptr);
      if (const int id = shmget(key, 0, 0); id >= 0) shmctl(id, IPC_RMID, nullptr);
      if (const int id = semget(key, 0, 0); id >= 0) semctl(id, 0, IPC_RMID);
    }
  }
  KeyFiles(const KeyFiles&) = delete;

  // Names of the key files whose queue, segment or semaphore set exists.
  std::vector<std::string> in_use() const {
    std::vector<std::string> used;
    for (const std::string& name : names_) {
      const int key = ipc_key(name);
      if (msgget(key, 0) >= 0 || shmget(key, 0, 0) >= 0 || semget(key, 0, 0) >= 0)
        used.push_back(name);
    }
    return used;
  }

 private:
  std::vector<std::string> names_;
};

}  // namespace qt7::test
