#include "qyd/windows/port_window.h"

#include <Xm/List.h>

#include <algorithm>
#include <memory>

#include "qt7/foundation/text/text.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qyd/startup/machine.h"
#include "qyd/station/labels.h"
#include "qyd/station/port_table.h"
#include "qyd/station/server_link.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"
#include "qyd/windows/lists.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kLineUp = 5,
  kLineDown = 6,
  kTitle = 86,
  kLineSettings = 89,
  kSaveIt = 107,
  kLeaveUnsaved = 108,
  kNotWritten = 163,
  kPrinterAtWork = 236,
  kChooseDevices = 302,
  kNoDeviceList = 316,
  kChooseModel = 318,
  kRoleNames = 320,
  kSerial = 330,
  kParallel = 331,
  kType = 334,
  kColumnTitles = 332,
  kTableIsCut = 392,
  kHint = 470,
  kLineHint,
  kModelHint,
  kDeviceMisfit,
  kCannotRead,
  kFlagNames
};

Widget add_word_button(Widget parent, const std::string& name, Rectangle place, Action action) {
  Widget button = CreateToggleButtonGadget(parent, name);
  move_to(button, place);
  colour(button, "QydUartButton");
  on_action(button, std::move(action));
  return button;
}

// Type, speed and flags of one row. They are a copy until OK is pressed.
class LineBox : public std::enable_shared_from_this<LineBox> {
 public:
  explicit LineBox(const PortEntry& entry)
      : type_(entry.connection ? entry.connection : 'S'), line_(line_or_usual(entry.line)) {}

  void GetNewParity(std::function<void(char type, int32_t line)> take) {
    const auto self = shared_from_this();
    const auto add = [&](const std::string& name, Rectangle place, std::function<void()> change) {
      return add_word_button(window_.frame(), name, place,
                             [self, change] { change(), self->show(); });
    };
    type_button_ = add("type", {20, 80, 170, 36}, [this] { type_ = type_ == 'S' ? 'P' : 'S'; });
    serial_ = {add("baud", {200, 80, 170, 36}, [this] { line_ = with_next_baud(line_); }),
               add("size", {380, 80, 170, 36}, [this] { line_ = with_next_size(line_); })};
    for (int n = 0; const auto& flag : kLineFlags) {
      const int y = 135 + 38 * n;
      flags_.push_back(add(std::string(StripTrailing(flag.name)), {20, y, 170, 34},
                           [this, flag] { line_ ^= flag.bit; }));
      show_fitted(flags_.back(), flag.name, kFont14);
      serial_.push_back(flags_.back());
      serial_.push_back(MakeLabel(window_.frame(), {200, y, 350, 34}, GetLabText(kFlagNames + n++),
                                  "QydWorkWindow", kFont14, Align::kLeft));
    }
    window_.add_cancel(close_window);
    window_.add_ok([self, take] { take(self->type_, self->line_), close_window(); });
    show();
    window_.show();
  }

 private:
  void show() {
    window_.set_second_line(GetLabText(type_ == 'S' ? kSerial : kParallel), "QydStatus");
    show_fitted(type_button_, GetLabText(kType) + ": " + type_, kFont14);
    show_fitted(serial_[0], "Baud: " + baud_name(line_), kFont14);
    show_fitted(serial_[1], "Csize: " + size_name(line_), kFont14);
    for (int n = 0; Widget flag : flags_) show_toggle(flag, line_ & kLineFlags[n++].bit);
    for (Widget part : serial_) manage(part, type_ == 'S');
  }

  WorkWindow& window_ = open_window("line", kLineSettings, kLineHint);
  char type_;
  int32_t line_;
  Widget type_button_ = nullptr;
  std::vector<Widget> serial_, flags_;
};

void GetNewDevice(const PortRow& row, std::function<void(const DeviceModel&)> take) {
  const auto models = GetDeviceList(row.device_list);
  if (!models || models->empty()) return tell(GetLabText(kNoDeviceList));
  WorkWindow& window = open_window("models", kChooseModel, kModelHint);
  window.set_second_line(row.entry.device, "QydStatus");
  const auto list = std::make_shared<ListBox>();
  list->make(window.frame(), "modelList", {20, 80, WorkWindow::kWidth - 40, 280});
  std::vector<std::string> descriptions;
  for (const DeviceModel& model : *models) descriptions.push_back(model.description);
  list->FillListWidget(descriptions, false);
  if (const auto current = std::ranges::find(descriptions, row.entry.text.view());
      current != descriptions.end())
    ListSelectPos(list->widget(), static_cast<int>(current - descriptions.begin()) + 1, false);
  window.add_cancel(close_window);
  window.add_ok([=] {
    for (const int chosen : list->QT7ListGetSelectedPos()) take((*models)[chosen]);
    close_window();
  });
  window.show();
}

class PortWindow : public std::enable_shared_from_this<PortWindow> {
 public:
  explicit PortWindow(PortTable table) : table_(std::move(table)) {}

  void open() {
    const auto self = shared_from_this();
    window_.set_second_line(GetLabText(kChooseDevices), "QydStatus");
    for (int n = 0; const Rectangle& column : kColumns)
      MakeLabel(window_.frame(), column, GetLabText(kColumnTitles + n++), "QydWorkColTitle");
    for (int n = 0; n < std::ssize(table_.rows); ++n) add_row(n);
    on_action(MakeButtonUI(window_.toolbar(), 210, WorkWindow::kButtonTop, "QydUpArrow", kLineUp),
              [self] { self->move_focus(-1); });
    on_action(
        MakeButtonUI(window_.toolbar(), 290, WorkWindow::kButtonTop, "QydDownArrow", kLineDown),
        [self] { self->move_focus(1); });
    window_.add_cancel([self] {
      if (!self->table_.is_changed() || ShowError(GetLabText(kLeaveUnsaved))) close_window();
    });
    window_.add_ok([self] {
      if (ShowError(GetLabText(kSaveIt)) && self->save()) close_window();
    });
    window_.show(lines_.empty() ? nullptr : lines_[0].field);
  }

 private:
  static constexpr Rectangle kColumns[] = {
      {5, 70, 130, 24}, {138, 70, 222, 24}, {363, 70, 42, 24}, {408, 70, 157, 24}};
  struct Line {
    Widget field, type, model = nullptr;
  };

  void add_row(int n) {
    const auto self = shared_from_this();
    const int step = std::min<int>(34, 272 / table_.rows.size());
    const auto cell = [&](int column) {
      return Rectangle{kColumns[column].x, 100 + step * n, kColumns[column].width, step - 3};
    };
    const std::string number = std::to_string(n);
    PortRow& row = table_.rows[n];
    MakeLabel(window_.frame(), cell(0), GetLabText(kRoleNames + n), "QydScreenPrompt", kFont14,
              Align::kLeft);
    Line& line = lines_.emplace_back();
    line.field = make_field(window_.frame(), ("device" + number).c_str(), cell(1),
                            row.entry.device.capacity(), [this] { move_focus(1); });
    set_font(line.field, kFixed14);
    move_to(line.field, cell(1));  // the type has changed its size
    colour(line.field, "KeyinField");
    text_set(line.field, row.entry.device);
    on_callback(line.field, XmNvalueChangedCallback,
                [&row, field = line.field] { row.entry.device = text_value(field); });
    on_callback(line.field, XmNfocusCallback, [this, n] { highlight(n); });
    line.type = add_word_button(window_.frame(), "type" + number, cell(2),
                                [self, n] { self->set_line(n); });
    if (!row.device_list.empty())
      line.model = add_word_button(window_.frame(), "model" + number, cell(3),
                                   [self, n] { self->set_model(n); });
    MakeLine(n);
  }

  void MakeLine(int n) {
    const PortEntry& entry = table_.rows[n].entry;
    show_fitted(lines_[n].type, std::string(1, entry.connection ? entry.connection : 'S'), kFont14);
    if (lines_[n].model) show_fitted(lines_[n].model, GetBrand(entry.text), kFont14);
  }

  void highlight(int n) {
    colour(lines_[current_].field, "KeyinField");
    colour(lines_[current_ = n].field, "KeyinFocusIn");
  }

  void move_focus(int by) {
    if (lines_.empty()) return;
    highlight((current_ + by + std::ssize(lines_)) % std::ssize(lines_));
    window_.set_focus(lines_[current_].field);
    window_.focus();
  }

  void set_line(int n) {
    std::make_shared<LineBox>(table_.rows[n].entry)
        ->GetNewParity([this, n](char type, int32_t line) {
          table_.rows[n].entry.connection = type;
          table_.rows[n].entry.line = line;
          MakeLine(n);
        });
  }

  void set_model(int n) {
    GetNewDevice(table_.rows[n], [this, n](const DeviceModel& model) {
      table_.rows[n].entry.text = model.description;
      table_.rows[n].entry.driver = model.driver;
      MakeLine(n);
    });
  }

  // Whether the editor closes. The printers' drivers run again afterwards, whatever happens.
  bool save() {
    if (const int n = table_.first_misfit(); n >= 0)
      return tell(GetLabText(kRoleNames + n) + ": " +
                  about(table_.rows[n].entry.device.str(), kDeviceMisfit)),
             false;
    KillDevs();
    const bool stopped = GetPrtStatus() == 0, written = stopped && table_.SaveUart();
    if (written) MachineState();
    start_printer_drivers();
    if (!written) return tell(GetLabText(stopped ? kNotWritten : kPrinterAtWork)), false;
    FixButtons();
    return true;
  }

  PortTable table_;
  WorkWindow& window_ = open_window("ports", kTitle, kHint);
  std::vector<Line> lines_;
  int current_ = 0;
};

}  // namespace

void UartWidgets() {
  if (!RemoveQT7()) return;
  PortTable table;
  if (const std::string unreadable = table.ReadUartFile(); !unreadable.empty())
    return tell(about(unreadable, kCannotRead));
  if (table.is_cut() && !ShowError(GetLabText(kTableIsCut) + "\n" + GetLabText(kOkOrCancel)))
    return;
  std::make_shared<PortWindow>(std::move(table))->open();
}

}  // namespace qt7::qyd
