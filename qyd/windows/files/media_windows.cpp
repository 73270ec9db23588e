#include "qyd/windows/files/media_windows.h"

#include <memory>

#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qyd/files/media_actions.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kEditorTitle = 31,
  kFormat = 42,
  kBackupTitle = 43,
  kRestoreTitle = 44,
  kLeaveUnsaved = 110,
  kMarkMedia = 301,
  kChooseMedium = 303,
  kChoiceHint = 435,
  kEditorHint = 436,
};

// One button for each medium; those that are enabled are lit.
struct MediaButtons {
  Media media;
  std::vector<Widget> buttons = {};

  void show() const {
    for (std::size_t n = 0; n < media.size(); ++n) show_toggle(buttons[n], media[n].enabled);
  }
};

std::shared_ptr<MediaButtons> MakeLabels(WorkWindow& window, const Media& media,
                                         void (*pressed)(Media&, std::size_t)) {
  constexpr int kMargin = 40, kTop = 72, kStep = 30;
  const auto made = std::make_shared<MediaButtons>(MediaButtons{media});
  for (std::size_t n = 0; n < media.size(); ++n) {
    Widget button = CreateToggleButtonGadget(window.frame(), "medium" + std::to_string(n));
    move_to(button, {kMargin, kTop + kStep * static_cast<int>(n), WorkWindow::kWidth - 2 * kMargin,
                     kStep - 2});
    show_fitted(button, media[n].name.str() + ": " + media[n].device.str(), kFont14);
    made->buttons.push_back(button);
    on_press(button, [made, pressed, n] {
      if (!is_busy()) pressed(made->media, n), made->show();
    });
  }
  made->show();
  return made;
}

void HiLite(Media& media, std::size_t chosen) {
  for (std::size_t n = 0; n < media.size(); ++n) media[n].enabled = n == chosen;
}

}  // namespace

void open_media_choice(Direction direction, const Media& media, FilesWindow::Chosen then) {
  const bool writes = direction == Direction::kBackup;
  WorkWindow& window = open_window("medium", writes ? kBackupTitle : kRestoreTitle, kChoiceHint);
  window.set_second_line(GetLabText(kChooseMedium), "QydStatus");
  Media first_lit = media;
  HiLite(first_lit, 0);
  const auto CurDevice = [shown = MakeLabels(window, first_lit, HiLite)] {
    return std::ranges::find(shown->media, 1, &Medium::enabled)->device.str();
  };
  if (writes)
    on_action(MakeButtonUI(window.toolbar(), 250, WorkWindow::kButtonTop, "QydFormat", kFormat),
              [CurDevice] { FormatPrompt(CurDevice()); });
  window.add_cancel([then] { close_window(), then(""); });
  window.add_ok([then, CurDevice] { close_window(), then(CurDevice()); });
  window.show();
}

void MediaWidgets() {
  const std::optional<Media> media = media_to_edit();
  if (!media) return;
  WorkWindow& window = open_window("media", kEditorTitle, kEditorHint);
  window.set_second_line(GetLabText(kMarkMedia), "QydStatus");
  const auto shown = MakeLabels(
      window, *media, [](Media& all, std::size_t n) { all[n].enabled = !all[n].enabled; });
  window.add_cancel([shown, before = *media] {
    const bool changed =
        !std::ranges::equal(shown->media, before, {}, &Medium::enabled, &Medium::enabled);
    if (!changed || ShowError(GetLabText(kLeaveUnsaved))) close_window();
  });
  window.add_ok([shown] {
    if (save_media(shown->media)) close_window();
  });
  window.show();
}

}  // namespace qt7::qyd
