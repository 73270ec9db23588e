#include "qt7/foundation/language/recall_lists.h"

#include <algorithm>
#include <iterator>

#include "qt7/foundation/files/file_kinds.h"

namespace qt7 {
namespace {

// clang-format off
constexpr std::string_view kWords[] = {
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
static_assert(std::size(kWords) == kRecallLists);

constexpr struct {
  RecallList list;
  FileKind kind;
} kDirectories[] = {
    {kTipFileList, kTipFile},
    {kAlignmentFileList, kAlignmentFile},
    {kHitFileList, kSetPointFile},
    {kTemplateList, kTemplateFile},
    {kNominalFileList, kNominal321File},
    {kShellProgramList, kShellFile},
    {kMacroList, kMacroFile},
    {kIconList, kIconFile},
    {kSubroutineList, kSubroutineFile},
    {kFeatureFileList, kFeatureFile},
    {kToleranceTableList, kToleranceFile},
    {kReportFormatList, kFormatFile},
    {kFormFileList, kFormPlotFile},
    {kPlotFileList, kPlotFile},
    {kScanList, kScanFile},
    {kTextFileList, kInfoFile},
    {kAlignmentProgramList, kAlignmentProgramFile},
    {kUserTextList, kInfoFile},
    {kDrawingList, kCadFile},
    {kDescriptionList, kDescriptionFile},
    {kConverterList, kConverterFile},
    {kFitsList, kToleranceFile},
    {kCurvePointList, kCadFile},
    {kModelList, kCadFile},
    {kDxfList, kCadFile},
    {kVdaList, kCadFile},
    {kIgesList, kCadFile},
};

}  // namespace

int recall_list(std::string_view word) {
  const auto* found = std::ranges::find(kWords, word);
  return found == std::end(kWords) ? -1 : static_cast<int>(found - kWords);
}

int list_of_file(std::string_view word) {
  if (word == kWords[kAlignmentList]) return kAlignmentsOfFile;
  return word == kWords[kFileFeatureList] ? kFeaturesOfFile : -1;
}

int file_kind_of_list(int list) {
  for (const auto& row : kDirectories)
    if (row.list == list) return row.kind;
  return -1;
}

}  // namespace qt7
