#include "qt7/plot/language/line_text.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <tuple>
#include <utility>

#include "qt7/foundation/text/number_text.h"

namespace qt7::plot {
namespace {

// A command's words and its arguments in the order of the line; their types are the fields'.
template <class Record, class... Fields>
struct Row {
  std::string_view word, long_word;
  std::tuple<Fields Record::*...> fields;
};

template <class Record, class... Fields>
constexpr Row<Record, Fields...> row(std::string_view word, std::string_view long_word,
                                     Fields Record::*... fields) {
  return {word, long_word, {fields...}};
}

constexpr std::tuple ktable{
    row("L", "LINETO", &Line::x, &Line::y),
    row("M", "MOVETO", &Move::x, &Move::y),
    row("S", "DRAWSTRING", &Text::x, &Text::y, &Text::text),
    row("A", "DRAWARC2", &Arc::x, &Arc::y, &Arc::radius, &Arc::start, &Arc::extent, &Arc::fill),
    row("E", "DRAWELLIPSE", &Ellipse::x, &Ellipse::y, &Ellipse::width, &Ellipse::height,
        &Ellipse::start, &Ellipse::extent, &Ellipse::fill),
    row("P", "DRAWPARABOLA", &EntityArc::x, &EntityArc::y, &EntityArc::z, &EntityArc::radius,
        &EntityArc::start, &EntityArc::end, &EntityArc::i, &EntityArc::j, &EntityArc::k,
        &EntityArc::view),
    row("B", "DRAWBOX", &Box::x, &Box::y, &Box::width, &Box::height, &Box::fill),
    row("F", "FONT", &Font::name),
    row("C", "SETCOLOR", &Colour::number),
    row("MARKER", "", &Marker::type, &Marker::x, &Marker::y, &Marker::follows_scale, &Marker::width,
        &Marker::height),
    row("WINDOW", "", &Window::unit, &Window::x, &Window::y, &Window::width, &Window::height),
    row("SETLINESTYLE", "", &LineStyle::dashes),
    row("SETLINEWIDTH", "", &LineWidth::dots),
    row("SETOFFSET", "", &Offset::x, &Offset::y),
    row("SETDATAOFFSET", "", &DataOffset::x, &DataOffset::y),
    row("SCALERANGE", "", &ScaleToRange::x0, &ScaleToRange::x1, &ScaleToRange::y0,
        &ScaleToRange::y1),
    row("SCALE", "", &Scale::x, &Scale::y),
    row("SCALEPIX", "", &PixelScale::x, &PixelScale::y),
    row("BITMAP", "", &Bitmap::x, &Bitmap::y, &Bitmap::foreground, &Bitmap::background,
        &Bitmap::file),
    row("PLOTSETUP", "", &PrinterFills::box, &PrinterFills::circle, &PrinterFills::arc),
    row("PLOTSETUPSC", "", &ScreenFills::box, &ScreenFills::circle, &ScreenFills::arc),
    row("DRAWARC", "", &WholeArc::x, &WholeArc::y, &WholeArc::radius, &WholeArc::start,
        &WholeArc::extent, &WholeArc::fill),
    row("SETCLIP", "", &Clip::x, &Clip::y, &Clip::width, &Clip::height),
    row("VIEWBOX", "", &ViewBox::x, &ViewBox::y, &ViewBox::width, &ViewBox::height, &ViewBox::fill),
    row("VERSION", "", &Version::number),
    row("WARP", "", &Warp::x, &Warp::y, &Warp::seconds),
};
constexpr auto kOnlyWritten = row("SETFILLTYPE", "", &FillType::type);

// Asks row after row until one says yes.
bool any_row(auto ask) {
  return std::apply([&](const auto&... rows) { return (ask(rows) || ...); }, ktable);
}

bool is_word_of(const auto& row, std::string_view word) {
  return word == row.word || word == row.long_word;
}

double as_written(double value) {
  const std::string text = S0(value);
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

bool makes_sense(const Command& command) {
  if (const auto* window = std::get_if<Window>(&command))
    return window->unit >= kMillimetres && window->unit <= kPixels &&
           as_written(window->width) > 0 && as_written(window->height) > 0;
  if (const auto* range = std::get_if<ScaleToRange>(&command))
    return as_written(range->x0) != as_written(range->x1) &&
           as_written(range->y0) != as_written(range->y1);
  return true;
}

// Writing

std::string text_of(int value) { return std::to_string(value); }
std::string text_of(double value) { return S0(value); }
std::string text_of(const std::string& text) { return '"' + writable_text(text) + '"'; }

bool fits(double value) { return can_hold(value); }
bool fits(const std::string&) { return true; }

// Hands the command's word and its arguments to `take`.
void spell_out(const Command& command, auto take) {
  const auto spell = [&]<class Record, class... Fields>(const Row<Record, Fields...>& row) {
    const Record* record = std::get_if<Record>(&command);
    if (record) std::apply([&](auto... fields) { take(row.word, record->*fields...); }, row.fields);
    return record != nullptr;
  };
  if (!any_row(spell)) spell(kOnlyWritten);
}

// Reading

bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool is_letter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }

// Takes the tokens that the caller expects from the front of a line.
class Tokens {
 public:
  Tokens(std::string_view line, Dialect dialect)
      : rest_(line.substr(0, line.find_first_of(std::string_view("\n\0", 2)))), dialect_(dialect) {}

  bool at_end() {
    if (rest_.starts_with('\r')) return true;
    skip_blanks();
    return rest_.empty();
  }

  bool sign(char expected) {
    skip_blanks();
    if (!rest_.starts_with(expected)) return false;
    rest_.remove_prefix(1);
    return true;
  }

  std::string_view word() {
    skip_blanks();
    if (rest_.empty() || !is_letter(rest_[0])) return {};
    return take_while([](char c) { return is_letter(c) || is_digit(c) || c == '.' || c == '_'; });
  }

  bool take(int& value) { return take_number(value, 0); }
  bool take(double& value) { return take_number(value, 1) && can_hold(value); }
  bool take(std::string& text) {
    const bool taken = sign('"') ? take_quoted(text) : take_unquoted(text);
    if (text.size() > kLongestString) text.resize(kLongestString);
    return taken;
  }

 private:
  std::string_view take_while(auto belongs) {
    const std::string_view taken(rest_.begin(), std::ranges::find_if_not(rest_, belongs));
    rest_.remove_prefix(taken.size());
    return taken;
  }

  void skip_blanks() {
    take_while([](char c) { return c == ' ' || c == '\t'; });
  }

  bool take_number(auto& value, int points_wanted) {
    skip_blanks();
    const char* const start = rest_.data();
    sign('-');
    const std::string_view digits = take_while([](char c) { return is_digit(c) || c == '.'; });
    const auto points = std::ranges::count(digits, '.');
    if (points > 1) std::printf("yylex - str = %s\n", std::string(digits).c_str());
    const auto [end, error] = std::from_chars(start, rest_.data(), value);
    return points == points_wanted && error == std::errc() && end == rest_.data();
  }

  bool take_quoted(std::string& text) {
    for (; !rest_.empty() && rest_[0] != '"'; rest_.remove_prefix(1)) {
      const bool escapes = dialect_ == Dialect::kDriver && rest_[0] == '\\' &&
                           rest_.find('"', 2) != rest_.npos;  // never the closing quote
      if (escapes) rest_.remove_prefix(1);
      text += rest_[0];
    }
    return sign('"');
  }

  bool take_unquoted(std::string& text) {
    text = word();
    return !text.empty() && !any_row([&](const auto& row) { return is_word_of(row, text); });
  }

  std::string_view rest_;
  Dialect dialect_;
};

template <class Record, class... Fields>
std::optional<Command> read_as(const Row<Record, Fields...>& row, Tokens& tokens) {
  Record record{};
  char before = '(';
  const auto take_field = [&](auto field) {
    return tokens.sign(std::exchange(before, ',')) && tokens.take(record.*field);
  };
  if (std::apply([&](auto... fields) { return (take_field(fields) && ...); }, row.fields) &&
      tokens.sign(')') && tokens.at_end())
    return record;
  return std::nullopt;
}

}  // namespace

// Twelve places before the point, one of which a minus sign takes.
bool can_hold(double value) { return value < 1e12 && value > -1e11; }

std::string S0(double value) {
  std::string text = fixed_text(value, 0, 6);
  while (text.ends_with('0') && !text.ends_with(".0")) text.pop_back();
  return text;
}

std::string writable_text(std::string_view text) {
  std::string kept(text.substr(0, kLongestString));
  for (char& c : kept) {
    if (c == '"') c = '\'';
    if (static_cast<unsigned char>(c) < ' ' || c == '\x7f') c = ' ';
  }
  return kept;
}

bool is_writable(const Command& command) {
  bool all_fit = true;
  spell_out(command,
            [&](std::string_view, const auto&... values) { all_fit = (fits(values) && ...); });
  return all_fit && makes_sense(command);
}

std::optional<std::string> line_of(const Command& command) {
  if (!is_writable(command)) return std::nullopt;
  std::string line;
  spell_out(command, [&](std::string_view word, const auto&... values) {
    line.append(word) += '(';
    ((line.append(text_of(values)) += ','), ...);
    line.back() = ')';
  });
  return line += '\n';
}

std::optional<Command> parse_line(std::string_view line, Dialect dialect) {
  Tokens tokens(line, dialect);
  if (tokens.at_end()) return EmptyLine();
  const std::string_view word = tokens.word();
  if (word.empty()) return std::nullopt;
  std::optional<Command> command;
  any_row([&](const auto& row) {
    if (!is_word_of(row, word)) return false;
    command = read_as(row, tokens);
    return true;
  });
  return command && makes_sense(*command) ? command : std::nullopt;
}

}  // namespace qt7::plot
