// Which files the lister names for a part, and what it says when it can't know.
#include <gmock/gmock.h>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "tests/xeq/tool_run.h"
#include "xeq/library_builder.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Lines = std::vector<std::string>;

class PartFileList : public ToolRun {
 protected:
  void write(const std::string& file, const std::string& text = "x") {
    tree.write("/u/qt7/" + file, text);
  }
  void subroutine(const std::string& name, const std::string& body, const std::string& script) {
    write("usr_data/sub/" + name, name + " = SUBROUTINE/START;\n" + body + "\nSUBROUTINE/END;\n");
    ASSERT_EQ(run(library_builder, ".I USER\n.O USER\n" + script + "\n"), 0) << printed;
  }
  // Paths without "/u/qt7/", and without the program's own.
  Lines list(const std::string& program, const std::string& parts = "P") {
    write("part/P/program/llf", program + "\n");
    const std::string command = built_program("partfilelist") + " " + parts + " >";
    EXPECT_EQ(std::system((command + tree("/list").string()).c_str()), 0);
    printed = tree.read("/list");
    Lines lines;
    for (const std::string_view line : split_lines(printed))
      if (line != "/u/qt7/part/P/program/llf")
        lines.emplace_back(line.substr(line.starts_with("/u/qt7/") ? 7 : 0));
    return lines;
  }
};

TEST_F(PartFileList, ASubroutineIsListedOnceAndWalkedForEachOfItsArguments) {
  subroutine("S", "EXEC/SUBROUTINE; S, $1\nALIGN/RECALL; $1", ".S S");
  list("EXEC/SUBROUTINE; S, A\nEXEC/SUBROUTINE; S, A\nEXEC/SUBROUTINE; NONE");
  EXPECT_EQ(printed,
            "/u/qt7/part/P/program/llf\n/u/qt7/usr_data/sub/S\n/u/qt7/usr_data/sub/S.E\n"
            "/u/qt7/usr_data/sub/S.L\n/u/qt7/usr_data/sub/S.R\n/u/qt7/usr_data/sub/S.T\n");
  for (const char* name : {"A", "B"}) write(std::string("run_data/alignment/") + name);
  EXPECT_THAT(list("EXEC/SUBROUTINE; S, A\nPERFORM/CALL; S, B\nEXEC/SUBROUTINE; S, @V"),
              testing::IsSupersetOf({"run_data/alignment/A", "run_data/alignment/B"}));
  EXPECT_THAT(printed, testing::StartsWith("/"));
}

TEST_F(PartFileList, ACallOnAConditionIsFollowed) {
  subroutine("S", "BRANCH/RUNTEXT; \"A\", EQ, \"A\", \"FILE/PRINT; $1\"", ".S S");
  write("part/P/info/NOTE");
  EXPECT_THAT(list("BRANCH/RUN; 1, EQ, 1, \"EXEC/SUBROUTINE; S, NOTE\""),
              testing::IsSupersetOf({"part/P/info/NOTE", "usr_data/sub/S.R"}));
  EXPECT_THAT(printed, testing::StartsWith("/"));
}

TEST_F(PartFileList, LibrariesAreListedAndTheirProgramsWalked) {
  write("run_data/tip/T");
  write("run_data/tip/LATER");
  subroutine("Z", "QUALIFY/RECALL; LATER", "");
  subroutine("IN", "QUALIFY/RECALL; T", ".P IN Z\n.L LIB");
  subroutine("OWN", "A = 1", ".P OWN\n.L OWN");
  EXPECT_THAT(list("EXEC/SUBROUTINE; IN\nLIBRARY/OPEN; L, USER, \"LIB\"\nEXEC/SUBROUTINE; IN\n"
                   "LIBRARY/CLOSE; L\nEXEC/SUBROUTINE; Z\nEXEC/SUBROUTINE; OWN"),
              ElementsAre("run_data/tip/T", "usr_data/sub/LIB.B", "usr_data/sub/OWN",
                          "usr_data/sub/OWN.B"));
}

TEST_F(PartFileList, TheFilesThatCommandsReadAreListed) {
  const struct {
    const char* command;
    Lines files;
  } cases[] = {
      {"C = CAD/POLYLINE; , , , , PTS", {"part/P/cad/PTS"}},
      {"CAD/READ; MODEL", {"part/P/cad/MODEL"}},
      {"VDA/TOPLOT; DOOR, TO\nIGES/TOMODEL; HOOD, TO\nDXF/FROMMODEL; MODEL, TO",
       {"part/P/cad/DOOR", "part/P/cad/HOOD", "part/P/cad/MODEL"}},
      {"BRANCH/RUN; 1, EQ, 1, \"file/print; 'Low'\"\nBRANCH/RUN; 1, EQ, 1, \"GOTO/; NOWHERE\"",
       {"part/P/info/Low"}},
      {"LISTING/DIRECTORY; {\nS\n}\nFILE/PRINT; \"THERE\"", {"part/S/info/THERE"}},
      {"STATISTICS/MACRO; STAT", {"part/P/info/STAT"}},
      {"FILE/COPY; \"FROM\", \"TO\"", {"part/P/info/FROM"}},
      {"FILE/OPEN; D, READ, \"IN\"\nFILE/OPEN; E, WRITE, \"TO\"", {"part/P/info/IN"}},
      {"F = RECALL/SCANPOINTS; SC", {"part/P/contour/SC.002", "part/P/contour/SC.NOM"}},
      {"F = RECALL/HITPOINTS; HITS", {"part/P/buffer/HITS"}},
      {"V = DXF/PICK; 0, 0, 3, \"\", 1, 0, PLOTTED", {"part/P/info/PLOTTED"}},
      {"FILE/PATHS; \"/u/qt7/flat\"\nV = DXF/PICK; 0, 0, 3, \"\", 1, 0, DRAWN", {"flat/DRAWN.PCK"}},
      {"QUALIFY/RESET; , TIPS", {"run_data/tip/TIPS"}},
      {"MERGE/TIP; ALL", {"run_data/tip/ALL"}},
      {"REPORT/FORMAT; MINE\nREPORT/FORMAT; MEASURED", {"usr_data/format/MINE"}},
      {"CONTOUR/TOASCII; SC.NOM, TO, NO, NO, FILE, \"H\", NO",
       {"part/P/contour/SC.NOM", "usr_data/contourformat/H.HD"}},
      {"STORE/IMPORT; OLDER\nSTORE/RECALL; HITS", {"part/P/buffer/HITS", "part/P/info/OLDER"}},
      {"FILE/PRINT; \"EMPTY\"\nFILE/PRINT; \"NONE\"", {}},
      {"FILE/PRINT; \"IN\"\nFILE/PATHS; \"Q\"\nFILE/PATHS; \"/u/qt7/flat\"\nFILE/PATHS; \"R\"",
       {"flat/IN", "part/P/info/IN", "part/Q/info/IN"}},
  };
  for (const char* other :
       {"part/P/info/TO", "part/P/contour/SC.001", "part/P/cad/TO", "usr_data/format/MEASURED"})
    write(other);
  write("part/P/info/EMPTY", "");
  for (const auto& [command, files] : cases) {
    for (const std::string& file : files) write(file);
    EXPECT_EQ(list(command), files) << command;
  }
  EXPECT_FALSE(tree.exists("/u/qt7/part/R"));
}

TEST_F(PartFileList, AModelBringsThePointFilesOfItsPolylines) {
  write("part/P/cad/MODEL",
        "! W = CAD/POLYLINE; , , , , TO\nCADMAN/COMMENT; \"CAD/POLYLINE\"\n"
        "POLY1 = CAD/POLYLINE; BYLAYER, LA, , RED, A.001\r\nnonsense\n"
        "poly2 = cad/polyline; bylayer, , , , a.002\n");
  for (const char* name : {"A.001", "A.002", "TO"}) write(std::string("part/P/cad/") + name);
  EXPECT_THAT(list("DXF/TOMODEL; A.DXF, MODEL\nCAD/READ; MODEL, NO, METRIC, DEGREES"),
              ElementsAre("part/P/cad/A.001", "part/P/cad/A.002", "part/P/cad/MODEL"));
}

TEST_F(PartFileList, CalledTextsAreCompiledAsideAndTheTextCountsBeforeItsLibrary) {
  write("usr_data/321sub/AL", "AL = A321/START; , , NOMS, AL\nA321/END;\n");
  write("usr_data/321sub/AL.R", "of a run that is going on");
  write("usr_data/321nom/NOMS");
  write("part/P/contour/SC.NOM", "SC = SCAN/START;\nSCAN/END;\n");
  write("part/P/contour/from_pc.nom", "SC = SCAN/START;\nSCAN/END;\n");
  write("part/P/program/llf.B");
  std::filesystem::last_write_time(tree("/u/qt7/part/P/program/llf.B"),
                                   std::chrono::file_clock::now() + std::chrono::hours(1));
  EXPECT_THAT(list("A321/EXECUTE; AL\nSC = SCAN/PROFILE; SC\nSCAN/PROFILE; FROM_PC"),
              ElementsAre("part/P/contour/SC.NOM", "part/P/contour/from_pc.nom",
                          "usr_data/321nom/NOMS", "usr_data/321sub/AL"));
  EXPECT_EQ(tree.read("/u/qt7/usr_data/321sub/AL.R"), "of a run that is going on");
  EXPECT_THAT(list_directory("/u/tmp"), ElementsAre("in", "out"));
}

TEST_F(PartFileList, AProblemIsReportedAndTheNextPartIsWalked) {
  write("part/Q/program/llf", "A = 1\n");
  EXPECT_THAT(list("A = 1\nFILE/PRINT; \"a b\"", "P NONE Q"),
              ElementsAre(HasSubstr(": a b"), HasSubstr("Problem with P in line 2 ("),
                          HasSubstr("Problem with NONE in line 0 (-250: "), "part/Q/program/llf"));
}

}  // namespace
}  // namespace qt7::test
