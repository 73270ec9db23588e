// What the colour file says, without a display: a plot colour's pixel is made from its name.
#include "qt7/gui/toolkit/motif/colour_file.h"

#include <gtest/gtest.h>

#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/popups/dialog_parts.h"

namespace qt7 {
namespace {

long pixel(std::string_view name) { return name == "RED" ? 1 : name == "BLUE" ? 2 : 99; }

TEST(ColorFile, ASecondFileReplacesTheFirst) {
  ColorFile file(pixel);
  file.read("first", "f alarm RED BLUE\nc Toolbar alarm\nc Gone alarm\n");
  file.read("second", "f alarm BLUE RED\nc Toolbar alarm\n");
  EXPECT_EQ(file.of_class("Toolbar")->foreground, 2);
  EXPECT_FALSE(file.of_class("Gone"));
}

TEST(ColorFile, ClassesTakeThePairThatTheyName) {
  ColorFile file(pixel);
  file.read("colors.QT7",
            "! comment\n"
            "f alarm RED BLUE 3\r\n"
            "c Toolbar alarm\n"
            "c Swapped -alarm\n"
            "c Picture ? OTHER.ICN -alarm\n"
            "o FORESTGREEN BLUE\n"
            "o RED BLUE WHITE\n"  // one word too many
            "C RED BLUE ? RED 1 ? 2\n"
            "exit\n"
            "c Late alarm\n");
  ASSERT_TRUE(file.of_class("Toolbar"));
  EXPECT_EQ(file.of_class("Toolbar")->foreground, 1);
  EXPECT_EQ(file.of_class("Toolbar")->background, 2);
  EXPECT_EQ(file.of_class("Swapped")->foreground, 2);
  const ClassColors* picture = file.of_class("Picture");
  EXPECT_EQ(picture->foreground, kNotSet);
  EXPECT_EQ(picture->icon, "OTHER.ICN");
  EXPECT_EQ(picture->shadow_thickness, 3);
  EXPECT_EQ(picture->top_shadow, 2);
  EXPECT_FALSE(file.of_class("Late"));
  EXPECT_EQ(file.standard[5].plot_color, "BLUE");
  EXPECT_EQ(file.standard[6].plot_color, "RED");
  const LetterColors& letter = file.letters['C' - 'A'];
  EXPECT_EQ(letter.foreground, 1);
  EXPECT_EQ(letter.top_shadow, kNotSet);
  EXPECT_EQ(letter.bottom_shadow, 1);
  EXPECT_EQ(letter.shadow_thickness, (std::array<int, 3>{1, -1, 2}));
}

TEST(DialogParts, BarAndLabelsAreSizedByTheirContent) {
  CommandPart bar;
  bar.items = {{"ESC", 1}, {"OK", -1}};
  CalcCmd(bar);
  EXPECT_EQ(bar.width, 120);
  bar.width = 300;
  EXPECT_EQ(command_x(bar, bar.items[0]), 0);
  EXPECT_EQ(command_x(bar, bar.items[1]), 250);  // at the right end

  LabelPart label;
  label.char_width = 10, label.char_height = 20;
  label.text = "AB\nCDE";
  CalcLabelLtoR(label);
  EXPECT_EQ(label.width, 3 * 10 + 10);
  EXPECT_EQ(label.height, 2 * 20 + 4);
}

TEST(Lists, TopPositionIsNeverBelowOne) {
  EXPECT_EQ(ListCenterPos(1, 10, 5), 1);
  EXPECT_EQ(ListCenterPos(17, 10, 5), 15);
  EXPECT_EQ(ListCenterPos(12, 10, 5), 9);
}

TEST(Labels, VerticalTextKeepsTwoByteCharactersTogether) {
  EXPECT_EQ(vertical_text("AB", false), "A\nB\n");
  EXPECT_EQ(vertical_text("A\xb0\xa1", true), "A\n\n\xb0\xa1\n\n");
  EXPECT_EQ(vertical_text(std::string(80, 'x'), false).size(), 103u);
}

}  // namespace
}  // namespace qt7
