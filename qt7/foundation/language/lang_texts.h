// Languages and the text databases: everything that the operator reads.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

enum TextKind { kTextGeneral, kText80, kText20, kTextDb, kTextNone, kText20English };

std::string GetLangDir();
std::string GetLangDirKnown(char letter);
char language_letter();
// For tools that print another language than the settings name. '\0': the settings' one again.
void use_language(char letter);
// Puts the language letter in the place of a leading '_'. 1 when there was one.
int GetLang(std::string& name);
std::string GetLangDb(std::string_view name);

int InitTextDb(int width);  // 20 or 80 alone
void FreeTextDb(int width);
int OpenTextKind(TextKind kind);
void CloseTextKind(TextKind kind);

int GetText(int n, std::string& text);
int GetTextStr(int kind, int n, std::string& text);
std::string GetTextPtr(int kind, int n);
std::string GetTextPtrReplace(int kind, int n, std::string_view text);
std::string TextBuild(int n, int width, std::string_view prefix, std::string_view suffix);
int GetPrintButton(int n, std::string& text);
std::string GetSID(int text_id);  // 4096 + n: record n of the 20-column texts
int CopySID(int text_id, std::string& text);
int GetCopyright(std::string& text);
std::string GetTitleDesc(int n);
std::string product_name();
std::string company_name();

}  // namespace qt7
