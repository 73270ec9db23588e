// The language table and the texts by kind and number.
#include "qt7/foundation/language/lang_texts.h"

#include <cstdlib>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

struct Language {
  char letter;
  const char* directory;
};
constexpr Language kLanguages[] = {{'e', "english"}, {'f', "french"},     {'g', "german"},
                                   {'h', "swedish"}, {'i', "italian"},    {'j', "spanish"},
                                   {'k', "kanji"},   {'l', "portuguese"}, {'m', "chinese"}};

constexpr const char* kDatabaseDirectory = "/u/qt7/database/";
constexpr const char* kProductCode = "QT7";
constexpr double kProgramVersion = 5.02;
constexpr int kPrintButtonEnd = 16;  // 80-column text
constexpr int kAboutText = 1, kText20Flag = 0x1000, kPrintButtonFlag = 0x2000;
constexpr std::size_t kLongestTitle = 79;

constexpr int kTextKinds = 6;
constexpr const char* kTextFiles[kTextKinds] = {"_text.data", "_80.data", "_20.data",
                                                "_db.data",   nullptr,    "e20.data"};

struct Texts {
  TextDb kinds[kTextKinds];
  std::string product, company;
};
Texts texts;

char chosen_letter = '\0';  // 0: as the settings say

const Language& language() {
  for (const Language& row : kLanguages)
    if (row.letter == chosen_letter) return row;
  const int number = IntConf(setting::kLanguage);
  const bool known = number >= 0 && number < static_cast<int>(std::size(kLanguages));
  return kLanguages[known ? number : 0];
}

int kind_of_width(int width) {
  if (width == 20) return kText20;
  if (width == 80) return kText80;
  return -1;
}

struct Release {
  std::string version = "1.0", year = "1991";
};
Release release() {
  std::string bytes;
  Release result;
  if (read_file(std::string(kDatabaseDirectory) + "VERSION", bytes) != kOk) return result;
  const auto lines = split_lines(bytes);
  result.version = !lines.empty() ? lines[0] : "";
  result.year = lines.size() > 1 ? lines[1] : "";
  return result;
}

}  // namespace

char language_letter() { return language().letter; }

void use_language(char letter) { chosen_letter = letter; }

std::string GetLangDir() { return language().directory; }

std::string GetLangDirKnown(char letter) {
  for (const Language& row : kLanguages)
    if (row.letter == letter) return row.directory;
  return kLanguages[0].directory;
}

int GetLang(std::string& name) {
  if (!name.starts_with('_')) return 0;
  name[0] = language_letter();
  return 1;
}

std::string GetLangDb(std::string_view name) {
  std::string local(name);
  GetLang(local);
  return kDatabaseDirectory + local;
}

int OpenTextKind(TextKind kind) {
  if (kind < 0 || kind >= kTextKinds || !kTextFiles[kind]) return kErrTextNumber;
  return OpenTextDb(texts.kinds[kind], kTextFiles[kind]);
}

void CloseTextKind(TextKind kind) {
  if (kind >= 0 && kind < kTextKinds) CloseTextDb(texts.kinds[kind]);
}

int InitTextDb(int width) {
  const int kind = kind_of_width(width);
  return kind < 0 ? -1 : OpenTextKind(static_cast<TextKind>(kind));
}

void FreeTextDb(int width) {
  const int kind = kind_of_width(width);
  if (kind >= 0) CloseTextKind(static_cast<TextKind>(kind));
}

int GetText(int n, std::string& text) { return GetTextStr(kTextGeneral, n, text); }

int GetTextStr(int kind, int n, std::string& text) {
  text.clear();
  if (kind < 0 || kind >= kTextKinds) return kErrTextNumber;
  const int result = GetTextDb(texts.kinds[kind], n, text);
  if (kind == kTextDb && (debuglevel & trace::kDatabaseNum)) text = format_text("{A%4d}", n) + text;
  return result;
}

std::string GetTextPtr(int kind, int n) {
  std::string text;
  GetTextStr(kind, n, text);
  return text;
}

std::string GetTextPtrReplace(int kind, int n, std::string_view text) {
  std::string result = GetTextPtr(kind, n);
  const std::size_t place = result.find('~');
  if (place != result.npos) result.replace(place, 1, text);
  return result;
}

std::string TextBuild(int n, int width, std::string_view prefix, std::string_view suffix) {
  const int kind = kind_of_width(width) < 0 ? kTextGeneral : kind_of_width(width);
  std::string text;
  if (GetTextStr(kind, n, text) != kOk)
    text = " >>GetText" + (kind == kTextGeneral ? "" : std::to_string(width)) + " FAILED<< ";
  return std::string(prefix) + text + std::string(suffix);
}

int GetPrintButton(int n, std::string& text) {
  const int result = GetTextStr(kText80, n, text);
  const bool two_lines = n == 9 || n == 10 || (n >= 13 && n <= 15);
  if (two_lines) text += "\n" + GetTextPtr(kText80, kPrintButtonEnd);
  return result;
}

std::string GetSID(int text_id) {
  std::string text;
  const int n = text_id & 0xfff;
  if (text_id & kText20Flag)
    GetTextStr(kText20, n, text);
  else if (text_id & kPrintButtonFlag)
    GetPrintButton(n, text);
  else if (text_id == kAboutText)
    GetCopyright(text);
  mp(2, "GetSID: key = %d, %s\n", text_id, text.c_str());
  return text;
}

int CopySID(int text_id, std::string& text) {
  text = GetSID(text_id);
  return static_cast<int>(text.size());
}

int GetCopyright(std::string& text) {
  text.clear();
  if (const int bad = InitConfigure()) return bad;
  if (const int bad = InitTextDb(20)) return bad;
  const char* company = TextConf(setting::kCompanyName);
  texts.product = kProductCode;
  texts.company = company ? company : "";
  const Release installed = release();
  text = texts.product + ", " + GetTextPtr(kText20, 70) + " " + installed.version + "\n\n" +
         GetTextPtr(kText20, 71) + " " + installed.year + "\n" +
         "Software for coordinate measuring machines\n" + GetTextPtr(kText20, 72);
  return kOk;
}

std::string GetTitleDesc(int n) {
  InitConfigure();
  const std::string path = GetLangDb("_title.data");
  std::string bytes;
  if (read_file(path, bytes) != kOk) return (path + ": FILE NOT FOUND").substr(0, kLongestTitle);
  std::string_view line;
  int number = -1;
  for (const std::string_view next :
       split_lines(std::string_view(bytes).substr(std::min<std::size_t>(4, bytes.size())))) {
    if (next.starts_with('!') || ++number != n) continue;
    line = next.substr(0, next.find('\r'));
    break;
  }
  if (line.empty())
    return (path + format_text(": RECORD NOT FOUND(%d)", n + 1)).substr(0, kLongestTitle);
  std::string version = format_text("%.2lf", kProgramVersion);
  const char* station = std::getenv("NETNAME");
  if (IntConf(setting::kSeveralStations) != 0 && station) version += format_text(" (%s)", station);
  std::string title;
  for (const char c : line) c == '#' ? title += version : title += c;
  return title.substr(0, kLongestTitle);
}

std::string product_name() { return texts.product; }
std::string company_name() { return texts.company; }

}  // namespace qt7
