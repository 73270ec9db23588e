#include "ctl/operator_display.h"

#include <fcntl.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>
#include <utility>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/shown_angle.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/serial_ports.h"

namespace qt7::ctl {

struct OperatorDisplay::Terminal {
  struct Axis {
    int row, label_column, value_column;
  };
  const char *clear, *cursor;
  const char *special_on, *special_off;  // null on a jog box: no banner, short labels, four rows
  const char *before, *after;            // each write
  int unit_column;
  Axis axes[6];

  bool is_jog_box() const { return !special_on; }
  std::string at(int row, int column) const { return format_text(cursor, row, column); }
};

namespace {

enum { kTable = 3, kWristA, kWristB };
constexpr const char *kClear = "\033[2J", *kCursor = "\033[%d;%dH";
constexpr const char* kBanner = "QT7 - position of the probe";

// In the order of PortKind.
constexpr OperatorDisplay::Terminal kTerminals[] = {
    {kClear,
     kCursor,
     "\033[16m",
     "\033[17m",
     "",
     "",
     69,
     {{4, 1, 9}, {9, 1, 9}, {14, 1, 9}, {19, 1, 9}, {24, 1, 9}, {24, 45, 53}}},
    {kClear,
     kCursor,
     nullptr,
     nullptr,
     "",
     "",
     17,
     {{1, 1, 3}, {2, 1, 3}, {3, 1, 3}, {4, 1, 3}, {4, 1, 3}, {4, 11, 13}}},
    {"\f",
     "\033%d;%dC",
     nullptr,
     nullptr,
     "\001S0;0:",
     "\r",
     18,
     {{1, 1, 3}, {2, 1, 3}, {3, 1, 3}, {4, 1, 3}, {4, 1, 3}, {4, 11, 13}}},
    {kClear,
     kCursor,
     "\033[1m",
     "\033[0m",
     "",
     "",
     48,
     {{2, 31, 34}, {5, 31, 34}, {8, 31, 34}, {12, 31, 34}, {16, 31, 39}, {19, 31, 39}}},
};

}  // namespace

void OperatorDisplay::configure(bool has_table, int wrist_probe_type) {
  has_table_ = has_table;
  wrist_probe_type_ = wrist_probe_type;
}

bool OperatorDisplay::OITOpen() {
  PortEntry port;
  const int kind = cv()->display_wanted && PORTgetcodes("OIT", port) >= 0 ? PORTgettype("OIT") : 0;
  if (kind < kKelta || kind > kVt100) return true;
  line_ = open(real_path(port.device.view()).c_str(), O_WRONLY | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (line_ < 0) {
    perror("CTLLINK: could not open OIT for write");
    cv()->display_wanted = 0;
    return false;
  }
  terminal_ = &kTerminals[kind - kKelta];
  IOCTLrawmode(line_, true);
  IOCTLbaudrate(line_, port.line);
  if (!terminal_->is_jog_box()) IOCTLxonxoff(line_);
  do_oit();
  return true;
}

void OperatorDisplay::OITClear() {
  drawn_.reset();
  if (terminal_) write(terminal_->clear);
}

void OperatorDisplay::OITClose() {
  OITClear();  // nobody keeps the values true from now on
  if (line_ >= 0) close(std::exchange(line_, -1));
  terminal_ = nullptr;
}

void OperatorDisplay::write(std::string_view text) {
  const std::string bytes = terminal_->before + std::string(text) + terminal_->after;
  const bool written = ::write(line_, bytes.data(), bytes.size()) == std::ssize(bytes);
  if (!written && !complained_) perror("oitwrite failed");
  if (!written) drawn_.reset();
  complained_ = !written;
}

// A jog box has one row for table and wrist.
OperatorDisplay::Frame OperatorDisplay::wanted_frame() const {
  const bool wrist = wrist_probe_type_ && cv()->tip.data.probetype == wrist_probe_type_;
  return {cv()->inch, cv()->second_angle_format, has_table_,
          wrist && !(has_table_ && terminal_->is_jog_box())};
}

void OperatorDisplay::do_oit() {
  const Terminal& t = *terminal_;
  const Frame frame = *(drawn_ = wanted_frame());
  shown_ = {};
  write(t.clear);
  if (!t.is_jog_box()) write(t.special_off + t.at(1, 1) + kBanner + t.special_on);
  const char* angle_unit = frame.table_format == kRadians         ? "RAD"
                           : frame.table_format == kPackedDegrees ? "DMS"
                                                                  : "DEG";
  for (int i = 0; i <= kWristB && drawn_; ++i) {
    if ((i == kTable && !frame.table) || (i > kTable && !frame.wrist)) continue;
    const Terminal::Axis& axis = t.axes[i];
    if (i <= kTable)
      write(t.at(axis.row, t.unit_column) + (i == kTable ? angle_unit : frame.inch ? "IN" : "MM"));
    write(t.at(axis.row, axis.label_column) + "XYZWAB"[i] + (t.is_jog_box() ? "" : "="));
  }
}

void OperatorDisplay::addvalue(int axis, double value, int width, int decimals) {
  if (std::abs(value) < 0.5 * std::pow(10, -decimals)) value = 0;  // no sign on a zero
  const std::string text = format_text("% *.*lf", width, decimals, value);
  if (!drawn_ || std::exchange(shown_[axis], text) == text) return;
  write(terminal_->at(terminal_->axes[axis].row, terminal_->axes[axis].value_column) + text);
}

void OperatorDisplay::OITDisplay(const PositionRecord& position) {
  constexpr int kWide = 13, kNarrow = 6;
  StatusSegment& status = *cv();
  if (!terminal_ || status.report_rate == 0) return;
  const Frame frame = wanted_frame();
  if (std::exchange(status.display_refresh, 0) || drawn_ != frame) do_oit();
  double part[3];
  a_mach2part(position.xyz, true, status.part_alignment, part);
  for (int i = 0; i < 3; ++i)
    addvalue(i, frame.inch ? part[i] / kMmPerInch : part[i], kWide, status.decimals);
  if (frame.table)
    addvalue(kTable, deg2what(position.table_angle, frame.table_format, status.table_decimals),
             kWide, status.table_decimals);
  if (!frame.wrist) return;
  addvalue(kWristA, position.wrist[0], kNarrow, status.wrist_decimals);
  addvalue(kWristB, position.wrist[1], kNarrow, status.wrist_decimals);
}

}  // namespace qt7::ctl
