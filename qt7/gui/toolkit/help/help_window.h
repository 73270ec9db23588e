// Help texts by topic, in a window beside the list of topics.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct HelpTopicEntry {
  std::string key;    // of the help file, upper case
  std::string title;  // as listed
  bool chapter = false;
};

void help_create(std::string_view index_file);
// Opens the window on a topic; -1 before it exists. An unknown topic shows the first one.
int help_entry(std::string_view topic);
// Of all controls of the window; data: the control's tag.
void HelpCmds(Widget, void* tag, void* reason);
void help_sash(int change);
void advance_topic(char tag);

int get_topic_list(std::string_view index_file, std::vector<HelpTopicEntry>& topics);
bool check_index(std::string_view field, std::string& key);

// The topic of the screen that is being worked on.
void set_help(std::string_view topic);
const std::string& current_help();

}  // namespace qt7
