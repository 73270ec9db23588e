// Feeds the readers of outside files with mutated ones:
//   fuzz_readers SECONDS [READER...]    each of them, or all, for so long
//   fuzz_readers FINDING...             those inputs again, with their reports
// The first input that shows a crash, a sanitizer's report, a hang, runaway memory or a result
// "nan" or "inf" is kept with its report in the build's folder fuzz, as READER.WAY.NUMBER. Status 1
// when something was found.
#include <cctype>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <set>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "tests/fuzz/cage.h"
#include "tests/fuzz/readers.h"
#include "tests/fuzz/seeds.h"
#include "tests/support/build_tree.h"

namespace qt7::fuzz {
namespace {

using Clock = std::chrono::steady_clock;

// A process is dear under the sanitizers, so one reads many inputs. When it refuses all, one
// of them may have left a setting behind with which nothing works.
constexpr int kInputsOfAProcess = 1000, kRefusalsInARow = 50;
constexpr std::size_t kWays = 1000;

bool shows_no_number(const std::string& text) {
  for (const char* word : {"nan", "inf"})
    for (std::size_t at = 0; (at = text.find(word, at)) != text.npos; ++at)
      if (!std::islower(text[at + 3] & 0xff) && (at == 0 || !std::islower(text[at - 1] & 0xff)))
        return true;
  return false;
}

// In all texts that were printed or written.
void require_numbers() {
  std::fflush(stdout);
  Texts results = {content_of("/proc/self/fd/1")};
  results = results + files(real_path("/u/qt7/part/P/{cad,contour,plot,info}/*")) +
            files(real_path("/temp/{paper,sum}"));
  for (const std::string& text : results)
    if (text.find('\0') == text.npos && shows_no_number(text))
      std::fprintf(stderr, "%s\nA result is no number\n", text.c_str()), std::abort();
}

struct Trial {
  const Reader& reader;
  std::size_t way;  // of reading
  std::string input;

  int read() const {
    begin_piece(reader.may_run_for_ever && reader.may_run_for_ever(input));
    start_afresh();
    Dice dice(way);
    const int result = reader.read(input, dice);
    // A program may write out what it has calculated, whatever that is.
    if (!shows_no_number(input) && !contains(input, "FILE/WRITE")) require_numbers();
    return result;
  }
  Outcome run_alone() const {
    return run_caged([this] { return read(); }, reader.programs);
  }
};

// What the process in the cage leaves behind, however it ends.
struct Logbook {
  int inputs, taken;
  std::size_t way, length;
  char input[4 << 20];
};
Logbook& logbook = *static_cast<Logbook*>(shared_memory(sizeof(Logbook)));

// What tells one finding from another: its kind, and the project's source in which it happened.
std::string sign_of(const Outcome& outcome) {
  if (outcome.kind < Outcome::kCrash) return "";
  if (const std::size_t at = outcome.report.find("A result is no"); at != std::string::npos)
    return "no number: " + std::to_string(at % 4);  // they can't be told apart: keep a few
  const bool crash = outcome.kind == Outcome::kCrash;
  const std::string kind = crash ? "crash" : outcome.kind == Outcome::kHang ? "hang" : "memory";
  for (const std::string& line : lines_of(outcome.report)) {
    if (!line.starts_with("    #") || contains(line, "libsanitizer") || !contains(line, ".cpp:"))
      continue;
    const std::string place = line.substr(line.rfind('/') + 1);
    return kind + " in " + (crash ? place : place.substr(0, place.find(':')));
  }
  return kind;
}

void keep(const Trial& trial, const std::string& sign, const Outcome& outcome) {
  const std::string path = test::build_path(format_text(
      "fuzz/%s.%zu.%04zx", trial.reader.name, trial.way, std::hash<std::string>()(sign) & 0xffff));
  std::ofstream(path, std::ios::binary) << trial.input;
  std::ofstream(path + ".report") << outcome.report;
  std::printf("%s: %s\n", path.c_str(), sign.c_str());
}

std::string some_input(const Reader& reader, const Texts& seeds, Dice& dice) {
  const std::string &seed = dice.one_of(seeds), &other = dice.one_of(seeds);
  if (reader.seeds == invented_programs && !dice.one_in(4))
    return reader.file_of(seed);  // odd enough
  if (!reader.file_of) return mutated(seed, other, dice);
  if (dice.one_in(4)) return mutated(reader.file_of(seed), reader.file_of(other), dice);
  return reader.file_of(mutated(seed, other, dice));
}

// Gives the result of the last input, which is not yet counted as taken.
int read_many(const Reader& reader, const Texts& seeds, Dice dice, Clock::time_point end) {
  for (int left = kInputsOfAProcess, refusals = 0;;) {
    const Trial trial = {reader, dice.below(kWays), some_input(reader, seeds, dice)};
    ++logbook.inputs;
    logbook.way = trial.way;
    logbook.length = trial.input.copy(logbook.input, sizeof logbook.input);
    const int result = trial.read();
    refusals = result ? refusals + 1 : 0;
    if (--left == 0 || refusals == kRefusalsInARow || Clock::now() > end) return result;
    logbook.taken += result == 0;
  }
}

bool finds_something(const Reader& reader, std::chrono::seconds time) {
  std::random_device chance;
  Dice dice(chance());
  Texts seeds;
  std::set<std::string> signs;
  int loops = 0, next_seeding = logbook.inputs = logbook.taken = 0;
  for (const auto end = Clock::now() + time; Clock::now() < end;) {
    // Some seeds are invented.
    if (logbook.inputs >= next_seeding) seeds = reader.seeds(dice), next_seeding += 3000;
    const Dice own(chance());
    const Outcome outcome =
        run_caged([&] { return read_many(reader, seeds, own, end); }, reader.programs);
    logbook.taken += outcome.kind == Outcome::kTaken;
    loops += outcome.kind == Outcome::kLoop;
    if (const std::string sign = sign_of(outcome); !sign.empty() && signs.insert(sign).second)
      keep({reader, logbook.way, {logbook.input, logbook.length}}, sign, outcome);
  }
  std::printf("%s: %d inputs from %zu seeds, %d taken, %d loops stopped, %zu findings\n",
              reader.name, logbook.inputs, seeds.size(), logbook.taken, loops, signs.size());
  return !signs.empty();
}

const Reader& reader_called(const std::string& name) {
  for (const Reader& reader : readers())
    if (name == reader.name) return reader;
  std::fputs("Usage: fuzz_readers SECONDS [READER...] | FINDING...\nReaders:", stderr);
  for (const Reader& reader : readers()) std::fprintf(stderr, " %s", reader.name);
  std::fputs("\n", stderr);
  std::exit(2);
}

bool is_still_found(const std::filesystem::path& path) {
  const std::string name = path.filename();
  const std::size_t dot = name.find('.'), way = leading_integer(name.substr(dot + 1));
  const Outcome outcome =
      Trial{reader_called(name.substr(0, dot)), way, content_of(path)}.run_alone();
  const std::string sign = sign_of(outcome);
  constexpr const char* kHarmless[] = {"taken", "refused", "a loop"};
  std::printf("%s%s: %s\n", outcome.report.c_str(), name.c_str(),
              sign.empty() ? kHarmless[outcome.kind] : sign.c_str());
  return !sign.empty();
}

int run(Texts words) {
  if (words.empty()) reader_called("");
  bool found = false;
  if (const auto seconds = parse_integer(words[0])) {
    words.erase(words.begin());
    if (words.empty())
      for (const Reader& reader : readers()) words.push_back(reader.name);
    for (const std::string& name : words)
      found |= finds_something(reader_called(name), std::chrono::seconds(*seconds));
  } else {
    for (const std::string& path : words) found |= is_still_found(path);
  }
  return found;
}

}  // namespace
}  // namespace qt7::fuzz

int main(int argc, char** argv) { return qt7::fuzz::run({argv + 1, argv + argc}); }
