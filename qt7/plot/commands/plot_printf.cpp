#include "qt7/plot/commands/plot_printf.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/devices/checked_format.h"

namespace qt7::plot {
namespace {

constexpr std::size_t kLongestRun = 100;  // of plain text
constexpr int kFirstPlotValue = 3, kFirstCadTextValue = 8;

bool is_control(unsigned char c) { return c < ' '; }

}  // namespace

int DoPlotPrintf(std::string_view format, Co& co, std::size_t longest, std::string& result) {
  std::string plain_format(format), text;
  std::erase_if(plain_format, is_control);
  int slot = co.comm_opt_num == op::kCadText ? kFirstCadTextValue : kFirstPlotValue;
  CheckedFormat pieces(plain_format);
  for (FormatPiece piece = pieces.next(); piece.kind != FormatPiece::end; piece = pieces.next()) {
    if (piece.kind == FormatPiece::bad) return kErrArgumentsNeeded;
    if (piece.kind == FormatPiece::literal) {
      if (!piece.text.starts_with('\\')) text += piece.text.substr(0, kLongestRun);
      continue;
    }
    if (!has_value(co, slot)) return kErrArgumentNotGiven;
    if (const int error = format_value(piece, co, slot++, text)) return error;
  }
  std::ranges::replace_if(text, is_control, ' ');
  result = text.substr(0, longest);
  return kOk;
}

}  // namespace qt7::plot
