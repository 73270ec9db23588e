#include "qt7/foundation/text/text.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <optional>

namespace qt7 {
namespace {

bool japanese_case = false;
std::optional<std::string> left_text;

bool is_blank(char c) { return c == ' ' || c == '\t'; }
bool is_line_end(char c) { return c == '\r' || c == '\n'; }

}  // namespace

void set_japanese_case(bool on) { japanese_case = on; }

int TKtoupper(int character) {
  const int byte = character & 0xff;
  return japanese_case && byte > 126 ? character : std::toupper(byte);
}

int TKtolower(int character) {
  const int byte = character & 0xff;
  return japanese_case && byte > 126 ? character : std::tolower(byte);
}

char* StrUpper(char* text) {
  if (text) strnupr(text, static_cast<int>(std::strlen(text)));
  return text;
}

void StrUpper(std::string& text) {
  for (char& c : text) c = static_cast<char>(TKtoupper(c));
}

std::string upper(std::string_view text) {
  std::string result(text);
  StrUpper(result);
  return result;
}

void strnupr(char* text, int n) {
  for (int i = 0; i < n && text[i]; ++i) text[i] = static_cast<char>(TKtoupper(text[i]));
}

void StrPack(std::string& text) { std::erase_if(text, is_blank); }

std::string_view StripLeading(std::string_view text) {
  while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
  return text;
}

std::string_view StripTrailing(std::string_view text) {
  while (!text.empty() && is_blank(text.back())) text.remove_suffix(1);
  return text;
}

std::string StrKEYWD(std::string_view text) {
  text = StripLeading(text);
  return upper(text.substr(0, text.find_first_of(" \t")));
}

int strnl(std::string_view text) {
  return static_cast<int>(std::count(text.begin(), text.end(), '\n'));
}

bool StrIsNum(std::string_view text) {
  text = StripTrailing(StripLeading(text));
  int signs = 0, points = 0;
  for (const char c : text) {
    if (c == '+' || c == '-')
      ++signs;
    else if (c == '.')
      ++points;
    else if (c < '0' || c > '9')
      return false;
  }
  return !text.empty() && signs <= 1 && points <= 1;
}

std::string_view get_a_quote(std::string_view source, std::string& target, bool keep) {
  source = StripLeading(source);
  target.clear();
  if (!source.starts_with('"')) {
    target = source;
    return source.substr(source.size());
  }
  if (keep) target += '"';
  std::size_t i = 1;
  for (; i < source.size() && source[i] != '"' && !is_line_end(source[i]); ++i) {
    if (source[i] != '\\' || i + 1 == source.size()) {
      target += source[i];
      continue;
    }
    switch (const char escaped = source[++i]) {
      case 'n':
      case 'r':
        target += '\n';
        break;
      case 't':
        target += '\t';
        break;
      case '"':
        if (keep) target += '\\';
        [[fallthrough]];
      default:
        target += escaped;
    }
  }
  if (i < source.size() && source[i] == '"') {
    if (keep) target += '"';
    ++i;
  }
  return source.substr(i);
}

std::string StripQuote(std::string_view text) {
  if (!StripLeading(text).starts_with('"')) return std::string(text);
  std::string content;
  get_a_quote(text, content, false);
  return content;
}

bool mentions(std::string_view text, std::string_view name) {
  const auto is_of_a_name = [text](std::size_t at) {
    return at < text.size() &&
           (std::isalnum(static_cast<unsigned char>(text[at])) || text[at] == '_');
  };
  for (std::size_t at = text.find(name); at != text.npos; at = text.find(name, at + 1))
    if (!is_of_a_name(at - 1) && !is_of_a_name(at + name.size())) return true;
  return false;
}

const char* put_tmp(std::string_view text) { return left_text.emplace(text).c_str(); }

const char* get_tmp() { return left_text ? left_text->c_str() : nullptr; }

int u_FmtBuf(char* buffer, int size, int slot_size) {
  if (size <= 0 || slot_size <= 0) return 0;
  const int count = size / (slot_size + static_cast<int>(sizeof(char*)));
  char* slot = buffer + static_cast<std::size_t>(count) * sizeof(char*);
  for (int i = 0; i < count; ++i, slot += slot_size)
    std::memcpy(buffer + static_cast<std::size_t>(i) * sizeof(char*), &slot, sizeof slot);
  return count;
}

void noisy(int n) {
  for (int i = 0; i < n; ++i) std::fputc('\a', stdout);
  std::fflush(stdout);
}

void bell() { noisy(1); }

void DOSORT(NameRecord* records, int count, int order) {
  if (!records || count < 2) return;
  std::stable_sort(records, records + count, [order](const NameRecord& a, const NameRecord& b) {
    const int names = a.name.view().compare(b.name.view());
    if (order == 1) return a.key != b.key ? a.key > b.key : names < 0;
    return names != 0 ? names < 0 : a.key > b.key;
  });
}

}  // namespace qt7
