#include "qt7/gui/blocks/block_pane.h"

#include <Xm/XmAll.h>

#include <algorithm>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"

namespace qt7 {
namespace {

constexpr int kHowToOpen = 1509, kNoBlocks = 1510, kTakeQuestion = 1511;
constexpr int kTextColumns = 94;
constexpr const char* kHelp = "BLOCK_TEXT";

constexpr WidgetRow kParts[] = {
    {"", "BlockScreen", kPlain},
    {"bBLOCKform", "BlockScreen", kPlain},
    {"bBLOCKform.bICON0", "BlockNONE", kPlain},
    {"bBLOCKform.bICON1", "BlockNONE", kPlain},
    {"bBLOCKform.bICON3", "BlockNONE", kPlain},
    {"bBLOCKform.bICON4", "BlockNONE", kPlain},
    {"bBLOCKform.bLABEL0", "BlockLabel", kPlain},
    {"bBLOCKform.bLABEL1", "BlockLabel", kPlain},
    {"bBLOCKform.bLABEL3", "BlockLabel", kPlain},
    {"bBLOCKform.bLABEL4", "BlockLabel", kPlain},
    {"bBLOCKform.bCURRENTframe", "BlockCurrent", kPaper},
    {"bBLOCKform.bCURRENTframe.bCURRENTform", "BlockCurrent", kPaper},
    {"bBLOCKform.bCURRENTframe.bCURRENTform.bICON2", "BlockNONE", kPlain},
    {"bBLOCKform.bCURRENTframe.bCURRENTform.bLABEL2", "BlockCurrent", kPaper},
    {"bBLOCKform.bCURRENTframe.bCURRENTform.bNUMBER2", "KeyinField", kPaper},
    {"bBLOCKform.bARROW0", "BlockHome", kAction, "BLOCKMOVER_HOME.ICN", 1502},
    {"bBLOCKform.bARROW1", "BlockPageUp", kAction, "BLOCKMOVER_PGUP.ICN", 1503},
    {"bBLOCKform.bARROW4", "BlockPageDown", kAction, "BLOCKMOVER_PGDOWN.ICN", 1504},
    {"bBLOCKform.bARROW5", "BlockEnd", kAction, "BLOCKMOVER_END.ICN", 1505},
    {"bHINT", "BlockScreen", kPlain},
    {"bEDITframe", "BlockScreen", kPlain},
    {"bEDITframe.bEDITform", "BlockScreen", kPlain},
    {"bEDITframe.bEDITform.bEDITAform", "BlockScreen", kPlain},
    {"bEDITframe.bEDITform.bEDITAform.bEDITASW", "BlockScreen", kPlain},
    {"bEDITframe.bEDITform.bEDITAform.bEDITASW.bEDITA", "KeyinField", kPaper},
    {"bEDITframe.bEDITform.bEDITAform.bEDITASAVE", "BlockSave", kYes, "BLOCKMOVER_SAVE.ICN", 1508},
};

}  // namespace

BlockPane::BlockPane(Widget form, BlockStrip::EmptyPlace empty)
    : form_(form, kParts), strip_(form_, "b", empty) {
  Widget text = form_["bEDITA"];
  AdjustXmTextColumns("BlockText", text, kTextColumns);
  text_vFatter(text);
  text_vColor(text, "SBLLF", kGray, kWhite);
  text_hColor(text, "SBLLF", kGray, kWhite);
}

void BlockPane::show(BlockList& list, long long centre) {
  list_ = &list;
  strip_.block_load_center(list, centre);
  close_text();
  if (loaded) loaded();
}

void BlockPane::command(std::string_view text) {
  if (text == "2") return open_text();
  if (text == "t") return take_text();
  if (const auto target = strip_.target_of(text, *list_); target && settle_text())
    show(*list_, *target);
}

bool BlockPane::has_typed_text() const {
  return XtIsManaged(form_["bEDITframe"]) && text_value(form_["bEDITA"]) != opened_;
}

bool BlockPane::settle_text() {
  if (!has_typed_text()) return true;
  const int answer =
      msgb_esc_aux_ok(kHelp, GetTextPtr(kText20, kTakeQuestion), kEscFace, kDiscardFace, kOkFace);
  if (answer == kAnswerAux) close_text();
  if (answer == kAnswerOk) take_text();
  return answer == kAnswerAux || answer == kAnswerOk;
}

void BlockPane::open_text() {
  const SharedBlock block = list_->b_get_block(centre());
  if (!block) return;
  Widget text = form_["bEDITA"];
  if (!XtIsManaged(form_["bEDITframe"])) {
    std::string whole = block->text;
    std::ranges::replace(whole, '\0', ' ');  // the field would end there, and its rest be lost
    text_set(text, whole);
    opened_ = text_value(text);
    manage(form_["bHINT"], false);
    manage(form_["bEDITframe"], true);
  }
  GrabTheFocus(text);
}

void BlockPane::close_text() {
  manage(form_["bEDITframe"], false);
  manage(form_["bHINT"], true);
  show_fitted(form_["bHINT"], GetTextPtr(kText20, centre() ? kHowToOpen : kNoBlocks), kFont14);
  GrabTheFocus(strip_.number_field());
}

// A text that nobody has touched keeps its bytes, also those that the field can't hold.
void BlockPane::take_text() {
  if (has_typed_text()) {
    list_->b_update_block(centre(), text_value(form_["bEDITA"]));
    text_taken();
  }
  close_text();
}

}  // namespace qt7
