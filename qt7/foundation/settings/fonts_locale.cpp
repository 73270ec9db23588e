#include "qt7/foundation/settings/fonts_locale.h"

#include <array>
#include <clocale>
#include <cstdio>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"

namespace qt7 {
namespace {

constexpr int kJapanese = 6;
constexpr std::size_t kLongestName = 78;

using FontNameList = std::array<std::string, kFonts>;
const FontNameList kDefaults = {"-adobe-courier-medium-r-normal--10-*-iso8859-1",
                                "-adobe-courier-bold-r-normal--10-*-iso8859-1",
                                "-adobe-courier-medium-r-normal--12-*-iso8859-1",
                                "-adobe-courier-bold-r-normal--12-*-iso8859-1",
                                "-adobe-courier-medium-r-normal--14-*-iso8859-1",
                                "-adobe-courier-bold-r-normal--14-*-iso8859-1",
                                "-adobe-courier-medium-r-normal--18-*-iso8859-1",
                                "-adobe-courier-bold-r-normal--18-*-iso8859-1",
                                "-adobe-courier-medium-r-normal--20-*-iso8859-1",
                                "-adobe-courier-bold-r-normal--20-*-iso8859-1",
                                "-adobe-courier-medium-r-normal--24-*-iso8859-1",
                                "-adobe-courier-bold-r-normal--24-*-iso8859-1",
                                "-adobe-courier-bold-r-*-200-*",
                                "-adobe-courier-bold-r-normal--10-*-iso8859-1",
                                "-adobe-courier-bold-r-normal--10-*-iso8859-1"};

enum FontFileState { kNotRead = 0, kRead = 1, kNotReadable = -1 };

struct Fonts {
  FontFileState state = kNotRead;
  FontNameList FontNames = kDefaults;
  std::string path = "_fontlist";
};
Fonts fonts;

void take_names(const std::string& text) {
  fonts.FontNames = kDefaults;
  std::size_t next = 0;
  for (const std::string_view line : split_lines(text)) {
    if (next == kFonts) break;
    if (!line.starts_with('!')) fonts.FontNames[next++] = line.substr(0, kLongestName);
  }
}

}  // namespace

int CheckFontFile() {
  // Without settings the language is English, which is all that matters here.
  InitConfigure();
  SetLocaleEnvironment();
  std::string text;
  int result = f_FileExists("_fontlist", kMiscFile, 2, fonts.path);
  if (result == kOk) result = read_file(fonts.path, text);
  fonts.state = result == kOk ? kRead : kNotReadable;
  if (result == kOk) take_names(text);
  return result;
}

void ReloadFontDesc() { fonts.state = kNotRead; }

const char* GetFontDesc(const char* caller, int n) {
  if (fonts.state == kNotRead) CheckFontFile();
  if (fonts.state == kNotReadable)
    std::printf("%s(%s): Could not read file %s (will use defaults)\n", "GetFontDesc", caller,
                fonts.path.c_str());
  if (n < 0 || n >= kFonts) {
    std::printf("%s(%s): Bad index %d (Will use index 0)\n", "GetFontDesc", caller, n);
    n = 0;
  }
  return fonts.FontNames[n].c_str();
}

void SetLocaleEnvironment() {
  std::setlocale(LC_ALL, "C");
  if (IntConf(setting::kLanguage) != kJapanese) return;
  std::setlocale(LC_CTYPE, "ja_JP.eucJP");
  std::setlocale(LC_COLLATE, "ja_JP.eucJP");
}

}  // namespace qt7
