// Names of the X fonts, and the program's locale.
#pragma once

namespace qt7 {

inline constexpr int kFonts = 15;

// Name of font n. The language's list file is read at the first call; caller appears in messages.
const char* GetFontDesc(const char* caller, int n);
void ReloadFontDesc();  // the next GetFontDesc reads the file again
int CheckFontFile();    // 0 or the error with which the list file could not be read

// The same everywhere, whatever the environment says, but for the characters of Japanese. The X
// toolkit sets the locale from the environment when it starts: call this again after it.
void SetLocaleEnvironment();

}  // namespace qt7
