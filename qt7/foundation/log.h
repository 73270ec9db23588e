// The log file "/u/qt7/xeq/XX": by category (lprintf), by level (mp), and dumps of the main
// records.
#pragma once
#include <cstdint>
#include <cstdio>

namespace qt7 {

namespace trace {  // categories, switched on by debug words
inline constexpr uint32_t kPass = 0x1, kFunc = 0x2, kCo = 0x4, kFeat = 0x8, kTools = 0x10,
                          kExpr = 0x20, kPoints = 0x40, kVmodule = 0x80, kOnErr = 0x100,
                          kMath = 0x200, kFiles = 0x400, kHouse = 0x800, k321 = 0x1000,
                          kXproc = 0x2000, kLearn = 0x4000, kFormPlot = 0x8000, kDatabase = 0x10000,
                          kOutput = 0x20000, kDatabaseNum = 0x40000, kVolcomp = 0x80000,
                          kTip = 0x200000, kAlign = 0x400000, kLevel = 0x2000000;
}

extern uint32_t debuglevel;  // categories that are written
extern int debugqt7;         // mp writes from this level on
extern int32_t XdvName;      // option word of the measuring program; bit 0x2: without a controller

// Mask 0 always writes, without prefix.
void lprintf(uint32_t mask, const char* format, ...) __attribute__((format(printf, 2, 3)));
void mp(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Kind 0: label is a format with its values. Other kinds dump the record that the first value
// points to, through the function that the record's owner has set. Kind 2: a count and a pointer to
// that many doubles. Kind 7: the record and an int.
void dbgprintf(uint32_t mask, int kind, const char* label, ...);
using RecordDump = void (*)(uint32_t mask, const char* label, const void* record, intptr_t second);
void set_record_dump(int kind, RecordDump dump);

// Console tools send the log to standard output, without the tag "RZ ". Their callers read that
// output, so a category is still written only when it is switched on.
void log_to_console(bool on);

// Opened for appending after it was emptied, so that programs that log at the same time never
// overwrite each other's lines; standard error when that fails.
FILE* lopen(const char* path);

// Command line: an optional option word, then debug words. Gives the new argument count.
int debug_init(int argc, char** argv);
int debug_decode(int count, const char* const* words);  // the number of words used
int debug_set(const char* text);                        // replaces the categories
void debug_fin();

// An internal mistake: the log names the place and the program ends.
[[noreturn]] void assertion_failed(const char* file, int line);

void msg(const char* format, ...) __attribute__((format(printf, 1, 2)));
[[noreturn]] void fatal(const char* format, ...) __attribute__((format(printf, 1, 2)));
[[noreturn]] void error(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace qt7
