// Parameters as the file spells them, and their packing into records.
#pragma once
#include <string_view>

#include "iges/library/global_section.h"

namespace qt7::iges {

// With the point, without trailing zeros.
std::string fmtreal(double value, int decimals);
// The same, but tiny fractions keep their digits in exponent form.
std::string fmtcoef(double value, int decimals);
std::string fmttext(std::string_view text);  // as a Hollerith string; nothing for an empty text

// One parameter list, cut into pieces of a record's data columns. Only a parameter that is longer
// than a record is split.
class PackedList {
 public:
  PackedList(std::size_t columns, Delimiters delimiters)
      : columns_(columns), delimiters_(delimiters) {}

  void add(std::string_view parameter);
  // Ends the list with the record delimiter. Each piece is filled up with blanks.
  std::vector<std::string_view> close();

 private:
  std::size_t room() const { return (columns_ - text_.size() % columns_) % columns_; }

  std::size_t columns_;
  Delimiters delimiters_;
  std::string text_;
};

}  // namespace qt7::iges
