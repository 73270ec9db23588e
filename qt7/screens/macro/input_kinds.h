// How each kind of input entry looks in the work area, and what it gives back.
#pragma once
#include <functional>

#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/screens/macro/input_pools.h"

namespace qt7 {

// may_act: the operator's choices count now. changed: one was made.
void input_kinds_create(const Form&, InputPools&, std::function<bool()> may_act,
                        std::function<void()> changed);

// Lays out the entries of MI and answers their height. again: the same block is up already.
int MI_manage(bool again);
void MI_unmanage();  // closes the file that is on display
void MI_choose();    // lists and options store what they stand on; their sizes must be known
[[nodiscard]] int MI_get();  // the typed texts go into their variables

bool IsGETCOUNTER();
void MarkGETCOUNTER(const double hit[6]);  // into the next entry that takes hits

}  // namespace qt7
