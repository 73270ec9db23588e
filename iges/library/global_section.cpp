#include "iges/library/global_section.h"

#include <ctime>

namespace qt7::iges {

Delimiters IgesGlobal::delimiters() const {
  Delimiters chosen;
  if (glbl01.given() && !glbl01.value.empty()) chosen.delim = glbl01.value[0];
  if (glbl02.given() && !glbl02.value.empty()) chosen.termin = glbl02.value[0];
  return chosen;
}

int IgesGlobal::parameters_of_version() const {
  const int32_t version = glbl23.value;
  return version > 10 ? 26 : version > 7 ? 25 : version > 3 ? 24 : 22;
}

IgesGlobal initglobal(const std::string& file_name) {
  using namespace std::string_literals;
  IgesGlobal g;
  g.glbl01 = ","s;
  g.glbl02 = ";"s;
  g.glbl03 = g.glbl12 = file_name.substr(0, file_name.find('.'));
  g.glbl04 = file_name;
  g.glbl05 = "<PREPROCESSOR NAME>"s;
  g.glbl06 = "<PREPROCESSOR VERSION>"s;
  g.glbl07 = 32;
  g.glbl08 = g.glbl10 = 38;
  g.glbl09 = 6;
  g.glbl11 = 15;
  g.glbl13 = 1.0;
  g.glbl14 = 1;
  g.glbl15 = "IN"s;
  g.glbl16 = 8;
  g.glbl17 = 0.01333;
  g.glbl18 = g.glbl25 = igesdate();
  g.glbl19 = 0.0001;
  g.glbl21 = "<AUTHOR>"s;
  g.glbl22 = "<ORGANIZATION>"s;
  g.glbl23 = 10;
  g.glbl24 = 0;
  g.glbl26 = "<NONE>"s;
  return g;
}

std::string igesdate() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%y%m%d.%H%M%S", &local)};
}

Units GetUnits(const IgesGlobal& global) {
  constexpr std::pair<std::string_view, Units> kUnits[] = {
      {"IN", {"ENGLISH", 1}},    {"INCH", {"ENGLISH", 1}},    {"MM", {"METRIC", 1}},
      {"FT", {"ENGLISH", 12}},   {"M", {"METRIC", 1000}},     {"KM", {"METRIC", 1e6}},
      {"CM", {"METRIC", 10}},    {"MIL", {"ENGLISH", 0.001}}, {"UM", {"METRIC", 0.001}},
      {"UIN", {"ENGLISH", 1e-6}}};
  for (const auto& [name, units] : kUnits)
    if (global.glbl15.value == name) return units;
  return {"", 1};
}

}  // namespace qt7::iges
