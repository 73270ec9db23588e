#include "qt7/foundation/settings/access_table.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {
namespace {

constexpr unsigned char kShift[PasswordSlot::capacity()] = {83,  141, 29, 200, 117,
                                                            164, 58,  7,  231, 96};
constexpr std::string_view kUnknown = "?";  // an empty password would accept an empty entry

constexpr int32_t bit_of(AccessLevel level) { return 1 << level; }

constexpr int32_t kAccepted[kAccessLevels] = {
    bit_of(kOperatorLevel) | bit_of(kProgrammerLevel) | bit_of(kManagerLevel),
    bit_of(kProgrammerLevel) | bit_of(kManagerLevel), bit_of(kManagerLevel),
    bit_of(kManagerLevel) | bit_of(kServiceLevel)};

bool is_letter_or_digit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

bool is_password(std::string_view text) { return std::ranges::all_of(text, is_letter_or_digit); }

// name: "service" or "user".
PasswordSlot installed_password(std::string_view name) {
  std::string text;
  if (read_file(kInstalledPasswords, text) == 0)
    for (const std::string_view line : split_lines(text))
      if (const auto words = split_words(line);
          words.size() == 2 && words[0] == name && is_password(words[1]))
        return words[1];
  return kUnknown;
}

void guard(PWbin& table, int function, AccessLevel level, AskMode mode) {
  table.levels[function] = bit_of(level);
  table.ask_mode[function] = mode;
}

// A file in a folder that can't be searched isn't missing.
bool table_is_missing() {
  struct stat file;
  return lstat(real_path(kPasswordTable).c_str(), &file) != 0 && errno == ENOENT;
}

std::optional<AccessRights> rights;

}  // namespace

void PWencode(PasswordSlot& slot) {
  char* bytes = slot.data();
  for (std::size_t p = 0; p < slot.capacity(); ++p)
    bytes[p] = static_cast<char>((is_letter_or_digit(bytes[p]) ? bytes[p] : 0) + kShift[p]);
  bytes[slot.capacity()] = 0;
}

void PWdecode(PasswordSlot& slot) {
  char* bytes = slot.data();
  for (std::size_t p = 0; p < slot.capacity(); ++p) {
    const char plain = static_cast<char>(bytes[p] - kShift[p]);
    bytes[p] = is_letter_or_digit(plain) ? plain : 0;
  }
  bytes[slot.capacity()] = 0;
}

void PWforce(PWbin& table) {
  if (const PasswordSlot service = installed_password("service"); service != kUnknown)
    table.password[kServiceLevel] = service;
  guard(table, right::kPasswords, kManagerLevel, kAlwaysAsk);
  for (int function = right::kServoTest; function <= right::kServiceScript; ++function)
    guard(table, function, kServiceLevel, kAlwaysAsk);
}

TableState ReadPWfile(PWbin& table) {
  table = {};
  if (std::string bytes; read_file(kPasswordTable, bytes) == 0 && bytes.size() >= sizeof table) {
    std::memcpy(static_cast<void*>(&table), bytes.data(), sizeof table);
    std::ranges::for_each(table.password, PWdecode);
    PWforce(table);
    return TableState::kSound;
  }
  const bool missing = table_is_missing();
  std::printf("\nWARNING: BINARY PASSWORD FILE %s!\n\n", missing ? "NOT FOUND" : "DAMAGED");
  std::fflush(stdout);
  std::fill_n(table.password, kServiceLevel,
              missing ? installed_password("user") : PasswordSlot(kUnknown));
  table.password[kServiceLevel] = installed_password("service");
  if (missing) return TableState::kMissing;
  for (int function = 1; function < kGuardedFunctions; ++function)
    guard(table, function, kServiceLevel, kAskOnce);
  return TableState::kDamaged;
}

int WritePWfile(PWbin table) {
  PWforce(table);
  for (PasswordSlot& slot : table.password) {
    if (slot == kUnknown) slot = installed_password("user");
    if (slot == kUnknown) return kErrFileMissing;
    PWencode(slot);
  }
  const mode_t mask = umask(S_IRWXG | S_IRWXO);
  const int error = replace_file(kPasswordTable, {reinterpret_cast<char*>(&table), sizeof table});
  umask(mask);
  return error;
}

std::vector<std::string> ReadPWlang(int language) {
  constexpr int kLastLanguage = 6;
  constexpr std::size_t kPrefix = 3, kLongestLine = 69, kMostPrompts = 10;
  std::vector<std::string> prompts = {"Operator?", "Programmer?", "Manager?", "Service?",
                                      "The password file is damaged."};
  const int letter = 'e' + (language < 0 || language > kLastLanguage ? 0 : language);
  std::string text;
  if (read_file("/u/qt7/database/" + std::string(1, letter) + "pwprompt.txt", text)) return prompts;
  std::size_t slot = 0;
  for (std::string_view line : split_lines(text)) {
    if (line.starts_with('#') || slot == kMostPrompts) continue;
    line = line.substr(0, kLongestLine);
    prompts.resize(std::max(prompts.size(), slot + 1));
    prompts[slot++] = line.substr(std::min(kPrefix, line.size()));
  }
  return prompts;
}

std::optional<AccessLevel> AccessRights::level_to_ask_for(int function) const {
  if (function < 1 || function >= kGuardedFunctions || table_.ask_mode[function] == kNeverAsk)
    return {};
  for (const AccessLevel level : {kServiceLevel, kManagerLevel, kProgrammerLevel, kOperatorLevel})
    if (table_.levels[function] & bit_of(level)) return level;
  return {};
}

bool AccessRights::accept(int function, std::string_view typed) {
  const std::optional<AccessLevel> needed = level_to_ask_for(function);
  if (!needed) return true;
  typed = typed.substr(0, PasswordSlot::capacity());
  for (int level = 0; level < kAccessLevels && is_password(typed); ++level) {
    if (!(kAccepted[*needed] & 1 << level) || table_.password[level] != typed) continue;
    if (table_.ask_mode[function] == kAskOnce) table_.ask_mode[function] = kNeverAsk;
    return true;
  }
  return false;
}

AccessRights& access_rights() { return rights ? *rights : rights.emplace(); }

void password_init() { rights.reset(); }

}  // namespace qt7
