// Runs the translators as programs, on the files of part P in a tree of their own.
#pragma once
#include <gmock/gmock.h>

#include <cstdio>

#include "tests/support/build_tree.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {

inline const std::string kCad = "/u/qt7/part/P/cad/", kContour = "/u/qt7/part/P/contour/",
                         kPlot = "/u/qt7/part/P/plot/", kInfo = "/u/qt7/part/P/info/";
inline const std::string kSamples = "/usr/share/openscad/testdata/dxf/";

// "0 LINE|10 1.5" as the lines of a DXF file.
inline std::string groups(const std::string& list) {
  std::string text;
  std::istringstream items(list);
  for (std::string item; std::getline(items, item, '|');)
    text += item.replace(item.find(' '), 1, "\n") + "\n";
  return text;
}

inline std::string drawing_of(const std::string& entities,
                              const std::string& sections_before = "") {
  return groups(sections_before + "0 SECTION|2 ENTITIES|" + entities + "|0 ENDSEC|0 EOF");
}

class TranslatorRun : public testing::Test {
 protected:
  TranslatorRun() {
    copy_vocabulary(tree);
    copy_settings(tree);
    for (const std::string& folder : {kCad, kContour, kPlot, kInfo})
      std::filesystem::create_directories(tree(folder));
  }

  std::string output_of(const std::string& command) {
    std::string output;
    FILE* pipe = popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    exit_code = WEXITSTATUS(pclose(pipe));
    return output;
  }
  std::string reply_of(const std::string& tool, const std::string& option_file) {
    tree.write("/u/tmp/options", option_file);
    return output_of(built_program(tool) + " /u/tmp/options");
  }
  // The drawing is A.DXF or A.VDA, and the other file is called S.
  std::string dxf(const std::string& option, const std::string& more = "") {
    return reply_of("dxfxlate", "OPTION " + option + "\nDXFNAME a.dxf\n" + kUsual + more);
  }
  std::string vda(const std::string& option, const std::string& more = "") {
    return reply_of("vdaxlate", "OPTION " + option + "\nVDANAME a.vda\n" + kUsual + more);
  }
  std::string seen_by_another_reader(const std::string& files) {
    const std::string listing =
        output_of("/usr/bin/python3 " + source_path("tests/translate/list_dxf.py") + " " + files);
    EXPECT_EQ(exit_code, 0);
    return listing;
  }
  // What stands between the head and the end of scan S.
  std::string scan_body() const {
    const std::string scan = tree.read(kContour + "S");
    const std::size_t begin = scan.find('\n', scan.find("SETUP/MEASUREMENT")) + 1;
    return scan.substr(begin, scan.rfind(" SCAN/END;\n") - begin);
  }

  static constexpr const char* kUsual = "PARTNAME P\nSCANNAME s\nREFFEAT pl1\nPLOTWH 200 100\n";
  PrivateTree tree;
  int exit_code = 0;
};

}  // namespace qt7::test
