// Plots on all kinds of printers, turned back into pictures.
#include <fcntl.h>
#include <sys/stat.h>
#include <termios.h>

#include <thread>

#include "sim/operator/virtual_display.h"
#include "tests/printing/driver_at_work.h"
#include "tests/printing/printed_pictures.h"
#include "tests/system/running_system.h"

namespace qt7 {
namespace {

using namespace std::string_literals;
using test::kTurned, test::kUpright, test::kWhitePaper, test::Picture;
using testing::HasSubstr;

constexpr char kWindow[] = "WINDOW(0,0.0,0.0,200.0,100.0)\n";
constexpr char kFrame[] = "M(0.0,0.0)\nL(200.0,0.0)\nL(200.0,100.0)\nL(0.0,100.0)\nL(0.0,0.0)\n";

class Plots : public test::DriverAtWork {
 protected:
  Picture picture() {
    const std::string file = tree(kPaper).string();
    const driver::Definition& definition = printer->definition;
    if (definition.kind == kDotMatrix) return test::dot_matrix_picture(printed());
    const std::string reader = definition.kind == kPenPlotter ? "hp2xx -q -t -m pbm -d 100 -f - "
                               : definition.colour            ? "pjtoppm 2>/dev/null "
                                                              : "thinkjettopbm ";
    return test::picture_from(reader + file).cropped();
  }

  sim::VirtualDisplay display;
};

TEST_F(Plots, TheDotMatrixReaderReadsWhatAnotherProgramWrites) {
  const std::string original = "pbmtext 'Frame F'";
  const Picture expected = test::picture_from(original).cropped();
  const Picture read =
      test::dot_matrix_picture(test::output_of(original + " | pbmtoepson -protocol=escp9"));
  EXPECT_GT(read.width, 30);
  EXPECT_EQ(read.width, expected.width);
  EXPECT_EQ(read.rgb, expected.rgb);
}

class SamePlot : public Plots, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Shipped, SamePlot,
                         testing::Values("Dot-matrix black", "Dot-matrix colour", "PCL black",
                                         "PCL colour", "HP-GL plotter", "HP-GL/2 plotter"));

TEST_P(SamePlot, AFramedFIsWholeInProportionAndNoMirrorImage) {
  const std::string in_millimetres =
      kWindow + "M(40.0,20.0)\nL(40.0,80.0)\nL(120.0,80.0)\nM(40.0,50.0)\nL(90.0,50.0)\n"s;
  const std::string in_pixels =
      "WINDOW(2,0.0,0.0,200.0,100.0)\nM(40.0,80.0)\nL(40.0,20.0)\nL(120.0,20.0)\nM(40.0,50.0)\nL("
      "90.0,50.0)\n";
  for (const std::string& letter : {in_millimetres, in_pixels})
    for (const int output_device : {2, kTurned}) {
      SCOPED_TRACE(letter.substr(0, 9) + " device " + std::to_string(output_device));
      start(GetParam());
      ASSERT_EQ(plot(letter + kFrame, output_device), 0);
      Picture paper = picture();
      const int kind = printer->definition.kind;
      const double across = paper.width / (kind == kDotMatrix ? 120.0 : 100.0);
      const double down = paper.height / (kind == kDotMatrix ? 72.0 : 100.0);
      EXPECT_NEAR(std::max(across, down) / std::min(across, down), 2, 0.04);
      EXPECT_NEAR(std::max(across, down), output_device == kTurned ? 10.7 : 7.7, 0.2)
          << "inches of A4";

      // In a plotter the paper lies on its side.
      const int turns =
          kind == kPenPlotter ? (output_device == kTurned ? 0 : 3) : output_device == kTurned;
      for (int n = 0; n < turns; ++n) paper = paper.turned_left();
      const std::pair<double, double> kInk[] = {{0, 0.5},   {1, 0.5},    {0.5, 0},  {0.5, 1},
                                                {0.5, 0.2}, {0.2, 0.65}, {0.4, 0.5}};
      for (const auto& [x, y] : kInk) EXPECT_EQ(paper.ink_near(x, y), 0) << x << " " << y;
      EXPECT_EQ(paper.ink_near(0.5, 0.8), kWhitePaper);
      EXPECT_EQ(paper.ink_near(0.8, 0.65), kWhitePaper);
    }
}

TEST_F(Plots, EachColourBecomesOneOfThePrinter) {
  constexpr int kBlack = 0, kColours = 9;
  const struct {
    const char* printer;
    int inks[kColours];
  } kCases[] = {
      {"PCL colour",
       {kBlack, kBlack, kBlack, 0xff0000, 0x00ff00, 0x0000ff, kBlack, kBlack, kBlack}},
      {"Dot-matrix colour",
       {kBlack, kBlack, kBlack, kBlack, 0x00ff00, 0x00ffff, kBlack, 0x8000ff, 0x8000ff}},
      {"PCL black", {}},
  };
  std::string commands = kWindow + std::string(kFrame);
  for (int colour = 1; colour <= kColours; ++colour)
    commands += "C(" + std::to_string(colour) + ")\nA(" + std::to_string(20 * colour) +
                ".0,50.0,5.0,0.0,360.0,1)\n";
  for (const auto& row : kCases) {
    start(row.printer);
    ASSERT_EQ(plot(commands), 0);
    const Picture paper = picture();
    for (int colour = 1; colour <= kColours; ++colour)
      EXPECT_EQ(paper.ink_near(colour / 10.0, 0.5), row.inks[colour - 1]) << row.printer << colour;
  }
}

TEST_F(Plots, PrintersHaveRulesOfTheirOwn) {
  tree.write("/temp/black.xbm",
             "#define b_width 8\n#define b_height 2\nstatic char b_bits[] = {\n0xff,0xff};\n");
  const struct {
    const char* commands;
    bool inks_the_middle;
  } kCases[] = {
      {"B(90.0,40.0,20.0,20.0,1)", false},
      {"PLOTSETUP(1,0,0)\nB(90.0,40.0,20.0,20.0,1)", true},
      {"PLOTSETUP(1,1,1)\nVIEWBOX(90.0,40.0,20.0,20.0,1)", false},
      {"PLOTSETUP(1,0,1)\nA(100.0,50.0,10.0,0.0,360.0,1)", false},
      {"PLOTSETUP(0,0,1)\nDRAWARC(100.0,45.0,10.0,0,180,1)", true},
      {"E(100.0,50.0,20.0,20.0,0.0,360.0,1)", false},
      {"MARKER(8,100.0,50.0,0,5.0,5.0)", false},
      {"MARKER(6,100.0,50.0,0,5.0,5.0)", true},
      {"S(95.0,49.0,\"MMMMM\\\")\r", true},
      {"BITMAP(99.5,49.9,1,2,\"/temp/black.xbm\")", true},
      {"M(-90000000000.0,50.0)\nL(90000000000.0,50.0)", true},
      {"WINDOW(2,0.0,0.0,5.0,5.0)\nM(0.0,197.0)\nL(600.0,197.0)", true},
      {"SCALERANGE(0.0,2.0,0.0,2.0)\nMARKER(6,1.0,1.0,0,5.0,5.0)", true},
      {"SETCLIP(0.0,0.0,50.0,100.0)\nM(0.0,50.0)\nL(200.0,50.0)", false},
  };
  for (const auto& row : kCases) {
    start("PCL black");
    ASSERT_EQ(plot(kWindow + std::string(kFrame) + row.commands), 0) << row.commands;
    EXPECT_EQ(picture().ink_near(0.5, 0.5) != kWhitePaper, row.inks_the_middle) << row.commands;
  }
}

TEST_F(Plots, WhiteBehindAPictureIsThePaper) {
  constexpr int kBlack = 0, kRed = 0xff0000;
  for (const char* bits : {"0x00", "0xff"})
    tree.write(
        "/temp/"s + bits,
        "#define b_width 8\n#define b_height 1\nstatic char b_bits[] = {\n"s + bits + "};\n");
  const struct {
    const char *colours, *bits;
    int ink;
  } kCases[] = {{"1,2", "0x00", kWhitePaper}, {"1,2", "0xff", kBlack},
                {"4,2", "0xff", kRed},        {"1,4", "0x00", kRed},
                {"2,1", "0x00", kWhitePaper}, {"2,1", "0xff", kBlack}};
  for (const auto& row : kCases) {
    start("PCL colour");
    ASSERT_EQ(plot(kWindow + std::string(kFrame) + "BITMAP(99.5,49.9," + row.colours + ",\"/temp/" +
                   row.bits + "\")"),
              0);
    EXPECT_EQ(picture().ink_near(0.5, 0.5), row.ink) << row.colours << " " << row.bits;
  }
}

TEST_F(Plots, APictureKeepsItsSizeAndProportionOnAnyPaper) {
  std::string square = "#define b_width 80\n#define b_height 80\nstatic char b_bits[] = {\n";
  for (int byte = 0; byte < 800; ++byte) square += "0xff,";
  tree.write("/temp/square.xbm", square + "};\n");
  for (const char* name : {"Dot-matrix black", "PCL black", "PCL colour"}) {
    start(name);
    ASSERT_EQ(plot("WINDOW(2,0.0,0.0,200.0,100.0)\n" + std::string(kFrame) +
                   "BITMAP(60.0,10.0,1,2,\"/temp/square.xbm\")"),
              0);
    const Picture paper = picture();
    for (const auto& [x, y] : {std::pair(0.35, 0.15), {0.65, 0.15}, {0.35, 0.85}, {0.65, 0.85}})
      EXPECT_EQ(paper.ink_near(x, y), 0) << name;
    for (const auto& [x, y] : {std::pair(0.2, 0.5), {0.8, 0.5}, {0.5, 0.04}, {0.5, 0.96}})
      EXPECT_EQ(paper.ink_near(x, y), kWhitePaper) << name;
  }
}

TEST_F(Plots, NoSheetStaysEmptyAndNoRunLeavesItsPageInThePrinter) {
  constexpr bool kStart = false, kEnd = true;
  const auto pages = [this](const char* feed) {
    start_with("dotprint CODES E B "s + feed + " 120 72 60 0",
               "6GRS[0] 1 <\n5GREND 1 >\n2FF 1 F\n");
    std::string marks;  // a plot, a line of text, or a feed
    const auto note = [&] {
      for (const char byte : printed())
        if (byte == 'F' || byte == 't' || (byte == '<' && !marks.ends_with('<'))) marks += byte;
    };
    EXPECT_EQ(page_control(kStart, true), 0);
    for (int plots = 0; plots < 2; ++plots) EXPECT_EQ(plot(kWindow), 0);
    EXPECT_EQ(line("t\n"), 0);
    EXPECT_EQ(plot(kWindow), 0);
    EXPECT_EQ(page_control(kEnd, true), 0);
    EXPECT_EQ(page_control(kStart, true), 0);
    EXPECT_EQ(line("t\n"), 0);
    EXPECT_EQ(line("\\!2FF"), 0);
    EXPECT_EQ(page_control(kEnd, true), 0);
    EXPECT_EQ(plot(kWindow), 0);
    EXPECT_EQ(page_control(kEnd, true), 0);
    note();
    return marks;
  };
  EXPECT_EQ(pages("S"), "<F<FtF<FtF<F");
  EXPECT_EQ(pages("T"), "<t<FtF<F") << "plots and lines of a run share the paper";
}

TEST_F(Plots, TheCodeFileFramesTheImageAndIsNoFormat) {
  start_with("laserprint CODES E B S 100 100 60 0",
             "6GRS[0] 8 <%s%d%d>\n6GRS[1] 4 <%d>\n6GRS[2] 4 <%d>\n6GRS[4] 1 X\n2FF 1 F\n"
             "?BINARY\n6GRSDPI 1 0\n5GRSRW 1 2\n");
  ASSERT_EQ(plot("WINDOW(0,0.0,0.0,1.0,200.0)\nM(0.0,200.0)\nL(1.0,200.0)"), 0);
  const std::string bytes = printed();
  EXPECT_THAT(bytes, testing::StartsWith("<%s100%d><%d><826>\033*b1W\0\033*b1W\xfc"s));
  EXPECT_THAT(bytes, testing::EndsWith("\033*b1W\0"s)) << "without HASPCL nothing ends it";
}

TEST_F(Plots, OfAPlotThatCantBeDrawnNoByteIsSent) {
  const std::pair<std::string, const char*> kCases[] = {
      {kWindow + "L(1.0,2.0)\nM(1,2)\n"s, "Getplot: error in M(1,2)"},
      {"L(1.0,2.0)\n", "no WINDOW"},
      {"WINDOW(0,0.0,0.0,0.0,100.0)\n", "error in WINDOW"},
  };
  start("PCL black");
  ASSERT_EQ(line(""), 0);
  printed();
  for (const auto& [commands, why] : kCases)
    EXPECT_THAT(log_of([&] { EXPECT_EQ(plot(commands), 10); }), HasSubstr(why));
  const std::string name = std::getenv("DISPLAY");
  unsetenv("DISPLAY");
  EXPECT_THAT(log_of([&] { EXPECT_EQ(plot(kWindow), 10); }), HasSubstr("display"));
  EXPECT_EQ(line("text"), 0);
  EXPECT_EQ(printed(), "text");

  setenv("DISPLAY", name.c_str(), 1);
  start("nobody knows it");
  EXPECT_THAT(log_of([&] { EXPECT_EQ(plot(kWindow), 10); }), HasSubstr("GRS[0]"));
  EXPECT_EQ(line("text"), 0);
  EXPECT_EQ(printed(), "text");
}

std::string read_waiting(int descriptor) {
  std::string bytes;
  char buffer[4096];
  for (ssize_t count; (count = read(descriptor, buffer, sizeof buffer)) > 0;)
    bytes.append(buffer, count);
  return bytes;
}

TEST_F(Plots, APrinterThatStopsFailsTheJobAndIsRecoveredOnce) {
  define("dotprint CODES E B S 120 72 60 0", "6GRS[0] 1 G\n2FF 1 F\n");
  const std::string path = tree("/temp/pipe");
  ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
  start("Model", path);
  device->set_timeout(std::chrono::milliseconds(50));
  EXPECT_EQ(line("nobody reads"), 9);

  const int reader = open(path.c_str(), O_RDONLY | O_NONBLOCK);
  EXPECT_EQ(line("a"), 0);
  EXPECT_EQ(plot("WINDOW(0,0.0,0.0,100.0,200.0)"), 10);
  EXPECT_GT(read_waiting(reader).size(), 50000u);
  EXPECT_EQ(line("b"), 0);
  EXPECT_EQ(line("c"), 0);
  EXPECT_EQ(read_waiting(reader), std::string(932, ' ') + "Fbc");

  EXPECT_EQ(print(std::string(100000, 'x')), 9);
  while (line("x") == 0) {
  }
  EXPECT_EQ(page_control(true, true), 9);
  read_waiting(reader);
  EXPECT_EQ(page_control(true, true), 0);
  EXPECT_EQ(read_waiting(reader), "F");
  close(reader);
}

TEST_F(Plots, AFullDiskIsNoSuccess) {
  for (const char* name : {"Dot-matrix black", "HP-GL plotter"}) {
    start(name, "/dev/full");
    EXPECT_EQ(line("text"), 9);
    EXPECT_NE(plot(kWindow), 0);
  }
}

TEST_F(Plots, ASerialLineGetsTheBytesOfAFile) {
  // At this size a pixel is a row of dots. Rows 4 and 6 of each eight make the byte of a line feed.
  std::string commands = "WINDOW(2,0.0,0.0,775.0,80.0)\nSCALE(1.0,1.388889)\n";
  for (const int row : {4, 6, 12, 14, 20, 22})
    commands += "M(0.0," + std::to_string(row) + ".0)\nL(775.0," + std::to_string(row) + ".0)\n";
  start("Dot-matrix black");
  ASSERT_EQ(plot(commands), 0);
  const std::string expected = printed();
  ASSERT_THAT(expected, HasSubstr(std::string(100, '\n')));

  const int far_end = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
  ASSERT_TRUE(far_end >= 0 && unlockpt(far_end) == 0);
  std::string received;
  std::jthread printer_side([&] {
    test::wait_for([&] { return (received += read_waiting(far_end)).size() >= expected.size(); });
  });
  start("Dot-matrix black", ptsname(far_end), B9600 | CS8 | CREAD | CLOCAL);
  EXPECT_EQ(plot(commands), 0);
  printer_side.join();
  EXPECT_TRUE(received == expected);
  termios settings;
  ASSERT_EQ(tcgetattr(far_end, &settings), 0);
  EXPECT_EQ(cfgetospeed(&settings), static_cast<speed_t>(B9600));
  EXPECT_FALSE(settings.c_iflag & IXON);

  start("HP-GL plotter", ptsname(far_end), B9600 | CS8 | CREAD | CLOCAL);
  EXPECT_EQ(plot(kWindow), 0);
  received.clear();
  EXPECT_TRUE(test::wait_for([&] { return (received += read_waiting(far_end)).ends_with("PG;"); }));
  EXPECT_THAT(received, testing::StartsWith("\033.I20;;17:\033.N50;19:\033.M250:IN;"));
  ASSERT_EQ(tcgetattr(far_end, &settings), 0);
  EXPECT_TRUE(settings.c_iflag & IXON);
  close(far_end);
}

}  // namespace
}  // namespace qt7
