// Lists and names, and what Copy, Delete, Print and Edit do and never do.
#include "qt7/foundation/paths.h"
#include "qyd/files/file_lists.h"
#include "qyd/station/server_link.h"
#include "tests/shell/at_the_files.h"
#include "tests/support/full_disk.h"

namespace qt7::qyd {
namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

const std::string kOdd = "-a 'b' \"c\" $d\n\xe4";

TEST(FileNames, PatternsAndTheRuleOfUpperCase) {
  for (const auto& [pattern, name, fits] : {std::tuple{"AB*", "AB", true},
                                            {"A*A", "A", true},
                                            {"A*X*B", "AB", false},
                                            {"A*X*B", "A1X2B", true},
                                            {"*A*B*", "AB", false},
                                            {"A", "AB", false}})
    EXPECT_EQ(matches(pattern, name), fits) << pattern << " " << name;
  for (const auto& [path, name] : {std::pair{"usr_data/sub/s", "S"},
                                   {"part/p/plot/x", "X"},
                                   {"part/p/x", "x"},
                                   {"part/p/info/x", "x"},
                                   {"part/*/plot/x", "x"}})
    EXPECT_EQ(ConvertToUpper(kTree + path), name) << path;
}

TEST_F(AtTheFiles, ListsHideOnlyCompiledFilesAndLeadBackTheWayTheyCame) {
  const std::string long_name(120, 'L');
  make({"part/stator/info/RESULT.TXT", "part/stator/info/S.T", "part/stator/info/S.B",
        "part/stator/info/" + long_name, "part/stator/stat/S", "part/stator/features/F"});
  write("usr_data/misc/fu.cp", "usr_data/sub\r\n");
  ASSERT_TRUE(load_part("stator"));
  open(FileCopy);
  EXPECT_THAT(utility->view().rows, ElementsAre("stator/", "part/", "usr_data/sub/"));
  open(FileCopy, {"stator/", "info/"});
  EXPECT_THAT(utility->view().rows, ElementsAre(long_name, "RESULT.TXT", "S.B"));
  take({"S.B"});
  for (const char* header : {"part/stator/info/", "part/stator/", ""}) {
    press("QydUpOne");
    EXPECT_EQ(utility->view().header, header);
  }
  open(FileEdit, {"part/", "stator/"});
  EXPECT_THAT(utility->view().rows,
              ElementsAre("cad/", "contour/", "features/", "info/", "plot/", "program/"));
}

TEST_F(AtTheFiles, PathsOutsideTheTreeAreRefused) {
  make({"part/P/info/a"});
  tree.write("/u/tmp/outside", "x");
  for (const auto utility : {FileCopy, FileDel, FileBack})
    for (const char* path : {"/u/tmp/outside", "/u/qt7/../tmp/*", "../../tmp/outside"}) {
      open(utility, {"part/"});
      type(path);
      EXPECT_THAT(window.shown, has_text(70)) << path;
    }
  open(FileDel);
  type("part/P/info/a");
  EXPECT_THAT(window.shown, has_text(70));
  EXPECT_TRUE(tree.exists("/u/tmp/outside") && tree.exists("/u/qt7/part/P/info/a"));
}

TEST_F(AtTheFiles, CopyRefusesWhatWouldGoWrong) {
  make({"part/A/program/llf", "part/B/program/llf", "part/B/program/dir/x", "part/FILE"});
  fs::create_directory_symlink("A", on_disk("part/ALIAS"));
  for (const auto& [source, target, text] : {std::tuple{"A/program/llf", "part/B/llf", 70},
                                             {"A/program/llf", "/u/tmp/a/b/c/d", 70},
                                             {"A/program/llf", "part/ALIAS/program/llf", 304},
                                             {"A/program/llf", "part/B/program/dir", 181},
                                             {"A/program/llf", "part/C/program/llf", 408},
                                             {"A/program/none", "part/B/program/x", 144},
                                             {"A/program/*", "part/B/program/*", 70},
                                             {"A", "part/FILE", 145},
                                             {"A", "part/Plate 3", 200},
                                             {"A", "part/A-name-too-long", 204}}) {
    open(FileCopy);
    type(kPartsFolder + source);
    type(target);
    EXPECT_THAT(window.shown, has_text(text)) << target;
    EXPECT_THAT(window.shown, Not(has_text(161))) << target;
  }
  EXPECT_THAT(files_in("part"),
              ElementsAre("A/program/llf", "B/program/dir/x", "B/program/llf", "FILE"));
}

TEST_F(AtTheFiles, TheFilesWithThePasswordsAreNeitherReadNorChanged) {
  script("shell/dovi", "cat \"$1\" >> \"$QT7_ROOT/shown\"");
  make({"sys_data/files/other", "files/passwords.txt", "usr_data/misc/A"});
  fs::create_symlink("../../sys_data/files/passwords.txt", on_disk("usr_data/misc/LINK"));
  const std::string table = read("sys_data/files/password.bin"),
                    installed = read("sys_data/files/passwords.txt");
  const auto use = [this](auto make_utility, const std::string& path, const char* target = "") {
    open(make_utility);
    type(kTree + path);
    if (make_utility == FilePrint) hot_key("wScreen");
    if (*target) type(target);
    return window.shown;
  };
  for (const char* file :
       {"sys_data/files/passwords.txt", "sys_data/files/password.bin", "usr_data/misc/LINK"}) {
    EXPECT_THAT(use(FileEdit, file), has_text(439)) << file;
    EXPECT_THAT(use(FilePrint, file), has_text(439)) << file;
    EXPECT_THAT(use(FileCopy, file, "usr_data/misc/B"), has_text(439)) << file;
    EXPECT_THAT(use(FileCopy, "usr_data/misc/A", file), has_text(439)) << file;
    EXPECT_THAT(use(FileDel, file), has_text(439)) << file;
  }
  EXPECT_THAT(use(FileCopy, "files", "sys_data"), has_text(439));
  use(FileCopy, "sys_data", "sys_copy");
  EXPECT_THAT(files_in("sys_copy/files"), AllOf(Contains("other"), Not(Contains("passwords.txt"))));
  use(FileDel, "sys_data/files/*");
  EXPECT_THAT(files_in("sys_data/files"), ElementsAre("password.bin", "passwords.txt"));
  EXPECT_EQ(read("sys_data/files/password.bin"), table);
  EXPECT_EQ(read("sys_data/files/passwords.txt"), installed);
  EXPECT_FALSE(tree.exists("/shown"));
}

TEST_F(AtTheFiles, CopyAsksBeforeItOverwritesAndAFullDiskLeavesTheOldFile) {
  write("part/A/program/llf", std::string(5000, 'x'));
  write("part/B/program/llf", "old");
  open(FileCopy, {"part/", "A/", "program/", "llf"});
  EXPECT_EQ(utility->input.typed, "part/A/program/");
  window.answers = {false};
  type("part/B/program/llf");
  EXPECT_THAT(window.shown, has_text(255));
  if (const test::FullDisk full(100); true) type("part/B/program/llf");
  EXPECT_THAT(files_window.listed, ElementsAre(HasSubstr("llf: ")));
  EXPECT_EQ(read("part/B/program/llf"), "old");
  type("part/B/program/*");
  EXPECT_EQ(read("part/B/program/llf").size(), 5000u);
  EXPECT_THAT(files_in("part/B"), ElementsAre("program/llf"));
}

TEST_F(AtTheFiles, CopyKeepsTheCaseOfNamesThatArePickedOrExist) {
  make({"part/A/feature/features", "part/A/feature/" + kOdd, "part/B/feature/old"});
  open(FileCopy, {"part/", "A/", "feature/"});
  take({shown(kOdd), "features"});
  type("part/B/feature/*");
  for (const char* name : {"features", "old", "new"}) type(std::string("part/B/feature/") + name);
  EXPECT_THAT(files_in("part/B/feature"), ElementsAre(kOdd, "NEW", "features", "old"));
  EXPECT_EQ(read("part/B/feature/old"), "part/A/feature/features");

  open(FileCopy, {"part/"});
  type("features");
  type("*.bak");
  EXPECT_EQ(read("part/A/feature/features.BAK"), "part/A/feature/features");
  EXPECT_TRUE(fs::exists(on_disk("part/B/feature/features.BAK")));
}

TEST_F(AtTheFiles, APatternsFileIsCopiedBeforeItIsOverwritten) {
  make({"part/P/info/A", "part/P/info/AX"});
  open(FileCopy);
  type("/u/qt7/part/P/info/*");
  type("*X");
  EXPECT_EQ(read("part/P/info/AX"), "part/P/info/A");
  EXPECT_EQ(read("part/P/info/AXX"), "part/P/info/AX");
}

TEST_F(AtTheFiles, ACopiedFolderKeepsItsTimesAndLinksAndLandsInsideOneThatExists) {
  make({"part/A/program/llf", "part/A/program/llf.B"});
  fs::last_write_time(on_disk("part/A/program/llf.B"), {});
  fs::create_directory_symlink("/etc", on_disk("part/A/link"));
  open(FileCopy, {"part/"});
  mark({"A/"});
  press("QydEntireDir");
  type("part/b/");
  EXPECT_THAT(window.shown, has_text(156));
  EXPECT_TRUE(fs::is_symlink(on_disk("part/b/link")));
  EXPECT_EQ(fs::last_write_time(on_disk("part/b/program/llf.B")), fs::file_time_type());
  type("part/b");
  EXPECT_THAT(window.shown, HasSubstr(GetLabText(406) + " part/b/A"));
  EXPECT_THAT(files_in("part/b"),
              ElementsAre("A/program/llf", "A/program/llf.B", "program/llf", "program/llf.B"));
  type("part/b");
  EXPECT_THAT(window.shown, Not(has_text(408)));
}

TEST_F(AtTheFiles, ACopyGoesThroughALinkAndADeletionTakesTheLink) {
  make({"part/P/a", "part/Q/shared"});
  fs::create_symlink("../Q/shared", on_disk("part/P/link"));
  open(FileCopy);
  type("/u/qt7/part/P/a");
  type("part/P/link");
  EXPECT_EQ(read("part/Q/shared"), "part/P/a");
  fs::create_directory_symlink("../Q", on_disk("part/P/folder"));
  open(FileDel, {"part/", "P/"});
  mark({"folder/"});
  press("QydFileDelete");
  EXPECT_THAT(utility->view().rows, ElementsAre("a", "link"));
  EXPECT_EQ(read("part/Q/shared"), "part/P/a");
  fs::remove(on_disk("part/Q/shared"));
  take({"link"});
  EXPECT_THAT(files_in("part"), ElementsAre("P/a"));
}

TEST_F(AtTheFiles, DeleteTakesExactlyTheFilesThatItsQuestionLists) {
  const Paths all = {"A/contour/B.001", "A/contour/b.nom", "A/info/" + kOdd, "A/info/llf",
                     "A/program/llf",   "A/program/llf.R", "A/stat/S",       "B/info/stat/S",
                     "B/stat/S",        "B/stat/deep/llf"};
  const struct {
    Paths folders;
    std::function<void()> action;
    Paths gone;
  } cases[] = {
      {{}, [&] { type("/u/qt7/part/*/stat/*"); }, {"A/stat/S", "B/stat/S", "B/stat/deep/llf"}},
      {{}, [&] { type("/u/qt7/part/B*/stat/S"); }, {"B/stat/S"}},
      {{"part/"}, [&] { type("llf"); }, {"A/info/llf", "A/program/llf", "B/stat/deep/llf"}},
      {{"part/", "A/", "contour/"}, [&] { type("b.001"); }, {"A/contour/B.001"}},
      {{"part/", "A/", "contour/"}, [&] { type("b.nom"); }, {"A/contour/b.nom"}},
      {{"part/", "A/", "contour/"}, [&] { hot_key("Hotkey1"); }, {"A/contour/B.001"}},
      {{"part/", "A/", "program/"}, [&] { hot_key("Hotkey1"); }, {"A/program/llf.R"}},
      {{"part/", "A/", "info/"}, [&] { hot_key("Hotkey2"); }, {"A/info/" + kOdd, "A/info/llf"}},
      {{"part/", "A/", "info/"}, [&] { take({shown(kOdd)}); }, {"A/info/" + kOdd}},
      {{"part/"}, [&] { window.answers = {false}, type("*"); }, {}},
  };
  for (const auto& [folders, action, gone] : cases) {
    Paths left;
    for (const std::string& file : all) {
      write("part/" + file, "x");
      if (!std::ranges::count(gone, file)) left.push_back(file);
    }
    open(FileDel, folders);
    action();
    EXPECT_EQ(files_in("part"), left);
    EXPECT_EQ(files_window.listed.size(), gone.empty() ? all.size() : gone.size());
    EXPECT_THAT(window.shown, HasSubstr(": " + std::to_string(files_window.listed.size()) + "\n"));
  }
}

TEST_F(AtTheFiles, ASubroutinesCompiledFilesGoWithIt) {
  make({"usr_data/sub/S", "usr_data/sub/S.E", "usr_data/sub/S.T", "usr_data/sub/S2.T"});
  open(FileDel, {"usr_data/sub/", "S"});
  EXPECT_THAT(files_window.listed, Contains("usr_data/sub/S.T"));
  EXPECT_THAT(files_in("usr_data/sub"), ElementsAre("S2.T"));
}

TEST_F(AtTheFiles, DeletingAPartFollowsNoLinkSparesNewFilesAndUnselectsIt) {
  make({"part/P/info/a", "part/Q/info/a"});
  fs::create_directory_symlink("../Q", on_disk("part/P/link"));
  ASSERT_TRUE(load_part("P"));
  state().panel.usable[kExecuteButton] = true;
  open(FileDel, {"part/"});
  files_window.meanwhile = [this] { make({"part/P/info/new"}); };
  mark({"P/"});
  press("QydFileDelete");
  EXPECT_THAT(files_window.listed, Contains(HasSubstr("part/P/info: ")));
  EXPECT_THAT(files_in("part"), ElementsAre("P/info/new", "Q/info/a"));
  EXPECT_EQ(state().Selection, "P");

  files_window = {};
  press("QydFileDelete");
  EXPECT_THAT(utility->view().rows, ElementsAre("Q/"));
  EXPECT_EQ(state().Selection, "");
  EXPECT_FALSE(state().panel.usable[kExecuteButton]);
}

TEST_F(AtTheFiles, AllButDependentsDeletesOnlyAfterACompleteList) {
  make({"part/P/info/NEEDED", "part/P/info/OTHER"});
  const auto clear_part = [this] {
    open(FileDel, {"part/"});
    mark({"P/"});
    press("QydAllButDepend");
  };
  write("part/P/program/llf", "NO/SUCH; 1\n");
  clear_part();
  EXPECT_THAT(window.shown, HasSubstr("Problem with P in line"));
  EXPECT_EQ(files_in("part").size(), 3u);

  write("part/P/program/llf", "FILE/PRINT; \"/u/qt7/part/P/program/../info/NEEDED\"\n");
  clear_part();
  EXPECT_THAT(window.shown, has_text(413));
  EXPECT_THAT(files_in("part"), ElementsAre("P/info/NEEDED", "P/program/llf"));

  for (const char* lister : {"exit 0", "echo /u/qt7/part/P/program/llf; exit 1"}) {
    script("xeq/partfilelist.exe", lister);
    clear_part();
    EXPECT_THAT(window.shown, has_text(403));
    EXPECT_EQ(files_in("part").size(), 2u);
  }
}

TEST_F(AtTheFiles, ThePartThatRunsIsNeitherDeletedNorOverwritten) {
  make({"part/P/info/a", "part/Q/info/a"});
  fs::create_directory_symlink("P", on_disk("part/ALIAS"));
  ASSERT_TRUE(load_part("P"));
  open(FileBack);
  hot_key("AllParts");
  press("BuOK");
  write("part/P/info/a", "newer");

  measuring() = MeasuringSlot([](ServerMessage&) { return true; });
  measuring().StartDalvo(Run::kLearn);
  const std::function<void()> attempts[] = {
      [&] { open(FileDel), hot_key("Hotkey1"); },
      [&] { open(FileDel), type("/u/qt7/part/ALIAS/info/a"); },
      [&] { open(FileCopy), type("/u/qt7/part/Q/info/a"), type("part/P/info/a"); },
      [&] { open(FileRest), press("QydDoRestore"), utility->OkCallback(); },
      [&] { open(FileEdit), hot_key("Hotkey1"); },
      [&] { open(FileBlockEdit, {"P/"}); }};
  for (const auto& attempt : attempts) {
    attempt();
    EXPECT_THAT(window.shown, has_text(404));
    EXPECT_EQ(read("part/P/info/a"), "newer");
  }
  script("shell/dovi", "echo edited > \"$1\"");
  open(FilePrint), type("/u/qt7/part/ALIAS/info/a"), hot_key("wScreen");
  EXPECT_THAT(window.shown, has_text(438));
  EXPECT_EQ(read("part/P/info/a"), "newer");
  open(FilePrint), type("/u/qt7/part/ALIAS/info/a");
  fs::remove_all(tree("/u/tmp"));
  hot_key("wScreen");
  EXPECT_THAT(window.shown, AllOf(has_text(350), HasSubstr("/u/tmp")));
  fs::create_directory(tree("/u/tmp"));
  open(FileDel), type("/u/qt7/part/Q/info/a");
  EXPECT_THAT(files_in("part/Q"), IsEmpty());
  measuring().server_died();
}

TEST_F(AtTheFiles, PrintShowsEachFilesOwnContentOrSaysWhyNot) {
  script("shell/dovi", "cat \"$1\" >> \"$QT7_ROOT/shown\"");
  const int32_t head[3 + 144 / 4] = {1, 5020};  // and one record
  write("run_data/alignment/" + kOdd, {reinterpret_cast<const char*>(head), sizeof head});
  write("run_data/alignment/DAMAGED", "x");
  make({"part/P/info/a", "part/P/info/deep/b"});
  open(FilePrint, {"run_data/alignment/"});
  take({shown(kOdd), "DAMAGED"});
  hot_key("wScreen");
  const std::string dumped = tree.read("/shown");
  EXPECT_THAT(dumped, HasSubstr("for file: /u/qt7/run_data/alignment/" + kOdd + "\n  software"));
  hot_key("wScreen");
  EXPECT_THAT(window.shown, has_text(427));

  open(FilePrint, {"part/"});
  type("P/info/*");
  hot_key("wScreen");
  EXPECT_EQ(tree.read("/shown"), dumped + "part/P/info/apart/P/info/deep/b");
  type("P/info/a");
  hot_key("wPrint");  // there is no server
  EXPECT_THAT(window.shown, has_text(186));
  EXPECT_THAT(list_directory("/u/tmp"), IsEmpty());
}

TEST_F(AtTheFiles, EditChoosesTheEditorAndRunsTheShopsRule) {
  for (const std::string name : {"dovi", "dobitmap", "donomalign", "after"})
    script("shell/" + name,
           "for f; do echo " + name + " \"${f##*/}\" >> \"$QT7_ROOT/log\"; done; touch \"$1\"");
  script("xeq/start.exe", "shift; exec \"$@\"");
  write("shell/DOSHELLS", "noblank\n/template/  +after\n");
  make({"usr_data/321nom/N", "usr_data/icon/A", "usr_data/icon/B", "usr_data/template/T 'x'"});
  const auto edit = [this](const char* path) {
    fs::remove(tree("/log"));
    open(FileEdit);
    type(kTree + "usr_data/" + path);
    return tree.read("/log");
  };
  EXPECT_EQ(edit("321nom/N"), "dovi N\n");
  make({"xeq/nomalign.exe"});
  EXPECT_EQ(edit("321nom/N"), "donomalign N\n");
  EXPECT_EQ(edit("icon/*"), "dobitmap A\ndobitmap B\n");
  EXPECT_EQ(edit("template/T*"), "dovi T 'x'\nafter T 'x'\n");
  EXPECT_EQ(edit("template/Z*"), "");
  window.answers = {true, false};
  EXPECT_EQ(edit("template/new"), "dovi NEW\n");
  EXPECT_THAT(window.shown, has_text(263));
}

TEST_F(AtTheFiles, OnlyAnEditedProgramLeavesItsFormerText) {
  make({"part/P/program/llf", "part/P/info/a"});
  for (const char* command : {"true", "echo 'B = 2' >> \"$1\""}) {
    script("shell/dovi", command);
    for (const char* file : {"part/P/program/llf", "part/P/info/a"}) {
      open(FileEdit);
      type(kTree + file);
    }
    EXPECT_EQ(fs::exists(on_disk("part/P/program/llf.000")), command[0] == 'e');
  }
  EXPECT_EQ(read("part/P/program/llf.000"), "part/P/program/llf");
  EXPECT_THAT(files_in("part/P/info"), ElementsAre("a"));
}

TEST_F(AtTheFiles, AnEditedFileKeepsItsModeItsLinkAndItsNeighbours) {
  namespace fs = std::filesystem;
  script("terminal", "for last; do :; done; echo '# more' >> \"$last\"");
  script("usr_data/shell/RUN", "true");
  make({"usr_data/shell/RUN.new", "usr_data/shell/LINK.new"});
  fs::create_symlink("RUN", on_disk("usr_data/shell/LINK"));
  setenv("XXTERM", on_disk("terminal").c_str(), 1), setenv("EDITOR", "true", 1);
  open(FileEdit);
  for (const char* name : {"RUN", "LINK", "FRESH"}) type(kTree + "usr_data/shell/" + name);
  unsetenv("XXTERM"), unsetenv("EDITOR");
  EXPECT_EQ(read("usr_data/shell/RUN"), "#!/bin/sh\ntrue\n# more\n# more\n");
  EXPECT_EQ(fs::status(on_disk("usr_data/shell/RUN")).permissions(), fs::perms::owner_all);
  EXPECT_EQ(fs::status(on_disk("usr_data/shell/FRESH")).permissions(),
            fs::status(on_disk("usr_data/shell/RUN.new")).permissions());
  EXPECT_THAT(files_in("usr_data/shell"),
              testing::ElementsAre("FRESH", "LINK", "LINK.new", "RUN", "RUN.new"));
}

TEST_F(AtTheFiles, AnEditThatWasCutOffLeavesTheFileAndACopy) {
  make({"part/P/info/a"});
  const std::pair<const char*, std::string> variables[] = {
      {"XXTERM", on_disk("terminal")}, {"EDITOR", on_disk("editor")}, {"TMPDIR", tree("/u/tmp")}};
  // As nano: it outlives its window for a moment.
  script("editor",
         "for copy; do :; done\n"
         "trap 'sleep 0.5; echo typed > \"$copy.save\"; exit' HUP\n"
         "touch \"$copy.open\"\n"
         "while :; do sleep 0.1; done");
  for (const auto& [name, value] : variables) setenv(name, value.c_str(), 1);
  const auto edit = [this](const std::string& meanwhile) {
    script("terminal", "for copy; do :; done; echo edited > \"$copy\"\n" + meanwhile);
    open(FileEdit);
    type("/u/qt7/part/P/info/a");
    EXPECT_THAT(window.shown, has_text(390));
    return read("part/P/info/a");
  };
  {
    const test::FullDisk full(5000);
    EXPECT_EQ(edit(""), "part/P/info/a");
  }
  EXPECT_EQ(edit("echo result > \"$QT7_ROOT/u/qt7/part/P/info/a\""), "result\n");

  const auto rescued = [&](const char* before) {
    script("terminal", std::string("for copy; do :; done\n") + before +
                           "\nwhile [ \"$1\" != -e ]; do shift; done; shift; \"$@\" &\n"
                           "until [ -e \"$copy.open\" ]; do sleep 0.1; done; kill -HUP $!");
    open(FileEdit);
    type("/u/qt7/part/P/info/a");
    EXPECT_THAT(window.shown, has_text(390));
    std::string found;
    for (const auto& entry : fs::recursive_directory_iterator(tree("/u/tmp")))
      if (entry.path().filename() == "a.save")
        found += tree.read(entry.path().string().substr(tree("/").string().size() - 1));
    return found + read("part/P/info/a");
  };
  EXPECT_EQ(rescued(""), "typed\nresult\n");
  EXPECT_EQ(rescued("echo saved > \"$copy\""), "typed\ntyped\nsaved\n");
  for (const auto& [name, value] : variables) unsetenv(name);
}

TEST_F(AtTheFiles, AnEditedSubroutineIsRebuiltInTheFormThatItHad) {
  script("shell/dovi", "cp \"$QT7_ROOT/typed\" \"$1\"");
  const auto edit = [this](const std::string& line) {
    tree.write("/typed", "S = SUBROUTINE/START;\n" + line + "\nSUBROUTINE/END;\n");
    open(FileEdit);
    type("/u/qt7/usr_data/sub/S");
  };
  make({"usr_data/sub/S"});
  edit("ALIGN/RECALL; FIRST");
  EXPECT_THAT(files_in("usr_data/sub"), ElementsAre("S", "S.E", "S.L", "S.R", "S.T"));
  edit("NO/SUCH; 1");
  EXPECT_THAT(window.shown,
              HasSubstr("file S, line 2: NO/SUCH; 1\nPrograms go on with its former version."));
  EXPECT_THAT(read("usr_data/sub/S.R"), HasSubstr("FIRST"));

  edit("ALIGN/RECALL; FIRST");
  tree.write("/u/tmp/SCRIPT", ".I USER\n.O USER\n.P S\n.L S\n");
  ASSERT_EQ(std::system((on_disk("xeq/sublibmake").string() + " /u/tmp/SCRIPT").c_str()), 0);
  for (const char* name : {"S.E", "S.L", "S.R", "S.T"}) fs::remove(on_disk("usr_data/sub/") / name);
  edit("ALIGN/RECALL; SECOND");
  EXPECT_EQ(window.shown, "");
  EXPECT_THAT(files_in("usr_data/sub"), ElementsAre("S", "S.B"));
  EXPECT_THAT(read("usr_data/sub/S.B"), HasSubstr("SECOND"));
}

TEST_F(AtTheFiles, ThePartsEditorsAreStartedOrNamed) {
  make({"part/P/contour/A", "part/Q/contour"});
  open(FileBlockEdit, {"part/", "P/"});
  EXPECT_THAT(window.shown, HasSubstr("blockmover.exe"));
  for (const char* editor : {"xeq/blockmover.exe", "xeq/contourpad.exe"})
    script(editor, "echo \"$@\" >> \"$QT7_ROOT/log\"");
  type("/u/qt7/part/Q");
  open(FileContourEdit, {"part/", "P/", "Q/"});
  EXPECT_THAT(window.shown, HasSubstr("part/Q/contour " + GetLabText(181)));
  EXPECT_EQ(tree.read("/log"), "Q\n/u/qt7/part/P/contour\n");
}

}  // namespace
}  // namespace qt7::qyd
