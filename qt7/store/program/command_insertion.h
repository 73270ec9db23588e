// A command is put into the middle of the current stored program, wholly or not at all.
#pragma once
#include <cstdint>
#include <functional>

#include "qt7/store/records.h"

namespace qt7 {

// The command takes the place and the line number of `before`. Commands, labels and blocks from
// there on move by `shift`; what lies in front stays where it is. `keep` is asked last, when the
// stored program is complete again: with its error, as with any other, all is put back.
[[nodiscard]] int insert_command(Co& command, const Co& before, const std::function<int()>& keep,
                                 int64_t& shift);

}  // namespace qt7
