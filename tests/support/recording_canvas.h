// A canvas that notes in words what is drawn on it.
#pragma once
#include <string>

#include "qt7/foundation/text/format_text.h"
#include "qt7/plot/language/canvas.h"

namespace qt7::test {

class RecordingCanvas : public plot::Canvas {
 public:
  std::string drawn;

  void line(const plot::Pen&, plot::Dot from, plot::Dot to) override {
    drawn += format_text("line %g %g %g %g\n", from.x, from.y, to.x, to.y);
  }
  void arc(const plot::Pen&, const plot::DotBox& box, double start_deg, double extent_deg,
           bool filled) override {
    drawn += words(filled ? "pie" : "arc", box) +
             format_text(" from %g over %g\n", start_deg, extent_deg);
  }
  void rectangle(const plot::Pen&, const plot::DotBox& box, bool filled) override {
    drawn += words(filled ? "filled box" : "box", box) + "\n";
  }
  void text(const plot::Pen&, plot::Dot start, const std::string& text) override {
    drawn += format_text("text %g %g %s\n", start.x, start.y, text.c_str());
  }
  void bitmap(const plot::Bitmap& bitmap, plot::Dot corner, bool) override {
    drawn += format_text("bitmap %g %g %s\n", corner.x, corner.y, bitmap.file.c_str());
  }
  void clip(const plot::DotBox& box) override { drawn += words("clip", box) + "\n"; }

 private:
  static std::string words(const char* what, const plot::DotBox& box) {
    return format_text("%s %g %g %g %g", what, box.x, box.y, box.width, box.height);
  }
};

}  // namespace qt7::test
