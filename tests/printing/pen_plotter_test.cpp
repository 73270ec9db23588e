// The instructions that a pen plotter gets.
#include "tests/printing/driver_at_work.h"

namespace qt7 {
namespace {

using testing::HasSubstr;
using namespace std::string_literals;

// On this paper the window isn't enlarged: 100 plotter units are an inch of the plot.
class PenPlotter : public test::DriverAtWork {
 protected:
  void start_plotter(const std::string& pens_and_version, const std::string& codes = "",
                     char fonts = 'E') {
    tree.write("/u/qt7/usr_data/printers/PAPER", "A4 IN 10.51 11.01");
    start_with("vecplot CODES "s + fonts + " C S 100 100 60 0 " + pens_and_version,
               "5LTDOT 3 LT1\n5LTDEF 3 LT0\n" + codes);
  }
  std::string whole_plot(const std::string& commands, char unit = '1',
                         int device_number = test::kUpright) {
    const std::string size = unit == '1' ? "10.0" : "1000.0";
    EXPECT_EQ(
        plot("WINDOW("s + unit + ",0.0,0.0," + size + "," + size + ")\n" + commands, device_number),
        0);
    return printed();
  }
  std::string drawing(const std::string& commands, char unit = '1') {
    const std::string all = whole_plot(commands, unit);
    return all.substr(all.find("SP1;") + 4);
  }
};

TEST_F(PenPlotter, APlotStartsAndEndsWithTheCodesOfThePlotter) {
  const std::string codes =
      "5FFBEF 2 b;\n5BEGIN 2 B;\n6A4PGSZ 2 S;\n5DEFCS 1 C\n4A4PT 2 P;\n4A4LD 2 L;\n3END 2 "
      "E;\n5FFAFT 2 a;\n"
      "?BINARY\n6WHITEP 3 1 2 200\n";
  start_plotter("6 1", codes);
  EXPECT_EQ(whole_plot("SETLINEWIDTH(2)"), "b;B;IN;S;C;FT1;P;SP1;E;a;");
  EXPECT_THAT(tree.read("/u/tmp/vecplot1debug"), HasSubstr("Rotate Cmd= <P;>\n"));
  start_plotter("0 2", codes);
  EXPECT_EQ(whole_plot("SETLINEWIDTH(2)", '1', test::kTurned),
            "b;B;IN;PS1001,1001;C;FT1;WU0;PW.35;NP8;CR;PC1,0,0,0;PC2,1,2,200;PC3,255,255,0;"
            "PC4,255,0,0;PC5,0,255,0;PC6,0,0,255;PC7,170,170,170;PC8,95,158,160;L;SP1;PW0.70;E;a;");
}

TEST_F(PenPlotter, CommandsBecomeInstructions) {
  const struct {
    const char *version, *commands, *instructions;
    char unit = '1';
  } kCases[] = {
      {"1", "C(1)\nC(2)\nC(3)\nC(4)\nC(5)\nC(6)\nC(7)\nC(8)\nC(0)",
       "SP1;SP2;SP3;SP4;SP1;SP2;SP3;SP4;SP0;"},
      {"1", "L(1.0,2.0)\nL(3.0,2.0)", "PU0,0;PD100,200;PD300,200;"},
      {"1", "M(1.0,1.0)\nA(5.0,5.0,1.0,90.0,45.5,0)\nL(2.0,2.0)",
       "PU100,100;PU500,600;PD;AA500,500,45,2;PU100,100;PD200,200;"},
      {"0", "A(5.0,5.0,1.0,0.0,360.0,1)", "PU600,500;PD;AA500,500,360,2;"},
      {"1", "E(5.0,5.0,2.0,2.0,0.0,360.0,1)", "PU500,500;WG100,0,360,2;PU;"},
      {"2", "A(5.0,5.0,1.0,0.0,360.0,1)", "PU500,500;WG100,0.000000,360.000000,2;PU;"},
      {"1", "B(1.0,2.0,3.0,4.0,1)\nPLOTSETUP(1,1,1)\nB(1.0,2.0,3.0,4.0,1)\nL(1.0,1.0)",
       "PU100,200;EA400,600;PU;PU100,200;RA400,600;PU;PU0,0;PD100,100;"},
      {"1", "SETCLIP(1.0,2.0,3.0,4.0)", "IW100,200,400,600;"},
      {"1", "SETCLIP(100.0,1.0,300.0,400.0)\nB(100.0,1.0,300.0,400.0,0)",
       "IW100,600,400,1000;PU100,1000;EA400,600;PU;", '2'},
      {"1", "SETLINESTYLE(1)\nMARKER(2,5.0,5.0,0,2.0,2.0)",
       "LT1LT0PU400,400;PD500,500;PD600,400;LT1"},
      {"1",
       "E(5.0,5.0,2.0,1.0,0.0,360.0,0)\nP(1.0,1.0,0.0,1.0,0.0,90.0,0.0,0.0,1.0,2)\nBITMAP(1.0,1.0,"
       "1,2,\"x\")",
       ""},
      {"1", "M(-1000000.0,1.0)\nL(1000000.0,1.0)\nS(1000000.0,1.0,\"far\")",
       "PU-32767,100;PD32767,100;"},
      {"1", "S(1.0,1.0,\"a\003IN;\033b\\\"c\")\nL(1.0,0.0)",
       "CS0;SS;SI0.000000,0.000000;SL0.000000;PU100,100;LBaIN;b\"c\003;PU0,0;PD100,0;"},
  };
  for (const auto& row : kCases) {
    start_plotter("4 "s + row.version);
    EXPECT_EQ(drawing(row.commands, row.unit), row.instructions) << row.commands;
  }
}

TEST_F(PenPlotter, AnArcFollowsBothScalesAsOnTheScreen) {
  start_plotter("4 1");
  EXPECT_THAT(drawing("SCALE(2.0,0.5)\nA(2.0,10.0,1.0,0.0,90.0,0)"),
              testing::MatchesRegex("PU600,500;(PD[456]..,5[0-5].;){4,}PD400,550;"));
}

TEST_F(PenPlotter, FontsAreSelectedAsTheMaskSays) {
  std::string entries;
  for (int set = 0; set < 9; ++set)
    entries += std::to_string(set) + " 1 10 12 0.2 0.3 0 3 48 0.1\r\n";
  const struct {
    const char *version, *mask, *instructions;
  } kCases[] = {{"2", "3", "SD1,8,2,1,3,10.000000,4,12.000000,5,0,6,3,7,48;SS;"},
                {"2", "2", "SD1,8,2,1,5,0,6,3,7,48;SS;"},
                {"2", "4", "SD1,8,2,1,6,3,7,48;SS;"},
                {"2", "-1", "SD1,8,7,48;SS;SI0.200000,0.300000;SL0.100000;"},
                {"1", "17", "CS8;SS;SI0.200000,0.300000;"}};
  for (const auto& row : kCases) {
    tree.write("/u/qt7/usr_data/printers/LETTERS", row.mask + "\n"s + entries + "9 1\n");
    start_plotter("4 "s + row.version, "5FONTS 7 LETTERS\n");
    EXPECT_EQ(drawing("F(\"18\")\nF(\"34BS\")"), row.instructions) << "both are the last entry";
  }

  tree.write("/u/qt7/usr_data/printers/LETTERS", "8\n" + entries);
  start_plotter("4 1", "5FONTS 7 LETTERS\n3JIS 1 1\n6FILTER 11 sed s/LB/K/\n", 'K');
  EXPECT_EQ(drawing("F(\"8x13\")\nS(0.0,0.0,\"ab\xb4\xc1\")"),
            "CS2;SS;PU0,0;CS3;SS;LBab\003;CS2;SS;K\xb4\xc1\003;");
}

TEST_F(PenPlotter, AScriptMayChooseThePens) {
  const std::pair<const char*, const char*> kCases[] = {
      {"3 2 4 13", "NP3;PC1,255,255,255;PC2,255,0,0;PC3,255,165,0;SP1;SP3;SP0;"},
      {"2 4 2", "NP8;CR;"},
      {"2 4 256", "NP8;CR;"},
      {"2 -1 4", "NP8;CR;"},
  };
  start_plotter("0 2");
  for (const auto& [reply, instructions] : kCases) {
    tree.write("/u/qt7/xeq/PlotColors",
               "grep -q WINDOW \"$2\" && printf '%s\\n' "s + reply + " >\"$1\"");
    EXPECT_THAT(whole_plot("C(13)\nC(300)"), HasSubstr(instructions)) << reply;
  }
}

}  // namespace
}  // namespace qt7
