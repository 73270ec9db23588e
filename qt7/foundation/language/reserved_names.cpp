#include "qt7/foundation/language/reserved_names.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/fonts_locale.h"

namespace qt7 {
namespace {

ReservedNames names;

}  // namespace

const ReservedNames& reserved_names() { return names; }

int InitRsvData() {
  std::string bytes;
  const std::string path = GetLangDb("_rsv.data");
  if (const int bad = read_file(path, bytes)) return bad;
  constexpr std::size_t kExtensionsStart = kReservedGroups * kGroupNameSize;
  if (bytes.size() < kExtensionsStart + kReservedExtensions * kExtensionNameSize) return kErrRead;

  names = {};
  int16_t start = 0;
  for (int16_t id = 0; id < kReservedGroups; ++id) {
    FixedText<kGroupNameSize> name;
    bytes.copy(name.data(), kGroupNameSize, id * kGroupNameSize);
    names.groups.push_back({name.view(), id, start, kGroupSizes[id]});
    start = static_cast<int16_t>(start + kGroupSizes[id]);
  }
  std::stable_sort(
      names.groups.begin(), names.groups.end(),
      [](const RsvName& a, const RsvName& b) { return a.name.view() < b.name.view(); });
  for (int i = 0; i < kReservedExtensions; ++i)
    bytes.copy(names.extensions[i].data(), kExtensionNameSize,
               kExtensionsStart + i * kExtensionNameSize);
  return kOk;
}

void FreeRsvData() { names = {}; }

}  // namespace qt7
