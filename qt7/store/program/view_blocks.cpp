#include "qt7/store/program/view_blocks.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <unordered_map>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/roles/program_view.h"

namespace qt7 {

bool ViewBlockRTL = true;

namespace {

constexpr std::string_view kEndText = "The End";
constexpr std::string_view kDefaultIcon = "BLOCKMOVER_DEF.ICN";

enum BlockKind { kEndRecord = 0, kOpenedBlock = 1, kUntilDone = 2, kComments = 3, kSingle = 100 };

ViewBlock own_block;
ViewBlock* current = &own_block;
std::unordered_map<int32_t, std::string> icons;  // by command, looked up since the last reset

bool is_comment(int32_t code) { return code == op::kComment || code == op::kKeptLine; }

void append(std::string_view line) {
  current->text += line;
  current->info.text_length = static_cast<int32_t>(current->text.size());
}

void clear_block() {
  current->info = BlockInfo();
  current->info.state = 1;
  current->text.clear();
}

int finish_block() {
  const int result = WriteBlockRTL(true);
  clear_block();
  return result;
}

std::string default_icon() {
  std::string path;
  return GetIconPath(path, kDefaultIcon) == kOk ? std::string(kDefaultIcon) : std::string();
}

// Icon, letter and title of a block that the program opens itself.
void fill_opened_block(const Co& co) {
  BlockInfo& info = current->info;
  info.kind = kOpenedBlock;
  info.icon = given(co, 0) ? co.ar[0].arg.view() : std::string_view();
  if (info.icon.empty()) info.icon = default_icon();

  if (given(co, 1) && !co.ar[1].arg.empty()) {
    const std::string_view letter = co.ar[1].arg;
    const char second = letter.size() > 1 ? letter[1] : '\0';
    if (letter[0] != '-')
      info.letter = letter[0];
    else if (second >= 'A' && second <= 'Z')
      info.letter = static_cast<char>(second - 'A' + 'a');
  }

  if (!given(co, 2)) return BuildBlockLabel(co);
  if (co.ar[2].ArgKind != kQuotedArgument) {
    info.title = co.ar[2].arg.view();
    return;
  }
  std::string title;
  if (const int bad = ReadTextRTL(co.ar[2].u.position, true, title))
    title = format_text("Error ReadText: %d", bad);
  info.title = title;
}

// A scan move shows the icon of the profile that it belongs to.
int32_t icon_code(const Co& co) {
  const int32_t kind = co.comm_opt_num == op::kScanSetup ? co.ar[1].u.i : -1;
  if (kind == 0 || kind == 2) return op::kScanProfile;
  return kind == 1 ? op::kScanSurface : co.comm_opt_num;
}

const std::string& icon_of(int32_t code) {
  const auto [place, is_new] = icons.try_emplace(code);
  if (is_new) {
    std::string path;
    if (GetDefIcon(code, place->second, path) != kOk) place->second.clear();
    if (place->second.empty()) place->second = default_icon();
  }
  return place->second;
}

// The block of any other command; gives whether it is complete with this line.
bool fill_command_block(const Co& co) {
  BlockInfo& info = current->info;
  info.icon = icon_of(icon_code(co));
  if (co.Label.empty())
    BuildBlockLabel(co);
  else
    info.title = co.Label.view();

  const OptionRec* option = GetOptId(co.comm_opt_num);
  if (is_comment(co.comm_opt_num))
    info.kind = kComments;
  else
    info.kind = option && option->kind_letter == 'D' ? kUntilDone : kSingle;
  return info.kind == kSingle;
}

// The blocks of a program from its first on, read in large pieces: closing a subroutine goes
// through all blocks of its caller.
class BlockReader {
 public:
  // 0 with the next block, 1 at the section's end, else an error. The text is valid until the next
  // call.
  int next() {
    const std::string_view record = take(sizeof info);
    if (record.size() != sizeof info) return 1;
    std::memcpy(static_cast<void*>(&info), record.data(), sizeof info);
    if (info.kind == kEndRecord) return 1;
    if (info.text_length < 0 || info.text_length > left()) return kErrBlockText;
    text = take(info.text_length);
    return static_cast<int32_t>(text.size()) == info.text_length ? kOk : kErrBlockText;
  }

  BlockInfo info;
  std::string_view text;

 private:
  int64_t left() const {
    const FileData& program = current_program();
    const int64_t end = section_end(program, kBlockSection) - program.start[kBlockSection];
    return end - position_ + std::ssize(piece_) - static_cast<int64_t>(used_);
  }
  std::string_view take(std::size_t size) {
    if (piece_.size() - used_ < size) read_on(size);
    const std::string_view taken = std::string_view(piece_).substr(used_, size);
    used_ += taken.size();
    return taken;
  }
  void read_on(std::size_t wanted) {
    constexpr std::size_t kPiece = 1 << 18;  // more than most blocks
    const std::size_t size = std::max(kPiece, wanted);
    piece_.erase(0, std::exchange(used_, 0));
    const std::size_t kept = piece_.size();
    piece_.resize(kept + size);
    const int64_t got =
        read_section(current_program(), kBlockSection, position_, piece_.data() + kept, size);
    piece_.resize(kept + std::max<int64_t>(got, 0));
    position_ += std::max<int64_t>(got, 0);
  }

  std::string piece_;
  std::size_t used_ = 0;
  int64_t position_ = 0;
};

}  // namespace

void SaveBlockAddr(ViewBlock* block) { current = block ? block : &own_block; }

ViewBlock& GetBlockAddr() { return *current; }
void ResetBlockCount() {}

void ResetBlock() {
  clear_block();
  icons.clear();
}

int WriteBlockRTL(bool to_end) {
  FileData& program = current_program();
  if (in_library(program)) return kErrInLibrary;
  BlockInfo& info = current->info;
  const bool ends_program = current->text.empty();
  if (ends_program) {
    info.kind = kEndRecord;
    current->text = kEndText;
  }
  info.text_length = static_cast<int32_t>(current->text.size());
  if (GetPosRTL(kBlockSection, to_end, info.position) != kOk) return kErrBlockFile;
  ++info.write_count;

  std::string bytes(reinterpret_cast<const char*>(&info), sizeof info);
  bytes += current->text;
  if (!write_section(program, kBlockSection, info.position, bytes.data(), bytes.size()))
    return kErrBlockFile;
  program.position[kBlockSection] = info.position + static_cast<int64_t>(bytes.size());
  the_program_view().AddBlock(info, current->text);
  if (ends_program) ResetBlock();
  return kOk;
}

int FlushBlock() { return current->info.kind == 0 ? kOk : finish_block(); }

bool DoesFileHaveBlocks() { return program_kind(current_program().head.type) != kScanProgram; }

int BuildBlocks(int parse_result, std::string_view line, const Co& co) {
  if (!DoesFileHaveBlocks() && co.comm_opt_num != op::kScanSetup) return kOk;
  BlockInfo& info = current->info;
  info.last = co.CommOffset;
  if (parse_result == kErrAwaitsMoreLines) append(line);
  if (parse_result != kOk) return kOk;

  const bool continues = info.kind == kOpenedBlock || info.kind == kUntilDone ||
                         (info.kind == kComments && is_comment(co.comm_opt_num));
  if (!continues) return StartBlock(line, co);
  append(line);
  const bool ends = (info.kind == kOpenedBlock && co.comm_opt_num == op::kMacroEnd) ||
                    (info.kind == kUntilDone && co.comm_opt_num == op::kDone);
  return ends ? finish_block() : kOk;
}

int StartBlock(std::string_view line, const Co& co) {
  append(line);
  BlockInfo& info = current->info;
  info.letter = 'A';
  // Comments in front have set it; lines of the command's own text block haven't.
  if (info.kind == 0) info.first = co.CommOffset;
  info.last = co.CommOffset;
  if (co.comm_opt_num == op::kMacroStart) {
    fill_opened_block(co);
    return kOk;
  }
  return fill_command_block(co) ? finish_block() : kOk;
}

void BuildBlockLabel(const Co& co) {
  constexpr std::size_t kTitle = 14, kOptionPart = 6;
  const std::string_view option = co.Option == "*" ? std::string_view() : co.Option.view();
  const std::string_view shown = option.substr(0, kOptionPart);
  current->info.title =
      std::string(co.Command.view().substr(0, kTitle - shown.size())).append("/").append(shown);
}

int RestoreAllBlocksRTL() {
  the_program_view().DeleteAllBlocks();
  if (!ViewBlockRTL && XdvPassthru == kExecuteProgram) return kOk;
  BlockReader blocks;
  int result = kOk;
  while ((result = blocks.next()) == kOk) {
    blocks.info.text_address = 0;
    the_program_view().AddBlock(blocks.info, blocks.text);
  }
  ResetBlock();
  return std::min(result, 0);
}

int CreateBlocksFromRandomRTL() {
  FileData& program = current_program();
  if (!CanWeEditRTL() || !DoesFileHaveBlocks()) return kOk;
  int64_t old_position = 0;
  if (const int bad = RewindCoRTL(old_position)) return bad;
  the_program_view().DeleteAllBlocks();
  int result =
      program.file[kBlockSection] && program.file[kBlockSection]->truncate(0) ? kOk : kErrBlockFile;
  program.position[kBlockSection] = 0;
  ResetBlock();

  Co co;
  std::string line, text;
  while (result == kOk && ReadCoRTL(co)) {
    const bool has_text = BuildFullCmd(co, line);
    if (!has_text) {
      result = BuildBlocks(kOk, line + "\n", co);
      continue;
    }
    result = ReadTextBufferRTL(co, text, std::numeric_limits<int>::max());
    if (result != kOk) break;
    if (const std::size_t blank = text.rfind(' '); blank != text.npos) text[blank] = '}';
    result = BuildBlocks(kErrAwaitsMoreLines, line + "{\n", co);
    if (result == kOk) result = BuildBlocks(kOk, text, co);
  }
  if (result == kOk) result = ReadErrorRTL();
  if (result == kOk) result = FlushBlock();
  const int back = SetPosRTL(kCommandSection, old_position);
  return result != kOk ? result : back;
}

bool IsItFirstCmdInBlock(int64_t command) {
  BlockReader blocks;
  while (blocks.next() == kOk) {
    if (blocks.info.first == command) return true;
    if (blocks.info.first > command || blocks.info.last >= command) return false;
  }
  return false;
}

bool blocks_outlast_commands() {
  const FileData& program = current_program();
  const int64_t end = section_end(program, kCommandSection) - program.start[kCommandSection];
  BlockReader blocks;
  while (blocks.next() == kOk)
    if (blocks.info.last >= end) return true;
  return false;
}

}  // namespace qt7
