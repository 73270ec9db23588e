#include "qt7/gui/frame/life_cycle.h"

#include <bit>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/events/keys.h"

namespace qt7 {
namespace {

constexpr int32_t kAllCommands = 0xffff;

struct Row {
  const char* name;
  Hook hook;
  int32_t subscription = kAllCommands;
};
struct Callback {
  std::string name;
  HookCallback run;
};

struct LifeCycleState {
  // Modules that hold resources of others come behind them; the last row ends the process.
  Row rows[28] = {{"sys_hook", {}},    {"db_hook", {}},    {"var_hook", {}},  {"xqt7_hook", {}},
                  {"global_hook", {}}, {"xkey_hook", {}},  {"key_hook", {}},  {"EE_hook", {}},
                  {"XQ_hook", {}},     {"BK_hook", {}},    {"HIST_hook", {}}, {"PP_hook", {}},
                  {"CN_hook", {}},     {"AR_hook", {}},    {"MI_hook", {}},   {"menu_hook", {}},
                  {"buf_hook", {}},    {"st_hook", {}},    {"mcmd_hook", {}}, {"resv_hook", {}},
                  {"vartab_hook", {}}, {"mline_hook", {}}, {"exec_hook", {}}, {"CT_hook", {}},
                  {"WT_hook", {}},     {"HP_hook", {}},    {"misc_hook", {}}, {"merr_hook", {}}};
  Callback callbacks[12];
  int32_t fatal = 0;
};
LifeCycleState state;

Callback& callback_of(int32_t command) {
  if (command <= 0 || std::countr_zero(static_cast<uint32_t>(command)) >= 12)
    assertion_failed("a_file", __LINE__);
  return state.callbacks[std::countr_zero(static_cast<uint32_t>(command))];
}

int run_callback(int32_t command, int result) {
  Callback& slot = callback_of(command);
  if (!slot.run) return result;
  // Out of its slot first, so that it can register the next one.
  const Callback callback = std::exchange(slot, {});
  mp(3, "hook_callback: %s, %d\n", callback.name.c_str(), result);
  const int changed = callback.run(command, result);
  if (debugqt7 == 0) mp(0, "hook_callback-exit: %s, %d\n", callback.name.c_str(), changed);
  return changed == result ? result : TestFatal(changed);
}

class ButtonsBlocked {
 public:
  ButtonsBlocked() { SetButtonPressEvent(false); }
  ~ButtonsBlocked() { SetButtonPressEvent(true); }
};

int fatal_for(int32_t command, const char* name, int result) {
  state.fatal = command;
  return proc_hook(name, command, result);
}

}  // namespace

void set_hook(std::string_view row, Hook hook) {
  for (Row& r : state.rows) {
    if (row != r.name) continue;
    r.hook = std::move(hook);
    r.subscription = kAllCommands;
    return;
  }
  fatal("set_hook: no module %s", std::string(row).c_str());
}

int proc_hook(const char* name, int32_t command, int result) {
  mp(5, "%s: %s, %d\n", "proc_hook", name, result);
  const ButtonsBlocked blocked;
  const int incoming = result;
  for (Row& row : state.rows) {
    if (result < 0 && (command & state.fatal)) main_fatal(result);
    if (!row.hook || !(command & row.subscription)) continue;
    mp(3, "    %s: %d\n", row.name, result);
    result = row.hook(command, result, row.subscription);
    if (result != incoming) TestFatal(result);
  }
  mp(3, "%s: hook_callback\n", name);
  result = run_callback(command, result);
  state.fatal &= ~command;
  mp(3, "%s: Exit - rc = %d\n", name, result);
  return result;
}

int QT_startup(int result) { return fatal_for(QT_STARTUP, "QT_STARTUP", result); }
int QT_init(int result) { return fatal_for(QT_INIT, "QT_INIT", result); }
int QT_session(int result) { return fatal_for(QT_SESSION, "QT_SESSION", result); }
int QT_endsession(int result) { return fatal_for(QT_ENDSESSION, "QT_ENDSESSION", result); }
int QT_flush(int result) { return proc_hook("QT_FLUSH", QT_FLUSH, result); }
int QT_fin(int code) { return proc_hook("QT_FIN", QT_FIN, code); }
int QT_fatal(int code) { return proc_hook("QT_EXIT", QT_EXIT, code); }

void set_fatal_mask(int32_t commands) { state.fatal = commands; }
int32_t fatal_mask() { return state.fatal; }

void add_hook_callback(int32_t command, std::string_view name, HookCallback callback) {
  callback_of(command) = {std::string(name), std::move(callback)};
}

void remove_hook_callback(int32_t command, std::string_view name) {
  Callback& slot = callback_of(command);
  if (slot.name == name) slot = {};
}

bool IsFatal(int result) { return result == kErrFatal || result == kErrServoFatal; }

int TestFatal(int result) {
  if (IsFatal(result) && !program_ends()) main_fatal(result);
  return result;
}

void reset_life_cycle() { state = {}; }

}  // namespace qt7
