#include "qt7/partners/tip_merge.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {
namespace {

void take_tips(std::string_view file, std::vector<TipRecord>& tips) {
  for (std::size_t at = sizeof(FileHead); at < file.size(); at += sizeof(TipRecord)) {
    TipRecord tip;
    std::memcpy(static_cast<void*>(&tip), file.data() + at, sizeof tip);
    const auto known = std::ranges::find_if(
        tips, [&](const TipRecord& other) { return other.rname.view() == tip.rname.view(); });
    if (known == tips.end())
      tips.push_back(tip);
    else if (static_cast<uint32_t>(tip.rdated) > static_cast<uint32_t>(known->rdated))
      *known = tip;
  }
}

}  // namespace

int check_record_file(std::string_view bytes, int kind) {
  const FileKindRow& row = *file_kind(kind);
  FileHead head;
  if (bytes.size() <= sizeof head) return kErrRead;
  std::memcpy(static_cast<void*>(&head), bytes.data(), sizeof head);
  if (head.version != row.version) return kErrFileVersion;
  return (bytes.size() - sizeof head) % row.record_size == 0 ? kOk : kErrRead;
}

void merge_tips(std::string& merged, std::string_view other) {
  std::vector<TipRecord> tips;
  take_tips(merged, tips);
  take_tips(other, tips);
  merged.resize(sizeof(FileHead));
  for (TipRecord& tip : tips) {
    tip.rbyteoffset = static_cast<int32_t>(merged.size());
    merged.append(reinterpret_cast<const char*>(&tip), sizeof tip);
  }
}

}  // namespace qt7
