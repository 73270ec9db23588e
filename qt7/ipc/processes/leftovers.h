// What a killed process leaves behind.
#pragma once
#include <string_view>

namespace qt7 {

// Removes the queue, segment and semaphore set of a key file. True when there was one.
bool remove_ipc_objects(std::string_view key_file);
void remove_instance_objects(int slot);  // the segments of an instance and its controller queue
void remove_compensation_objects();

}  // namespace qt7
