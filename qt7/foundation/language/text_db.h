// Files of numbered text lines in "/u/qt7/database/": a 32-bit count, then one line a record.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

struct TextDb {
  bool loaded = false;
  std::string bytes;
  struct Line {
    uint32_t start, length;
  };
  std::vector<Line> lines;

  std::string_view line(std::size_t index) const {
    return std::string_view(bytes).substr(lines[index].start, lines[index].length);
  }
};

// Lines end with LF or CR LF. A leading '_' of the name stands for the language letter. 0 when the
// file is loaded already; an unreadable one gives kErrFileMissing and enters the error history.
int OpenTextDb(TextDb& db, std::string_view file);
void CloseTextDb(TextDb& db);
// Record n, from 1. Empty and 0 below that, empty and kErrTextNumber beyond the last.
int GetTextDb(const TextDb& db, int n, std::string& text);

// The error texts: each CR and each LF ends a record, and record n answers n and -n, from 0.
int OpenRamDb(TextDb& db, std::string_view file);
void CloseRamDb(TextDb& db);
std::string GetRamDb(const TextDb& db, int index);
void DumpRamDb(const TextDb& db);

// The lines of a plain text file without their line ends.
std::vector<std::string_view> split_lines(std::string_view bytes);
// Blank-separated words of a line.
std::vector<std::string_view> split_words(std::string_view line);

}  // namespace qt7
