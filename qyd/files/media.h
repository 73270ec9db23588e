// The media on which backups are kept.
#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "qt7/foundation/fixed_text.h"

namespace qt7::qyd {

inline constexpr const char* kMediaFile = "/u/qt7/sys_data/files/media.bin";

struct Medium {
  int32_t enabled = 0;
  FixedText<50> name;
  FixedText<26> device;  // or an archive file
};
static_assert(sizeof(Medium) == 80 && offsetof(Medium, name) == 4 &&
              offsetof(Medium, device) == 54);
using Media = std::vector<Medium>;

bool has_media_file();              // one that holds at least one medium
std::optional<Media> read_media();  // none without the file
[[nodiscard]] int write_media(const Media& media);
Media offered_media();  // those that the operator chooses from
Media shipped_media();

}  // namespace qt7::qyd
