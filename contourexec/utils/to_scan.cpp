// A contour file of the older language, one record a line, becomes the text of a scan program.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <span>

#include "contourexec/utils/conversions.h"
#include "contourexec/utils/scan_reader.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"

namespace qt7::contourconv {
namespace {

constexpr std::size_t kLongestRecord = 119;  // behind its letter
constexpr double kLargestNumber = 1e15;  // written out, a larger one is too long for an argument
constexpr int kUnknown = -1;

using Words = std::span<const std::string_view>;

// A value is known by its first two letters.
struct Value {
  std::string_view letters;
  const char* word;
};
constexpr Value kUnits[] = {{"MM", "METRIC"}, {"IN", "ENGLISH"}};
constexpr Value kTypes[] = {  // by ScanType
    {"PR", "PROFILE"},
    {"SU", "SURFACE"},
    {"CU", "CURVE"},
    {"CY", "CYLINDRIC"}};
constexpr Value kClosures[] = {{"CL", "CLOSED"}, {"OP", "OPEN"}};

// The first words must be numbers; values beyond the `least` may be missing.
bool read_numbers(Words words, std::span<double> values, std::size_t least) {
  if (words.size() < least) return false;
  for (std::size_t i = 0; i < std::min(words.size(), values.size()); ++i) {
    const std::optional<double> number = parse_number(words[i]);
    if (!number || std::abs(*number) > kLargestNumber) return false;
    values[i] = *number;
  }
  return true;
}

class ScanWriter {
 public:
  explicit ScanWriter(Job& job) : job_(job) {}

  // False: the record is invalid, and nothing was written for it.
  bool take(char letter, Words words) {
    const bool before_points = job_.points == 0;
    switch (letter) {
      case '!':
      case 'n':
      case 'y':
        return true;
      case 'u':
        return !before_points || set_up(words, kUnits, units_);
      case 't':
        return !before_points || set_up(words, kTypes, type_);
      case 'o':
        return !before_points || set_up(words, kClosures, closure_);
      case 'r':
        return !before_points || reference(words);
      case 'l':
        return tolerances(words);
      case 'a':
      case 'c':
        return point(letter, words);
      case 'd':
        if (!before_points) job_.write("! %03d: INSERT MOVES HERE", ++moves_);
        [[fallthrough]];
      case 'i':
        if (!before_points) job_.write("SCAN/INT;");
        return true;
    }
    return false;
  }

 private:
  bool set_up(Words words, std::span<const Value> values, int& setting) {
    const std::string letters = words.empty() ? "" : upper(words[0].substr(0, 2));
    const auto found = std::ranges::find(values, letters, &Value::letters);
    if (found == values.end()) return false;
    setting = static_cast<int>(found - values.begin());
    if (is_set_up_ || units_ == kUnknown || type_ == kUnknown || closure_ == kUnknown) return true;

    constexpr double kUsualTolerance[] = {0.1, 0.005};
    job_.write("SCAN/SET; %s,%s,%s", kUnits[units_].word, kTypes[type_].word,
               kClosures[closure_].word);
    job_.write("! %s", date_and_time().c_str());
    job_.write("SCAN/TOL; %f,%f", kUsualTolerance[units_], -kUsualTolerance[units_]);
    return is_set_up_ = true;
  }

  bool tolerances(Words words) {
    double limits[2];
    if (!read_numbers(words, limits, 2)) return false;
    job_.write("SCAN/TOL; %f,%f", limits[0], limits[1]);
    return true;
  }

  bool reference(Words words) {
    if (type_ == kCurveScan) return true;
    if (type_ == kUnknown || words.empty()) return false;
    std::array<double, 7> values = {};
    auto& [x, y, z, i, j, k, radius] = values;
    const std::size_t needed = type_ == kSurfaceScan ? 4 : type_ == kProfileScan ? 6 : 7;
    // A scan needn't name its reference, and then its contour file doesn't.
    const bool nameless = words.size() == needed && parse_number(words[0]);
    if (!read_numbers(words.subspan(nameless ? 0 : 1), values, needed)) return false;
    if (type_ == kSurfaceScan) {
      job_.write("SCAN/REF; %10s,GRID,%f,%f", " ", i, j);
      return true;
    }
    normalise(i, j, k);
    const bool plane = type_ == kProfileScan;
    job_.write("SCAN/REF; %10s,%s,%f,%f,%f,%f,%f,%f%s",
               nameless ? "" : std::string(words[0]).c_str(), plane ? "PLANE" : "CYLINDER", x, y, z,
               i, j, k, plane ? "" : format_text(",%f", radius).c_str());
    return true;
  }

  bool point(char mode, Words words) {
    std::array<double, 7> values;
    if (!read_numbers(words, values, values.size())) return false;
    auto& [x, y, z, i, j, k, radius] = values;
    if (radius != radius_) job_.write("SCAN/DIA; %f, NO", 2 * radius);
    if (mode != mode_)
      job_.write("SETU/MEA; %s", mode == 'a' ? "MANUAL, AUTO_OFF" : "DCC, AUTO_ON");
    radius_ = radius;
    mode_ = mode;
    normalise(i, j, k);
    job_.write("MEAS/; %f,%f,%f,%f,%f,%f", x, y, z, -i, -j, -k);
    ++job_.points;
    return true;
  }

  Job& job_;
  int units_ = kUnknown, type_ = kUnknown, closure_ = kUnknown;
  bool is_set_up_ = false;
  double radius_ = std::nan("");  // of the last point; the first one differs from it
  char mode_ = '\0';              // the letter of the last point
  int moves_ = 0;
};

std::string scan_name(std::string_view path) {
  const std::string_view file = path.substr(path.rfind('/') + 1);
  return upper(file.substr(0, file.find('.')));
}

}  // namespace

bool to_scan_program(Job& job) {
  std::string records;
  if (read_file(job.input, records)) return job.fail("could not read " + job.input);
  job.write("%s = SCAN/STA;", scan_name(job.output).c_str());
  ScanWriter writer(job);
  for (const std::string_view line : split_lines(records)) {
    if (StripLeading(line).empty()) continue;
    ++job.records_read;
    const char letter = static_cast<char>(TKtolower(static_cast<unsigned char>(line[0])));
    if (letter == '.') break;
    const std::string_view values = line.substr(1);
    if (values.size() > kLongestRecord || !writer.take(letter, split_words(values)))
      std::printf("ERROR: invalid '%c'\n", letter);
  }
  job.write("SCAN/END;");
  return true;
}

}  // namespace qt7::contourconv
