#include "qt7/store/program/text_section.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"

namespace qt7 {

bool ReadTextBufferRTLFlag = false;

namespace {

constexpr const char* kTemporaryFile = "/u/tmp/QT7_LIBTEXT";
constexpr int kLineRoom = 200;
constexpr int kScreenColumns = 80;

struct State {
  std::shared_ptr<ProgramFile> temporary;
  int64_t temporary_position = 0;
  int64_t read_on = 0;
  bool texts_pass = false;
} state;

// The file behind a position: the text section, or the temporary file for a negative one.
struct Place {
  const ProgramFile* file = nullptr;
  int64_t offset = 0;
  int64_t end = 0;
};

Place place_of(int64_t position) {
  if (position < 0)
    return {state.temporary.get(), -position, state.temporary ? state.temporary->size() : 0};
  const FileData& program = current_program();
  return {program.file[kTextSection].get(), program.start[kTextSection] + position,
          section_end(program, kTextSection)};
}

// A power cut may leave a text without its end, or zeros in it: then it isn't the text any more.
bool read_whole_line(const Place& place, std::string& line) {
  if (!place.file || !read_line(*place.file, place.offset, place.end, line)) return false;
  const bool is_cut = !line.ends_with('\n') && place.offset + std::ssize(line) >= place.end;
  return !is_cut && line.find('\0') == line.npos;
}

// "%" in front centres a line, "\%" is a percent sign.
void centre(std::string& line) {
  if (line.starts_with("\\%"))
    line.erase(0, 1);
  else if (line.starts_with("%")) {
    int free = kScreenColumns - static_cast<int>(line.size());
    if (line.size() >= 2 && line[line.size() - 2] == ' ') ++free;
    line.erase(0, 1);
    if (free / 2 > 0) line.insert(0, free / 2 + 1, ' ');
  }
}

}  // namespace

int TempTextRTL(char letter) {
  state.temporary.reset();
  state.temporary_position = 0;
  if (letter == 'D') return remove_file(kTemporaryFile);
  if (letter != 'O') return kOk;
  FILE* file = open_scratch(kTemporaryFile, "w+");
  if (!file) return kErrOpen;
  state.temporary = std::make_shared<ProgramFile>(file);
  // So no text stands at 0, and every position can be told from one in the program.
  constexpr std::string_view first_line = "Needed\n";
  if (!state.temporary->write(0, first_line.data(), first_line.size())) return kErrTextFile;
  state.temporary_position = first_line.size();
  return kOk;
}

int WriteTextRTL(bool to_end, std::string_view text, int64_t& position) {
  FileData& program = current_program();
  if (in_library(program) || (state.texts_pass && state.temporary)) {
    if (!state.temporary) return kErrTextFile;
    const int64_t end = state.temporary->size();
    if (!state.temporary->write(end, text.data(), text.size())) return kErrTextFile;
    state.temporary_position = state.temporary->size();
    position = -end;
    return kOk;
  }
  int64_t from = 0;
  if (GetPosRTL(kTextSection, to_end, from) != kOk ||
      !write_section(program, kTextSection, from, text.data(), text.size()))
    return kErrTextFile;
  program.position[kTextSection] = from + static_cast<int64_t>(text.size());
  position = from;
  return kOk;
}

PassingTexts::PassingTexts() : before_(std::exchange(state.texts_pass, true)) {}
PassingTexts::~PassingTexts() { state.texts_pass = before_; }

int GetTextEndRTL(int64_t& position) {
  if (in_library(current_program())) return GetPosTempRTL(true, position);
  return GetPosRTL(kTextSection, true, position);
}

int GetPosTempRTL(bool to_end, int64_t& position) {
  if (!state.temporary) return kErrInLibrary;
  if (to_end) state.temporary_position = state.temporary->size();
  position = -state.temporary_position;
  return kOk;
}

int SetPosTempRTL(int64_t position) {
  if (!state.temporary) return kErrInLibrary;
  state.temporary_position = position < 0 ? -position : position;
  return kOk;
}

void MultTextReadRTL(int64_t position) { state.read_on = position; }

int ReadTextRTL(int64_t position, bool strip, std::string& text) {
  if (position == -1) position = state.read_on;
  const Place place = place_of(position);
  if (!read_whole_line(place, text)) {
    text.clear();
    return kErrTextNumber;
  }
  const auto length = static_cast<int64_t>(text.size());
  state.read_on = position < 0 ? position - length : position + length;
  if (strip && text.ends_with('\n')) text.pop_back();
  text.resize(std::min(text.size(), text.find('\r')));
  return kOk;
}

int ReadTextBufferRTL(const Co& co, std::string& text, int room) {
  const bool centred = std::exchange(ReadTextBufferRTLFlag, false);
  text.clear();
  Place place = place_of(co.txt);
  std::string line;
  for (int n = 0; n < co.NumLines; ++n) {
    if (room - static_cast<int>(text.size()) < kLineRoom) return kErrTextTooLong;
    if (!read_whole_line(place, line)) return kErrTextNumber;
    place.offset += static_cast<int64_t>(line.size());
    std::replace(line.begin(), line.end(), '\r', ' ');
    if (centred) centre(line);
    if (text.size() + line.size() >= static_cast<std::size_t>(room)) return kErrTextTooLong;
    text += line;
  }
  return kOk;
}

int SaveTextBufferRTL(Co& co, std::string_view text) {
  // A lone carriage return ends a line too: lines are counted as they will be read.
  std::string stored;
  stored.reserve(text.size() + 2);
  for (std::size_t i = 0; i < text.size() && text[i] != '\0'; ++i) {
    const bool two = text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n';
    if (two) continue;
    switch (text[i]) {
      case '{':
        stored += '[';
        break;
      case '}':
        stored += ']';
        break;
      case '\r':
        stored += '\n';
        break;
      default:
        stored += text[i];
    }
  }
  stored += " \n";
  if (const int bad = WriteTextRTL(true, stored, co.txt)) return bad;
  co.NumLines = static_cast<int32_t>(std::count(stored.begin(), stored.end(), '\n'));
  return kOk;
}

int ExpandTextBufferRTL(const Co& co, std::string_view line, std::string& out, int room) {
  out.clear();
  const int32_t code = co.comm_opt_num;
  if (code != op::kTextPrompt && code != op::kTextString && code != op::kTextRemark &&
      code != op::kTextWrite)
    return 0;
  if (line.size() < 3 || line.substr(line.size() - 3, 2) != "{}") return 0;
  std::string text;
  if (ReadTextBufferRTL(co, text, room - static_cast<int>(line.size())) != kOk) return 0;
  out.append(line.substr(0, line.size() - 2)).append(text).append(line.substr(line.size() - 2));
  return 1;
}

}  // namespace qt7
