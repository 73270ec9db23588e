// Case, blanks, quotes and numbers in texts of the operator.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

// Bytes above 126 stay as they are in Japanese. Whoever reads the settings says which language it
// is.
void set_japanese_case(bool on);
int TKtoupper(int character);
int TKtolower(int character);

char* StrUpper(char* text);
void StrUpper(std::string& text);
std::string upper(std::string_view text);
void strnupr(char* text, int n);
void StrPack(std::string& text);  // removes every blank and tab
std::string_view StripLeading(std::string_view text);
std::string_view StripTrailing(std::string_view text);
std::string StrKEYWD(std::string_view text);
int strnl(std::string_view text);
bool StrIsNum(std::string_view text);

// Takes a quoted or plain text from source; gives what follows it.
std::string_view get_a_quote(std::string_view source, std::string& target, bool keep);
std::string StripQuote(std::string_view text);
// Whether the name stands in the text as a word, not as a part of a longer one.
bool mentions(std::string_view text, std::string_view name);

// One text that a screen leaves for another. Null before the first put_tmp.
const char* put_tmp(std::string_view text);
const char* get_tmp();

// A buffer cut into slots, with a table of pointers in front. Gives the number of slots.
int u_FmtBuf(char* buffer, int size, int slot_size);
void noisy(int n);
void bell();

// Entry of the name lists that selection screens show.
struct NameRecord {
  FixedText<28> name;
  int32_t key = 0;  // a time or a number
};
static_assert(sizeof(NameRecord) == 32);
// Order 1: newest first, then by name; others: by name, then newest first.
void DOSORT(NameRecord* records, int count, int order);

}  // namespace qt7
