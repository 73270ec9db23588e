// A drawn plot, dot by dot, and the same as the printer meets it on the paper.
#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace qt7::driver {

// The value of a dot, 0 to 15. On a black printer anything but kNoInk is black.
enum PageIndex : uint8_t { kNoInk = 0, kRed = 9, kGreen = 10, kBlack = 11, kBlue = 12, kCyan = 14 };

struct PageImage {
  int width = 0, height = 0;
  std::vector<uint8_t> dots;  // row by row from the top
};

// A turned image has its left edge at the top of the paper and its top at the right margin.
class PaperView {
 public:
  PaperView(const PageImage& image, bool turned, int dots_of_line)
      : image_(image), turned_(turned), dots_of_line_(dots_of_line) {}

  int dots_of_line() const { return dots_of_line_; }
  int columns() const { return turned_ ? dots_of_line_ : image_.width; }  // that may have ink
  int rows() const { return turned_ ? image_.width : image_.height; }

  uint8_t dot(int column, int row) const {
    const int x = turned_ ? row : column, y = turned_ ? dots_of_line_ - 1 - column : row;
    if (x >= image_.width || y < 0 || y >= image_.height) return kNoInk;
    return image_.dots[static_cast<std::size_t>(y) * image_.width + x];
  }

 private:
  const PageImage& image_;
  bool turned_;
  int dots_of_line_;
};

}  // namespace qt7::driver
