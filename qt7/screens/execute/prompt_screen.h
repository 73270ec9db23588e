// The running program asks for a text, a number or one of some choices; and a plain window for the
// progress of an alignment.
#pragma once
#include <string>
#include <string_view>

#include "qt7/screens/display/prompt_reply.h"

namespace qt7 {

void xprompt_create();
// 0 with the reply. code: see accept_reply.
int PromptScreenReply(int code, const PromptSetup& setup, std::string_view text,
                      std::string& reply);
void PromptScreenClear();

void xstatwin_create();
void StatWinDisplay(std::string_view text);

}  // namespace qt7
