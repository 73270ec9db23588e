#include "qyd/files/media.h"

#include <cstdio>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7::qyd {
namespace {

constexpr std::size_t kMostMedia = 10, kMostOffered = 9;

}  // namespace

bool has_media_file() { return file_size(kMediaFile) >= int64_t{sizeof(Medium)}; }

std::optional<Media> read_media() {
  std::string bytes;
  if (read_file(kMediaFile, bytes)) return {};
  Media media(std::min(bytes.size() / sizeof(Medium), kMostMedia));
  std::copy_n(bytes.data(), media.size() * sizeof(Medium), reinterpret_cast<char*>(media.data()));
  return media;
}

int write_media(const Media& media) {
  return replace_file(kMediaFile,
                      {reinterpret_cast<const char*>(media.data()), media.size() * sizeof(Medium)});
}

Media offered_media() {
  std::optional<Media> media = read_media();
  if (!media) return std::printf("error opening %s\n", kMediaFile), Media();
  std::erase_if(*media, [](const Medium& medium) { return !medium.enabled; });
  media->resize(std::min(media->size(), kMostOffered));
  return *media;
}

Media shipped_media() {
  return {{1, {"A file on this computer"}, {"/temp/backup.tar"}},
          {0, {"A file on a stick or a server"}, {"/media/backup/backup.tar"}},
          {0, {"Tape"}, {"/dev/st0"}},
          {0, {"Diskette"}, {"/dev/fd0"}}};
}

}  // namespace qt7::qyd
