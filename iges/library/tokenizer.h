// The free-format text of one parameter list, taken apart into typed parameters.
#pragma once
#include <string_view>

#include "iges/library/global_section.h"

namespace qt7::iges {

// After the first fault everything reads as ended; fault() says what it was.
class Tokenizer {
 public:
  Tokenizer(std::string_view text, Delimiters delimiters) : text_(text), delimiters_(delimiters) {}

  void get(IgesInt& integer);  // a real is read up to its point
  void get(IgesReal& real);    // wholly a finite number, or a fault
  void get(IgesText& text);
  IgesVari getunkn();  // of the kind that its own text shows
  // The first two global parameters, which change the delimiters as they are read.
  void get_delimiters(IgesText& delim, IgesText& termin);
  void skip_to_record_delimiter();

  const std::string& fault() const { return fault_; }
  std::size_t position() const { return cursor_; }

 private:
  struct Token {
    std::string_view text;
    bool hollerith = false;
  };
  bool at_end() const;
  void fail(std::string fault);
  void advance_to_delimiter(bool or_hollerith);
  Token gettoken(bool may_be_its_own_delimiter = false);
  template <typename Kind>
  Kind not_given() const;
  IgesInt as_integer(const Token& token);
  IgesText as_text(const Token& token) const;

  std::string_view text_;
  Delimiters delimiters_;
  std::size_t cursor_ = 0;
  std::string fault_;
};

}  // namespace qt7::iges
