#include "iges/options.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <sstream>

#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/reply.h"

namespace qt7::iges {
namespace {

constexpr std::size_t kLongestLine = 149, kLongestWord = 39, kLongestFeatureName = 31;
constexpr const char* kRequired[] = {"OPTION", "PARTNAME", "SCANNAME", "IGESNAME"};
constexpr const char* kConversions[] = {"LLFTOIGES",    "IGESTOLLF",  "SCANTOPOINT",
                                        "POINTSTOSCAN", "SCANTOLINE", "CURVESTOSCAN"};

using Words = std::array<std::string, 4>;  // the keyword and what follows it

bool choose(const std::string& word, std::span<const char* const> choices, int& index) {
  const auto found = std::ranges::find(choices, word);
  if (found == choices.end()) return false;
  index = static_cast<int>(found - choices.begin());
  return true;
}

bool take(const Words& words, std::initializer_list<double*> numbers) {
  const std::string* word = &words[1];
  for (double* number : numbers)
    if (!std::isfinite(*number = leading_number(*word++))) return false;
  return true;
}

bool take(const Words& words, Vec3& v) { return take(words, {&v[0], &v[1], &v[2]}); }

bool SetScanFileData(const Words& words, Options& options) {
  const std::string& keyword = words[0];
  ScanSettings& scan = options.scan;
  if (keyword == "UNITS") return choose(words[1], SUnits, scan.ScanUnits);
  if (keyword == "DUNITS" || keyword == "DECRES") return true;  // meant for the other translators
  if (keyword == "OPENCLOSED") return choose(words[1], SOpenClosed, scan.OpenClosed);
  if (keyword == "MANUALDCC") return choose(words[1], SSetupMeas1, scan.SetupMeas);
  if (keyword == "REFFEAT") return (scan.RefFeat = words[1]).size() <= kLongestFeatureName;
  if (keyword == "REFXYZ") return take(words, scan.RefFeatXYZ);
  if (keyword == "REFIJK") return take(words, scan.RefFeatIJK);
  if (keyword == "TOLERANCE") return take(words, {&scan.UpTol, &scan.LowTol});
  if (keyword == "SCANDIAMETER") return take(words, {&scan.ScanDiameter});
  if (keyword == "MINDISTANCE") return take(words, {&options.MinDist});
  if (keyword == "EDGE") return take(words, {&options.EdgeOffset});
  if (keyword == "INTERRUPT") return choose(words[1], SNoYes, options.DoInterrupt);
  if (keyword == "MAXANGLINE") return take(words, {&options.MaxAngleLine});
  if (keyword != "DIRPT" || !take(words, options.DirPt)) return false;
  if (const double size = length(options.DirPt); size > 0) options.DirPt = 1 / size * options.DirPt;
  return true;
}

bool split(const std::string& line, Words& words) {
  std::istringstream stream(line);
  for (std::string& word : words)
    if ((stream >> word) && word.size() > kLongestWord) return false;
  return line.size() <= kLongestLine && !words[1].empty();
}

}  // namespace

int read_options(const std::string& path, Options& options) {
  options = Options();
  options.path = path;
  options.scan.RefFeat = "?";
  std::string bytes;
  if (read_file(path, bytes) != 0)
    return failure("Unable to open drop file: " + path + system_reason());

  std::string conversion;
  std::string* const required[] = {&conversion, &options.part, &options.program,
                                   &options.iges_name};
  unsigned found = 0;
  const auto CheckName = [&](const Words& words) {
    int index = 0;
    if (!choose(words[0], kRequired, index) || (found & 1u << index))
      return SetScanFileData(words, options);
    *required[index] = words[1];
    found |= 1u << index;
    return true;
  };

  std::istringstream lines(bytes);
  std::string line, directory;
  for (int number = 1; std::getline(lines, line); ++number)
    if (Words words; !take_directory(line, directory) && (!split(line, words) || !CheckName(words)))
      return failure(format_text("(%d) Bad drop file: %s - %.149s%s", number, path.c_str(),
                                 line.c_str(), lines.eof() ? "" : "\n"));
  if (found != (1u << std::size(kRequired)) - 1)
    return failure(format_text("Bad drop file: %s u=%x", path.c_str(), found));

  int index = 0;
  if (!choose(conversion, kConversions, index)) return failure("Bad Option: " + conversion);
  options.conversion = static_cast<Conversion>(index);
  return locate_part(options.part, directory);
}

}  // namespace qt7::iges
