#include "qt7/gui/toolkit/help/hint_line.h"

#include <X11/Intrinsic.h>

#include <array>
#include <string>

#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/motif/labels.h"

namespace qt7 {
namespace {

constexpr std::size_t kWordsLength = 16, kHintLength = 55, kProgressLength = 79;
constexpr int kShownHints = 20;  // deeper ones only count

struct Hint {
  std::string words, text;
};
struct HintLine {
  Widget words = nullptr, text = nullptr;
  std::array<Hint, kShownHints> hints;
  int index = 0;
};
HintLine line;

void show(Widget label, const std::string& text) {
  if (!label) return;
  LabelSetString(label, text);
  // At once, though the program may be busy.
  FlushWindowEvents(XtWindow(label));
}

}  // namespace

void create_arm(Widget words, Widget text) { line = {words, text, {}, 0}; }

void set_arm(std::string_view words, std::string_view hint) {
  line.hints[0] = {std::string(words.substr(0, kWordsLength)),
                   std::string(hint.substr(0, kHintLength))};
}

void push_arm(std::string_view words, std::string_view hint) {
  if (++line.index >= kShownHints) return;
  line.hints[line.index] = {std::string(words.substr(0, kWordsLength)),
                            std::string(hint.substr(0, kHintLength))};
  show_arm(line.index);
}

void pop_arm() {
  if (line.index == 0) return mp(5, "pop_arm: there is no hint to take away\n");
  if (--line.index < kShownHints) show_arm(line.index);
}

void show_arm(int index) {
  if (index < 0 || index >= kShownHints) return;
  const Hint hint = line.hints[index];
  show(line.words, hint.words);
  show(line.text, hint.text);
}

void load_indicator() {
  std::string& progress = line.hints[0].text;
  if (progress.size() < kProgressLength) progress += 'X';
  line.hints[0].words.clear();
  show_arm(0);
}

}  // namespace qt7
