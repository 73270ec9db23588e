#include "qyd/station/port_table.h"

#include <algorithm>
#include <cstring>

#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7::qyd {
namespace {

constexpr const char *kRoles = "/u/qt7/database/uart.txt",
                     *kTable = "/u/qt7/sys_data/files/uart.bin";
constexpr int32_t kBaudBits = 0x100f, kSizeBits = 0x30, kSizeStep = 0x10;
constexpr int32_t kSlowest = 8, kFastestOffered = 13, kUsualLine = 0x8bd;
constexpr const char* kBaudNames[] = {"B600  ", "B1200 ", "B1800 ", "B2400 ",
                                      "B4800 ", "B9600 ", "B19200", "B38400"};

bool is_one_of(std::string_view word, std::initializer_list<std::string_view> words) {
  return std::ranges::find(words, word) != words.end();
}

void need_device(PortEntry& entry, std::initializer_list<std::string_view> beginnings,
                 std::string_view otherwise = "/dev/null") {
  const auto begins = [&](std::string_view text) { return entry.device.view().starts_with(text); };
  if (!entry.device.empty() && std::ranges::none_of(beginnings, begins)) entry.device = otherwise;
}

PortEntry FixPortConfig(PortEntry entry) {
  char& type = entry.connection;
  const bool servo = entry.name == "SERVO";
  if (entry.device.empty()) return entry;
  if ((servo && entry.driver == "T&K") || is_one_of(entry.name, {"OIT", "PCHANGER", "STERMINAL"})) {
    type = 'S';
    need_device(entry, {"/dev/"});
  } else if (servo && entry.driver == "VAREL") {
    if (type == 'I' || type == 'P') type = 'N';
    if (type == 'S') need_device(entry, {"/dev/", "com", "COM"});
  } else if (servo && entry.driver == "MORLIX") {
    type = 'I';
    need_device(entry, {"/dev/imbed"}, "/dev/imbed");
  } else if (is_one_of(entry.name, {"PRINTER", "PLOTTER", "PENPLOTTER"})) {
    if (type == 'I' || type == 'N') type = 'P';
    need_device(entry, {"/dev/", "/temp/"});
  }
  return entry;
}

bool same(const PortEntry& a, const PortEntry& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

PortEntry as_saved(PortEntry entry) {
  if (entry.device.empty()) return {.name = entry.name, .device = {}, .driver = {}, .text = {}};
  if (entry.connection == '\0') entry.connection = 'S';
  entry.line = entry.connection == 'S' ? line_or_usual(entry.line) : 0;
  return entry;
}

}  // namespace

std::string PortTable::ReadUartFile() {
  std::string roles, bytes;
  if (read_file(kRoles, roles)) return kRoles;
  const bool is_new = !file_exists(kTable);
  if (read_file(kTable, bytes) && !is_new) return kTable;
  const auto entries = whole_records<PortEntry>(bytes);
  is_cut_ = !is_new && entries.size() < stored_.size();
  std::copy_n(entries.begin(), std::min(entries.size(), stored_.size()), stored_.begin());
  for (const std::string_view line : split_lines(roles)) {
    const auto words = split_words(line);
    if (line.starts_with('#') || words.size() < 2 || rows.size() == stored_.size()) continue;
    PortRow& row = rows.emplace_back();
    if (words[1] != "-NONE-") row.device_list = words[1];
    const auto* stored =
        std::ranges::find_if(stored_, [&](const PortEntry& e) { return e.name == words[0]; });
    row.entry.name = words[0];
    if (stored != stored_.end()) row.entry = FixPortConfig(*stored);
  }
  read_ = rows;
  return {};
}

bool PortTable::is_changed() const {
  return !std::ranges::equal(
      rows, read_, [](const PortRow& a, const PortRow& b) { return same(a.entry, b.entry); });
}

int PortTable::first_misfit() {
  for (int n = 0; n < std::ssize(rows); ++n) {
    PortEntry& entry = rows[n].entry;
    if (entry.connection == '\0' && !entry.device.empty()) entry.connection = 'S';
    const PortEntry fixed = FixPortConfig(entry);
    entry.connection = fixed.connection;
    if (fixed.device != entry.device) return n;
  }
  return -1;
}

bool PortTable::SaveUart() const {
  std::array<PortEntry, kPortEntries> table = stored_;
  for (const PortRow& row : rows) {
    auto* place = std::ranges::find(table, row.entry.name, &PortEntry::name);
    if (place == table.end())
      place = std::ranges::find_if(table, [](const PortEntry& e) { return e.name.empty(); });
    if (place == table.end() && !row.entry.device.empty()) return false;
    if (place != table.end() && !same(*place, row.entry)) *place = as_saved(row.entry);
  }
  return PORTwritecodes(table) == 0;
}

int32_t line_or_usual(int32_t line) { return line ? line : kUsualLine; }

std::string baud_name(int32_t line) {
  const int index = (line & kBaudBits) - kSlowest;
  return index >= 0 && index < std::ssize(kBaudNames) ? kBaudNames[index] : "?";
}

std::string size_name(int32_t line) {
  return "CS" + std::to_string(5 + (line & kSizeBits) / kSizeStep);
}

int32_t with_next_baud(int32_t line) {
  const int32_t code = line & kBaudBits;
  return (line & ~kBaudBits) | (code >= kSlowest && code < kFastestOffered ? code + 1 : kSlowest);
}

int32_t with_next_size(int32_t line) {
  return (line & ~kSizeBits) | ((line + kSizeStep) & kSizeBits);
}

std::optional<std::vector<DeviceModel>> GetDeviceList(const std::string& list_name) {
  std::string text;
  if (read_file("/u/qt7/usr_data/printers/" + list_name, text) &&
      read_file("/u/qt7/def_data/printers/" + list_name, text))
    return {};
  std::vector<DeviceModel> models;
  for (const std::string_view line : split_lines(text)) {
    const std::size_t open = line.find('"'), close = line.find('"', open + 1);
    if (line.starts_with('!') || close == line.npos) continue;
    const auto words = split_words(line.substr(close + 1));
    if (!words.empty())
      models.push_back(
          {std::string(line.substr(open + 1, close - open - 1)), std::string(words[0])});
  }
  return models;
}

std::string GetBrand(std::string_view description) {
  return std::string(description.substr(0, description.find(' ', description.find(' ') + 1)));
}

}  // namespace qt7::qyd
