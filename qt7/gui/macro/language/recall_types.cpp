#include "qt7/gui/macro/language/recall_types.h"

#include <algorithm>
#include <iterator>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"

namespace qt7 {
namespace {

// clang-format off
constexpr std::string_view recallType_name[] = {
    "", "QUAL", "ALIGN", "LIBCLOSE", "BUFF", "TPLATE", "321NOM", "SHELL", "MACRO", "QUALREC",
    "ICON", "TOOL", "PREAD", "WRITE", "CLOSE", "READ", "PWRITE", "SUBREC", "FEATURE", "TOL",
    "FORMAT", "FORMRAW", "FORMPLOT", "CONTOUR", "LABEL", "ASCII", "QSTRING", "ALIGNREC",
    "LAST_CNT", "ALL",
    "POINT", "LINE", "PLANE", "CIRCLE", "SPHERE", "CYLINDER", "CONE", "SLOT", "SPECIAL", "P_TYPE",
    "V_TYPE", "321SUB", "UASCII", "UCAD", "CTOA", "ATOC", "ISO", "UCADPOLY", "UCADQT7", "UCADDXF",
    "UCADVDA", "CADTABLINE", "CADTABTEXT", "CADTABDIM", "CADTABFCB", "CADTABLAYER", "CADTABBLOCK",
    "CADTABVIEW", "CADTEXT", "CADLINE",
    "CADPOLY", "CADPOINT", "CADARC", "CADCONE", "CADCYLINDER", "CADPLANE", "CADDIM", "CADFCB",
    "CADSPHERE", "CADSLOT",
    "CADALL", "COLORS", "NOYES", "UCADIGES", "CADARCCYL", "CADALLEVEL", "CADALAXIS", "CADALORIGIN",
    "PLOTFONTS", "IDODPROMPT",
    "FEATREC", "CADNAME", "CADVECTOR", "CADCONECYL", "CADXYZ", "CADLINECYL", "CADPOINTPLANE",
    "CADLINEPLANE", "EVERYTHING"};
// clang-format on
static_assert(std::size(recallType_name) == 89);

}  // namespace

int NameToRecallType(std::string_view name) {
  const auto* found = std::ranges::find(recallType_name, name);
  return found == std::end(recallType_name) ? -1 : static_cast<int>(found - recallType_name);
}

int parse_recallType(std::string_view name, std::string& types) {
  const int code = NameToRecallType(name);
  if (code < 0) return error_about(kErrNoSuchList, name);
  types += static_cast<char>(code);
  return kOk;
}

}  // namespace qt7
