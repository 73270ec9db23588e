// Texts of the current program that don't fit in a command's arguments. While a program of a
// library runs, new texts go to a temporary file; positions there are negative.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

inline constexpr int kTextBufferRoom = 40000;  // of a text block with its command line

int TempTextRTL(
    char letter);  // closes the temporary file; then 'O' makes a new one, 'D' removes it
// The text as it stands, line ends included. Gives where it begins.
[[nodiscard]] int WriteTextRTL(bool to_end, std::string_view text, int64_t& position);
int GetTextEndRTL(int64_t& position);

// While it lives, new texts go to the temporary file: those of a line that only runs once.
class PassingTexts {
 public:
  PassingTexts();
  ~PassingTexts();
  PassingTexts(const PassingTexts&) = delete;

 private:
  bool before_;
};

int GetPosTempRTL(bool to_end, int64_t& position);
int SetPosTempRTL(int64_t position);

void MultTextReadRTL(int64_t position);  // where ReadTextRTL(-1, ...) goes on
int ReadTextRTL(int64_t position, bool strip, std::string& text);

// The whole text block of a command. 0, kErrTextTooLong or kErrTextNumber.
int ReadTextBufferRTL(const Co& co, std::string& text, int room = kTextBufferRoom);
extern bool ReadTextBufferRTLFlag;  // the next ReadTextBufferRTL centres lines that begin with '%'
[[nodiscard]] int SaveTextBufferRTL(Co& co, std::string_view text);
// 1 when the line ended in braces and out is the line with the text block between them, else 0.
int ExpandTextBufferRTL(const Co& co, std::string_view line, std::string& out,
                        int room = kTextBufferRoom);

}  // namespace qt7
