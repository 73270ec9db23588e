// The Global section: who wrote the file, with which delimiters, units and precision.
#pragma once
#include <string_view>
#include <tuple>

#include "iges/library/entity.h"

namespace qt7::iges {

struct Delimiters {
  char delim = ',';   // between parameters
  char termin = ';';  // behind the last one
};

// Named for the parameters' numbers in the standard.
struct IgesGlobal {
  IgesText glbl01, glbl02;  // the delimiters
  IgesText glbl03, glbl04;  // the sender's name of the product; file name
  IgesText glbl05, glbl06;  // native system; version of its preprocessor
  IgesInt glbl07;           // bits of an integer
  IgesInt glbl08, glbl09;   // magnitude and significance, single precision
  IgesInt glbl10, glbl11;   // the same, double precision
  IgesText glbl12;          // the receiver's name of the product
  IgesReal glbl13;          // model space scale
  IgesInt glbl14;           // unit flag
  IgesText glbl15;          // unit name
  IgesInt glbl16;           // gradations of line weight
  IgesReal glbl17;          // width of the heaviest line
  IgesText glbl18;          // date of the file
  IgesReal glbl19, glbl20;  // resolution; largest coordinate
  IgesText glbl21, glbl22;  // author; organisation
  IgesInt glbl23, glbl24;   // version flag; drafting standard
  IgesText glbl25, glbl26;  // date of the model; application protocol

  Delimiters delimiters() const;
  double max_weight() const { return glbl16.value > 0 ? glbl16.value : 1; }
  int parameters_of_version() const;  // older versions of the standard have fewer than 26
  bool operator==(const IgesGlobal&) const = default;
};

// Calls visit(number, parameter) for all 26 in their order.
template <typename Global, typename Visit>
void each_parameter(Global& g, Visit visit) {
  int number = 0;
  std::apply([&](auto&... parameter) { (visit(++number, parameter), ...); },
             std::tie(g.glbl01, g.glbl02, g.glbl03, g.glbl04, g.glbl05, g.glbl06, g.glbl07,
                      g.glbl08, g.glbl09, g.glbl10, g.glbl11, g.glbl12, g.glbl13, g.glbl14,
                      g.glbl15, g.glbl16, g.glbl17, g.glbl18, g.glbl19, g.glbl20, g.glbl21,
                      g.glbl22, g.glbl23, g.glbl24, g.glbl25, g.glbl26));
}

IgesGlobal initglobal(const std::string& file_name);  // defaults for a new file
std::string igesdate();                               // now, as YYMMDD.HHNNSS

struct Units {
  std::string_view system;  // "ENGLISH", "METRIC", or empty for a unit that isn't known
  double Umult;             // takes the file's lengths to inches or millimetres
};
Units GetUnits(const IgesGlobal& global);

}  // namespace qt7::iges
