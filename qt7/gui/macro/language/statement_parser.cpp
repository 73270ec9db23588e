// Reads a statement's arguments by recursive descent, and computes their values on the way.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/macro/language/double_variables.h"
#include "qt7/gui/macro/language/functions.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/macro/language/statement.h"
#include "qt7/gui/macro/language/variables.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestValue = 79, kRoomForTexts = 247, kItemTexts = 3;
constexpr int kDeepestNesting = 25;
constexpr std::string_view kSigns = "+|&=><():,/;";

// Signs stand for themselves.
enum Token : char { kEnd = '\0', kNotEqual = '!', kWord = 'w', kQuoted = '"' };

MacroValue joined(MacroValue left, const MacroValue& right) {
  auto* first = std::get_if<PlainText>(&left);
  const auto* second = std::get_if<PlainText>(&right);
  // Nothing is joined onto an empty text; macros test for one in this way.
  return first && second && !first->text.empty() ? plain(first->text + second->text) : left;
}

bool compared(char sign, const MacroValue& a, const MacroValue& b) {
  if (std::holds_alternative<bool>(a) || std::holds_alternative<bool>(b))
    return (eval_bool(a) == eval_bool(b)) != (sign == kNotEqual);
  const std::partial_ordering order = macro_compare(a, b);
  if (sign == '=' || sign == kNotEqual) return (order == 0) == (sign == '=');
  return sign == '>' ? order > 0 : order < 0;
}

MacroValue value_of(const std::string& word) {
  if (Names names; word == "%RECALL_MANY" && RVRecallMany(names) == kOk) return names;
  PlainText value;
  if (vartab_get(word, value.text) == kOk && word.starts_with('%') && StrIsNum(value.text))
    value.number = reserved_number(word.substr(1));
  return value;
}

// After the first error the line counts as ended, so that every rule comes back by itself.
class Parser {
 public:
  Parser(std::string_view line, std::vector<MacroValue>& args) : rest_(line), args_(args) {
    advance();
  }

  int read(const StatementRow& row) {
    read_shape(row.shape);
    while (!row.repeated.empty() && accept(',')) read_shape(row.repeated);
    if (token_ != kEnd) fail(kErrSyntax);
    return error_;
  }

 private:
  void fail(int error) {
    if (!error_) error_ = error;
    rest_ = {};
    token_ = kEnd;
  }

  void advance() {
    rest_ = StripLeading(rest_);
    if (rest_.starts_with("!=")) {
      token_ = kNotEqual;
      rest_.remove_prefix(2);
    } else if (rest_.empty() || rest_[0] == '!') {
      token_ = kEnd;
    } else if (kSigns.find(rest_[0]) != std::string_view::npos) {
      token_ = rest_[0];
      rest_.remove_prefix(1);
    } else if (rest_[0] == '"') {
      token_ = kQuoted;
      rest_ = get_a_quote(rest_, text_, false);
    } else {
      const std::size_t end = std::min(rest_.find_first_of("+|&=><():,/;!"), rest_.size());
      token_ = kWord;
      text_ = StrKEYWD(rest_.substr(0, end));
      rest_.remove_prefix(end);
    }
  }

  bool accept(char token) { return token_ == token && (advance(), true); }
  void expect(char token) {
    if (!accept(token)) fail(kErrSyntax);
  }
  std::string take(Token token) {
    std::string text = std::move(text_);
    expect(token);
    return text;
  }

  MacroValue checked(MacroValue value) {
    if (!std::holds_alternative<Names>(value) && text_of(value).size() > kLongestValue)
      fail(kErrTooLong);
    return value;
  }

  // What stands behind an opening bracket, up to the closing one.
  template <typename Rule>
  MacroValue enclosed(Rule rule) {
    if (++depth_ > kDeepestNesting) fail(kErrSyntax);
    MacroValue value = rule();
    --depth_;
    expect(')');
    return value;
  }

  MacroValue call(MacroFunction function) {
    expect('(');
    return enclosed([&] {
      const std::string first = text_of(expression());
      const std::string second = accept(',') ? text_of(expression()) : "";
      MacroValue result;
      if (!error_ && function(first, second, result)) fail(kErrSyntax);
      return result;
    });
  }

  MacroValue term() {
    if (token_ == kQuoted) return checked(plain(take(kQuoted)));
    const std::string word = take(kWord);
    if (error_) return {};
    const MacroFunction function = isfunc(word);
    return checked(function ? call(function) : value_of(word));
  }

  MacroValue factor() {
    return accept('(') ? enclosed([&] { return expression(); }) : term();
  }

  MacroValue expression() {
    MacroValue value = factor();
    while (accept('+')) value = checked(joined(std::move(value), factor()));
    return value;
  }

  MacroValue primary() {
    return accept('(') ? enclosed([&] { return condition(); }) : term();
  }

  MacroValue relation() {
    MacroValue value = primary();
    for (char sign = token_; accept('=') || accept(kNotEqual) || accept('>') || accept('<');
         sign = token_)
      value = compared(sign, value, primary());
    return value;
  }

  MacroValue condition() {
    bool truth = eval_bool(relation());
    for (char sign = token_; accept('&') || accept('|'); sign = token_) {
      const bool right = eval_bool(relation());
      truth = sign == '&' ? truth && right : truth || right;
    }
    return truth;
  }

  Names terms() {
    Names names;
    do names.push_back(text_of(term()));
    while (accept('+'));
    return names;
  }

  void item_texts() {
    const std::size_t end = args_.size() + kItemTexts;
    if (token_ != kEnd) do
        args_.push_back(term());
      while (args_.size() < end && accept(','));
    args_.resize(end);
  }

  void read_shape(std::string_view shape) {
    for (std::size_t i = 0; i < shape.size(); ++i) {
      if (i > 0) expect(',');
      read_argument(shape[i]);
    }
  }

  void read_argument(char letter) {
    switch (letter) {
      case 'W':
        return args_.push_back(checked(plain(take(kWord))));
      case 'e':
        if (token_ == kEnd) return;
        [[fallthrough]];
      case 'E':
        return args_.push_back(expression());
      case 'C':
        return args_.push_back(condition());
      case 'T':
        return args_.push_back(terms());
      case 'P':
        return accept(',') ? args_.resize(args_.size() + 2) : read_shape("WE");
      case 'I':
        read_argument('W');
        expect('/');
        args_.push_back(plain(token_ == kWord ? take(kWord) : ""));
        expect(';');
        return item_texts();
      case 'B':
        read_argument('W');
        expect(',');
        return item_texts();
    }
  }

  std::string_view rest_;
  std::vector<MacroValue>& args_;
  char token_ = kEnd;
  std::string text_;  // of a word or a quoted text
  int depth_ = 0, error_ = kOk;
};

int check_size(const StatementRow& row, const Statement& statement) {
  const bool lists_types = row.shape.ends_with('T');
  std::size_t count = 0, bytes = 0;
  for (const MacroValue& value : statement.args) {
    const auto* names = std::get_if<Names>(&value);
    count += names && lists_types ? names->size() : 1;
    if (!names || lists_types) bytes += text_of(value).size() + 1;
  }
  if (count > row.most_arguments) return kErrTooManyArguments;
  return bytes > kRoomForTexts ? kErrTooLong : kOk;
}

}  // namespace

int macrocmd_parse(const StatementRow& row, std::string_view arguments, Statement& statement) {
  if (row.shape == "D") return DoDoubleAssignment(arguments) ? kErrSyntax : kOk;
  if (const int error = Parser(arguments, statement.args).read(row)) return error;
  return check_size(row, statement);
}

}  // namespace qt7
