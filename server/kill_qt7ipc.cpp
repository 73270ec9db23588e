// Removes the queues, segments and semaphores that killed processes of this system left.
#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/leftovers.h"

int main() {
  qt7::remove_instance_objects(0);
  qt7::remove_compensation_objects();
  qt7::remove_ipc_objects(qt7::kServerKeyFile);
}
