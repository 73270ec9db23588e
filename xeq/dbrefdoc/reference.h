// The reference of the part-program language, written from its databases alone.
#pragma once
#include <map>
#include <string>

namespace qt7::dbrefdoc {

struct Choice {
  bool cad_only = false;  // the commands of the CAD model instead of the others
  bool appendix = false;  // also "/u/qt7/doc/CadAppendix.txt"
  bool older = false;     // the options of the older language instead of today's
  bool numbers = false;   // with the numbers of texts, arguments and words
};

struct Reference {
  std::string text;                          // for standard output
  std::map<std::string, std::string> files;  // side lists, by path
};

// The databases are open.
Reference write_reference(const Choice& choice);

}  // namespace qt7::dbrefdoc
