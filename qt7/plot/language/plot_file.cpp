#include "qt7/plot/language/plot_file.h"

#include <sys/stat.h>

#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7::plot {

std::string pick_list_name(std::string_view plot) {
  const bool one_folder = default_part().empty();
  return std::string(plot) + (one_folder ? kPickListEnding : "");
}

int Reader::open(std::string_view path) {
  file_.reset(std::fopen(real_path(path).c_str(), "re"));
  line_number_ = 0;
  return file_ ? kOk : kErrOpen;
}

int Reader::next(Command& command) {
  if (!file_) return kErrRead;
  if (!std::fgets(line_, sizeof line_, file_.get()))
    return std::ferror(file_.get()) ? kErrRead : kErrEndOfFile;
  ++line_number_;
  std::optional<Command> parsed = parse_line(line_, dialect_);
  if (!parsed) return kErrSyntax;
  command = std::move(*parsed);
  return kOk;
}

int Writer::open(std::string_view path, bool append) {
  const bool is_scratch = real_path(path).starts_with(real_path("/u/tmp/"));
  FILE* const file = is_scratch ? open_scratch(path, append ? "a" : "w")
                                : std::fopen(real_path(path).c_str(), append ? "ae" : "we");
  if (!file) return kErrOpen;
  file_.reset(file);
  path_ = path;
  failed_ = false;
  // Nobody knows with which pen an older file ends.
  pen_ = append ? Pen{.colour = -1, .dashes = -1, .width = -1, .font = ""} : Pen();
  return kOk;
}

int Writer::close() {
  if (file_ && std::fclose(file_.release()) != 0) failed_ = true;
  return std::exchange(failed_, false) ? kErrWrite : kOk;
}

bool Writer::writes_to(std::string_view path) const {
  struct stat own, other;
  return file_ && fstat(fileno(file_.get()), &own) == 0 &&
         stat(real_path(path).c_str(), &other) == 0 && own.st_dev == other.st_dev &&
         own.st_ino == other.st_ino;
}

bool Writer::write(const Command& command) {
  if (!file_) return is_writable(command);
  const std::optional<std::string> line = line_of(command);
  if (!line) return false;
  if (std::fputs(line->c_str(), file_.get()) < 0 || std::fflush(file_.get()) != 0) failed_ = true;
  follow_pen(command);
  return true;
}

void Writer::follow_pen(const Command& command) {
  if (const auto* colour = std::get_if<Colour>(&command)) pen_.colour = colour->number;
  if (const auto* style = std::get_if<LineStyle>(&command)) pen_.dashes = style->dashes;
  if (const auto* width = std::get_if<LineWidth>(&command)) pen_.width = width->dots;
  if (const auto* font = std::get_if<Font>(&command)) pen_.font = font->name;
}

void Writer::catch_up(const Pen& pen) {
  if (pen.colour != pen_.colour) write(Colour{pen.colour});
  if (pen.dashes != pen_.dashes) write(LineStyle{pen.dashes});
  if (pen.width != pen_.width) write(LineWidth{pen.width});
  if (pen.font != pen_.font && !pen.font.empty()) write(Font{pen.font});
}

}  // namespace qt7::plot
