// A printer as its driver knows it: definition, paper and device, and the sequences of its code
// file that go around jobs and plots. Whatever writes answers whether all was written.
#pragma once
#include <initializer_list>
#include <string_view>

#include "printplot/source/definition.h"
#include "printplot/source/device.h"

namespace qt7::driver {

class Printer {
 public:
  // Reads the definition with that description, and tells the measuring program about it.
  Printer(int number, std::string_view description, Device& device);

  const char* name() const { return definition.name(); }

  [[nodiscard]] bool send(std::string_view bytes);
  // The codes of these names, as far as the printer has them.
  [[nodiscard]] bool send_codes(std::initializer_list<std::string_view> names);
  std::string_view paper_code(std::string_view suffix) const;  // "SZ" is "A4SZ" with A4
  std::string_view page_feed() const;

  bool GetPageSize(std::string_view paper_name);  // false: unknown, and the paper stays
  [[nodiscard]] bool InitPrinter();
  [[nodiscard]] bool Eject();  // an empty page stays: no printer is to give empty sheets
  [[nodiscard]] bool EndPlot();
  [[nodiscard]] bool RecoverFromPlotError();

  const int number;
  Device& device;
  Definition definition;
  PaperSize paper;
  bool FFbef = true, FFaft = true;  // a page is fed before and after each plot
  bool page_is_empty = true;
  bool ffpending = false;     // a page is to be fed before what the run prints first
  int damaged_line = 0;       // of the last plot file; 0: it can be drawn
  int RecoverFromPlotnb = 0;  // length of the graphics line that may be incomplete

 private:
  bool takes_pcl() const;
  bool send_page_size();
};

}  // namespace qt7::driver
