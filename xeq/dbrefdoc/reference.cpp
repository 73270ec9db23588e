#include "xeq/dbrefdoc/reference.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <vector>

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "xeq/dbrefdoc/argument_texts.h"

namespace qt7::dbrefdoc {

namespace {

constexpr int kUnknown = 5, kArguments = 3, kLabelWord = 4, kType = 7, kDefault = 8, kValues = 9;
constexpr int kUndocumentedText = 63;
constexpr int kFirstColor = 5000;
constexpr double kNoLimit = 9999999;
constexpr int kFromDrawing[] = {op::kDxfTomodel,
                                op::kIgesTomodel};  // only in the reference of the CAD model

constexpr const char* kFolder = "/u/qt7/doc/dbdump/";

// Files of the option groups, lowest bit first, then those of options without a group.
constexpr std::array<const char*, 6> kGroups = {"CA", "321", "SM", "ME", "CD", "QT7"};

struct TextOf {
  char letter;
  int text;
};
constexpr TextOf kTypes[] = {{'A', 13}, {'D', 14}, {'F', 15}, {'I', 16}, {'N', 17}, {'Q', 18},
                             {'R', 19}, {'T', 21}, {'X', 23}, {'Y', 24}, {'Z', 25}};
constexpr TextOf kModes[] = {{'u', 52}, {'H', 53}, {'A', 54}, {'L', 55}};
constexpr TextOf kUnits[] = {{'N', 115}, {'O', 116}, {'S', 117}, {'V', 118}, {'u', 0}};

template <std::size_t N>
int text_of(const TextOf (&rows)[N], char letter) {
  for (const TextOf& row : rows)
    if (row.letter == letter) return row.text;
  return kUnknown;
}

struct Bit {
  int bit, text;
};
constexpr Bit kPlaces[] = {{1, 123}, {2, 124}, {4, 125}, {8, 126}};
constexpr Bit kResults[] = {{1, 66}, {2, 67}, {4, 68}, {8, 69}};
constexpr Bit kMoves[] = {{1, 87}, {2, 88}, {4, 89}, {8, 90}, {0x20, 92}};
constexpr Bit kPrograms[] = {{1, 130}, {2, 131}, {4, 132}, {8, 133}, {0x10, 134}, {0x20, 135}};
constexpr Bit kMachine[] = {{1, 160}, {2, 161}, {8, 163}};
constexpr Bit kGroupTexts[] = {{1, 169}, {2, 170}, {4, 171}, {8, 172}, {0x10, 173}};

std::string text(int n) { return GetTextPtr(kTextDb, n); }

template <std::size_t N>
void add_words(std::string& line, int bits, const Bit (&rows)[N]) {
  for (const Bit& row : rows)
    if (bits & row.bit) line += (line.empty() ? "" : ", ") + text(row.text);
}

std::string padded(std::string text, std::size_t width) {
  text.resize(std::max(text.size(), width), ' ');
  return text;
}
std::string padded_and_cut(std::string text, std::size_t width) {
  text.resize(width, ' ');
  return text;
}
std::string without_end_blanks(std::string text) {
  text.erase(text.find_last_not_of(' ') + 1);
  return text;
}

class Writer {
 public:
  explicit Writer(const Choice& choice) : choice_(choice) {}
  Reference run();

 private:
  struct Argument {
    const ArgRec* record;
    int number;
    int position;
    bool names_result;  // the label
  };

  std::string heading(int n) const {
    return text(n) + (choice_.numbers ? format_text("{C%4d}", n) : "");
  }
  std::string& file(const char* name) { return out_.files[std::string(kFolder) + name]; }
  std::string& appendix() { return out_.files["/u/qt7/doc/CadAppendix.txt"]; }

  bool listed(const CommandRec& command) const;
  bool listed(const OptionRec& option) const;
  void write_command(const CommandRec& command);
  void write_option(const CommandRec& command, const OptionRec& option);
  void write_properties(const OptionRec& option);
  void write_line(int number, const std::string& words);
  void write_argument(const OptionRec& option, const Argument& argument);
  std::string range_text(const ArgRec& argument) const;
  std::string number_range(const ArgRec& argument) const;
  std::string appendix_range(const ArgRec& argument) const;
  void write_side_lists(const OptionRec& option, const Argument& argument, const std::string& name);

  Choice choice_;
  Reference out_;
  std::string command_line_;
  int missing_text_ = 0;  // running number in the list of missing texts
  int feature_arguments_ = 0;
  bool recall_heading_ = false, use_heading_ = false;
  std::array<bool, kGroups.size()> group_heading_{};
  std::size_t group_ = 0;
};

std::string general_text(int n) {
  std::string text;
  if (n > 0) GetText(n, text);
  return text;
}

std::string shown_name(std::string_view name) {
  return name.starts_with('*') ? std::string() : std::string(name);
}

bool Writer::listed(const CommandRec& command) const {
  constexpr int cad[] = {63, 66, 67, 68, 69, 70, 71, 73};
  constexpr int drawings[] = {63, 69};  // in both references
  const auto is = [&](const auto& numbers) {
    return std::find(std::begin(numbers), std::end(numbers), command.number) != std::end(numbers);
  };
  if (command.name.view().starts_with('*')) return false;
  return choice_.cad_only ? is(cad) : !is(cad) || is(drawings);
}

bool Writer::listed(const OptionRec& option) const {
  const bool drawing = std::find(std::begin(kFromDrawing), std::end(kFromDrawing), option.code) !=
                       std::end(kFromDrawing);
  return (choice_.cad_only || !drawing) && option.third_text != kUndocumentedText &&
         bool(option.older_language) == choice_.older;
}

Reference Writer::run() {
  for (const char* name :
       {"CanLearn", "CreateFeature", "UseFeature", "RecallList", "RefMan.Single"})
    file(name);
  for (const char* group : kGroups) {
    file((std::string("RefMan.") + group).c_str());
    file((std::string("CmdOpt.") + group).c_str());
  }
  std::string text;
  for (missing_text_ = 1; GetText(missing_text_, text) == 0;) ++missing_text_;
  for (int i = 0; i < command_count(); ++i)
    if (const CommandRec& command = *command_at(i); listed(command)) write_command(command);
  file("UseFeature") += format_text("\n\n%d\n", feature_arguments_);
  return std::move(out_);
}

void Writer::write_command(const CommandRec& command) {
  group_heading_.fill(false);
  const std::string name = command.name.str();
  const auto missing = [&](const char* what) {
    file("MISShints") +=
        format_text("!\n!%d - %s - Command %s\n\n", missing_text_++, name.c_str(), what);
  };
  if (general_text(command.hint_text).empty()) missing("HINT");
  if (general_text(command.label_text).empty()) missing("LABEL");
  const OptionRec* first = GetFirstOpt(command.number);
  for (int i = 0; first && i < command.option_count; ++i)
    if (listed(first[i])) write_option(command, first[i]);
}

void Writer::write_option(const CommandRec& command, const OptionRec& option) {
  const std::string name = command.name.str(), word = shown_name(option.name);
  const auto missing = [&](const char* what) {
    file("MISShints") += format_text("!\n!%d - %d - %s/%s - Option %s\n\n", missing_text_++,
                                     option.code, name.c_str(), word.c_str(), what);
  };
  if (general_text(option.hint_text).empty()) missing("HINT");
  if (general_text(option.label_text).empty()) missing("LABEL");

  const bool names_result = std::strchr("DFL", option.kind_letter) && option.label_argument > 0;
  const ArgRec* label = names_result ? GetArgRec(option.label_argument) : nullptr;
  const std::string plain = name + "/" + word + ";";
  command_line_ = label ? text(kLabelWord) + " = " + plain : plain;
  std::string default_name;
  if (label) {
    GetDefName(option.code, default_name);
    if (default_name == "?") default_name.clear();
    if (label->type == 'F')
      file("CreateFeature") += padded(format_text("(%3d)   %s = %s", option.label_argument,
                                                  default_name.c_str(), plain.c_str()),
                                      50) +
                               text(text_of(kUnits, label->extension_rule)) + "\n";
  }
  out_.text += "\f\n" + command_line_ + "\n\n";
  if (choice_.appendix) appendix() += "\f" + name + "/" + word + "\n";
  write_properties(option);

  group_ = kGroups.size() - 1;
  for (std::size_t bit = 0; bit + 1 < kGroups.size(); ++bit)
    if (option.manual_group >> bit & 1) group_ = bit;
  const std::string group = kGroups[group_];
  file(("RefMan." + group).c_str()) += "\n" + command_line_ + "\n";
  std::string& options = file(("CmdOpt." + group).c_str());
  if (!group_heading_[group_]) options += "\n" + name + "\n";
  group_heading_[group_] = true;
  if (!word.empty()) options += "   " + word + "\n";

  std::vector<Argument> arguments;
  if (label) arguments.push_back({label, option.label_argument, 1, true});
  for (int i = 0; i < option.argument_count; ++i)
    arguments.push_back(
        {GetArgRec(option.arguments[i]), option.arguments[i], i + 1 + (label != nullptr), false});
  std::erase_if(arguments, [](const Argument& argument) { return !argument.record; });

  std::string names;
  for (const Argument& argument : arguments)
    if (!argument.names_result && argument.record->learn_letter != 'Y')
      names += (names.empty() ? " " : ", ") +
               without_end_blanks(argument_text(*argument.record).substr(0, 13));
  file("RefMan.Single") +=
      format_text("%c %.4s/%.4s;", label ? '=' : ' ', name.c_str(), word.c_str()) + names + "\n";

  const int count = option.argument_count;
  if (choice_.appendix)
    appendix() += plain +
                  (count == 0   ? ""
                   : count == 1 ? " <arg 1>"
                   : count == 2 ? " <arg 1>, <arg 2>"
                                : format_text(" <arg 1> ... <arg %d>", count)) +
                  "\n";
  if (arguments.empty()) return;
  out_.text += " " + heading(kArguments) + "\n";
  recall_heading_ = use_heading_ = false;
  bool learned = false;
  for (const Argument& argument : arguments) {
    learned |= argument.record->empty_class == 'L';
    if (argument.record->learn_letter != 'Y') write_argument(option, argument);
  }
  if (learned) file("CanLearn") += plain + "\n";
}

// A heading and its words, when there are any.
void Writer::write_line(int number, const std::string& words) {
  if (!words.empty()) out_.text += " " + heading(number) + " " + words + "\n";
}

void Writer::write_properties(const OptionRec& option) {
  constexpr int kThird = 6, kName = 1, kDoes = 2, kOffered = 63, kResult = 60, kRunsAs = 61;
  constexpr int kMovesHeading = 62, kAllowed = 64, kMachineHeading = 65, kBelongs = 168;
  constexpr int kPlain = 137, kScans = 85, kMeasures = 93, kStepStops = 86, kWithTip = 91;
  write_line(kThird, general_text(option.third_text));
  write_line(kName, general_text(option.label_text));
  const std::string hint = general_text(option.hint_text);
  write_line(kDoes, hint);
  if (choice_.appendix && !hint.empty()) appendix() += hint + "\n";

  const auto write_bits = [&](int heading, int bits, const auto& rows) {
    std::string words;
    add_words(words, bits, rows);
    write_line(heading, words);
  };
  write_bits(kOffered, option.lists, kPlaces);
  write_bits(kResult, option.kind, kResults);
  write_line(kRunsAs, text(kPlain + option.option_class));
  std::string moves;
  if (option.flags & 0x40)
    moves = text(kScans);
  else if (option.flags & 0x80)
    moves = text(kMeasures);
  add_words(moves, option.flags, kMoves);
  if (option.flags & 0x2f) moves += "; " + text(kStepStops);
  if (option.flags & 0x10) moves += ", " + text(kWithTip);
  write_line(kMovesHeading, moves);
  write_bits(kAllowed, option.placement, kPrograms);
  write_bits(kMachineHeading, option.controller, kMachine);
  write_bits(kBelongs, option.manual_group, kGroupTexts);
}

void Writer::write_argument(const OptionRec& option, const Argument& argument) {
  const ArgRec& record = *argument.record;
  const std::string name = argument_text(record);
  const int type =
      record.type == 'S' ? (record.field_letter == 'I' ? 22 : 20) : text_of(kTypes, record.type);
  out_.text += format_text(" %2d) ", argument.position);
  if (choice_.numbers) out_.text += format_text("{D%4d}", argument.number);
  out_.text += name + " (" + text(text_of(kModes, record.empty_class)) + ")\n";

  out_.text += "     " + heading(kType) + " " + text(type);
  if (const int units = text_of(kUnits, record.extension_rule); units && record.type == 'F')
    out_.text += " (" + text(units) + ")";
  out_.text += "\n";

  std::string offered = default_text(record);
  if (argument.names_result) GetDefName(option.code, offered);
  if (offered == "?") offered.clear();
  if (!offered.empty()) out_.text += "     " + heading(kDefault) + " " + offered + "\n";
  if (std::strchr("IRSXYZ", record.type))
    out_.text += "     " + heading(kValues) + " " + range_text(record) + "\n";
  if (record.type != 'S' && !argument.names_result)
    if (const std::string list = list_text(record); !list.empty())
      out_.text += "     " + list + "\n";
  write_side_lists(option, argument, name);
}

std::string Writer::range_text(const ArgRec& argument) const {
  constexpr int kAnyValue = 40;
  constexpr std::size_t kWidth = 78;
  if (argument.range_kind == 'N') return text(kAnyValue);
  if (argument.type != 'S') return number_range(argument);
  std::string all = "[ ";
  if (argument.first >= kFirstColor && choice_.cad_only) return all + "Many Pretty Colors ]";
  std::size_t line_start = 0;
  const std::string indent(17, ' ');
  for (int n = argument.first; n <= argument.last; ++n) {
    const std::string word = GetSwitchANY(n);
    if (word.empty() || word == ".") continue;
    if (all.size() - line_start + word.size() + (line_start ? 0 : indent.size()) > kWidth) {
      all += "\n";
      line_start = all.size();
      all += indent;
    }
    all += word + (choice_.numbers ? format_text("{F%4d}", n) : "") + " ";
  }
  return all + "]";
}

std::string Writer::number_range(const ArgRec& argument) const {
  constexpr int kNoLower = 37, kNoUpper = 38, kLengths = 39, kAngles = 41;
  const auto bound = [&](int entry, int missing) {
    const double value = GetRange(entry);
    if (std::fabs(value) >= kNoLimit) return text(missing) + " ";
    return argument.type == 'I' ? format_text("%d ", static_cast<int>(value))
                                : format_text("%.4f ", value);
  };
  std::string range =
      "[ " + bound(argument.first, kNoLower) + ".. " + bound(argument.last, kNoUpper) + "] ";
  if (argument.range_kind == 'C')
    range += text(kLengths);
  else if (argument.range_kind == 'T')
    range += text(kAngles);
  else if (argument.range_kind != 'S')
    range += text(kUnknown);
  return without_end_blanks(range);
}

std::string Writer::appendix_range(const ArgRec& argument) const {
  if (argument.type == 'S') {
    if (argument.first >= kFirstColor) return "All Colors";
    std::string words;
    for (int n = argument.first; n <= argument.last; ++n)
      if (const std::string word = GetSwitchANY(n); !word.empty() && word != ".")
        words += " " + word;
    return words;
  }
  if (!std::strchr("IRXYZ", argument.type)) return {};
  const bool whole = argument.type == 'I';
  const double low = GetRange(argument.first), high = GetRange(argument.last);
  const bool has_low = argument.range_kind != 'N' && std::fabs(low) < kNoLimit;
  const bool has_high = argument.range_kind != 'N' && std::fabs(high) < kNoLimit;
  const auto number = [&](double value) {
    return whole ? format_text("%d", static_cast<int>(value)) : format_text("%.2f", value);
  };
  if (has_low && has_high) return " " + number(low) + " .. " + number(high);
  if (has_low) return " >= " + number(low);
  if (has_high) return " <= " + number(high);
  return whole ? " INTEGER" : " REAL";
}

void Writer::write_side_lists(const OptionRec& option, const Argument& argument,
                              const std::string& name) {
  const ArgRec& record = *argument.record;
  const char* mode = "                 ";
  if (record.empty_class == 'u') mode = "Required         ";
  if (record.empty_class == 'H') mode = "Optional         ";
  if (record.empty_class == 'A') mode = "Req for Auto Feat";
  if (record.empty_class == 'L') mode = "Can be Learned   ";
  const int help = record.type == 'S'                ? 20
                   : std::strchr("XYZ", record.type) ? 19
                                                     : text_of(kTypes, record.type);
  file((std::string("RefMan.") + kGroups[group_]).c_str()) += format_text(
      " %2d) %.35s   %s   %s\n", argument.position, name.c_str(), mode, text(help).c_str());
  if (choice_.appendix && !argument.names_result)
    appendix() += format_text("%2d, %s, %s, ", argument.position - (option.label_argument > 0),
                              name.c_str(), text(help).c_str()) +
                  appendix_range(record) + "\n";
  if (argument.names_result) return;

  if (record.field_letter == 'F' || record.field_letter == 'W') {
    std::string& list = file("RecallList");
    if (!recall_heading_) list += "\n" + command_line_ + "\n";
    recall_heading_ = true;
    list += format_text(" %2d) %s\n", argument.position, name.c_str()) + "     " +
            list_text(record) + "\n";
  }
  if (record.type == 'F') {
    ++feature_arguments_;
    std::string& list = file("UseFeature");
    if (!use_heading_) list += command_line_ + "\n";
    use_heading_ = true;
    list += format_text("  %3d - %2d) %.30s", argument.number, argument.position, name.c_str()) +
            " " + padded_and_cut(text(text_of(kModes, record.empty_class)), 15) + " " +
            text(text_of(kUnits, record.extension_rule)) + "\n";
  }
}

}  // namespace

Reference write_reference(const Choice& choice) { return Writer(choice).run(); }

}  // namespace qt7::dbrefdoc
