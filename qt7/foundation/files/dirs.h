// Where macros, pages, icons and help stand, by language and by extension; whole files at once.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

enum FileClass {
  kMacroClass = 0,   // ".MAC"
  kPageClass,        // ".PAG"
  kIconClass,        // ".ICN"
  kHelpClass,        // ".HLP"
  kHelpIndexClass,   // ".IDX"
  kPlainClass,       // the name as given
  kScratchClass,     // in "/u/tmp"
  kProgramTextClass  // of the part with that name
};

// The language's directories; the name is that of GetLangDir.
int dirLang(std::string_view language_directory);

std::string_view dirExt(int file_class);
bool dirIsExt(std::string_view name, int file_class);
// The class of the name's extension, kPlainClass without one, kErrFileExtension for an unknown one.
int dirEXT(std::string_view name);
// The operator's file, or the shipped one when there is none. 0, kErrFileMissing or
// kErrFileExtension. The last three classes only build the path.
int dirPath(std::string& path, std::string_view name, int file_class);

// 0; -1 when a file can't be opened, kErrWrite or kErrRead when copying fails. The target is then
// as it was.
int filecopy(std::string_view target, std::string_view source);
int filecat(std::string_view target, std::string_view source);     // appends
int fileread(std::string_view path, std::string& text, int size);  // at most size - 1 bytes
int filewrite(std::string_view path, std::string_view text);

}  // namespace qt7
