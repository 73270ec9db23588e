// Writes the list of backup media of a new installation. One that exists stays as it is.
#include <cstdio>

#include "qyd/files/media.h"

int main() {
  using namespace qt7::qyd;
  if (has_media_file() || write_media(shipped_media()) == 0) return 0;
  std::fprintf(stderr, "transmedia: %s can't be written\n", kMediaFile);
  return 1;
}
