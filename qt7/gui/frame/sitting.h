// A sitting is never lost: however learning ends, what was learned becomes the program's text, and
// the text that the part had before is gone only when the operator has ended the new program.
#pragma once
#include <string>

namespace qt7 {

// Learning begins anew: the part's text, if it has one, gets a name of its own.
[[nodiscard]] int put_former_text_aside();
// Learning goes on in the part's text.
void continue_text();
// What the program holds now came by itself, and doesn't count as learned.
void mark_start_of_sitting();

// The operator has learned the end command. After an error learning can go on.
[[nodiscard]] int end_sitting();
// Every other way out. After an error the stored program is all there is, and must be kept.
[[nodiscard]] int leave_sitting();

// The text gets what a killed sitting has left in the stored program alone. When the two don't fit
// together, or somebody has changed the text since, it stays; when a power cut has left nothing
// that was learned, the former text comes back. After an error the stored program is still the only
// place of the lines, and must be kept. to_tell: what the operator must know of lost lines. It
// comes again until he has answered it.
[[nodiscard]] int recover_lost_text(std::string& to_tell);
void loss_is_known();

}  // namespace qt7
