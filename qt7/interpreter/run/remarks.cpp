#include "qt7/interpreter/run/remarks.h"

#include <set>
#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/store/program/line_writer.h"

namespace qt7 {
namespace {

struct Remarks {
  std::set<std::string> made;
  std::string waiting;  // on the settings that a run begins with: its text is empty after them
} remarks;

struct {
  std::string remarks;
  bool waits = true;
} on_text;

}  // namespace

void remark_on(const Co& co, int text_number, std::string_view values) {
  std::string text;
  BuildFullCmdNoPad(co, text);
  text.erase(0, text.find_first_not_of(' '));
  text += '\n' + GetTextPtr(kText20, text_number) + '\n' + std::string(values);
  if (!remarks.made.insert(text).second) return;
  if (GuiInterFlag == RESETTREE)
    remarks.waiting += text;
  else
    the_run_display().UpdateText(text);
}

void set_remarks_on_text(std::string text) { on_text.remarks = std::move(text); }

void show_first_remarks() {
  if (std::exchange(on_text.waits, false) && !on_text.remarks.empty())
    the_run_display().UpdateText(on_text.remarks);
  if (!remarks.waiting.empty()) the_run_display().UpdateText(std::exchange(remarks.waiting, {}));
}

void forget_remarks() {
  remarks = {};
  on_text.waits = true;
}

}  // namespace qt7
