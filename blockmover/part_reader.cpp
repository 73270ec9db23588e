#include "blockmover/part_reader.h"

#include <unistd.h>

#include <optional>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/program_types.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7::blockmover {
namespace {

std::optional<BlockInfo> finished;  // the head of the block that the last line has ended

int OpenTmpRTL() {
  const std::string name = format_text("BLOCKMOVER%d", static_cast<int>(getpid()));
  for (const char* suffix : {".R", ".T", ".L", ".E"})
    remove_file("/u/tmp/" + name + suffix);  // left behind, or a link that waits there
  InitRTL();
  LookUp entry;
  if (const int error =
          MakeStdAloneRTL(0, kPartProgramType, "/u/tmp/", name, "BLOCKMOVER", "w+", entry))
    return error;
  InitPass1();
  ResetContinuation();
  ResetTotalLines(0);
  ResetBlock();
  finished.reset();
  return kOk;
}

void RemoveTmpRTL() { DeleteAllRTL(); }

class PartReader {
 public:
  PartReader(std::string_view bytes, BlockList& blocks, BadLine& first_bad)
      : bytes_(bytes), blocks_(blocks), first_bad_(first_bad) {}

  int read(TextReader& text) {
    for (std::string line; text.next(line);)
      if (const int error = NextBlock(line, text)) return error;
    if (text.error()) return text.error();
    if (const int error = FlushBlock()) return error;
    end_ = bytes_.size();
    if (end_ > start_) end_block();
    return kOk;
  }

 private:
  int NextBlock(const std::string& line, TextReader& text) {
    pass_lines_until(text.line_number());
    int result = pass1(line, kPassParse | kPassWrite, co_);
    if (result == kErrAwaitsMoreLines && !text.block_ends()) {
      ResetContinuation();
      result = kErrSyntax;
    }
    if (result == kErrFatal || result == kErrTextFile) return result;
    if (result == kOk && co_.comm_opt_num == op::kKeptLine) note_bad(kErrSyntax, line);
    if (result != kOk && result != kErrAwaitsMoreLines) note_bad(result, line);

    // The store's copy of the text isn't used.
    GetBlockAddr().text.clear();
    if (const int error = BuildBlocks(result, "\n", co_)) return error;
    if (finished) end_block();
    if (GetBlockAddr().text.empty()) GetBlockAddr().text = "\n";  // or it would end the section
    return kOk;
  }

  void pass_lines_until(int number) {
    for (; lines_ < number; ++lines_)
      end_ = std::min(bytes_.find('\n', end_), bytes_.size() - 1) + 1;
  }

  // Only bad lines at the end of the text have no head from the store.
  void end_block() {
    std::string text(bytes_.substr(start_, end_ - start_));
    start_ = end_;
    if (const std::optional<BlockInfo> head = std::exchange(finished, {}))
      blocks_.b_put_block(make_block(*head, std::move(text)));
    else
      blocks_.b_put_block(std::make_shared<const Block>(Block{.label = "?", .text = text}));
  }

  void note_bad(int error, const std::string& line) {
    if (!first_bad_.number)
      first_bad_ = {lines_, error, line.substr(0, line.find_first_of("\r\n"))};
  }

  std::string_view bytes_;
  BlockList& blocks_;
  BadLine& first_bad_;
  Co co_;
  std::size_t start_ = 0, end_ = 0;  // of the block that is open
  int lines_ = 0;                    // before its end
};

}  // namespace

int InitializeBI() {
  cv()->LearnMode = kExecuteMode;  // the parser reads it
  int result = InitConfigure();
  if (result == kOk) result = OpenDb();
  if (result != kOk) FreeBI();
  return result;
}

void FreeBI() {
  CloseDb();
  CloseSysconfed();
}

int read_blocks(const std::string& path, BlockList& blocks, BadLine& first_bad) {
  blocks.b_reset();
  first_bad = {};
  std::string bytes;
  TextReader text;
  if (read_file(path, bytes) || text.open(path)) return kErrOpen;
  if (const int error = OpenTmpRTL()) return error;
  const int result = PartReader(bytes, blocks, first_bad).read(text);
  RemoveTmpRTL();
  return result;
}

int BlockListener::AddBlock(const BlockInfo& info, std::string_view) {
  finished = info;
  return kOk;
}

}  // namespace qt7::blockmover
