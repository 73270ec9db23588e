// What a printer would make of its bytes, by readers that know nothing of the drivers.
#pragma once
#include <gtest/gtest.h>

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

namespace qt7::test {

inline constexpr int kWhitePaper = 0xffffff;

struct Picture {
  int width = 0, height = 0;
  std::vector<int> rgb;

  int at(int x, int y) const {
    return x >= 0 && x < width && y >= 0 && y < height ? rgb[y * width + x] : kWhitePaper;
  }
  static Picture of(int width, int height, auto colour_at) {
    Picture picture = {width, height, {}};
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) picture.rgb.push_back(colour_at(x, y));
    return picture;
  }
  Picture turned_left() const {
    return of(height, width, [&](int x, int y) { return at(width - 1 - y, x); });
  }
  Picture cropped() const {
    int left = width, right = -1, top = height, bottom = -1;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        if (at(x, y) != kWhitePaper)
          left = std::min(left, x), right = std::max(right, x), top = std::min(top, y), bottom = y;
    if (right < 0) return {};
    return of(right - left + 1, bottom - top + 1,
              [&](int x, int y) { return at(left + x, top + y); });
  }
  // The colour of ink near a place given in parts of the size, from the top left corner.
  int ink_near(double across, double down) const {
    const int x = static_cast<int>(across * (width - 1)), y = static_cast<int>(down * (height - 1));
    for (int dy = -3; dy <= 3; ++dy)
      for (int dx = -3; dx <= 3; ++dx)
        if (at(x + dx, y + dy) != kWhitePaper) return at(x + dx, y + dy);
    return kWhitePaper;
  }
};

// Of a shell command that writes any of the netpbm formats.
inline Picture picture_from(const std::string& command) {
  FILE* stream = popen(("(" + command + ") | ppmtoppm | pamdepth -quiet 255").c_str(), "r");
  int width = 0, height = 0;
  EXPECT_EQ(std::fscanf(stream, "P6 %d %d 255%*c", &width, &height), 2) << command;
  const Picture picture = Picture::of(width, height, [&](int, int) {
    const int red = std::fgetc(stream), green = std::fgetc(stream);
    return red << 16 | green << 8 | std::fgetc(stream);
  });
  pclose(stream);
  return picture;
}

// A nine-pin ESC/P printer. A dot is 1/72 inch high, and the paper moves in thirds of that.
inline Picture dot_matrix_picture(std::string_view bytes) {
  constexpr int kRibbon[] = {0, 0xff00ff, 0x00ffff, 0x8000ff, 0xffff00, 0xff8000, 0x00ff00};
  Picture page = {2000, 1400, std::vector<int>(2000 * 1400, kWhitePaper)};
  int head = 0, paper = 0, spacing = 36, colour = 0;
  std::size_t at = 0;
  const auto next = [&] { return static_cast<unsigned char>(bytes.at(at++)); };
  const auto graphics = [&] {
    const int low = next();
    for (int left = low + 256 * next(); left > 0; --left, ++head)
      for (int pins = next(), pin = 0; pins && pin < 8; ++pin)
        if (pins & 0x80 >> pin)
          page.rgb.at((paper / 3 + pin) * page.width + head) = kRibbon[colour];
  };
  while (at < bytes.size()) {
    const int byte = next();
    switch (byte == 27 ? 256 + next() : byte) {
      case '\n':
        paper += spacing;
        [[fallthrough]];
      case '\r':
        head = 0;
        break;
      case '\f':
      case 256 + '@':
        break;
      case 256 + '2':
        spacing = 36;
        break;
      case 256 + '3':
        spacing = next();
        break;
      case 256 + 'A':
        spacing = 3 * next();
        break;
      case 256 + 'C':
        next();
        break;
      case 256 + 'J':
        paper += next();
        break;
      case 256 + 'r':
        colour = next() % 16 % 7;
        break;
      case 256 + '*':
        next();
        graphics();
        break;
      default:
        ADD_FAILURE() << "byte " << at - 1 << " is neither graphics nor a command";
        return {};
    }
  }
  return page.cropped();
}

}  // namespace qt7::test
