// The one road from the learn screens and macros into the interpreter: a learned command becomes a
// line of program text, is checked, run and written, and stays in the command buffer meanwhile.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/learn/pcd.h"
#include "qt7/store/records.h"

namespace qt7 {

// What a screen has measured or chosen, by option; see fill_from_result and fill_from_report.
struct LearnedValues {
  std::vector<std::string> texts;
  std::vector<double> numbers;
  char letter = '\0';
};

// What happens to a learned command, beside what the interpreter does with it.
enum class ValuesFrom {
  kRecord,     // as it is
  kVariables,  // the record's own, whose macro variables become values
  kFields,     // of the screen
  kMeasured,
  kReport,
};
enum class InBuffer { kNothing, kInsert, kUpdate, kInsertAfterMark, kInsertBeforeMark };
enum class OnScreen {
  kNothing,
  kUpdate,        // also counts a touch
  kUpdateOnly,    // the interpreter has counted it
  kTakePosition,  // makes a hit of the command's position
  kRedraw,        // the hits that were taken stay as they are
  kStartPattern,  // the points of an automatic pattern are still to come
};
struct LearnAction {
  ValuesFrom values = ValuesFrom::kRecord;
  InBuffer buffer = InBuffer::kNothing;
  OnScreen screen = OnScreen::kNothing;
};
inline constexpr LearnAction kLearnRecord{ValuesFrom::kRecord, InBuffer::kInsert,
                                          OnScreen::kUpdate};
inline constexpr LearnAction kLearnMeasured{ValuesFrom::kMeasured, InBuffer::kInsert,
                                            OnScreen::kUpdate};

// What the interpreter does with a learned command.
enum class Interpret {
  kNothing,
  kCheck,
  kCheckWithGaps,  // empty arguments are accepted
  kRun,
  kRunAndKeepHits,
  kRunOnMachine,
  kRunOnMachineAndWait,  // with the dialog that says so
  kRunAndWrite,
  kRunOnMachineAndWrite,
  kCheckAndWrite,
  kWrite,
};

// 0, an error, or -1103 after a warning about too many hits.
int do_pcd(pcd& p, LearnAction action, Interpret mode, int command, int32_t code,
           const LearnedValues& values = {});

int to_pcd(pcd& p, ValuesFrom source, int command, int32_t code, const LearnedValues& values);
int fill_from_report(pcd& p, const LearnedValues& values);
int fill_from_result(pcd& p, const LearnedValues& values);
int intp_pcd(pcd& p, Interpret mode);
int exec_pcd(pcd& p, Interpret mode);
int var_pcd(pcd& p, OnScreen action);
int var_arg_execute();

// Writes everything in the command buffer into the program and empties the buffer. The first error,
// else rc.
int do_buffer(int rc);
// The same for a macro that is cut short: no report is printed, and no block is opened.
[[nodiscard]] int write_buffer_only();
// Empties it and gives rc back. Only what keeps tip, wrist and table as they stand is written: the
// next feature is measured with them.
int discard_buffer(int rc);

// Texts and statuses of a parsed command into the record. All give the final status, which is also
// the record's error.
int pcd_cocpy(pcd& p, const Co& co, int status);
int macro_cocpy(pcd& p, const Co& co, int status);
int CopyArgErr(pcd& p, const Co& co, int status);
int CopyVALIDNULL(pcd& p, const Co& co, int status);
// The command with the values with which it ran, in place of names and formulas.
pcd with_values(const pcd& p, const Co& co);

// Commands that the interpreter generated go into the buffer behind the current one.
int InsertNomCo(const Co& co, int command);
int insertAdditionalCo();

extern Co TextCommandCo;  // the last text command, whose lines are kept for the text screens
// A text command that was learned gets the lines that were stored for it.
void take_learned_text(Co& co);

// Hooks of the command buffer and of the machine's stored states.
int buf_hook(int32_t step, int rc, int32_t& subscription);
int st_hook(int32_t step, int rc, int32_t& subscription);

}  // namespace qt7
