#include "qt7/gui/toolkit/motif/smooth_picture.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include "qt7/foundation/paths.h"
#include "qt7/gui/toolkit/motif/scale.h"

namespace qt7 {
namespace {

constexpr int kFine = 4;  // times the size
constexpr unsigned kLargestSide = 4096;

// How much of each point is foreground, row by row.
struct Ink {
  int width = 0, height = 0;
  std::vector<float> share;
};

bool read_bitmap(const std::string& path, Ink& ink) {
  unsigned width = 0, height = 0;
  int hot_x, hot_y;
  unsigned char* bits = nullptr;
  if (XReadBitmapFileData(path.c_str(), &width, &height, &bits, &hot_x, &hot_y) != BitmapSuccess)
    return false;
  // The toolkit takes any number for a size, also one below 0, which then is a huge one.
  if (std::max(width, height) > kLargestSide) return XFree(bits), false;
  ink = {static_cast<int>(width), static_cast<int>(height), std::vector<float>(width * height)};
  const unsigned row_bytes = (width + 7) / 8;
  for (unsigned y = 0; y < height; ++y)
    for (unsigned x = 0; x < width; ++x)
      ink.share[y * width + x] = bits[y * row_bytes + x / 8] >> x % 8 & 1;
  XFree(bits);
  return true;
}

// Each row gets a new length and becomes a column: twice gives the picture in a new size. A new
// point is the mean of what it covers.
Ink stretch_and_turn(const Ink& from, int length) {
  Ink to{from.height, length, std::vector<float>(from.height * length)};
  const float step = static_cast<float>(from.width) / length;
  for (int i = 0; i < length; ++i) {
    const float begin = i * step, end = begin + step;
    for (int x = static_cast<int>(begin); x < end && x < from.width; ++x) {
      const float weight = (std::min<float>(end, x + 1) - std::max<float>(begin, x)) / step;
      for (int y = 0; y < from.height; ++y)
        to.share[i * from.height + y] += weight * from.share[y * from.width + x];
    }
  }
  return to;
}

Pixel mix(const Visual& visual, Pixel foreground, Pixel background, double share) {
  if (visual.c_class != TrueColor || share < 0.01 || share > 0.99)
    return share < 0.5 ? background : foreground;
  Pixel mixed = 0;
  for (const Pixel mask : {visual.red_mask, visual.green_mask, visual.blue_mask})
    mixed |= static_cast<Pixel>(share * (foreground & mask) + (1 - share) * (background & mask) +
                                (mask & -mask) / 2) &
             mask;
  return mixed;
}

Pixmap draw(const Ink& source, int width, int height, Pixel foreground, Pixel background) {
  const Ink ink = stretch_and_turn(stretch_and_turn(source, width), height);
  Display* display = toolkit().display;
  const int screen = DefaultScreen(display), depth = DefaultDepth(display, screen);
  Visual* visual = DefaultVisual(display, screen);
  XImage* image = XCreateImage(display, visual, depth, ZPixmap, 0, nullptr, width, height, 32, 0);
  if (!image) return 0;
  image->data = static_cast<char*>(std::calloc(height, image->bytes_per_line));
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      XPutPixel(image, x, y, mix(*visual, foreground, background, ink.share[y * width + x]));
  const Pixmap picture = XCreatePixmap(display, RootWindow(display, screen), width, height, depth);
  XPutImage(display, picture, DefaultGC(display, screen), image, 0, 0, 0, 0, width, height);
  XDestroyImage(image);
  return picture;
}

}  // namespace

Pixmap read_smooth_picture(std::string_view path, Pixel foreground, Pixel background, int& width,
                           int& height) {
  std::string file = real_path(path);
  Ink plain, fine;
  if (!read_bitmap(file, plain) || plain.share.empty()) return 0;
  const bool has_twin = read_bitmap(file.insert(file.rfind('/') + 1, "fine/"), fine) &&
                        fine.width == kFine * plain.width && fine.height == kFine * plain.height;
  width = scaled(plain.width);
  height = scaled(plain.height);
  return draw(has_twin ? fine : plain, width, height, foreground, background);
}

Pixmap scaled_picture(Pixmap picture, Pixel foreground, Pixel background) {
  if (scale_factor() == 1) return picture;
  Display* display = toolkit().display;
  Window root;
  int left, top;
  unsigned width = 0, height = 0, border, depth;
  if (!XGetGeometry(display, picture, &root, &left, &top, &width, &height, &border, &depth))
    return picture;
  XImage* image = XGetImage(display, picture, 0, 0, width, height, AllPlanes, ZPixmap);
  if (!image) return picture;
  Ink ink{image->width, image->height, {}};
  for (int y = 0; y < ink.height; ++y)
    for (int x = 0; x < ink.width; ++x) ink.share.push_back(XGetPixel(image, x, y) == foreground);
  XDestroyImage(image);
  return draw(ink, scaled(ink.width), scaled(ink.height), foreground, background);
}

}  // namespace qt7
