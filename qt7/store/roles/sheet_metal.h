// The settings that sheet metal is measured with.
#pragma once

namespace qt7 {

class SheetMetal {
 public:
  virtual ~SheetMetal() = default;

  virtual void sm_init() = 0;
  // The overhang of the tip's shaft has another value.
  virtual int CheckSM_Overhang(double overhang) = 0;
};
SheetMetal& the_sheet_metal();  // defined in each program's wiring.cpp

}  // namespace qt7
