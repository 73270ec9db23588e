// Text fields and lists: colours of their scroll bars and focus, filling, and moving about.
#pragma once
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void text_vFatter2(Widget text, int width);
void text_hFatter2(Widget text, int height);
void text_vFatter(Widget text);
void text_hFatter(Widget text);
void text_vColor(Widget text, std::string_view color_class, int foreground, int background);
void text_hColor(Widget text, std::string_view color_class, int foreground, int background);
void list_vFatter(Widget list);
void list_vColor(Widget list, std::string_view color_class, int foreground, int background);

// For a text that is only read, and filled by text_set and text_append.
void hide_needless_bars(Widget text);

// Colours an entry field while it has the focus.
void text_AddFocus(Widget text, void* data);
void text_focus(Widget text);
void text_losingFocus(Widget text);

// For a field that hides what is typed: keeps the secret in step with a change that is being
// verified, refuses one that makes it too long, and has stars shown unless `seen`.
void take_secret_change(void* change, std::string& secret, std::size_t longest, bool seen = false);

std::string text_value(Widget text);
void text_set(Widget text, std::string_view value);
void text_append(Widget text, std::string_view added);  // and scrolls to it
const std::string& text_GetSelection(Widget text);      // until the next call

// Texts with a character at position marker (not 0) are selected too.
void ListAddItems(Widget list, std::span<const std::string> texts, int marker);
void ListDeleteItems(Widget list);
// For a list that is only read: a text's lines, some of them in red.
void ListShowText(Widget list, std::string_view text,
                  const std::function<bool(std::string_view line)>& is_red);
int p_ListItemCount(Widget list);
void ListGetItem(Widget list, const char* tag,
                 const std::function<void(const char* tag, std::string_view text)>& take,
                 void* reason);
// Positions count from 1. Scrolls only as far as is needed to show p.
int ListSetPos(Widget list, int p);
void ListSelectPos(Widget list, int p, bool notify);
int ListCenterPos(int p, int page, int row);

}  // namespace qt7
