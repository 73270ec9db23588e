#include "qt7/screens/blocks/block_screens.h"

#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/blocks/block_strip.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/screens/blocks/block_editor.h"
#include "qt7/screens/blocks/block_view.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

constexpr int kNoBlocksText = 1513;

// The editor takes the view down, so only one of them can be pressed.
void BlockCmds(Widget, void* text, void* reason) {
  const std::string_view command = static_cast<const char*>(text);
  if (command == "v") return BlockNumberVerify(reason);
  m_is('B') ? editor_command(command) : popup_command(command);
}

int BK_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_SESSION | QT_ENDSESSION;
  if (command == QT_INIT) BK_init(), jump_create();
  if (command == QT_SESSION || command == QT_ENDSESSION) close_block_popup();
  return command == QT_SESSION ? BK_session(result) : result;
}

int read_blocks() {
  const BusyScope busy("block_entry");
  return RestoreAllBlocksRTL();
}

}  // namespace

void register_block_screens() {
  set_hook("BK_hook", BK_hook);
  set_interface_callback("BlockCmds", BlockCmds);
}

int block_entry(const char* tag, const char* caller) {
  mp(3, "block_entry: %s, %s\n", tag, caller);
  if (const int error = read_blocks()) return error;
  if (IsBlockEmpty()) {
    msgb_ok("BLOCK", GetTextPtr(kText20, kNoBlocksText));
    return tag[0] == 'e' || tag[0] == 'j' ? kErrAborted : 1;
  }
  if (tag[0] == 'e') return edit_func_entry();
  return tag[0] == 'j' ? jump_func_entry() : view_func_entry();
}

}  // namespace qt7
