// The readers of files that come from outside.
#pragma once
#include <span>

#include "tests/fuzz/mutation.h"

namespace qt7::fuzz {

struct Reader {
  const char* name;
  Texts (*seeds)(Dice&);
  // In the cage: 0 when the input was taken. Where there are several ways to read it, the dice
  // choose.
  int (*read)(const std::string& input, Dice&);
  // Where seeds are shorthand, the file that they stand for. Either is mutated.
  std::string (*file_of)(const std::string& shorthand) = nullptr;
  bool (*may_run_for_ever)(const std::string& input) = nullptr;
  Texts programs = {};  // all that can be started in its cage
};

std::span<const Reader> readers();

bool may_wait(const std::string& program);  // as long as its author likes

// Those that are no programs of their own: linked_readers.cpp.
int read_macro(const std::string& input, Dice&);
int read_page(const std::string& input, Dice&);
int read_plot(const std::string& input, Dice&);
int read_archive(const std::string& input, Dice&);

inline int commands_to_go = 0;  // until the operator aborts

void start_afresh();  // without what the last input has left
void lay_file(const std::string& system_path, const std::string& bytes);

}  // namespace qt7::fuzz
