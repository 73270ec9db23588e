// A scan program becomes a VDA-FS file: the one that it was made of, with the scan's values, or a
// new one of MDI elements.
#include <algorithm>
#include <optional>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/program_reader.h"
#include "xeq/translate/text_lines.h"
#include "xeq/vda/conversions.h"
#include "xeq/vda/reader.h"

namespace qt7::vda {
namespace {

constexpr std::string_view kIndent = "         ";
constexpr std::size_t kLabelColumns = 10;
constexpr int kUsualIncrement = 10;

// The lines of the file.
struct Sheet {
  std::string text;
  std::optional<long long> number;  // of the latest line; none: the file has no sequence numbers
  long long increment = 0;

  void WriteCmd(std::string_view line) {
    text += line;
    if (number) {
      text.append(kDataColumns - std::min(kDataColumns, line.size()), ' ');
      text += format_text("%08lld", *number += increment);
    }
    text += '\n';
  }
};

// An element whose points are being collected.
struct OpenElement {
  int element;
  std::string label;
  int count;         // 0: as many as follow each other
  std::string head;  // empty once it is written
  std::vector<double> values;
  std::size_t head_at = 0;  // in the sheet's text

  int points() const { return static_cast<int>(values.size()) / (element == kMdi ? 6 : 3); }
};

// Tells the lines of the file that the scan was made of from what an operator wrote into its
// remarks. Lines must be asked for in their order.
class CarriedLines {
 public:
  void begin_remark() {
    in_element_ = in_element_ && lines_ >= kLinesInRemark;
    lines_ = 0;
  }
  void continue_remark() { lines_ = kLinesInRemark; }  // a comment of ours has cut it
  bool has(std::string_view line);
  bool header_goes_on() const { return header_lines_ > 0; }

 private:
  int lines_ = 0;            // of the remark
  int header_lines_ = 0;     // that follow
  bool in_element_ = false;  // one that isn't evaluated, and may have more lines
};

bool CarriedLines::has(std::string_view line) {
  ++lines_;
  if (header_lines_ > 0) return --header_lines_, true;
  const bool begins_element = line.find('=') != line.npos;
  if (!begins_element && !is_comment(line)) return in_element_ && !line.empty();
  in_element_ = false;
  if (is_comment(line)) return true;
  const StatementHead head = head_of(line);
  if (head.element < 0 || (head.element >= kMdi && head.element <= kPointSet)) return false;
  // "Datum = FACE A" is a remark.
  if (!head.rest.empty() && !head.rest.starts_with('/')) return false;
  if (head.element == kHeader)
    header_lines_ = std::max(0, leading_integer(head.rest.substr(head.rest.starts_with('/'))));
  else
    in_element_ = head.element != kBeginSet && head.element != kEnd && head.element != kEndSet;
  return true;
}

class FileWriter {
 public:
  explicit FileWriter(const TranslatorOptions& options)
      : scan_has_inches(options.ScanUnits != 0), decimals_(options.DecRes) {}

  int take(const Statement& statement);

  Sheet sheet;
  bool scan_has_inches;  // to be kept up to date
  int points = 0;

 private:
  void ProcessText(std::string_view text);
  void put_comment(std::string line);
  void say_unit(int unit);
  int ProcessComment(const Statement& statement);
  int ProcessCommand(const Statement& statement, std::string_view words);
  int ProcessMeasure(const Statement& statement, const Statement::Measured& measured);
  int begin_element(const Statement& statement, OpenElement element);
  std::string head_with(int count) const;
  void make_head(int count);
  void write_element(int lines);
  void end_unnamed_element();
  void end_shorter_element();

  int decimals_;
  int line_count_ = 0;
  int unnamed_elements_ = 0;
  CarriedLines carried_;
  std::optional<int> unit_;  // of the file, as far as it has said one
  std::optional<OpenElement> open_;
  std::string just_completed_;  // the label of the element whose last point came last
};

void FileWriter::ProcessText(std::string_view text) {
  // The closing brace has left a blank, usually on a line of its own.
  if (text.ends_with(" \n")) text.remove_suffix(2);
  carried_.begin_remark();
  TextLines lines(text);
  for (std::string_view line; lines.next(line);) {
    const bool carried = carried_.has(line);
    if (const std::optional<int> unit = marked_unit(line))
      say_unit(*unit);
    else if (carried && !is_comment(line))
      sheet.WriteCmd(line);
    else if (!line.empty())
      put_comment(std::string(line));
  }
}

void FileWriter::put_comment(std::string line) {
  constexpr std::string_view kCommentMark = "$$ ";
  if (!is_comment(line)) line.insert(0, kCommentMark);
  for (; line.size() > kDataColumns; line.replace(0, kDataColumns, kCommentMark))
    sheet.WriteCmd(line.substr(0, kDataColumns));
  sheet.WriteCmd(line);
}

// Without a sequence number, so that the lines of a foreign file keep theirs.
void FileWriter::say_unit(int unit) {
  unit_ = unit;
  sheet.text += unit_mark(unit) + '\n';
}

int FileWriter::ProcessComment(const Statement& statement) {
  const std::string text = statement.text();
  const auto after = [&](std::string_view word) {
    return std::string_view(text).substr(word.size());
  };
  if (text.starts_with(kElementComment)) return ProcessCommand(statement, after(kElementComment));
  if (text.starts_with(kFirstNumberComment))
    sheet.number = leading_integer(after(kFirstNumberComment));
  if (text.starts_with(kIncrementComment)) {
    sheet.increment = leading_integer(after(kIncrementComment));
    carried_.continue_remark();
  }
  if (text.starts_with(kLineCountComment)) line_count_ = leading_integer(after(kLineCountComment));
  return kOk;
}

int FileWriter::ProcessCommand(const Statement& statement, std::string_view words) {
  const std::optional<long long> element = parse_integer(take_word(words, " \t"));
  const std::string label(take_word(words, " \t"));
  if (!element || label.empty()) return statement.refuse("Unknown '!!'");
  if (*element < kMdi || *element > kPointSet) return kOk;
  const int count = *element == kPoint ? 1 : leading_integer(words);
  if (count < 1) return statement.refuse("Missing point count in '!!'");
  end_shorter_element();
  if (const int bad = begin_element(statement, {static_cast<int>(*element), label, count, "", {}}))
    return bad;
  make_head(count);
  return kOk;
}

int FileWriter::begin_element(const Statement& statement, OpenElement element) {
  // The reader would take the element for a line of the header.
  if (carried_.header_goes_on())
    return statement.refuse("The file's header has fewer lines than it says");
  if (!unit_) say_unit(scan_has_inches);
  open_ = std::move(element);
  return kOk;
}

std::string FileWriter::head_with(int count) const {
  std::string head = open_->label;
  head.resize(std::max(head.size() + 1, kLabelColumns), ' ');
  head += "= " + std::string(VDALIST[open_->element]) + " /";
  if (open_->element != kPoint) head += " " + std::to_string(count) + ",";
  return head;
}

void FileWriter::make_head(int count) {
  open_->head = head_with(count);
  if (open_->element == kPoint || sheet.number) return;
  open_->head_at = sheet.text.size();
  sheet.WriteCmd(std::exchange(open_->head, ""));
}

int FileWriter::ProcessMeasure(const Statement& statement, const Statement::Measured& measured) {
  if (!just_completed_.empty())
    return statement.refuse(just_completed_ + " has more points than its comment says");
  if (!open_)
    if (const int bad = begin_element(
            statement, {kMdi, "MDI" + std::to_string(++unnamed_elements_), 0, "", {}}))
      return bad;
  std::vector<double>& values = open_->values;
  for (const double value : in_other_unit(measured.point, scan_has_inches, *unit_).v)
    values.push_back(value);
  if (open_->element == kMdi)
    for (const double value : measured.probing_direction.v) values.push_back(-value);
  ++points;
  if (open_->points() == open_->count) {
    just_completed_ = open_->label;
    write_element(line_count_ > 0 ? line_count_ : open_->count);
  }
  return kOk;
}

// The values are spread over as many lines as they had, and over more where those don't hold them.
void FileWriter::write_element(int lines) {
  const int total = static_cast<int>(open_->values.size());
  std::string line = open_->head;
  if (lines > 1 && total % lines != 0 && total % (lines - 1) == 0) {
    --lines;
    if (!line.empty()) sheet.WriteCmd(std::exchange(line, ""));
  }
  if (line.empty()) line = kIndent;
  for (int next = 0, row = 0; next < total; ++row) {
    for (int left = total / lines + (row < total % lines); left > 0; --left, ++next) {
      const std::string word =
          " " + fixed_number(open_->values[next], decimals_) + (next + 1 < total ? "," : "");
      if (line.size() + word.size() > kDataColumns) sheet.WriteCmd(std::exchange(line, kIndent));
      line += word;
    }
    sheet.WriteCmd(std::exchange(line, kIndent));
  }
  open_.reset();
}

void FileWriter::end_unnamed_element() {
  if (!open_ || open_->count != 0) return;
  if (sheet.increment == 0) sheet.increment = kUsualIncrement;
  make_head(open_->points());
  write_element(2 * open_->points());
}

// The operator may have gone on after touches that failed.
void FileWriter::end_shorter_element() {
  if (!open_) return;
  const int points = open_->points();
  const std::string head = points > 0 ? head_with(points) : "";
  if (open_->head.empty()) {
    const std::size_t written = head_with(open_->count).size();
    sheet.text.replace(open_->head_at, written + (points == 0), head);
  } else {
    open_->head = head;
  }
  if (points > 0)
    write_element(std::min(line_count_ > 0 ? line_count_ : points, points));
  else
    open_.reset();
}

int FileWriter::take(const Statement& statement) {
  if (const auto measured = statement.measured()) return ProcessMeasure(statement, *measured);
  if (statement.code() == op::kMoveProbe) return kOk;
  just_completed_.clear();
  end_unnamed_element();
  if (statement.code() == op::kTextRemark) ProcessText(statement.text());
  if (statement.code() == op::kComment) return ProcessComment(statement);
  if (statement.code() == op::kScanEnd) end_shorter_element();
  return kOk;
}

}  // namespace

int ScanToVDA(const TranslatorOptions& options, const ConversionPaths& paths) {
  FileWriter writer(options);
  if (const int bad =
          read_scan_and_unit(paths.other, writer.scan_has_inches,
                             [&](const Statement& statement) { return writer.take(statement); }))
    return bad;
  if (writer.points == 0 && file_exists(paths.drawing))
    return 0;  // for the caller that is a failure
  const int written = write_output(paths.drawing, std::move(writer.sheet.text), paths.other,
                                   "Could not create file: ");
  return written == kOk ? writer.points : written;
}

}  // namespace qt7::vda
