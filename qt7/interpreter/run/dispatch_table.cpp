#include "qt7/interpreter/run/dispatch_table.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"

namespace qt7 {
namespace {

std::vector<HandlerRow> FT;  // sorted by code

auto place_of(int32_t code) {
  return std::lower_bound(FT.begin(), FT.end(), code,
                          [](const HandlerRow& row, int32_t wanted) { return row.code < wanted; });
}

int N_NOOP(Co& co, int) {
  lprintf(0x4000, "Command is a NOOP: %d\n", co.comm_opt_num);
  return 0;
}

int N_SYNTAX(Co&, int) { return kErrSyntax; }

constexpr int32_t kIdleCodes[] = {
    4001,  6000,  9203,  9204,  9999,  13203, 13205, 13206, 20000, 20008, 36308, 41101, 41102,
    41103, 41104, 41105, 41106, 41107, 41109, 41110, 41111, 42801, 42802, 42807, 42808, 42809,
    50006, 50007, 50008, 50010, 50016, 50017, 50018, 50019, 50020, 50021, 80119, 80122, 80391};

}  // namespace

void add_handlers(std::span<const HandlerRow> rows) {
  for (const HandlerRow& row : rows) {
    const auto place = place_of(row.code);
    if (place != FT.end() && place->code == row.code)
      place->handler = row.handler;
    else
      FT.insert(place, row);
  }
}

void register_text_handlers() {
  std::vector<HandlerRow> rows;
  for (const int32_t code : kIdleCodes) rows.push_back({code, N_NOOP});
  rows.push_back({op::kKeptLine, N_SYNTAX});
  add_handlers(rows);
}

Handler FindFunc(const Co& co) {
  const auto place = place_of(co.comm_opt_num);
  return place != FT.end() && place->code == co.comm_opt_num ? place->handler : nullptr;
}

int FuncTabSize() { return static_cast<int>(FT.size()); }

}  // namespace qt7
