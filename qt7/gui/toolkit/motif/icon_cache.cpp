#include "qt7/gui/toolkit/motif/icon_cache.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string>
#include <vector>

#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/smooth_picture.h"

namespace qt7 {
namespace {

constexpr std::size_t kUsualEntries = 400;
constexpr int kByPixels = -1;  // in place of a colour letter

struct CacheEntry {
  std::string name;
  int color_code = 'A';
  Pixmap picture = 0;
  int age = 1;  // below 0: locked with that value
  int width = 0, height = 0;
  Pixel foreground = 0, background = 0;
};

struct IconCache {
  std::vector<CacheEntry> entries;
  // Of the last look-up.
  Pixel new_foreground = 0, new_background = 0;
  long new_top_shadow = -1, new_bottom_shadow = -1;
  int letter = -1;  // its colour letter, from 0
  std::string full_path;
  std::array<CodeColors, 26> letters;
};
IconCache cache;

void choose_colors(int color_code, Pixel foreground, Pixel background) {
  cache.letter = -1;
  cache.new_top_shadow = cache.new_bottom_shadow = -1;
  if (color_code != kByPixels) {
    const bool swapped = color_code >= 'a' && color_code <= 'z';
    cache.letter = swapped                                  ? color_code - 'a'
                   : color_code >= 'A' && color_code <= 'Z' ? color_code - 'A'
                                                            : 0;
    const CodeColors& colors = cache.letters[cache.letter];
    foreground = colors.foreground;
    background = colors.background;
    cache.new_top_shadow = colors.top_shadow;
    cache.new_bottom_shadow = colors.bottom_shadow;
    if (swapped) {
      std::swap(foreground, background);
      std::swap(cache.new_top_shadow, cache.new_bottom_shadow);
    }
  }
  cache.new_foreground = foreground;
  cache.new_background = background;
}

Pixmap look_up(std::string_view name, int color_code, int lock, int& width, int& height) {
  CachCodeInit();
  const int age = lock < 0 ? lock : 1;
  CacheEntry *hit = nullptr, *oldest = nullptr;
  for (CacheEntry& entry : cache.entries) {
    if (entry.age > 0) {
      ++entry.age;
      if (!oldest || entry.age > oldest->age) oldest = &entry;
    }
    if (!hit && entry.picture && entry.name == name &&
        ((color_code != kByPixels && entry.color_code == color_code) ||
         (entry.foreground == cache.new_foreground && entry.background == cache.new_background)))
      hit = &entry;
  }
  if (hit) {
    // A picture that some button keeps stays locked when another use doesn't need it to be.
    if (lock < 0 || hit->age > 0) hit->age = age;
    width = hit->width;
    height = hit->height;
    return hit->picture;
  }
  const Pixmap picture =
      color_code == kByPixels
          ? getpixmap(cache.full_path, cache.new_foreground, cache.new_background, width, height)
          : GetPixmap(name, cache.new_foreground, cache.new_background, width, height);
  if (!picture) return 0;
  // Widgets show the locked pictures: when there are only such, the cache grows.
  if (!oldest) oldest = &cache.entries.emplace_back();
  if (oldest->picture) XFreePixmap(toolkit().display, oldest->picture);
  *oldest = {std::string(name),    color_code,          picture, age, width, height,
             cache.new_foreground, cache.new_background};
  return picture;
}

std::string icon_path(std::string_view given_name) {
  std::string name(given_name);
  if (name.find('.') == std::string::npos) name += ".ICN";
  const std::string own = "/u/qt7/usr_data/icon/" + name;
  return file_exists(own) ? own : "/u/qt7/def_data/icon/" + name;
}

}  // namespace

CodeColors& code_colors(char letter) {
  return cache.letters[letter >= 'A' && letter <= 'Z' ? letter - 'A' : 0];
}

void CachCodeInit() {
  if (cache.entries.empty()) cache.entries.resize(kUsualEntries);
}

Pixmap CachCodePixmap(std::string_view name, int color_code, int lock, int& width, int& height) {
  choose_colors(color_code, cache.new_foreground, cache.new_background);
  return look_up(name, color_code, lock, width, height);
}

Pixmap CachCodePixmapFGBGpixel(std::string_view name, int lock, Pixel foreground,
                               Pixel background) {
  if (name.empty()) return 0;
  cache.full_path = icon_path(name);
  choose_colors(kByPixels, foreground, background);
  int width, height;
  return look_up(name, kByPixels, lock, width, height);
}

void CachCodePixmapUnlock(int lock) {
  for (CacheEntry& entry : cache.entries) {
    if (lock >= 0 || entry.age != lock) continue;
    entry.age = 1;
    if (lock != kIconPage) continue;
    if (entry.picture) XFreePixmap(toolkit().display, entry.picture);
    entry = {};
  }
}

void UseCachCodePixmapFGBG(Widget widget, Pixmap picture, int shadow) {
  XtVaSetValues(widget, XmNforeground, cache.new_foreground, XmNbackground, cache.new_background,
                XmNlabelType, has_caption(widget) ? XmPIXMAP_AND_STRING : XmPIXMAP, XmNlabelPixmap,
                picture, nullptr);
  if (XmIsPushButton(widget)) XtVaSetValues(widget, XmNfillOnArm, False, nullptr);
  if (cache.new_top_shadow != -1)
    XtVaSetValues(widget, XmNtopShadowColor, cache.new_top_shadow, nullptr);
  if (cache.new_bottom_shadow != -1)
    XtVaSetValues(widget, XmNbottomShadowColor, cache.new_bottom_shadow, nullptr);
  if (shadow < 0 || shadow > 2 || cache.letter < 0) return;
  const int thickness = cache.letters[cache.letter].shadow_thickness[shadow];
  if (thickness != -1) XtVaSetValues(widget, XmNshadowThickness, thickness, nullptr);
}

Pixmap getpixmap(std::string_view path, Pixel foreground, Pixel background, int& width,
                 int& height) {
  mp(2, "getpixmap: %s\n", std::string(path).c_str());
  return read_smooth_picture(path, foreground, background, width, height);
}

Pixmap GetPixmap(std::string_view name, Pixel foreground, Pixel background, int& width,
                 int& height) {
  std::string path;
  if (dirPath(path, name, kIconClass) != 0) return 0;
  return getpixmap(path, foreground, background, width, height);
}

Pixmap UseXmGetPixmap(std::string_view name, Pixel foreground, Pixel background) {
  int width, height;
  return GetPixmap(name, foreground, background, width, height);
}

void UseXmDestroyPixmap(Pixmap picture) {
  if (picture) XFreePixmap(toolkit().display, picture);
}

}  // namespace qt7
