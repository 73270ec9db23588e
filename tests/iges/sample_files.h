// IGES files for tests and measurements: a real one, and small ones put together without our
// writer.
#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "qt7/foundation/text/format_text.h"

namespace qt7::test {

inline constexpr char kBearing[] = "/usr/share/opencascade/data/iges/bearing.iges";
inline constexpr char kPlainGlobal[] =
    ",,1HP,1HF,1HS,1HV,32,38,6,308,4,1HR,1.,2,2HMM,2,0.5,13H991231.235959,0.01,10.,,,9,0;";

// The nth entity has the directory entry 2n - 1. Fields that are empty stay blank.
struct Sample {
  std::string parameters;  // beginning with the type
  std::string form{}, matrix{}, status{}, level{}, font{}, weight{}, color{}, structure{}, label{};
};

inline std::string iges_file(const std::vector<Sample>& entities,
                             const std::string& global = kPlainGlobal) {
  std::string g, d, p;
  int gs = 0, ds = 0, ps = 0;
  for (std::size_t at = 0; at < global.size(); at += 72)
    g += format_text("%-72.72sG%7d\n", &global[at], ++gs);
  for (const Sample& e : entities) {
    const int type = leading_integer(e.parameters), first = ps + 1, de = ds + 1;
    for (std::size_t at = 0; at < e.parameters.size(); at += 64)
      p += format_text("%-64.64s%8dP%7d\n", &e.parameters[at], de, ++ps);
    d += format_text("%8d%8d%8s%8s%8s%8s%8s%8s%8sD%7d\n", type, first, e.structure.c_str(),
                     e.font.c_str(), e.level.c_str(), "", e.matrix.c_str(), "", e.status.c_str(),
                     de);
    d += format_text("%8d%8s%8s%8d%8s%16s%-8s%8sD%7d\n", type, e.weight.c_str(), e.color.c_str(),
                     ps + 1 - first, e.form.c_str(), "", e.label.c_str(), "", ds += 2);
  }
  return format_text("%72sS      1\n", "") + g + d + p +
         format_text("S      1G%7dD%7dP%7d%40sT      1\n", gs, ds, ps, "");
}

// The parameter lists of a file, each joined from its records.
inline std::vector<std::string> parameter_lists(const std::string& file) {
  std::vector<std::string> lists;
  std::string owner;
  for (std::size_t at = 0; at < file.size(); at += 81) {
    if (file[at + 72] != 'P') continue;
    if (file.substr(at + 64, 8) != owner) lists.emplace_back();
    owner = file.substr(at + 64, 8);
    lists.back() += file.substr(at, file.find_last_not_of(' ', at + 63) + 1 - at);
  }
  return lists;
}

}  // namespace qt7::test
