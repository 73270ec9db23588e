#include "qt7/interpreter/run/restated_settings.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/run/startup_settings.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/text/text_commands.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/program_types.h"

namespace qt7 {
namespace {

constexpr int kMeasuredWord = 47, kByAxisWord = 96;

bool is_setting(const Co& co) {
  constexpr int32_t kSettings[] = {op::kUnitsMm,       op::kUnitsInch,    op::kUnitsAngle,
                                   op::kSystem2d,      op::kSystem3d,     op::kReportNominal,
                                   op::kReportNomaxes, op::kReportFormat, op::kReportStdPlane,
                                   op::kReportGlobal};
  return std::ranges::count(kSettings, co.comm_opt_num) != 0;
}

bool is_report(const Co& co) {
  return co.comm_opt_num == op::kReportFeature || co.comm_opt_num == op::kExecSubroutine ||
         GetComId(co.Command) == cmd::kTolerance;
}

bool leads_elsewhere(const Co& co) {
  constexpr int kCommands[] = {cmd::kLoop, cmd::kBranch, cmd::kGoto, cmd::kWhen, cmd::kExec};
  return std::ranges::count(kCommands, GetComId(co.Command)) != 0;
}

// An empty one leaves what was in force.
bool has_texts(const Co& co, int first, int last) {
  for (int slot = first; slot <= last; ++slot)
    if (!given(co, slot) || co.ar[slot].arg.empty()) return false;
  return true;
}

void add(const Co& co, std::string& lines) {
  if (std::string line; command_text(co, line) == kOk) lines += line;
}
void add_line(const std::string& line, std::string& lines) {
  if (Co co; check_line(line, co) == kOk) add(co, lines);
}

// Of one that has its own text.
std::string lines_of_subroutine(const std::string& name) {
  std::string path, text;
  if (CheckLocalLibRTL(name, kSubroutineType, true, path) || path.size() < 2) return {};
  path.resize(path.size() - 2);  // without the suffix of its stored form
  return read_file(path, text) ? std::string() : text;
}

using Units = std::array<std::string, 2>;  // lines for lengths and angles

struct Setting {
  std::array<std::string, 3> values;
  Units units = {};
  int place = 0;
  bool operator==(const Setting& other) const {
    return values == other.values && units == other.units;
  }
};

// What is in force behind a text.
class InForce {
 public:
  explicit InForce(std::string_view text) {
    for_each_command(text, [this](const Co& co) { follow(co); });
  }

  // An axis without a nominal has 0; a device without a format has that of all.
  Setting of(const std::string& key) const {
    const auto found = settings.find(key);
    if (found != settings.end()) return found->second;
    if (key == kPlane || key == kSystem) return {};
    return is_format(key) ? Setting{format_of_all_} : Setting{{"0", "0", "0"}, units};
  }

  static constexpr const char *kPlane = "P", *kSystem = "S";
  static std::string nominal(std::string_view axis) { return "N" + std::string(axis); }
  static std::string format(std::string_view device) { return "F" + std::string(device); }
  static bool is_format(std::string_view key) { return key.starts_with('F'); }

  std::map<std::string, Setting> settings;
  Units units;
  int units_place = 0, last_report = 0, last_other = 0;

 private:
  void follow(const Co& co) {
    ++place_;
    const int former = work_plane_.standard;
    work_plane_.follow(co);
    if (work_plane_.standard != former && co.comm_opt_num != op::kReportStdPlane) {
      set(kPlane, {work_plane_.standard_name()});
      settings[kPlane].place = 0;  // it wasn't meant for the reports behind it
    }
    const auto text = [&co](int slot) {
      return given(co, slot) ? co.ar[slot].arg.str() : std::string();
    };
    switch (co.comm_opt_num) {
      case op::kUnitsMm:
      case op::kUnitsInch:
        units[0] = co.comm_opt_num == op::kUnitsMm ? "UNITS/MM;" : "UNITS/INCH;";
        units_place = place_;
        return;
      case op::kUnitsAngle:
        merge(angles_, {text(0), text(1)});
        units[1] = "UNITS/ANGLE; " + angles_[0] + ", " + angles_[1];
        units_place = place_;
        return;
      case op::kSystem2d:
        return set(kSystem, {"SYSTEM/2D;"});
      case op::kSystem3d:
        return set(kSystem, {"SYSTEM/3D;"});
      case op::kReportNominal:
        return set(nominal(text(0)), {text(1), text(2), text(3)});
      case op::kReportNomaxes:
        for (int i = 0; const char letter : text(0)) set(nominal({&letter, 1}), {text(++i)});
        return;
      case op::kReportFormat:
        return set(format(text(2)), {text(0), text(1)});
      case op::kReportStdPlane:
        return set(kPlane, {text(0)});
      case op::kReportGlobal:
        merge(format_of_all_, {text(6), text(7)});
        for (auto& [key, setting] : settings) {
          bool is_meant = is_format(key) && text(0).empty();
          for (int slot = 0; slot < 4; ++slot) is_meant |= key == format(text(slot));
          if (is_meant) merge(setting.values, {text(6), text(7)});
        }
        return;
    }
    (is_report(co) ? last_report : last_other) = place_;
    if (co.comm_opt_num == op::kExecSubroutine && calls_ < kProgramLevels) {
      ++calls_;
      for_each_command(lines_of_subroutine(text(0)), [this](const Co& line) { follow(line); });
      --calls_;
    }
  }

  static void merge(std::array<std::string, 3>& values, const std::array<std::string, 3>& given) {
    for (std::size_t i = 0; i < given.size(); ++i)
      if (!given[i].empty()) values[i] = given[i];
  }
  void set(const std::string& key, const std::array<std::string, 3>& given) {
    Setting setting = of(key);
    merge(setting.values, given);
    if (key.starts_with('N')) setting.units = units;
    setting.place = place_;
    settings[key] = setting;
  }

  std::array<std::string, 3> format_of_all_ = {"", GetSwitch(kByAxisWord)}, angles_;
  FollowedPlane work_plane_;
  int place_ = 0, calls_ = 0;
};

struct Tail {
  explicit Tail(std::string_view text) {
    for_each_command(text, [this](const Co& co) {
      has_commands = true;
      reports |= is_report(co) || leads_elsewhere(co);  // perhaps back to one
      counts |= reports;
      if (counts) return;
      if (co.comm_opt_num == op::kReportStdPlane) stated.insert(InForce::kPlane);
      if (co.comm_opt_num == op::kReportNominal && has_texts(co, 1, 3))
        stated.insert(InForce::nominal(co.ar[0].arg));
      if (co.comm_opt_num == op::kReportFormat && has_texts(co, 0, 2))
        stated.insert(InForce::format(co.ar[2].arg));
    });
  }

  bool has_commands = false, reports = false;
  bool counts = false;           // on what is in force
  std::set<std::string> stated;  // before it does
};

}  // namespace

std::string setting_lines(std::string_view text) {
  std::string lines;
  for_each_command(text, [&lines](const Co& co) {
    if (is_setting(co) || may_choose_work_plane(co)) add(co, lines);
  });
  return lines;
}

std::string settings_at_start() {
  Co units, angles;
  GetCurrentSettings(angles, op::kUnitsAngle);
  GetCurrentSettings(units, cmd::kUnits);
  if (SubLevel > 0)
    InitNewCo(units, cmd::kUnits, inch_outside(SubLevel) ? op::kUnitsInch : op::kUnitsMm, 0);
  std::string lines;
  add(units, lines);
  add(angles, lines);
  // What else a subroutine's reports begin with depends on the caller.
  if (SubLevel == 0)
    lines += "SYSTEM/2D;\nREPORT/GLOBAL; , , , , , , " + GetSwitch(kMeasuredWord) + '\n';
  return lines + "REPORT/STD_PLANE; " + FollowedPlane().standard_name() + '\n';
}

std::string restated_settings(std::string_view above, std::string_view text,
                              std::string_view tail) {
  const InForce before(above), now(text);
  const Tail behind(tail);
  std::string lines;
  Units units = now.units;
  const auto count_in = [&](const Units& wanted) {
    for (std::size_t i = 0; i < units.size(); ++i)
      if (!wanted[i].empty() && wanted[i] != units[i]) add_line(units[i] = wanted[i], lines);
  };
  for (const auto& [key, setting] : now.settings) {
    const Setting former = before.of(key);
    // It counts where features are measured, not only in their reports.
    const bool is_system = key == InForce::kSystem;
    const int last_use = is_system ? std::max(now.last_report, now.last_other) : now.last_report;
    if (!(is_system ? behind.has_commands : behind.reports) || setting.place > last_use ||
        setting == former || behind.stated.contains(key))
      continue;
    const auto& [a, b, c] = former.values;
    const std::string name = key.substr(1);
    if (is_system) {
      if (!a.empty()) add_line(a, lines);
    } else if (key == InForce::kPlane) {
      if (!a.empty()) add_line("REPORT/STD_PLANE; " + a, lines);
    } else if (InForce::is_format(key)) {
      add_line("REPORT/FORMAT; " + a + ", " + b + ", " + name, lines);
    } else {
      count_in(former.units);
      add_line("REPORT/NOMINAL; " + name + ", " + a + ", " + b + ", " + c, lines);
    }
  }
  const bool were_used = now.units_place < std::max(now.last_report, now.last_other);
  if (behind.has_commands) count_in(were_used ? before.units : now.units);
  return lines;
}

}  // namespace qt7
