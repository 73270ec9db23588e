#include "qyd/windows/files/file_window.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <map>
#include <utility>

#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qyd/station/labels.h"
#include "qyd/windows/files/media_windows.h"
#include "qyd/windows/lists.h"
#include "qyd/windows/main_window.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text { kCollected = 264, kHint = 433, kFieldCaption = 434 };

constexpr int kLeft = 10, kWhole = 750, kHalf = 370, kRight = kLeft + kWhole - kHalf;
constexpr int kHeaderTop = 37, kListTop = 62, kKeysTop = 302, kFieldTop = 340, kBottom = 374;
constexpr int kLineHeight = 32, kCaptionWidth = 150, kGap = 6;
constexpr Rectangle kFirstButton = {90, WorkWindow::kButtonTop, 197, kButtonSize};

class FileWindow : public std::enable_shared_from_this<FileWindow> {
 public:
  explicit FileWindow(std::unique_ptr<FileUtility> utility)
      : utility_(std::move(utility)), window_(open_big_window("utility", utility_->title, kHint)) {}

  void open() {
    make_parts();
    window_.add_cancel(close_window);
    window_.add_ok(ok());
    show();
    window_.show(first_focus());
    utility_->begin();
    show();
  }

  void show() {
    if (utility_->is_over) return close_window();
    const View before = std::exchange(view_, utility_->view());
    window_.set_second_line(GetLabText(view_.status), "QydStatus");
    show_fitted(header_, view_.header, kFont14);
    show_fitted(question_, view_.question, kFont18);
    manage(question_, !view_.question.empty());
    list_.show(view_.question.empty());
    if (view_.rows != before.rows || view_.header != before.header) {
      list_.FillListWidget(view_.rows, view_.several);
      if (!utility_->input.typed.empty()) list_.DeselectList();
    }
    if (view_.collected != before.collected) collected_.FillListWidget(*view_.collected, true);
    show_field();
    show_controls();
    window_.set_focus(first_focus());
  }

 private:
  // Hands the operator's input to the utility, and shows what came of it.
  Action acting(std::function<void()> act) {
    return [self = shared_from_this(), act] {
      Input& input = self->utility_->input;
      input.marked = self->list_.QT7ListGetSelectedPos();
      input.marked_collected = self->collected_.QT7ListGetSelectedPos();
      input.typed = text_value(self->field_);
      act();
      self->show();
    };
  }
  Action ok() {
    return acting([this] { utility_->OkCallback(); });
  }

  void make_parts() {
    const View first = utility_->view();
    Widget frame = window_.frame();
    const int width = first.collected ? kHalf : kWhole;
    const int height = (first.has_field ? kKeysTop - kGap : kBottom) - kListTop;
    const auto header = [frame](int x, int width, std::string_view text) {
      return MakeLabel(frame, {x, kHeaderTop, width, kListTop - kHeaderTop}, text, "QydValue",
                       kFont14, Align::kLeft);
    };
    header_ = header(kLeft, width, "");
    list_.make(frame, "ListWidget", {kLeft, kListTop, width, height});
    list_.on_marking([this] { switch_on(""); });
    list_.on_double_click([ok = ok()] { request(ok); });
    if (first.collected) {
      header(kRight, kHalf, GetLabText(kCollected));
      collected_.make(frame, "MListWidget", {kRight, kListTop, kHalf, height});
    }
    question_ = MakeLabel(frame, {kLeft, kListTop, kWhole, kKeysTop - kGap - kListTop}, "",
                          "QydResponse", kFont18, Align::kLeft);
    XtVaSetValues(question_, XmNmarginWidth, scaled(kLineHeight), nullptr);
    caption_ = MakeLabel(frame, {kLeft, kFieldTop, kCaptionWidth, kLineHeight},
                         GetLabText(kFieldCaption), "QydWorkWindow", kFont14, Align::kLeft);
    field_ =
        make_field(frame, "InpSel", {kLeft + kCaptionWidth, kFieldTop, kWhole - kCaptionWidth, 0},
                   0, [this, ok = ok()] { prefer_field(), request(ok); });
    for (const char* event : {XmNfocusCallback, XmNvalueChangedCallback})
      on_callback(field_, event, [this] { prefer_field(); });
  }

  void prefer_field() {
    if (is_busy()) return;
    list_.DeselectList();
    switch_on("");
  }

  void switch_on(const std::string& hot_key) {
    if (!is_busy()) utility_->input.hot_key = hot_key;
    for (const Control& key : view_.hot_keys)
      show_toggle(controls_.at(key.name), key.name == utility_->input.hot_key);
  }

  void show_field() {
    manage(caption_, view_.has_field);
    manage(field_, view_.has_field);
    text_set(field_, utility_->input.typed);
    XmTextSetInsertionPosition(field_, XmTextGetLastPosition(field_));
  }

  Widget first_focus() const {
    if (!view_.has_field) return nullptr;
    return view_.rows.empty() || !utility_->input.typed.empty() ? field_ : list_.widget();
  }

  // Carries out what the control of that name stands for at the time of the press.
  Action action_of(std::vector<Control> View::*controls, const std::string& name) {
    return acting([this, controls, name] {
      const auto control = std::ranges::find(view_.*controls, name, &Control::name);
      if (control != (view_.*controls).end()) control->act();
    });
  }

  // Each is made when it is first needed.
  void show_controls() {
    std::map<std::string, Widget> unused = controls_;
    const auto place_row = [&](const std::vector<Control>& row, Rectangle place, int step,
                               Widget (FileWindow::*make)(const Control&)) {
      for (const Control& control : row) {
        Widget& widget = controls_[control.name];
        if (!widget) widget = (this->*make)(control);
        move_to(widget, place);
        show_fitted(XmIsForm(widget) ? p_GetChildren(widget).back() : widget,
                    GetLabText(control.text), kFont14);
        manage(widget, true);
        unused.erase(control.name);
        place.x += step;
      }
    };
    place_row(view_.buttons, kFirstButton, kFirstButton.width, &FileWindow::make_button);
    place_row(view_.hot_keys, {kLeft, kKeysTop, kHalf, kLineHeight}, kRight - kLeft,
              &FileWindow::make_hot_key);
    place_row(view_.collected_buttons, {kRight, kKeysTop, (kHalf - kGap) / 2, kLineHeight},
              (kHalf + kGap) / 2, &FileWindow::make_key);
    for (const auto& [name, widget] : unused) manage(widget, false);
    switch_on(utility_->input.hot_key);
  }

  // A form with the picture and its caption.
  Widget make_button(const Control& control) {
    Widget form = make_form(window_.toolbar(), "button", kFirstButton, "QydWorkToolbar");
    on_action(MakeButtonUI(form, 0, 0, control.name.c_str(), control.text),
              action_of(&View::buttons, control.name));
    MakeLabel(form, {kButtonSize, 0, kFirstButton.width - kButtonSize, kButtonSize}, "",
              "QydWorkToolbar", kFont14, Align::kLeft);
    return form;
  }

  Widget make_hot_key(const Control& control) {
    Widget key = CreateToggleButtonGadget(window_.frame(), control.name);
    on_press(key, [this, name = control.name] {
      if (is_busy()) return;
      list_.DeselectList();
      switch_on(name);
      GrabTheFocus(window_.ok_button());
    });
    return key;
  }

  Widget make_key(const Control& control) {
    Widget key = CreateToggleButtonGadget(window_.frame(), control.name);
    colour(key, "QydKey");
    on_action(key, action_of(&View::collected_buttons, control.name));
    return key;
  }

  std::unique_ptr<FileUtility> utility_;
  WorkWindow& window_;
  View view_;
  ListBox list_, collected_;
  Widget header_ = nullptr, question_ = nullptr, caption_ = nullptr, field_ = nullptr;
  std::map<std::string, Widget> controls_;
};

std::weak_ptr<FileWindow> open_one;  // its widgets keep it

}  // namespace

void open_file_window(std::unique_ptr<FileUtility> utility) {
  const auto window = std::make_shared<FileWindow>(std::move(utility));
  open_one = window;
  window->open();
}

bool MotifFilesWindow::ask_about(std::string_view text, const Paths& rows) {
  return ask_with_list(text, rows);
}

bool MotifFilesWindow::show_progress(std::string_view text) {
  if (!toolkit().display) return false;
  if (!progress_) progress_.emplace();
  return progress_->show(text);
}

void MotifFilesWindow::SaveRestore(Direction direction, const Media& media, Chosen then) {
  open_media_choice(direction, media, [window = open_one.lock(), then](const std::string& device) {
    then(device);
    window->show();
  });
}

}  // namespace qt7::qyd
