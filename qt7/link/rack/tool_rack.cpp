#include "qt7/link/rack/tool_rack.h"

#include <cctype>
#include <cstdlib>
#include <string>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/text.h"

namespace qt7 {

ToolRackData ToolData;

namespace {

constexpr int kGeneralTexts = 2, kNoToolText = 63;
constexpr std::size_t kLongestInventoryLine = 23;

struct RackFiles {
  int32_t rack;
  const char *calibration, *inventory, *subprogram;
  int slots;
};
constexpr RackFiles kRacks[] = {{kRackScr200, "RCD.SCR200", "TIL.SCR200", "TC_SCR200", 6},
                                {kRackMcr20, "RCD.MCR20", "TIL.MCR20", "TC_MCR20", 6},
                                {kRackAcr3, "RCD.ACR3", "TIL.ACR3", "TC_ACR3", 8},
                                {kRackAcr1, "RCD.ACR1", "TIL.ACR1", "TC_ACR1", 8}};

const RackFiles& files_of(int32_t rack) {
  for (const RackFiles& files : kRacks)
    if (files.rack == rack) return files;
  return kRacks[3];
}

// The two racks that a machine may have side by side; the first is the one in use by default.
struct RackPair {
  int32_t configured, usual, other;
};
constexpr RackPair kPairs[] = {{4, kRackAcr1, kRackScr200},
                               {6, kRackAcr1, kRackMcr20},
                               {8, kRackAcr3, kRackScr200},
                               {9, kRackAcr3, kRackMcr20}};

const RackPair* pair_of(int32_t configured) {
  for (const RackPair& pair : kPairs)
    if (pair.configured == configured) return &pair;
  return nullptr;
}

std::string rack_path(std::string_view name) {
  std::string path;
  return f_MakeName(name, kRackFile, path) == 0 ? path : std::string();
}

bool read_number(const std::string& path, int32_t& number) {
  std::string text;
  if (path.empty() || read_file(path, text)) return false;
  char* end = nullptr;
  const long value = std::strtol(text.c_str(), &end, 10);
  if (end == text.c_str()) return false;
  number = static_cast<int32_t>(value);
  return true;
}

std::string tool_of_line(std::string_view line) {
  const std::string name = upper(line.substr(0, std::min(line.find('\r'), kLongestInventoryLine)));
  const bool none = name.empty() || !std::isalpha(static_cast<unsigned char>(name[0])) ||
                    name == "NONE" || name == "EMPTY" || name == "NOTOOL";
  return none ? std::string() : name;
}

void read_inventory(int slots) {
  for (auto& name : ToolData.tool_names) name = "";
  std::string text;
  if (read_file(ToolData.inventory_file, text)) return;
  std::string_view rest = text;
  for (int line = 0; line <= slots && !rest.empty(); ++line) {
    const std::size_t end = rest.find('\n');
    ToolData.tool_names[line] = tool_of_line(rest.substr(0, end));
    rest = end == rest.npos ? std::string_view() : rest.substr(end + 1);
  }
}

void trace_tool_data() {
  const ToolRackData& d = ToolData;
  lprintf(trace::kTools, "toolinit() ---------- ToolData.\n");
  lprintf(trace::kTools, "  qualified at     = %d\n", d.qualified_at);
  for (int i = 0; i < std::ssize(d.tool_names); ++i)
    lprintf(trace::kTools, "  tool %d           = %s\n", i, d.tool_names[i].c_str());
  lprintf(trace::kTools, "  slot of the tool = %d\n", d.slot_of_tool);
  lprintf(trace::kTools, "  calibration file = %s\n", d.calibration_file.c_str());
  lprintf(trace::kTools, "  inventory file   = %s\n", d.inventory_file.c_str());
  lprintf(trace::kTools, "  subprogram       = %s\n", d.subprogram.c_str());
  lprintf(trace::kTools, "  rack in use      = %d\n", d.rack);
  lprintf(trace::kTools, "  configured rack  = %d\n", d.configured);
}

}  // namespace

bool has_rack(int32_t rack) {
  const RackPair* pair = pair_of(ToolData.configured);
  return pair ? rack == pair->usual || rack == pair->other : rack == ToolData.rack;
}

int FindToolMatch(std::string_view tool) {
  for (int slot = 1; slot <= 8; ++slot)
    if (!tool.empty() && ToolData.tool_names[slot] == tool) return slot;
  return 0;
}

int tool_init(int flag) {
  if (flag == -1) ToolData = {};
  ToolData.configured = ToolData.rack = IntConf(setting::kToolRack);
  lprintf(trace::kTools, "SysconfedRack = %d\n", ToolData.configured);
  const RackPair* pair = pair_of(ToolData.configured);
  if (pair) {
    ToolData.rack = pair->usual;
    read_number(rack_path(kLastRackFile), ToolData.rack);
  }
  lprintf(trace::kTools, "CurrentRack = %d\n", ToolData.rack);
  const RackFiles& files =
      files_of(pair && ToolData.rack != pair->other ? pair->usual : ToolData.rack);
  ToolData.calibration_file = rack_path(pair ? files.calibration : "RackCalData");
  ToolData.inventory_file = rack_path(pair ? files.inventory : "ToolInvList");
  ToolData.subprogram = files.subprogram;

  ToolData.qualified_at = time_now();
  read_number(ToolData.calibration_file.str(), ToolData.qualified_at);
  read_inventory(files.slots);
  ToolData.slot_of_tool = FindToolMatch(ToolData.tool_names[0]);
  std::string no_tool;
  GetTextStr(kGeneralTexts, kNoToolText, no_tool);
  ToolData.tool_names[0] = no_tool;
  trace_tool_data();
  return 0;
}

}  // namespace qt7
