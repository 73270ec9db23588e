// Converts between a part's scan programs and contour files, DMIS and plain lists of points.
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>

#include "contourexec/utils/conversions.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::contourconv {
namespace {

struct Direction {
  std::string_view option;  // its first characters count
  int words;                // of the command line
  const char *input_form, *output_form;
  bool (*convert)(Job&);
};
constexpr Direction kDirections[] = {{"-vq", 5, "DALVO ", "QT7 ", to_scan_program},
                                     {"-import", 6, "DALVO ", "QT7 ", to_scan_program},
                                     {"-qv", 5, "QT7 ", "DALVO ", to_contour_file},
                                     {"-qd", 5, "QT7 ", "DMIS ", to_dmis},
                                     {"-xyzijk", 5, "QT7 ", "", to_positions_and_directions},
                                     {"-xyz", 5, "QT7 ", "", to_positions}};

void print_usage(const char* program) {
  std::printf(
      "usage:  %s  -option  part  infile  outfile  [movefile]\n"
      "\n"
      "    option:    vq         DALVO to QT7\n"
      "               qv         QT7 to DALVO\n"
      "               qd         QT7 to DMIS\n"
      "               xyz        QT7 to X Y Z\n"
      "               xyzijk     QT7 to X Y Z I J K\n"
      "               import     DALVO to QT7, with movefile\n"
      "\n"
      "    part:      QT7 part directory\n"
      "    infile:    input ASCII file\n"
      "    outfile:   output ASCII file\n"
      "\n",
      program);
}

void print_name(const std::string& what, const std::string& name) {
  std::printf("%-26s = \"%s\"\n", what.c_str(), name.c_str());
}

bool are_one_file(const std::string& a, const std::string& b) {
  std::error_code missing;
  return a == b || std::filesystem::equivalent(real_path(a), real_path(b), missing);
}

// A part outside the tree is given by its path, and has all its files in that one directory.
std::string scan_directory(const std::string& part) {
  return part.find('/') != part.npos ? part : "/u/qt7/part/" + part + "/contour";
}

bool run(const Direction& direction, const std::string& part, Job& job) {
  if (chdir(real_path(scan_directory(part)).c_str()) != 0)
    return job.fail("part directory " + part + " invalid");
  if (are_one_file(job.input, job.output)) return job.fail("must be different file names");
  print_name("QT7 PART DIRECTORY", part);
  if (access(real_path(job.input).c_str(), R_OK) != 0)
    return job.fail("could not read " + job.input);
  SafeFile output;
  if (output.open(job.output)) return job.fail("could not create " + job.output);
  print_name(std::string(direction.input_form) + "ASCII INPUT FILE", job.input);
  print_name(std::string(direction.output_form) + "ASCII OUTPUT FILE", job.output);
  std::fflush(stdout);

  if (!direction.convert(job)) return false;
  if (output.write(job.text) || output.commit()) return job.fail("could not write " + job.output);
  std::printf("TOTAL RECORDS READ IN      = %1d\n", job.records_read);
  std::printf("NUMBER OF MEASURES         = %1d\n", job.points);
  std::printf("TOTAL RECORDS WRITTEN OUT  = %1d\n", job.lines_written);
  return true;
}

}  // namespace

void Job::write(const char* format, ...) {
  va_list values;
  va_start(values, format);
  text += format_text_list(format, values);
  va_end(values);
  text += '\n';
  ++lines_written;
}

bool Job::fail(const std::string& why) const {
  std::printf("ERROR: %s:  %s\n", program.c_str(), why.c_str());
  return false;
}

std::string date_and_time() {
  const std::time_t now = std::time(nullptr);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%d-%b-%y/%H:%M:%S", std::localtime(&now))};
}

void normalise(double& i, double& j, double& k) {
  const double length = std::hypot(i, j, k);
  if (length == 0) return;
  i /= length;
  j /= length;
  k /= length;
}

}  // namespace qt7::contourconv

int main(int argc, char** argv) {
  using namespace qt7::contourconv;
  const auto* direction = std::ranges::find_if(kDirections, [&](const Direction& row) {
    return argc == row.words && std::string_view(argv[1]).starts_with(row.option);
  });
  if (direction == std::end(kDirections)) {
    print_usage(argv[0]);
    return EXIT_FAILURE;
  }
  Job job{argv[0], argv[3], argv[4]};
  return run(*direction, argv[2], job) ? EXIT_SUCCESS : EXIT_FAILURE;
}
