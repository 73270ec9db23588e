// igesxlate in a tree of its own. It converts between the files DRAWING and PROGRAM of a part.
#pragma once
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <cstdio>

#include "tests/iges/sample_files.h"
#include "tests/support/build_tree.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {

inline std::string output_of(const std::string& command, int& exit_status) {
  FILE* process = popen(command.c_str(), "r");
  std::string printed;
  for (int c = std::fgetc(process); c != EOF; c = std::fgetc(process))
    printed += static_cast<char>(c);
  const int status = pclose(process);
  exit_status = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  return printed;
}

inline std::string seen_independently(const std::string& path) {
  int status = 0;
  const std::string seen = output_of(built_program("independent_iges_reader") + " " + path, status);
  EXPECT_EQ(status, 0);
  return seen;
}

inline std::vector<std::string> lines_with(const std::string& text, const std::string& part) {
  std::vector<std::string> found;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);)
    if (line.find(part) != std::string::npos) found.push_back(line);
  return found;
}

class Translator : public ::testing::Test {
 protected:
  static constexpr char kOptionFile[] = "/u/tmp/IGESinfile";
  static constexpr char kDrawing[] = "/u/qt7/part/PART/cad/DRAWING";
  static constexpr char kModel[] = "/u/qt7/part/PART/cad/PROGRAM";
  static constexpr char kScan[] = "/u/qt7/part/PART/contour/PROGRAM";

  Translator() {
    copy_vocabulary(tree);
    copy_settings(tree);
    for (const char* file : {kDrawing, kScan})
      std::filesystem::create_directories(tree(file).parent_path());
  }

  // The reply. The exit status must agree with it.
  std::string run(const std::string& option_file) {
    tree.write(kOptionFile, option_file);
    int status = 0;
    const std::string reply = output_of(built_program("igesxlate") + " " + kOptionFile, status);
    EXPECT_EQ(status, ("\n" + reply).find("\n-1\n") == std::string::npos ? 0 : 255) << reply;
    return reply;
  }
  std::string convert(const std::string& conversion, const std::string& more = "") {
    return run("OPTION " + conversion + "\nPARTNAME PART\nSCANNAME PROGRAM\nIGESNAME DRAWING\n" +
               more);
  }
  void draw(const std::vector<Sample>& entities) { tree.write(kDrawing, iges_file(entities)); }

  PrivateTree tree;
};

}  // namespace qt7::test
