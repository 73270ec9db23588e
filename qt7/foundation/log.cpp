#include "qt7/foundation/log.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <string>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/program.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/words.h"

namespace qt7 {

uint32_t debuglevel = trace::kLevel;
int debugqt7 = 3;
int32_t XdvName = kStandsAlone | kNoController;

namespace {

constexpr char kLogPath[] = "/u/qt7/xeq/XX";

struct DebugWord {
  std::string_view word;
  uint32_t categories;
};
constexpr DebugWord kDebugWords[] = {
    {"PASS", trace::kPass},
    {"FUNC", trace::kFunc},
    {"CO", trace::kCo},
    {"FEAT", trace::kFeat},
    {"TOOLS", trace::kTools},
    {"EXPR", trace::kExpr},
    {"POINTS", trace::kPoints},
    {"VMODULE", trace::kVmodule},
    {"ONERR", trace::kOnErr},
    {"MATH", trace::kMath},
    {"FILES", trace::kFiles},
    {"HOUSE", trace::kHouse},
    {"321", trace::k321},
    {"XPROC", trace::kXproc},
    {"LEARN", trace::kLearn},
    {"FORMPLOT", trace::kFormPlot},
    {"DATABASE", trace::kDatabase},
    {"OUTPUT", trace::kOutput},
    {"DATABASENUM", trace::kDatabaseNum},
    {"VOLCOMP", trace::kVolcomp},
    {"TIP", trace::kTip},
    {"ALIGN", trace::kAlign},
};

struct Log {
  FILE* file = nullptr;
  std::string path;  // where the file was opened
  bool console = false;
  std::array<RecordDump, 8> dumps = {};
};
Log log;

// One write for each text, so that lines of several programs stay whole.
void put(const std::string& text) {
  if (log.console) {
    std::fwrite(text.data(), 1, text.size(), stdout);
    std::fflush(stdout);
    return;
  }
  std::string path = real_path(kLogPath);
  if (path != log.path) debug_fin();  // the tree is another one now
  if (!log.file) log.file = lopen(kLogPath);
  log.path = std::move(path);
  const int descriptor = fileno(log.file);
  for (std::size_t done = 0; done < text.size();) {
    const ssize_t written = ::write(descriptor, text.data() + done, text.size() - done);
    if (written <= 0) return;  // a full disk must not stop a measurement
    done += static_cast<std::size_t>(written);
  }
}

bool is_written(uint32_t mask) { return mask == 0 || (mask & debuglevel) != 0; }

void put_category(uint32_t mask, std::string text) {
  if (log.console) {
    if (text.starts_with("RZ ")) text.erase(0, 3);
  } else if (mask != 0) {
    text.insert(0, mask & trace::kLevel ? "QT7  " : "RZ  ");
  }
  put(text);
}

bool is_number(const char* text) {
  return *text != '\0' && std::strspn(text, "0123456789") == std::strlen(text);
}

void set_threshold(const char* number) {
  debugqt7 = leading_integer(number);
  if (debugqt7 == 0) debug_fin();
}

// Applies one debug word and the number behind it; gives how many words that were, 0 for a word
// that is not a debug word.
int apply_debug_word(int count, const char* const* words) {
  const std::string_view word = words[0];
  if (word == "0") {
    debuglevel = 0;
  } else if (word == "ALL") {
    debuglevel = 0x3fffffff;
  } else if (word.starts_with("-O")) {
    XdvName ^= kNoController;
  } else if (word.starts_with("-R")) {
    XdvName |= kLearnWithoutController;
  } else if (word == "QT7") {
    debuglevel |= trace::kLevel;
    if (count < 2 || !words[1] || !is_number(words[1])) return 1;
    set_threshold(words[1]);
    return 2;
  } else if (word.starts_with("QT7") && is_number(words[0] + 3)) {
    debuglevel |= trace::kLevel;
    set_threshold(words[0] + 3);
  } else {
    const auto row = std::find_if(std::begin(kDebugWords), std::end(kDebugWords),
                                  [&](const DebugWord& entry) { return entry.word == word; });
    if (row == std::end(kDebugWords)) return 0;
    debuglevel |= row->categories;
  }
  return 1;
}

void print_line(const char* format, va_list values) {
  const std::string text = format_text_list(format, values) + "\n";
  std::fwrite(text.data(), 1, text.size(), stdout);
  std::fflush(stdout);
}

}  // namespace

FILE* lopen(const char* path) {
  const int descriptor =
      ::open(real_path(path).c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0666);
  FILE* file = descriptor < 0 ? nullptr : fdopen(descriptor, "a");
  return file ? file : stderr;
}

void lprintf(uint32_t mask, const char* format, ...) {
  if (!is_written(mask)) return;
  va_list values;
  va_start(values, format);
  put_category(mask, format_text_list(format, values));
  va_end(values);
}

void mp(int level, const char* format, ...) {
  if (level != 0 && (level < debugqt7 || !(debuglevel & trace::kLevel))) return;
  va_list values;
  va_start(values, format);
  put(format_text("QT7%d  ", level) + format_text_list(format, values));
  va_end(values);
}

void dbgprintf(uint32_t mask, int kind, const char* label, ...) {
  if (!is_written(mask)) return;
  va_list values;
  va_start(values, label);
  if (kind == 0) {
    put_category(mask, format_text_list(label, values));
  } else if (kind == 2) {
    const int count = std::min(va_arg(values, int), 6);
    const double* numbers = va_arg(values, const double*);
    std::string text = label;
    for (int i = 0; i < count; ++i) text += format_text(" %lf", numbers[i]);
    put_category(mask, text + "\n");
  } else if (kind > 0 && kind < static_cast<int>(log.dumps.size()) && log.dumps[kind]) {
    const void* record = va_arg(values, const void*);
    log.dumps[kind](mask, label, record, kind == 7 ? va_arg(values, int) : 0);
  }
  va_end(values);
}

void set_record_dump(int kind, RecordDump dump) {
  if (kind > 0 && kind < static_cast<int>(log.dumps.size())) log.dumps[kind] = dump;
}

void log_to_console(bool on) { log.console = on; }

int debug_init(int argc, char** argv) {
  std::printf("debug_init %s %s\n", argc > 0 ? argv[0] : "", argc > 1 ? argv[1] : "");
  XdvName = kStandsAlone | kNoController;
  if (argc < 2) return 1;
  int first = 1;
  if (argv[1][0] >= '0' && argv[1][0] <= '9') {
    XdvName = leading_integer(argv[1]);
    first = 2;
  }
  first += debug_decode(argc - first, argv + first);
  const int rest = argc - first;
  std::copy(argv + first, argv + argc, argv + 1);
  argv[1 + rest] = nullptr;
  return 1 + rest;
}

int debug_decode(int count, const char* const* words) {
  int used = 0;
  while (used < count && words[used]) {
    const int taken = apply_debug_word(count - used, words + used);
    if (taken == 0) break;
    used += taken;
  }
  return used;
}

int debug_set(const char* text) {
  mp(0, "debug_set: %s\n", text);
  debuglevel = 0;
  const std::vector<std::string> words = GET_N_WORDS(text, 10, " \t!", '!');
  std::vector<const char*> pointers;
  for (const std::string& word : words) pointers.push_back(word.c_str());
  debug_decode(static_cast<int>(pointers.size()), pointers.data());
  return 0;
}

void debug_fin() {
  if (log.file && log.file != stderr) std::fclose(log.file);
  log.file = nullptr;
}

void assertion_failed(const char* file, int line) {
  lprintf(0, "Assertion Fail: file=%s, line=%d\n", file, line);
  the_program().main_exit(-1);
  std::abort();  // main_exit has not ended the program
}

void msg(const char* format, ...) {
  va_list values;
  va_start(values, format);
  print_line(format, values);
  va_end(values);
}

void fatal(const char* format, ...) {
  va_list values;
  va_start(values, format);
  print_line(format, values);
  va_end(values);
  std::exit(0);
}

void error(const char* format, ...) {
  va_list values;
  va_start(values, format);
  print_line(format, values);
  va_end(values);
  std::exit(0);
}

}  // namespace qt7
