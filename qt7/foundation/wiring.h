// For a program's wiring.cpp, which says who answers for each role:
//   Operator& the_operator() { return only<NoOperator>(); }
#pragma once

namespace qt7 {

template <class Answerer>
Answerer& only() {
  static Answerer one;
  return one;
}

}  // namespace qt7
