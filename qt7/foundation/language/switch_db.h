// Switch words: every word that an argument offers, plot colours from 5000, paper sizes from 6000.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

int InitSwitchDb();
void FreeSwitchDb();
std::string GetSwitch(int n);
std::string GetSwitchENG(int n);
std::string GetSwitchANY(int n);
int GetSwitchIndex(int n);
int switch_count();
int plot_color_count();
// english tells that the name was found in the English list only.
int PlotColorSwitchOffset(std::string_view color, bool* english = nullptr);
int DBGetColor(int n, std::string& name);

// One line of a language's plot colour file.
struct PlotColor {
  std::string name;
  std::string x_color;
  std::string alternate;  // "*": none
};
// The user's file, else the shipped one; empty without either.
std::vector<PlotColor> read_plot_colors(char language_letter);

}  // namespace qt7
