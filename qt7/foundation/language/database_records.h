// Layout of the command databases' records, which several programs read.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct CommandRec {
  FixedText<26> name;
  int16_t text_id;
  uint8_t list_flags;
  uint8_t unused;
  int16_t first_option;
  int16_t option_count;
  int16_t hint_text;
  uint8_t unused2[2];
  int16_t label_text;
  int16_t number;
};
static_assert(sizeof(CommandRec) == 42 && offsetof(CommandRec, list_flags) == 28 &&
              offsetof(CommandRec, hint_text) == 34 && offsetof(CommandRec, label_text) == 38);

enum OptionKind : uint8_t {
  kAcquisition = 1,
  kMeasuredFeature = 2,
  kScanFeature = 4,
  kPreview = 8
};
enum OptionClass : uint8_t {
  kPlainClass = 0,
  kEndOfProgram = 6,
  kQualification = 7,
  kAutomaticMove = 8,
  kEndOfCalledProgram = 11,
  kOpensBlock = 12,
  kCallsProgram = 13,
  kCallsProgram2 = 14
};

#pragma pack(push, 1)
struct OptionRec {
  FixedText<26> name;  // begins with '*': the command's empty option
  int16_t text_id;
  int32_t code;
  uint8_t kind;
  uint8_t option_class;
  uint8_t flags;      // 0x80 automatic element
  uint8_t lists;      // 1 palette, 2 keyboard list, 4 may be keyed in, 8 all 20 argument slots
  uint8_t placement;  // program kinds in which the command may or must run
  uint8_t
      controller;  // 1 update the probe, 2 wait first, 4 never written, 8 report, 16 fill at build
  uint8_t manual_group;
  uint8_t measured_kind;
  char kind_letter;  // D, F, L: the label names a feature
  uint8_t older_language;
  int16_t argument_count;  // all slots, optional ones too
  int16_t arguments[20];   // argument record numbers, from 1
  int16_t label_argument;
  int16_t hint_text;
  int16_t label_text;
  int16_t third_text;
  int16_t default_name;
  int16_t unused;
};
#pragma pack(pop)
static_assert(sizeof(OptionRec) == 96 && offsetof(OptionRec, code) == 28 &&
              offsetof(OptionRec, argument_count) == 42 && offsetof(OptionRec, arguments) == 44 &&
              offsetof(OptionRec, default_name) == 92);

struct ComOptName {
  int16_t text_id;
  char kind;  // 'c' command, 'o' option
  FixedText<25> name;
};
static_assert(sizeof(ComOptName) == 28);

// Texts in slots: text n begins at (n - 1) times this.
inline constexpr int kArgumentTextSize = 40;  // "_args.data"
inline constexpr int kSwitchTextSize = 25;    // "_switch.data"

struct ArgRec {
  int32_t text_handle;  // 0 in the file
  int16_t text_number;
  char type;            // how the value is checked: I R S F N A Q T X Y Z
  char empty_class;     // u required, H has a default, L left to the operator, A computed
  char range_kind;      // C length, S others, s user format
  char extension_rule;  // L: the handler resolves '@' itself
  char field_letter;    // input field: F I K L P Q S T W a i
  char learn_letter;    // D, E, Y
  char capability;      // X P T W C
  char unused;
  int16_t last;   // last switch word, or range entry of the upper limit
  int16_t first;  // first switch word, or range entry of the lower limit
  int16_t default_setting;
  int16_t default_value;  // list kind 0-88; for type F the feature kinds' range entry
  int16_t unused2;
};
static_assert(sizeof(ArgRec) == 24 && offsetof(ArgRec, type) == 6 && offsetof(ArgRec, last) == 14 &&
              offsetof(ArgRec, default_setting) == 18);

struct ServoErrRec {
  int16_t display_manual, display_automatic;
  int16_t process_manual, process_automatic;
  int16_t tf_number, bit_number;
  int16_t axis;         // 1 X, 2 Y, 3 Z, 4 W; -v adds v to the text
  int16_t text_number;  // in "_servo.data", from 1: its first line belongs to no error
};
static_assert(sizeof(ServoErrRec) == 16);

}  // namespace qt7
