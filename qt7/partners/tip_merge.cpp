#include "qt7/partners/tip_merge.h"

#include <algorithm>
#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/geometry/tips/tip_file.h"

namespace qt7 {
namespace {

bool is_same(TipRecord a, TipRecord b) {
  a.rbyteoffset = b.rbyteoffset = 0;
  qualified_since_merge(a) = qualified_since_merge(b) = 0;
  return std::memcmp(&a, &b, sizeof a) == 0;
}

bool is_qualified_anew(TipRecord tip) { return qualified_since_merge(tip) == tip.rdated; }

std::string name_of(const TipRecord& tip, int station) {
  constexpr int kOfStation = 1653;
  return tip.rname.str() + ' ' + GetTextPtr(kText20, kOfStation) + ' ' + std::to_string(station);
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

void TipMerge::add(std::string_view tip_file, int station) {
  for (std::size_t at = sizeof(FileHead); at < tip_file.size(); at += sizeof(TipRecord)) {
    Tip tip{{}, station};
    std::memcpy(static_cast<void*>(&tip.record), tip_file.data() + at, sizeof tip.record);
    take(tip);
  }
}

void TipMerge::take(const Tip& tip) {
  const TipRecord& record = tip.record;
  const auto known = std::ranges::find_if(
      tips_, [&](const Tip& other) { return other.record.rname.view() == record.rname.view(); });
  if (known == tips_.end()) return tips_.push_back(tip);
  if (is_same(known->record, record)) return;
  const bool elsewhere = known->station != tip.station;
  if (elsewhere && is_qualified_anew(known->record) && is_qualified_anew(record))
    rivals_ = name_of(known->record, known->station) + ", " + name_of(record, tip.station);
  const bool has_replaced = known->has_replaced || elsewhere;
  if (static_cast<uint32_t>(record.rdated) > static_cast<uint32_t>(known->record.rdated))
    *known = tip;
  known->has_replaced = has_replaced;
}

std::string TipMerge::records() const {
  std::string bytes;
  for (const Tip& tip : tips_) {
    TipRecord record = tip.record;
    record.rbyteoffset = static_cast<int32_t>(sizeof(FileHead) + bytes.size());
    qualified_since_merge(record) = 0;
    bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
  }
  return bytes;
}

std::vector<std::string> TipMerge::newer() const {
  std::vector<std::string> names;
  for (const Tip& tip : tips_)
    if (tip.has_replaced) names.push_back(name_of(tip.record, tip.station));
  return names;
}

}  // namespace qt7
