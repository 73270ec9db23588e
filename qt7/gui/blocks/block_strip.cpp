#include "qt7/gui/blocks/block_strip.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <map>
#include <string>
#include <tuple>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"

namespace qt7 {
namespace {

constexpr const char* kUsualIconsFlag = "/u/tmp/ZBLOCK";
constexpr const char* kBlankIcon = "BLANK.ICN";
constexpr int kNumberColumns = 8;

// Not from the icon cache: that gives up the pictures of a page when the page goes, and blocks have
// the same ones.
Pixmap picture_of(const std::string& icon, Pixel foreground, Pixel background) {
  static std::map<std::tuple<std::string, Pixel, Pixel>, Pixmap> pictures;
  const auto [place, is_new] = pictures.try_emplace({icon, foreground, background});
  if (is_new) place->second = UseXmGetPixmap(icon, foreground, background);
  return place->second;
}

bool show_icon(Widget button, const std::string& icon, char letter) {
  const bool swapped = letter >= 'a' && letter <= 'z';
  const CodeColors* colors = &code_colors(swapped ? static_cast<char>(letter - 'a' + 'A') : letter);
  if (colors->foreground < 0) colors = &code_colors('A');
  const Pixel foreground = swapped ? colors->background : colors->foreground;
  const Pixel background = swapped ? colors->foreground : colors->background;
  const Pixmap picture = icon.empty() ? 0 : picture_of(icon, foreground, background);
  if (picture)
    XtVaSetValues(button, XmNforeground, foreground, XmNbackground, background, XmNlabelPixmap,
                  picture, nullptr);
  return picture != 0;
}

void show_blank(Widget button) {
  SetLabelFGBG(button, "BlockNONE", kForgetLabel, kGray, kGray);
  Pixel background = 0;
  XtVaGetValues(button, XmNbackground, &background, nullptr);
  const Pixmap blank = picture_of(kBlankIcon, background, background);
  XtVaSetValues(button, XmNlabelPixmap, blank ? blank : XmUNSPECIFIED_PIXMAP, nullptr);
}

}  // namespace

std::array<int, kStripBlocks> strip_numbers(long long n, int count) {
  const int centre = static_cast<int>(std::min<long long>(std::max(n, 1LL), count));
  std::array<int, kStripBlocks> numbers{};
  for (int place = 0; place < kStripBlocks; ++place)
    if (const int shown = centre + place - kStripCentre; shown >= 1 && shown <= count)
      numbers[place] = shown;
  return numbers;
}

void BlockNumberVerify(void* reason) {
  auto* change = static_cast<XmTextVerifyCallbackStruct*>(reason);
  if (!change || !change->text || !change->text->ptr) return;
  const std::string_view typed(change->text->ptr, change->text->length);
  if (typed.find_first_of("\n\r") != typed.npos) change->doit = False;
}

BlockStrip::BlockStrip(const Form& form, std::string_view prefix, EmptyPlace empty)
    : empty_(empty) {
  const auto part = [&](const char* name, int place) {
    return form[std::string(prefix) + name + std::to_string(place)];
  };
  for (int place = 0; place < kStripBlocks; ++place) {
    icons_[place] = part("ICON", place);
    labels_[place] = part("LABEL", place);
    XtVaSetValues(icons_[place], XmNfillOnArm, False, nullptr);
  }
  number_ = part("NUMBER", kStripCentre);
  AdjustXmTextColumns("BlockNumber", number_, kNumberColumns);
  text_AddFocus(number_, nullptr);
}

void BlockStrip::block_load_center(const BlockList& list, long long n) {
  block_number_ = strip_numbers(n, list.b_nel());
  const bool usual_icons = file_exists(kUsualIconsFlag);
  for (int place = 0; place < kStripBlocks; ++place)
    show_block(place, list.b_get_block(block_number_[place]).get(), usual_icons);
  show_number();
}

void BlockStrip::show_block(int place, const Block* block, bool usual_icon) {
  static const Block kUsual;
  if (!block && empty_ == kUsualIcon) block = &kUsual;
  const bool shown =
      block &&
      show_icon(icons_[place], usual_icon && !block->icon.empty() ? kUsual.icon : block->icon,
                block->letter);
  if (!shown) show_blank(icons_[place]);
  show_fitted(labels_[place], block ? block->label : "", kFont12);
}

void BlockStrip::show_number() {
  const std::string number = std::to_string(centre());
  text_set(number_, number);
  XmTextSetInsertionPosition(number_, static_cast<XmTextPosition>(number.size()));
}

std::optional<long long> BlockStrip::target_of(std::string_view command, const BlockList& list) {
  if (command == "a0") return 1;
  if (command == "a1") return centre() - kStripBlocks;
  if (command == "a4") return centre() + kStripBlocks;
  if (command == "a5") return list.b_nel();
  if (command == "d") {
    const std::optional<long long> typed = parse_integer(text_value(number_));
    if (!typed) XBell(XtDisplay(number_), 0);
    show_number();
    return typed;
  }
  const int place = command.size() == 1 ? command[0] - '0' : -1;
  if (place < 0 || place >= kStripBlocks || place == kStripCentre || !block_number_[place])
    return {};
  return block_number_[place];
}

}  // namespace qt7
