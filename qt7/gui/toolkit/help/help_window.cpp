#include "qt7/gui/toolkit/help/help_window.h"

#include <Xm/XmAll.h>

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/toolkit_host.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr int kLargestText = 40000;
constexpr std::size_t kKeyColumns = 14, kTitleColumn = 15, kLongestLine = 199;
constexpr int kLeastSash = 25, kMostSash = 65;

constexpr WidgetRow kParts[] = {
    {"", "MessageBG", kFrame},
    {"helpTOPICframe", "MessageBG", kFrame},
    {"helpTOPICframe.helpTOPICSW", "MessageBG", kFrame},
    {"helpTOPICframe.helpTOPICSW.helpTOPIC", "HelpTopics", kPaper},
    {"helpTEXTframe", "MessageBG", kFrame},
    {"helpTEXTframe.helpTEXTSW", "MessageBG", kFrame},
    {"helpTEXTframe.helpTEXTSW.helpTEXT", "HelpText", kPaper},
    {"helpCMDS", "Toolbar", kFrame},
    {"helpCMDS.helpPREVIOUS", "HelpMove", kAction, "HELP_PREV.ICN", 612, 613},
    {"helpCMDS.helpNEXT", "HelpMove", kAction, "HELP_NEXT.ICN", 614, 615},
    {"helpCMDS.helpLESS", "HelpMove", kAction, "HELP_LESS.ICN", 616},
    {"helpCMDS.helpMORE", "HelpMove", kAction, "HELP_MORE.ICN", 617},
    {"helpCMDS.helpOK", "OK", kYes, "OK.ICN"},
};

struct HelpWindow {
  Form form;
  Widget shell = nullptr, list = nullptr, text = nullptr;
  std::vector<HelpTopicEntry> topics;
  int position = 1;  // in the list, of the topic shown
  int sash = kLeastSash;
  std::string current;  // topic of the screen that is being worked on
};
HelpWindow help;

void show_selected() {
  int* positions = nullptr;
  int count = 0;
  if (XmListGetSelectedPos(help.list, &positions, &count) && count > 0)
    help.position = positions[0];
  XtFree(reinterpret_cast<char*>(positions));
  std::string path, text;
  const std::size_t index = static_cast<std::size_t>(help.position) - 1;
  if (index < help.topics.size() && dirPath(path, help.topics[index].key, kHelpClass) == kOk)
    fileread(path, text, kLargestText);
  std::replace(text.begin(), text.end(), '\r', ' ');
  text_set(help.text, keep_columns(text, window_font(kFont14)));
}

void select(std::size_t index) {
  ListSelectPos(help.list, static_cast<int>(index) + 1, false);
  show_selected();
}

}  // namespace

bool check_index(std::string_view field, std::string& key) {
  const std::size_t first = field.find_first_not_of(" \t"), last = field.find_last_not_of(" \t");
  key = first == std::string_view::npos ? "" : upper(field.substr(first, last - first + 1));
  return !key.empty();
}

int get_topic_list(std::string_view index_file, std::vector<HelpTopicEntry>& topics) {
  std::string path, text;
  topics.clear();
  if (dirPath(path, index_file, kHelpIndexClass) != kOk || fileread(path, text, kLargestText) != 0)
    return kErrOpen;
  std::replace(text.begin(), text.end(), '\r', '\n');
  for (std::string_view line : split_lines(text)) {
    line = line.substr(0, kLongestLine);
    HelpTopicEntry topic;
    if (!check_index(line.substr(0, kKeyColumns), topic.key)) continue;
    if (line.size() > kTitleColumn) topic.title = line.substr(kTitleColumn);
    topic.chapter = topic.title.starts_with('*');
    topics.push_back(std::move(topic));
  }
  return kOk;
}

void help_create(std::string_view index_file) {
  help.shell = make_popup_shell("help_SHELL", "HELP");
  help.form = Form(help.shell, "help_FORM", kParts);
  help.list = help.form["helpTOPIC"];
  help.text = help.form["helpTEXT"];
  list_vFatter(help.list);
  text_vFatter(help.text);
  list_vColor(help.list, "SBHelp", kBlack, kGray);
  text_vColor(help.text, "SBHelp", kBlack, kGray);
  hide_needless_bars(help.text);
  XtManageChild(help.form.widget());
  let_close(help.shell, [] { widget_pop(help.shell); });
  if (const int result = get_topic_list(index_file, help.topics))
    end_for_want_of(index_file, result);
  std::vector<std::string> titles;
  for (const HelpTopicEntry& topic : help.topics) titles.push_back(topic.title);
  ListAddItems(help.list, titles, 0);
}

int help_entry(std::string_view topic) {
  if (!help.shell) return -1;
  const std::string key = upper(topic.substr(0, kKeyColumns));
  const auto found = std::find_if(help.topics.begin(), help.topics.end(),
                                  [&](const HelpTopicEntry& t) { return t.key == key; });
  if (!help.topics.empty())
    select(found == help.topics.end() ? 0 : static_cast<std::size_t>(found - help.topics.begin()));
  widget_push(help.shell, window_cursor(kHandCursor), 10, 60);
  GrabTheFocus(help.form["helpOK"]);
  return 1;
}

void help_sash(int change) {
  const int position = std::clamp(help.sash + change, kLeastSash, kMostSash);
  if (position == help.sash) return;
  help.sash = position;
  XtVaSetValues(help.form["helpTOPICframe"], XmNbottomAttachment, XmATTACH_POSITION,
                XmNbottomPosition, position, nullptr);
  XtVaSetValues(help.form["helpTEXTframe"], XmNtopAttachment, XmATTACH_POSITION, XmNtopPosition,
                position, nullptr);
}

void advance_topic(char tag) {
  const int step = tag == 'p' ? -1 : 1, count = static_cast<int>(help.topics.size());
  for (int i = help.position - 1 + step; i >= 0 && i < count; i += step)
    if (help.topics[i].chapter) return select(i);
}

void HelpCmds(Widget, void* data, void*) {
  const std::string_view tag = data ? static_cast<const char*>(data) : "";
  if (tag.empty()) return;
  const BusyScope busy("HelpCmds");
  switch (tag[0]) {
    case '+':
      return help_sash(20);
    case '-':
      return help_sash(-20);
    case ':':
      help_entry(tag.substr(1));
      return;
    case 'H':
      if (tag.size() < 2) return;
      if (tag[1] == 'M') help_entry(the_toolkit_host().main_help_topic());
      if (tag[1] == 'e') msge_help();
      if (tag[1] == 'm') msg_help();
      return;
    case 'O':
      question_answered();
      return widget_pop(help.shell);
    case 'n':
    case 'p':
      return advance_topic(tag[0]);
    case 't':
      return show_selected();
  }
}

void set_help(std::string_view topic) {
  mp(3, "set_help: %s\n", std::string(topic).c_str());
  topic = topic.substr(0, kKeyColumns);
  help.current = topic.substr(0, topic.find('.'));
}

const std::string& current_help() { return help.current; }

}  // namespace qt7
