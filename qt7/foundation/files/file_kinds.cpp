// Names of data files: which area, part and directory each kind lives in.
#include "qt7/foundation/files/file_kinds.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstring>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/program_store.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/text.h"

namespace qt7 {
namespace {

constexpr const char* kTree = "/u/qt7/";
constexpr std::size_t kLongestName = 14;
constexpr std::size_t kLongestIcon = 24;  // as program blocks keep it

enum Area { kCurrentPart, kDefaultPart, kSystemData, kRunData, kShippedData, kUserData };
constexpr const char* kAreas[] = {"part", "part", "sys_data", "run_data", "def_data", "usr_data"};

constexpr const char* kSubdirectories[] = {
    "merge", "tip",    "alignment", "toolchange", "table",        "shell",  "template",
    "icon",  "macro",  "sub",       "format",     "tolerance",    "321nom", "program",
    "info",  "buffer", "feature",   "contour",    "formraw",      "plot",   "stat",
    "misc",  "files",  "321sub",    "cad",        "contourformat"};

// naming (0 in the tree, 1 an absolute path), area, subdirectory, record version, record size.
// Kinds that share a directory are the older record layouts of its files.
constexpr FileKindRow UserFilesInfo[kFileKinds] = {
    {0, kSystemData, 22, 0, 0},      {0, kRunData, 0, 1, 144},
    {0, kRunData, 1, 6, 584},        {0, kRunData, 2, 1, 144},
    {0, kRunData, 3, 0, 0},          {0, kRunData, 4, 1, 144},
    {0, kUserData, 5, 0, 0},         {0, kUserData, 6, 0, 0},
    {0, kUserData, 7, 0, 0},         {0, kUserData, 8, 0, 0},
    {0, kUserData, 9, 0, 0},         {0, kUserData, 10, 0, 0},
    {0, kUserData, 11, 0, 0},        {0, kUserData, 12, 0, 0},
    {0, kDefaultPart, 13, 0, 0},     {0, kDefaultPart, 14, 0, 0},
    {0, kDefaultPart, 15, 4, 64},    {0, kDefaultPart, 16, 6, 400},
    {0, kDefaultPart, 17, 0, 0},     {0, kDefaultPart, 18, 5, 23892},
    {0, kDefaultPart, 19, 0, 0},     {0, kDefaultPart, 20, 1, 64},
    {0, kUserData, 21, 0, 0},        {0, kDefaultPart, 18, 1, 23348},
    {0, kDefaultPart, 16, 2, 152},   {0, kRunData, 1, 1, 400},
    {0, kRunData, 1, 2, 400},        {0, kUserData, 23, 0, 0},
    {0, kRunData, 1, 3, 536},        {0, kDefaultPart, 15, 3, 64},
    {0, kDefaultPart, 18, 2, 23396}, {0, kRunData, 1, 4, 536},
    {0, kDefaultPart, 24, 0, 0},     {0, kUserData, 25, 0, 0},
    {0, kShippedData, 25, 0, 0},     {0, kUserData, 25, 0, 0},
    {0, kShippedData, 25, 0, 0},     {0, kDefaultPart, 16, 3, 288},
    {0, kDefaultPart, 18, 3, 23396}, {0, kRunData, 1, 5, 584},
    {0, kDefaultPart, 16, 4, 616},   {0, kDefaultPart, 18, 4, 24324}};

struct Naming {
  std::string current_part = "_CurPart_";
  std::string default_part = "_DefPart_";
  std::string default_path = "/u/qt7/part/_DefPath_/";
  bool full_path = false;  // the default part is a directory of the operator's choice
};
Naming naming;

int CheckName(std::string_view name, std::size_t longest) {
  if (name.empty()) return kErrNameCharacter;
  std::size_t length = 0;
  bool too_long = false;
  for (const char c : name) {
    const auto byte = static_cast<unsigned char>(c);
    const bool letter = (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
    if (!letter && byte <= 127 && std::string_view("/_.-[]").find(c) == std::string_view::npos)
      return kErrNameCharacter;
    if (c == '/' && name.front() != '/') return kErrNameCharacter;
    length = c == '/' ? 0 : length + 1;
    too_long = too_long || length > longest;
  }
  return too_long ? kErrNameTooLong : kOk;
}

// A part is a directory directly under the parts'.
int check_part(std::string_view part) {
  if (part == "." || part == ".." || part.find('/') != std::string_view::npos)
    return kErrNameCharacter;
  return CheckName(part, kLongestName);
}

std::string directory_in_tree(const FileKindRow& row, int kind, int area) {
  std::string path = std::string(kTree) + kAreas[area] + "/";
  if (area == kCurrentPart) path += naming.current_part + "/";
  if (area == kDefaultPart) path += naming.default_part + "/";
  path += std::string(kSubdirectories[row.subdirectory]) + "/";
  if (kind == kMacroFile) path += GetLangDir() + "/";
  return path;
}

int make_name(std::string_view name, int kind, bool shipped, std::size_t longest,
              std::string& path) {
  path.clear();
  std::string local(name);
  GetLang(local);
  dbgprintf(trace::kFiles, 0, "<< f_MakeName: name = %s\n", local.c_str());
  if (const int bad = CheckName(local, longest)) return bad;
  const FileKindRow* row = file_kind(kind);
  if (!row || row->naming < 0 || row->naming > 1) return kErrBadRequest;
  if (local.front() == '/') {
    path = local;
  } else if (row->naming == 1) {
    return kErrNotAbsolute;
  } else if (row->area == kDefaultPart && naming.full_path) {
    path = naming.default_path + local;
  } else {
    const int area = shipped && row->area == kUserData ? kShippedData : row->area;
    path = directory_in_tree(*row, kind, area) + local;
  }
  dbgprintf(trace::kFiles, 0, ">> f_MakeName: name = %s\n", path.c_str());
  return kOk;
}

int find_file(std::string_view name, int kind, int mode, std::size_t longest, std::string& path) {
  if (mode != 1 && mode != 0 && mode != 2 && mode != 4 && mode != 6) return kErrBadRequest;
  const int made = make_name(name, kind, false, longest, path);
  if (made != kOk || mode == 1) return made;
  const int64_t smallest = mode & 4 ? 0 : 1;
  if (file_size(path) >= smallest) return kOk;
  if (file_kind(kind)->area != kUserData) return error_about(kErrFileMissing, path);
  std::string shipped;
  if (const int bad = make_name(name, kind, true, longest, shipped)) return bad;
  if (file_size(shipped) < smallest) return error_about(kErrFileMissing, path);
  path = shipped;
  return kOk;
}

int refuse_folder(const std::string& folder) {
  const char* reason = std::strerror(errno);
  return error_about(kErrCreate, folder + " (" + reason + ")");
}

// Every directory of the default part takes a new file. Missing ones are made.
int f_CheckPath() {
  for (int kind = 0; kind < kFileKinds; ++kind) {
    if (UserFilesInfo[kind].area != kDefaultPart) continue;
    std::string path;
    if (const int bad = f_MakeName("-qt7-", kind, path)) return bad;
    const std::string folder = path.substr(0, path.rfind('/'));
    if (make_directories(folder) != kOk) return refuse_folder(folder);
    FILE* file = TKfopen("f_CheckPath", path.c_str(), "w");
    if (!file) return refuse_folder(folder);
    TKfclose("f_CheckPath", file);
    if (remove_file(path) != kOk) return refuse_folder(folder);
  }
  return kOk;
}

struct IconRow {
  int32_t first, last;
  const char* icon;
};
constexpr IconRow kDefaultIcons[] = {
    {op::kCadmanLayer, op::kCadmanLayer, "CADMALY.ICN"},
    {op::kCadmanFeature, op::kCadmanFeature, "CADMAFT.ICN"},
    {op::kCadmanAxes, op::kCadmanAxes, "CADALSYS.ICN"},
    {op::kCadmanRedraw, op::kCadmanRedraw, "CADREDRAW.ICN"},
    {op::kCadmanCadtofeat, op::kCadmanCadtofeat, "CADC2M.ICN"},
    {op::kCadmanFeattocad, op::kCadmanFeattocad, "CADM2C.ICN"},
    {op::kCadmanAlign, op::kCadmanAlign, "CADALIGNDRAW.ICN"},
    {op::kCadmanPrint, op::kCadmanPrint, "CADPRINT.ICN"},
    {op::kCadmanDefaults, op::kCadmanDefaults, "CADTABDEF.ICN"},
    {op::kCadmanMeasured, op::kCadmanMeasured, "CADTABDEFA.ICN"},
    {op::kCadmanSetup, op::kCadmanSetup, "CADSETUP.ICN"},
    {op::kCadmanPan, op::kCadmanPan, "CADPAN0.ICN"},
    {op::kCadviewZoom, op::kCadviewZoom, "CADZOOM0.ICN"},
    {op::kCadviewRotate, op::kCadviewRotate, "CADALIGNR.ICN"},
    {op::kCadviewOrth, op::kCadviewOrth, "CADORTHO.ICN"},
    {op::kCadnameLayer, op::kCadnameSetup, "CADNAME.ICN"},
    {op::kScanProfile, op::kScanProfile, "CNT_PROF.ICN"},
    {op::kScanSurface, op::kScanSurface, "CNT_SURF.ICN"},
    {op::kGeomPoint, op::kGeomPoint, "G_POINT.ICN"},
    {op::kGeom2dLine, op::kGeom2dLine, "G_2D_LINE.ICN"},
    {op::kGeomCircle, op::kGeomCircle, "G_CIRCLE.ICN"},
    {op::kGeomPlane, op::kGeomPlane, "G_PLANE.ICN"},
    {op::kGeomCylinder, op::kGeomCylinder, "G_CYLINDER.ICN"},
    {op::kGeomCone, op::kGeomCone, "G_CONE.ICN"},
    {op::kGeomSphere, op::kGeomSphere, "G_SPHERE.ICN"},
    {op::kGeomSlot, op::kGeomSlot, "G_SLOT.ICN"},
    {op::kGeom3dLine, op::kGeom3dLine, "G_3D_LINE.ICN"},
    {op::kGeomCenter, op::kGeomCenter, "G_CENTER.ICN"},
    {op::kGeomAfr, op::kGeomAfr, "G_AFR.ICN"},
    {op::kQualifyNewTip, op::kQualifyOneTip, "G_NEW_TIP.ICN"},
    {op::kTipqualSphere, op::kTipqualSphere, "G_NEW_TIP.ICN"},
    {op::kQualifyLocate, op::kQualifyLocate, "Q_LOCATE.ICN"},
    {op::kQualifyTaper, op::kQualifyTaper, "Q_TAPER.ICN"},
    {op::kGeomSetpoint, op::kGeomSetpoint, "G_SETPOINT.ICN"},
    {op::kSheetMetalSurface, op::kSheetMetalSurface, "SM_SURF.ICN"},
    {op::kSheetMetalEdge, op::kSheetMetalEdge, "SM_EDGE.ICN"},
    {op::kSheetMetalHole, op::kSheetMetalHole, "SM_HOLE.ICN"},
    {op::kSheetMetalStud, op::kSheetMetalStud, "SM_STUD.ICN"},
    {op::kSheetMetalSlot, op::kSheetMetalSlot, "SM_SLOT.ICN"}};

}  // namespace

const FileKindRow* file_kind(int kind) {
  return kind >= 0 && kind < kFileKinds ? &UserFilesInfo[kind] : nullptr;
}

int f_MakeName(std::string_view name, int kind, std::string& path) {
  return make_name(name, kind, false, kLongestName, path);
}

int f_MakeNameDefData(std::string_view name, int kind, std::string& path) {
  return make_name(name, kind, true, kLongestName, path);
}

int f_FileExists(std::string_view name, int kind, int mode, std::string& path) {
  return find_file(name, kind, mode, kLongestName, path);
}

std::string path_in_any_case(const std::string& path) {
  if (file_exists(path)) return path;
  const std::size_t name = path.rfind('/') + 1;
  for (const std::string& other : list_directory(path.substr(0, name)))
    if (upper(other) == upper(path.substr(name))) return path.substr(0, name) + other;
  return path;
}

void f_MakeDefPart(std::string_view part) {
  naming.current_part = naming.default_part = part.substr(0, kLongestName);
  naming.default_path = std::string(kTree) + "part/" + naming.default_part + "/";
  naming.full_path = false;
}

int f_MakePath(std::string_view part_or_path) {
  const std::string text(part_or_path);
  dbgprintf(trace::kFiles, 0, "<< %s: path = %s\n", "f_MakePath", text.c_str());
  const Naming before = naming;
  int result = kOk;
  if (text.find('/') != std::string::npos && !text.starts_with('/')) {
    result = kErrNotAbsolute;  // programs that start elsewhere would look in another directory
  } else if (text.starts_with('/')) {
    naming.default_path = text.back() == '/' ? text : text + "/";
    naming.default_part.clear();
    naming.full_path = true;
  } else if ((result = check_part(text)) == kOk) {
    naming.default_part = text;
    naming.default_path = std::string(kTree) + "part/" + text + "/";
    naming.full_path = false;
  }
  if (result == kOk) result = f_CheckPath();
  if (result != kOk) naming = before;
  dbgprintf(trace::kFiles, 0, ">> %s: RetVal = %d; Defp = %s\n", "f_MakePath", result,
            naming.default_path.c_str());
  return result;
}

int f_InitFiles(std::string_view part, std::string_view program, std::string& path) {
  const std::string part_name(part), program_name(program);
  dbgprintf(0x800000, 0, "f_InitFiles %s %s\n", part_name.c_str(), program_name.c_str());
  const std::size_t slash = part.rfind('/');
  const std::string_view name = slash == part.npos ? part : part.substr(slash + 1);
  if (const int bad = check_part(name)) return bad;
  const Naming before = naming;
  f_MakeDefPart(name);
  if (const int bad = f_MakePath(part)) {
    naming = before;
    return bad;
  }
  std::string base;
  if (const int bad = the_program_store().MakeSupportFilesRTL(program, kProgramFile, base))
    return bad;
  path = base + ".R";
  dbgprintf(0x800000, 0, "f_InitFiles %s\n", path.c_str());
  if (FILE* names = open_scratch("/u/tmp/LLF_NAMES", "w+")) {
    std::fprintf(names, "%s\n%s\n", part_name.c_str(), program_name.c_str());
    std::fclose(names);
  }
  return file_size(path) > 0 ? kOk : kErrFileMissing;
}

std::string current_part() { return naming.current_part; }
std::string default_part() { return naming.default_part; }
std::string default_part_path() { return naming.default_path; }

int GetIconPath(std::string& path, std::string_view icon) {
  const int result = find_file(icon, kIconFile, 0, kLongestIcon, path);
  if (result != kOk) path.clear();
  return result;
}

int GetDefIcon(int32_t code, std::string& icon, std::string& path) {
  const auto row =
      std::find_if(std::begin(kDefaultIcons), std::end(kDefaultIcons),
                   [code](const IconRow& r) { return r.first <= code && code <= r.last; });
  icon = row == std::end(kDefaultIcons) ? "BLOCKMOVER_DEF.ICN" : row->icon;
  const int result = GetIconPath(path, icon);
  dbgprintf(trace::kFiles, 0, "GetDefIcon: optid = %ld; fname = %s; fpath = %s\n",
            static_cast<long>(code), icon.c_str(), path.c_str());
  return result;
}

}  // namespace qt7
