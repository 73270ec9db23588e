// Has a translator program make one conversion: writes its option file and reads its reply.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

struct TranslatorInfo {
  const char *option_file, *reply_file;
  const char* script;
  const char* name_keyword;  // of the drawing
};
inline constexpr TranslatorInfo TRANSINFO[] = {
    {"/u/tmp/DXFinfile", "/u/tmp/DXFoutfile", "DXFXLATE", "DXFNAME"},
    {"/u/tmp/VDAinfile", "/u/tmp/VDAoutfile", "VDAXLATE", "VDANAME"},
    {"/u/tmp/IGESinfile", "/u/tmp/IGESoutfile", "IGESXLATE", "IGESNAME"}};

// A count above 0 is always success.
enum class AlsoSuccess { kNothingElse, kZero, kZeroOrSilence };

// 0, an error of writing the file or starting the script, or as for judge_reply.
[[nodiscard]] int call_translator(const TranslatorInfo& translator, std::string_view options,
                                  AlsoSuccess also_success);

// The status is the last line that is only a whole number. 0, kErrWithOwnText with the translator's
// message, or kErrDrawingTranslation without one.
[[nodiscard]] int judge_reply(std::string_view reply, AlsoSuccess also_success);

// What the last reply says behind a mark, in lines of their own: what it warns of, or else.
std::string warnings_of(const TranslatorInfo& translator, std::string_view mark = "WARNING: ");

}  // namespace qt7
