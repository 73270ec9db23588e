#include "qt7/interpreter/older/native_command.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"

namespace qt7::older {
namespace {

constexpr int kNoSource = -1;

int dispatch(Co& co, int done) {
  const Handler handler = FindFunc(co);
  return handler ? handler(co, done) : kErrNoHandler;
}

}  // namespace

NativeCommand::NativeCommand(Co& older, int32_t code) : older_(older) {
  PrintCo(older);
  source_.fill(kNoSource);
  NewCo.comm_opt_num = code;
  NewCo.Command = older.Command;  // messages speak of the line that the operator wrote
  NewCo.Option = older.Option;
  NewCo.Lineno = older.Lineno;
  NewCo.CommOffset = older.CommOffset;
  NewCo.NumLines = older.NumLines;
  NewCo.txt = older.txt;
  for (CoArg& argument : NewCo.ar) argument.ArgError = kErrArgumentEmpty;
}

CoArg& NativeCommand::use(int slot) {
  NewCo.num_args_req = NewCo.num_args_act = std::max(NewCo.num_args_act, slot + 1);
  return NewCo.ar[slot] = {};
}

NativeCommand& NativeCommand::take(int slot, int older_slot, int count) {
  for (; count > 0; --count, ++slot, ++older_slot) {
    CoArg& argument = use(slot) = older_.ar[older_slot];
    if (!given(older_, older_slot)) argument.ArgError = kErrArgumentEmpty;
    source_[slot] = older_slot;
  }
  return *this;
}

NativeCommand& NativeCommand::take_as_written(int slot, int older_slot) {
  take(slot, older_slot).NewCo.ar[slot].u.i = kOtherWord;
  return *this;
}

NativeCommand& NativeCommand::set(int slot, std::string_view text, int32_t value) {
  CoArg& argument = use(slot);
  argument.arg = text;
  argument.u.i = value;
  return *this;
}

NativeCommand& NativeCommand::set_number(int slot, std::string_view text, double value) {
  set(slot, text).NewCo.ar[slot].u.d = value;
  return *this;
}

NativeCommand& NativeCommand::take_label() {
  NewCo.Label = older_.Label;
  NewCo.LabelStatus = older_.LabelStatus;
  return *this;
}

int NativeCommand::run() { return run(dispatch); }

int NativeCommand::run(Handler handler) {
  const int result = handler(NewCo, 0);
  if (result == kOk) return kOk;
  if (NewCo.LabelStatus == result) older_.LabelStatus = NewCo.LabelStatus;
  for (int slot = 0; slot < kMaxArguments; ++slot)
    if (source_[slot] != kNoSource && NewCo.ar[slot].ArgError == result)
      set_status(older_, source_[slot], result);
  return result;
}

int DalvoToQT7(Co& co, int32_t native_code, int done) {
  const int32_t own_code = std::exchange(co.comm_opt_num, native_code);
  const int result = dispatch(co, done);
  co.comm_opt_num = own_code;
  return result;
}

}  // namespace qt7::older
