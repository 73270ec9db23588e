#include "qyd/startup/own_parameters.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/controller_parameters.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::qyd {
namespace {

constexpr int kTableGroups = 16;

struct Register {
  const char* name;
  const char* letters = "";
  std::array<int32_t, 5> values = {};
  bool sent = true;
};

std::string field(char letter, int32_t value) {
  return value ? format_text("%c%X", letter, static_cast<uint32_t>(value)) : std::string(1, letter);
}

int32_t when_set(int item, int32_t value) { return IntConf(item) == 1 ? value : 0; }

int32_t truncated(int item) { return static_cast<int32_t>(std::clamp(RealConf(item), -2e9, 2e9)); }

}  // namespace

std::optional<ServoParameters> read_servo_parameters() {
  std::string bytes;
  // Only the table may be missing: zeros must never go out as gains and limits.
  if (read_file(kParameterWords, bytes) || bytes.size() < kFirstTableWord * sizeof(int32_t)) {
    std::fprintf(stderr, "ServoParam: can not open sysparam file!!!\n");
    return {};
  }
  ServoParameters words = {};
  std::memcpy(words.data(), bytes.data(),
              std::min(bytes.size() / sizeof words[0], words.size()) * sizeof words[0]);
  return words;
}

std::vector<std::string> parameter_lines(const ServoParameters& p) {
  using namespace setting;
  const auto axes = [&p](const char* name, int x, int step = 1) {
    return Register{name, "XYZW", {p[x], p[x + step], p[x + 2 * step], p[x + 3 * step]}};
  };
  const Register registers[] = {
      axes("1", 9),
      {"2", "Q", {p[20]}},
      axes("3", 4),
      {"4", "U", {p[8]}},
      {"5", "V", {p[19]}},
      {"6", "UL", {p[17], p[18]}},
      {"7", "U", {p[50]}},
      {"8", "U", {p[37]}},
      axes("9", 29, 2),
      axes("10", 30, 2),
      axes("11", 21),
      axes("12", 25),
      axes("13", 13),
      {"15", "QV", {p[40], p[46]}},
      {"16", "QV", {p[41], p[47]}},
      {"17", "QV", {p[39], p[45]}},
      {"18", "QVX", {p[42], p[48], truncated(kProfileDistance18)}},
      {"19", "QVX", {p[43], p[49], truncated(kProfileDistance19)}},
      {"25",
       "XYZWU",
       {p[55], p[56], p[57], when_set(kRotaryTable, p[58]), when_set(kMotorWrist, 9)}},
      {"1D",
       "XYZ",
       {when_set(kReverseJoystickX, 0xFF), when_set(kReverseJoystickY, 0xFF),
        when_set(kReverseJoystickZ, 0xFF)}},
      {"1A", "XYZW", {p[59], p[60], p[61], p[62]}, p[59] != 0},
      {"1B", "Q", {p[73]}},
      {.name = p[75] == 2 ? "30" : "32", .sent = p[75] != 0},
      {.name = p[76] == 2 ? "31" : "33", .sent = p[76] != 0},
      axes("29", 51),
      axes("C", 77),
      axes("D", 81),
      axes("E", 85),
      {p[95] == 1 ? "34" : "35"},
      {"52", "U", {0xFF}},
      axes("2A", 0),
  };
  std::vector<std::string> lines;
  for (const Register& row : registers) {
    if (!row.sent) continue;
    lines.push_back(std::string("NF8S") + row.name);
    for (int n = 0; row.letters[n]; ++n) lines.back() += field(row.letters[n], row.values[n]);
  }
  for (int group = 0; group < kTableGroups; ++group) {
    std::string fields;
    for (int axis = 0; axis < 4; ++axis)
      if (const int32_t value = p[kFirstTableWord + 4 * group + axis])
        fields += field("XYZW"[axis], value);
    if (!fields.empty()) lines.push_back(format_text("NFFS6%X", group) + fields);
  }
  return lines;
}

}  // namespace qt7::qyd
