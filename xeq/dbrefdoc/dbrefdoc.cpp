// Prints the reference of the part-program language from its databases:
//   dbrefdoc [LANGUAGE] [n]
// LANGUAGE is a language's letter, a (CAD model, with its appendix file), c (CAD model) or v (older
// language). Any second word adds the numbers of the databases. English also writes side lists
// below /u/qt7/doc/dbdump.
#include <cctype>
#include <cstdio>

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "xeq/dbrefdoc/reference.h"

int main(int argc, char** argv) {
  using namespace qt7;
  char letter = argc > 1 ? char(std::tolower(static_cast<unsigned char>(argv[1][0]))) : 'e';
  dbrefdoc::Choice choice;
  choice.appendix = letter == 'a';
  choice.cad_only = letter == 'a' || letter == 'c';
  choice.older = letter == 'v';
  choice.numbers = argc > 2;
  if (choice.cad_only || choice.older) letter = 'e';
  use_language(letter);
  if (OpenDb() != 0) {
    std::fprintf(stderr, "Unable to open database for language: %c\n", letter);
    return 1;
  }
  const dbrefdoc::Reference reference = dbrefdoc::write_reference(choice);
  CloseDb();
  if (std::fputs(reference.text.c_str(), stdout) == EOF || std::fflush(stdout) != 0) {
    std::perror("The reference can't be written");
    return 1;
  }
  if (letter != 'e') return 0;

  int result = make_directories("/u/qt7/doc/dbdump");
  const std::string missing = "/u/qt7/doc/dbdump/MISShints";
  if (!reference.files.contains(missing)) result |= remove_file(missing);
  for (const auto& [path, text] : reference.files) result |= replace_file(path, text);
  if (result != 0) std::fputs("The lists in /u/qt7/doc can't be written.\n", stderr);
  return result != 0;
}
