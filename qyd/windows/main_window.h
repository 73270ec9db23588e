// The shell's window: ten buttons, five lamps, the hint line, and between them the work area.
#pragma once
#include <string_view>

#include "qyd/windows/widgets.h"

namespace qt7::qyd {

inline constexpr int kMainWidth = 770, kMainHeight = 560;
inline constexpr Rectangle kWorkArea = {107, 50, 571, 456};

void CreateWorkWidgets();
void show_state();     // costs next to nothing when nothing has changed
void repaint_texts();  // after a change of the language

void PaintWinfo(int hint);  // 0: the hint names the next step again

// What the hint line says while an action waits for the operator.
class BusyHint {
 public:
  explicit BusyHint(int hint);
  ~BusyHint();
  BusyHint(const BusyHint&) = delete;

 private:
  int before_;
};
inline constexpr int kAnswerHint = 379;

// Plates over the work area; an empty text removes them.
void PutLabelMessage(std::string_view text);  // covers it
void show_plate(std::string_view text);

void raise_shell();  // with its dialogs above it
void lower_shell();  // the operator goes on in the measuring window
void focus_next_step();

}  // namespace qt7::qyd
