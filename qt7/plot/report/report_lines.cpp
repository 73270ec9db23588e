// Pages, headlines and colours of reports.
#include <array>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/plot/report/report_run.h"

namespace qt7 {
namespace {

// The driver of a printer turns these into its own commands.
constexpr std::array<std::string_view, 7> RFColor = {
    "\\!5BLACK", "\\!6YELLOW", "\\!3RED", "\\!5GREEN", "\\!4BLUE", "\\!6VIOLET", "\\!6ORANGE"};
constexpr int kLastPlainDevice = 1;  // keyboard and screen know no colours

int colour(const ReportRun& run, Field field) {
  if (field == Field::kNone) return 0;
  const int number = run.settings.columns[static_cast<int>(field)];
  return number > 0 && number < static_cast<int>(RFColor.size()) ? number : 0;
}

std::string_view colour_change(const ReportRun& run, Field from, Field to) {
  if (run.target.device <= kLastPlainDevice || colour(run, from) == colour(run, to)) return {};
  return RFColor[static_cast<std::size_t>(colour(run, to))];
}

}  // namespace

std::string MakeReportName(int width, const FeatureRec& feature) {
  std::string name = feature.name.str();
  name.resize(width < 1 ? 10 : static_cast<std::size_t>(width), ' ');
  return name;
}

int send_line(const ReportRun& run, std::string_view text, int line_count) {
  if (run.target.text) *run.target.text += text;
  return run.target.device >= 0 ? WriteNLine(text, line_count, run.target.device) : 0;
}

int send_line_ff(const ReportRun& run, std::string_view text) {
  constexpr int kFeedOnly = -2;
  if (run.target.text) *run.target.text += text;
  return run.target.device >= 0 ? CheckFormFeed(run.target.device, kFeedOnly, text) : 0;
}

int DoBanner(ReportRun& run, int lines, Banner banner) {
  const int device = run.target.device;
  if (device >= 0) {
    const int needed = lines + run.settings.BlankPerFeature + run.settings.NeedBanner;
    if (const int result = CheckNewPage(needed, device, 0); result < 0) return result;
  }
  if (!run.settings.NeedBanner) return 0;
  run.settings.NeedBanner = false;
  const std::string_view code = colour_change(run, Field::kNone, Field::kBanner);
  const std::string headline = TextBuild(static_cast<int>(banner), 80, "", "\n");
  if (const int error = code.empty() ? 0 : send_line(run, code, 0)) return error;
  if (const int error = send_line(run, headline, 1)) return error;
  return code.empty() ? 0 : send_line(run, RFColor[0], 0);
}

int DoBlankLines(const ReportRun& run) {
  const int count = run.settings.BlankPerFeature;
  if (run.target.device < 0 || count <= 0) return 0;
  return WriteNLine(std::string(static_cast<std::size_t>(count), '\n'), count, run.target.device);
}

ReportLine& ReportLine::add(std::string_view gap, Field field, std::string_view text) {
  text_ += gap;
  text_ += colour_change(run_, last_, field);
  text_ += text;
  last_ = field;
  return *this;
}

int ReportLine::send() {
  text_ += colour_change(run_, last_, Field::kNone);
  text_ += '\n';
  return send_line(run_, text_, 1);
}

}  // namespace qt7
