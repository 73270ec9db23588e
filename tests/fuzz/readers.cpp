#include "tests/fuzz/readers.h"

#include <unistd.h>

#include <fstream>
#include <numeric>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/text.h"
#include "tests/fuzz/seeds.h"
#include "tests/iges/sample_files.h"
#include "tests/support/build_tree.h"

// The programs' own main functions, as CMakeLists.txt renames them.
int run_program_main(int, char**);
int dxfxlate_main(int, char**);
int vdaxlate_main(int, char**);
int igesxlate_main(int, char**);
int contourconv_main(int, char**);

namespace qt7::fuzz {
namespace {

using Input = const std::string&;

constexpr int kMostCommands = 1500;
const std::string kPart = "/u/qt7/part/P/";

// The ways to read

// Without a function, this process becomes the program.
int start(int (*program)(int, char**), Texts words) {
  std::vector<char*> pointers;
  for (std::string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);
  if (program) return program(static_cast<int>(words.size()), pointers.data()) != 0;
  execv(test::built_program(words[0]).c_str(), pointers.data());
  std::abort();
}

// Subroutines stand behind the program, each after a form feed.
int run(Input program) {
  Texts words = {"run_program"};
  std::istringstream texts(program);
  for (std::string text; std::getline(texts, text, '\f');) {
    const std::size_t letters = text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ_0123456789");
    const std::string name =
        words.size() == 1 ? "P" : text.substr(0, std::min<std::size_t>(letters, 20));
    lay_file("/temp/" + name + ".txt", text);
    words.push_back(real_path("/temp/" + name + ".txt"));
  }
  return start(run_program_main, words);
}

void lay_example(const std::string& file, const std::string& system_path) {
  lay_file(system_path, content_of(test::source_path("examples/" + file)));
}

int read_program(Input input, Dice&) {
  for (const std::string scan : {"CAM.NOM", "FACE.NOM"})
    lay_example("scan_cam.files/contour/" + scan, kPart + "contour/" + scan);
  for (const std::string file : {"321nom/CASTING", "321sub/CASTING"})
    lay_example("six_points.files/" + file, "/temp/P.files/" + file);
  return run(input);
}

int read_nominals(Input input, Dice&) {
  lay_example("six_points.files/321sub/CASTING", "/temp/P.files/321sub/CASTING");
  lay_file("/temp/P.files/321nom/CASTING", input);
  return run("A321/EXECUTE; CASTING\n");
}

int read_points(Input input, Dice& dice) {
  lay_file(kPart + "info/POINTS", input);
  return run(dice.one_in(2)
                 ? "CONTOUR/ASCIITOSURF; POINTS, S, , , 1, XYZ, 3, 2, ZIGZAG, 0.1, -0.1\n"
                 : "CONTOUR/ASCIITO; POINTS, S, , , 1, XYZ, PROFILE, XY_PLANE, OPEN, 0.1, -0.1\n");
}

// A drawing is read from IN or written to OUT. To write one, a translator compiles a program, for
// which it needs its own wiring.
int translate(const std::string& format, const std::string& option, Dice& dice,
              int (*linked)(int, char**) = nullptr) {
  const std::string drawing = linked ? "IN" : "OUT";
  for (const char* folder : {"cad", "contour", "plot", "info"}) make_directories(kPart + folder);
  std::string options = "OPTION " + option + "\nPARTNAME P\nSCANNAME S\nREFFEAT PL\n" +
                        upper(format) + "NAME " + drawing + "\nMINDISTANCE 5\n";
  if (format != "iges") options += "MAXDISTANCE 9\nPLOTWH 200 100\n";
  if (dice.one_in(2)) options += "DIRPT 40 20 -5\n";
  if (format == "iges" && dice.one_in(2)) options += "EDGE 0.2\nINTERRUPT YES\nMAXANGLINE 5\n";
  if (dice.one_in(2)) options += "OPENCLOSED CLOSED\nUNITS ENGLISH\n";
  lay_file("/u/tmp/options", options);
  return start(linked, {format + "xlate", "/u/tmp/options"});
}

int read_dxf(Input input, Dice& dice) {
  lay_file(kPart + "cad/IN", input);
  const Texts options = {"DXFPOINTSTOSCAN", "DXFCURVESTOSCAN", "DXFTOLLF", "DXFTOPLOT"};
  return translate("dxf", dice.one_of(options), dice, dxfxlate_main);
}

int read_iges(Input input, Dice& dice) {
  lay_file(kPart + "cad/IN", input);
  const Texts options = {"POINTSTOSCAN", "CURVESTOSCAN", "IGESTOLLF"};
  return translate("iges", dice.one_of(options), dice, igesxlate_main);
}

int read_vda(Input input, Dice& dice) {
  lay_file(kPart + "cad/IN", input);
  return translate("vda", dice.one_in(2) ? "POINTSTOSCAN" : "TOPLOT", dice, vdaxlate_main);
}

int read_model(Input input, Dice&) {
  lay_file(kPart + "cad/S", input);
  return run(
      "PLOT/OPEN; MM, 0, 0, 200, 100, , SCREEN\n"
      "CAD/READ; S, NO, METRIC, DEGREES, IGNORE, YES\n"
      "CADVIEW/ROTATE; 25, Z, 50, X\n"
      "CADMAN/WRITE; OUT, ENGLISH, DMS, BOTH\n");
}

int read_contour(Input input, Dice&) {
  lay_file(kPart + "contour/IN", input);
  return start(contourconv_main, {"contourconv", "-vq", "P", "IN", "OUT"});
}

int read_scan(Input input, Dice& dice) {
  for (const char* name : {"contour/S.NOM", "contour/S.001"}) lay_file(kPart + name, input);
  const std::string start = "QUALIFY/DIAMETER; TIP1, 4\nSETUP/MEASUREMENT; DCC, AUTO_ON\n";
  return run(start + dice.one_of(Texts{
                         "C = GEOM/CIRCLE; XY_PLANE\nRECALL/CONTOUR; S.001, , 1, 30\nDONE/;\n",
                         "SCAN/PROFILE; S, XY_PLANE, OPEN\n", "SCAN/SURFACE; S\n"}));
}

// Scans and models as the tools read them, each in a process of its own.
int read_for_export(Input input, Dice& dice) {
  for (const char* name : {"cad/S", "contour/S"}) lay_file(kPart + name, input);
  if (!contains(input, "SCAN/"))
    return dice.one_in(2) ? translate("dxf", "LLFTODXF", dice)
                          : translate("iges", "LLFTOIGES", dice);
  if (dice.one_in(3))
    return start({}, {"contourconv", dice.one_of(Texts{"-qv", "-qd", "-xyzijk"}), "P", "S", "OUT"});
  const Texts ways[] = {{"dxf", "SCANTODXF"},
                        {"vda", "SCANTOPOINT"},
                        {"iges", "SCANTOPOINT"},
                        {"iges", "SCANTOLINE"}};
  const Texts& way = dice.one_of(ways);
  return translate(way[0], way[1], dice);
}

// Shorthand

// The language has no exponents.
std::string with_powers(Input shorthand) {
  std::string text = shorthand;
  for (std::size_t at = 0; (at = text.find('E', at + 1)) != text.npos;) {
    const std::size_t end = text.find_first_not_of("-0123456789", at + 1);
    if (std::isdigit(text[at - 1] & 0xff) && end != text.npos && end > at + 2)
      text.insert(end, ")").replace(at, 1, "*10^(");
  }
  return text;
}

// Entities as "0 LINE|10 1.5", or a whole file.
std::string dxf_of(Input shorthand) {
  if (shorthand.find('|') == shorthand.npos) return shorthand;
  std::string items = shorthand, file;
  if (!contains(items, "SECTION")) items = "0 SECTION|2 ENTITIES|" + items + "|0 ENDSEC|0 EOF";
  std::ranges::replace(items, '|', '\n');
  for (std::string item : lines_of(items))
    if (item.find(' ') != item.npos) file += item.replace(item.find(' '), 1, "\n") + "\n";
  return file;
}

// A line for each entity's parameters; the lines without a comma behind it are the other fields
// of a Sample.
std::string iges_of(Input shorthand) {
  using test::Sample;
  constexpr std::string Sample::*kFields[] = {&Sample::form,  &Sample::matrix,   &Sample::status,
                                              &Sample::level, &Sample::font,     &Sample::weight,
                                              &Sample::color, &Sample::structure};
  std::vector<Sample> entities;
  std::string global = test::kPlainGlobal;
  std::size_t field = std::size(kFields);
  for (const std::string& line : lines_of(shorthand)) {
    if (line.starts_with(",,"))
      global = line;
    else if (contains(line, ","))
      entities.push_back({line}), field = 0;
    else if (field < std::size(kFields))
      entities.back().*kFields[field++] = line.substr(0, 8);
  }
  return test::iges_file(entities, global);
}

// A line for each member: type flag, name, mode, size, and where a link leads.
std::string archive_of(Input shorthand) {
  constexpr std::size_t kBlock = 512, kName = 0, kMode = 100, kSize = 124, kSum = 148, kType = 156,
                        kLink = 157, kMagic = 257, kLongestField = 100;
  std::string archive;
  for (const std::string& line : lines_of(shorthand)) {
    auto words = split_words(line);
    words.resize(5);
    std::string header(kBlock, '\0');
    const auto put = [&](std::size_t at, std::string_view text, std::size_t most) {
      text.copy(&header[at], most);
    };
    put(kName, words[1], kLongestField);
    put(kMode, words[2], 7);
    put(kSize, words[3], 11);
    put(kType, words[0], 1);
    put(kLink, words[4], kLongestField);
    put(kMagic, "ustar  ", 7);
    put(kSum, "        ", 8);
    put(kSum,
        format_text("%06o", std::accumulate(header.begin(), header.end(), 0,
                                            [](int sum, char c) { return sum + (c & 0xff); })),
        6);
    archive += header;
    // Its content is a path, which type L gives to the next member.
    if (leading_integer(words[3]) != 0) archive += header.substr(kLink, kLongestField);
    archive.resize((archive.size() + kBlock - 1) / kBlock * kBlock);
  }
  return archive + std::string(2 * kBlock, '\0');
}

// Seeds

Texts program_seeds(Dice&) {
  Texts seeds = files("{examples/*,tests/programs/*/program}.txt") +
                examples_in("{docs,tests/programs}/*.md", "program");
  std::string subroutines;
  for (const std::string& text : files("tests/programs/subroutines/*.sub"))
    subroutines += '\f' + text;
  for (std::string& seed : seeds)
    if (contains(seed, "/SUB")) seed += subroutines;
  return seeds;
}

Texts macro_seeds(Dice&) {
  return files("data/defaults/macro/*/*.MAC") + examples_in("docs/macros.md", "macro") +
         literals("tests/macro*/*.cpp", "^ *[@#%A-Za-z].*[/=;]");
}

Texts plot_seeds(Dice&) {
  Texts seeds = literals_by_test("tests/{plot,printing}/*.cpp", "^[A-Z0-9]+\\([-0-9.,]+(\\)$|\")");
  for (std::string& seed : seeds) seed.insert(0, "WINDOW(0,0.0,0.0,200.0,100.0)\n");
  return seeds;
}

Texts model_seeds(Dice&) {
  constexpr char kStatement[] = "= CAD(TABLE)?/";
  return literals("tests/{cad,iges,translate}/*.cpp", kStatement) +
         literals_by_test("tests/{cad,iges,translate}/*.cpp", kStatement);
}

Texts dxf_seeds(Dice&) {
  constexpr char kGroups[] = "^\\|?[0-9]+ [^|]*\\|";
  return literals("tests/{translate,cad}/*.cpp", kGroups) +
         literals_by_test("tests/translate/*.cpp", kGroups) +
         files("/usr/share/openscad/testdata/dxf/{arc,lwpolyline2,transform-insert}.dxf");
}

// Beside those of the tests, entities of every type with numbers that may be counts or pointers.
Texts iges_seeds(Dice& dice) {
  Texts seeds = literals_by_test("tests/iges/*.cpp", "^([0-9]{3},.*;|-?[0-9]{0,8})$");
  std::erase_if(seeds, [](Input seed) { return !contains(seed, ";"); });
  for (std::string& seed : seeds) seed = seed + test::kPlainGlobal;
  for (std::size_t more = seeds.size() / 2; more--;) {
    std::string& seed = seeds.emplace_back();
    for (int entity = 0; entity < 6; ++entity) {
      seed += std::to_string(100 + 2 * dice.below(dice.one_in(3) ? 210 : 24));
      for (int n = 0; n < 70; ++n) seed += "," + std::to_string(dice.below(3) * 2 + 1);
      seed += ";\n" + std::to_string(dice.below(3)) + "\n";
    }
  }
  return seeds;
}

Texts vda_seeds(Dice&) {
  const std::string elements =
      "H = HEADER / 1\nby us\n$$ VDA CAD TRANSLATOR, UNIT: INCH\n"
      "P1 = POINT / 1., 2., 3.\nS = PSET / 2, 1.0, 2.0, 3.0,\n 4.0, 5.0, 6.0\n"
      "M = MDI / 2, 1.5D1, 0., 0., 0., 0., 1.,\n$$ between\n 1., 2., 3., 0., 1., 0.\n"
      "K = CIRCLE / 0., 0., 0., 5., 1., 0., 0., 0., 1., 0., 0., 90.\n"
      "C = CURVE / 1, 0., 1., 2, 0., 1., 0., 1., 0., 1.\nH = END\n";
  std::string numbered;
  for (int number = 0; const std::string& line : lines_of(elements))
    numbered += format_text("%-72s%08d\n", line.c_str(), number += 10);
  return Texts{elements, elements, numbered} +
         literals("tests/translate/vda_test.cpp", "HEADER(.|\n)*END");
}

Texts scan_seeds(Dice&) {
  return files("examples/*.files/contour/*") +
         literals("tests/{cedit,contour,iges,measure,translate,xeq}/*.cpp",
                  "SCAN/STA(.|\n)*SCAN/END");
}

Texts export_seeds(Dice& dice) { return scan_seeds(dice) + scan_seeds(dice) + model_seeds(dice); }

Texts point_seeds(Dice&) {
  return Texts{"0 0 5\n10 0 5.2\n20 0 5.3\n0 10 5.1\n10 10 5.4\n20 10 5.6\n",
               "0 0 5 0 0 1\n1 0 5 0 0 1\n2 0 5 0 1 1\n0 1 5 1 0 1\n1 1 5 0 0 1\n2 1 6 0 0 1\n"};
}

Texts archive_seeds(Dice&) {
  return {
      "5 u/qt7/part/P 755 0\n0 u/qt7/part/P/program/P 644 20 text\n0 u/qt7/part/P/info/a 600 0\n",
      "2 u/qt7/part/P 777 0 ../../../temp\n0 u/qt7/part/P/out 644 4 text\n5 u 755 0\n",
      "1 u/qt7/part/H 644 0 temp/archive\n0 u/qt7/part/H 4755 4 text\n6 u/qt7/part/F 644 0\n",
      "L @ 644 40 u/qt7/../../temp/out\n0 u/qt7/part/L 644 0\n3 u/qt7/part/D 666 0\n",
      "5 u/qt7/part 0 0\n0 ./u/qt7/part//a\"b\\1 0 0\n0 /u/qt7/$(id) 644 0\n0 temp/out 644 0\n"};
}

bool has_any(Input input, const Texts& words) {
  const std::string text = upper(input);
  return std::ranges::any_of(words, [&](Input word) { return contains(text, word); });
}

bool may_loop(Input input) { return may_wait(input) || has_any(input, {"GOTO", "LOOP", "REPEAT"}); }

}  // namespace

bool may_wait(Input input) { return has_any(input, {"WAIT", "DELA", "WARP"}); }

std::span<const Reader> readers() {
  static const Reader kReaders[] = {
      {"program", program_seeds, read_program, with_powers, may_wait},
      {"commands", invented_programs, read_program, with_powers, may_wait},
      {"macro", macro_seeds, read_macro, with_powers, may_loop},
      {"page", [](Dice&) { return files("data/defaults/macro/*/*.PAG"); }, read_page},
      {"plot", plot_seeds, read_plot},
      {"model", model_seeds, read_model, with_powers},
      {"dxf", dxf_seeds, read_dxf, dxf_of},
      {"iges", iges_seeds, read_iges, iges_of},
      {"vda", vda_seeds, read_vda},
      {"contour", [](Dice&) { return literals("tests/contour/*.cpp", "^[ua] "); }, read_contour},
      {"scan", [](Dice& dice) { return scan_seeds(dice) + invented_scans(dice); }, read_scan,
       with_powers},
      {"export",
       export_seeds,
       read_for_export,
       {},
       {},
       {test::built_program("dxfxlate"), test::built_program("vdaxlate"),
        test::built_program("igesxlate"), test::built_program("contourconv")}},
      {"points", point_seeds, read_points},
      {"nominals", [](Dice&) { return files("examples/*.files/321nom/*"); }, read_nominals},
      {"archive",
       archive_seeds,
       read_archive,
       archive_of,
       {},
       {"/bin/sh", "/bin/env", "/bin/tar"}}};
  return kReaders;
}

void start_afresh() {
  commands_to_go = kMostCommands;
  std::filesystem::current_path(getenv("QT7_ROOT"));
  for (const char* folder : {"/u/qt7/part", "/temp"}) {
    std::filesystem::remove_all(real_path(folder));
    make_directories(folder);
  }
}

void lay_file(const std::string& system_path, const std::string& bytes) {
  const std::filesystem::path path = real_path(system_path);
  std::filesystem::create_directories(path.parent_path());
  std::ofstream(path, std::ios::binary) << bytes;
}

}  // namespace qt7::fuzz
