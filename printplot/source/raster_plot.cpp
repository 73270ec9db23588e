#include "printplot/source/raster_plot.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <optional>
#include <utility>

#include "printplot/source/raster_output.h"
#include "printplot/source/sheet.h"
#include "qt7/foundation/settings/fonts_locale.h"
#include "qt7/plot/language/painter.h"
#include "qt7/plot/language/plot_fonts.h"
#include "qt7/plot/x_canvas/x_canvas.h"
// Last, for its macros.
#include <X11/Xutil.h>

namespace qt7::driver {
namespace {

using namespace plot;

constexpr int kLongestSide = 32767;        // of a pixmap
constexpr int kRowsAtOnce = 64;            // a whole page in the display's depth is too much memory
constexpr double kSmallestDashedArc = 30;  // radius in dots; dashes would leave nothing of less
constexpr int kWhite = 2;
// By plot colour. White and yellow wouldn't show on paper.
constexpr PageIndex Kolor[] = {kBlack, kBlack, kBlack, kBlack, kRed, kGreen, kBlue, kBlack, kCyan};

// Xlib would end the driver when the display refuses something or goes away.
bool display_failed = false;

Display* open_display() {
  display_failed = false;
  XSetErrorHandler([](Display*, XErrorEvent*) { return display_failed = true, 0; });
  XSetIOErrorHandler([](Display*) { return display_failed = true, 0; });
  Display* display = XOpenDisplay(nullptr);
  if (display)
    XSetIOErrorExitHandler(
        display, [](Display*, void*) {}, nullptr);
  return display;
}

// The canvas is given page indexes in the place of plot colours, and they are its pixel values.
class Page : public Sheet {
 public:
  explicit Page(const Printer& printer) : printer_(printer) {}
  ~Page() override {
    canvas_.reset();
    if (display_) XCloseDisplay(display_);
  }

  bool InitPlot(const PageLayout& layout) override {
    if (writes_japanese()) std::printf("InitPlotFonts: setlocale for KANJI\n");
    SetLocaleEnvironment();
    if (!(display_ = open_display())) {
      std::printf("ERROR: %s: plots need a display, and there is none\n", printer_.name());
      return false;
    }
    if (!make_pixmap(layout)) {
      std::printf("XGetGeo error\n");
      return false;
    }
    painter_ = layout.painter;
    painter_.canvas = &canvas_.emplace(display_, pixmap_, width_, height_, kNoInk,
                                       [](int index) { return index; });
    painter_.pen.colour = kBlack;
    canvas_->set_bitmap_pixel(painter_.transform.dots_per_unit[kPixels]);
    return true;
  }

  bool draw(const Command& command) override {
    std::visit([this](const auto& record) { paint(record); }, command);
    return !display_failed;
  }

  std::optional<PageImage> GetBits() const {
    std::printf(
        "XGetImage: Depending on color settings, the CPU may be at 100%% for up to 1 min.\n");
    const std::time_t start = std::time(nullptr);
    PageImage image = {width_, height_, {}};
    image.dots.reserve(static_cast<std::size_t>(width_) * height_);
    for (int top = 0; top < height_; top += kRowsAtOnce)
      if (!read_rows(top, std::min(kRowsAtOnce, height_ - top), image.dots)) return {};
    std::printf("XGetImage elapsed time = %d secs\nDone with XGetImage.\n",
                static_cast<int>(std::time(nullptr) - start));
    std::printf("GetBits...............\nWidth, Height, POFF, AllPlanes = %d, %d, 1 -1\n",
                width_ - 1, height_ - 1);
    std::printf("image->height, width, depth, bytes_per_line = %d, %d, %d, %d\n", height_, width_,
                depth(), width_);
    std::printf("......................\n");
    return image;
  }

 private:
  int depth() const {
    return printer_.definition.colour ? XDefaultDepth(display_, XDefaultScreen(display_)) : 1;
  }

  bool make_pixmap(const PageLayout& layout) {
    if (std::max(layout.Width, layout.Height) >= kLongestSide) return false;
    width_ = layout.Width + 1;
    height_ = layout.Height + 1;
    pixmap_ = XCreatePixmap(display_, XDefaultRootWindow(display_), width_, height_, depth());
    XSync(display_, False);
    return !display_failed;
  }

  bool read_rows(int top, int rows, std::vector<uint8_t>& dots) const {
    constexpr unsigned long kIndexBits = 0xf;
    XImage* band = XGetImage(display_, pixmap_, 0, top, width_, rows, kIndexBits, ZPixmap);
    if (!band) return false;
    for (int y = 0; y < rows; ++y)
      for (int x = 0; x < width_; ++x) dots.push_back(XGetPixel(band, x, y) & kIndexBits);
    XDestroyImage(band);
    return !display_failed;
  }

  // Of black's index the one plane of a black printer keeps the lowest bit, which is set.
  PageIndex index_of(int colour) const {
    return printer_.definition.colour ? Kolor[std::clamp<int>(colour, 0, std::size(Kolor) - 1)]
                                      : kBlack;
  }

  void paint(const Colour& colour) { painter_.pen.colour = index_of(colour.number); }
  void paint(const Arc& arc) { paint_round(arc, painter_.transform.size(arc.radius, 0).x); }
  void paint(Ellipse ellipse) {
    const Point axes = painter_.transform.size(ellipse.width / 2, ellipse.height / 2);
    ellipse.fill = 0;
    paint_round(ellipse, std::min(std::abs(axes.x), std::abs(axes.y)));
  }
  void paint(Bitmap bitmap) {
    const PageIndex ink = index_of(bitmap.foreground), behind = index_of(bitmap.background);
    // White is the paper here, and a background like the picture's own ink would hide it.
    bitmap.background = bitmap.background == kWhite || behind == ink ? kNoInk : behind;
    bitmap.foreground = ink;
    painter_.paint(bitmap);
  }
  void paint(const auto& other) { painter_.paint(other); }

  void paint_round(const Command& shape, double radius) {
    const int dashes = painter_.pen.dashes;
    if (std::abs(radius) < kSmallestDashedArc) painter_.pen.dashes = kSolid;
    painter_.paint(shape);
    painter_.pen.dashes = dashes;
  }

  const Printer& printer_;
  Display* display_ = nullptr;
  Pixmap pixmap_ = 0;  // goes with the connection
  int width_ = 0, height_ = 0;
  std::optional<XCanvas> canvas_;
  Painter painter_;
};

}  // namespace

bool plot_in_dots(Printer& printer, std::string_view path, bool turned) {
  Page page(printer);
  if (!DrawPlot(printer, path, turned, page)) return false;
  const std::optional<PageImage> image = page.GetBits();
  if (image && PrintBits(printer, PaperView(*image, turned, dots_of_line(printer)))) return true;
  std::printf("ERROR: %s: Unable to plot\n", printer.name());
  return false;
}

}  // namespace qt7::driver
