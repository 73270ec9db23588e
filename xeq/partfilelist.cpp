// Prints the files that part programs need. Lines that don't begin with "/" are messages.
#include <cstdio>
#include <span>

#include "xeq/part_file_list.h"
#include "xeq/tool_driver.h"

int main(int argc, char** argv) {
  using namespace qt7;
  if (argc < 2) {
    std::printf("Usage: partfilelist PART1 <PART2> ... <PARTn>\n");
    std::printf(" Where PARTi is the name of the LLF\n");
    return -1;
  }
  if (const int error = InitToolGen("PARTFILELIST")) {
    std::printf("Problem with Initialization: %d\n", error);
    return exit_status(error);
  }
  std::set<std::string> paths;
  for (const char* part : std::span(argv + 1, argv + argc))
    if (*part) list_part_files(part, paths);
  for (const std::string& path : paths) std::printf("%s\n", path.c_str());
  CloseToolGen();
  return std::fflush(stdout) || std::ferror(stdout);  // half a list must not pass for the whole
}
