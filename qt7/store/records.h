// The records that a part program and its results are kept in.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/fixed_text.h"
#include "qt7/store/features/feature_ids.h"

namespace qt7 {

inline constexpr int kMaxArguments = 20;

enum ArgKind : int16_t { kPlainArgument = 0, kBlockArgument = 1, kQuotedArgument = 2 };

union ArgValue {
  int64_t position;  // of a quoted text in the text store, sign-extended
  double d;
  int32_t i;
};

struct CoArg {
  int16_t ArgKind = kPlainArgument;
  int16_t ArgError = 0;  // 0 accepted, -41 not given, -47 left empty, else the argument's error
  FixedText<28> arg;     // at most 24 characters, without blanks; empty for quoted and block ones
  ArgValue u = {0};
};
static_assert(sizeof(CoArg) == 40 && offsetof(CoArg, u) == 32);

// One command of a part program: its words, its arguments, and where its texts are.
struct Co {
  int16_t LabelStatus = 0;
  int16_t unused1 = 0;
  int32_t Lineno = 0;
  int64_t CommOffset = 0;  // this record's position in the command section
  FixedText<25> Label;
  FixedText<25> Command;
  FixedText<25> Option;
  uint8_t unused2 = 0;
  int32_t comm_opt_num = 0;
  int32_t ComFunc = 0;  // 0 in memory: the handler is looked up. A stored record has its seal here
  int32_t num_args_req = 0;
  int32_t num_args_act = 0;
  int32_t NumLines = 0;
  int64_t txt = 0;
  CoArg ar[kMaxArguments];
};
static_assert(sizeof(Co) == 920 && offsetof(Co, Label) == 16 && offsetof(Co, comm_opt_num) == 92 &&
              offsetof(Co, num_args_req) == 100 && offsetof(Co, txt) == 112 &&
              offsetof(Co, ar) == 120);

// The line has this argument, and it was accepted.
inline bool given(const Co& co, int slot) {
  return slot < co.num_args_act && slot < kMaxArguments && co.ar[slot].ArgError == 0;
}
// Notes what is wrong with an argument, and hands it on.
inline int set_status(Co& co, int slot, int status) {
  co.ar[slot].ArgError = static_cast<int16_t>(status);
  return status;
}

// A measured, constructed or nominal feature, a variable, or an item of the CAD model.
struct FeatureRec {
  FixedText<25> name;
  uint8_t unused1[3] = {};
  int32_t id = 0;
  int32_t time = 0;
  int32_t CommAddr = 0;    // position of the creating command; -1 unknown
  int32_t FeatOffset = 0;  // in the working feature file; -1 not yet stored
  int32_t comm_opt_num = 0;
  double xyz[3] = {};
  double ijk[3] = {};
  double scn[3] = {};  // sizes; a plane's distance from the origin is in scn[1]
  double sdev = 0, dmin = 0, dmax = 0, dmean = 0;
  FixedText<28> refplane;
  int32_t pts = 0, minpt = 0, maxpt = 0;
  double form = 0;
  int16_t system = 0;
  int16_t probecomp = 0;
  int32_t word204 = 0;  // from here on the CAD model's own fields
  int32_t word208 = 0, word212 = 0;
  double group216[3] = {};
  double group240[3] = {};
  double group264[6] = {};
  double group312[11] = {};
};
static_assert(sizeof(FeatureRec) == 400 && offsetof(FeatureRec, xyz) == 48 &&
              offsetof(FeatureRec, sdev) == 120 && offsetof(FeatureRec, refplane) == 152 &&
              offsetof(FeatureRec, pts) == 180 && offsetof(FeatureRec, form) == 192 &&
              offsetof(FeatureRec, group312) == 312);

// One labelled command.
struct LabelRTL {
  FixedText<32> name;
  int64_t CommandOffset = 0;
};
static_assert(sizeof(LabelRTL) == 40);

// A group of program lines as the program screens show it; its text follows it in the file.
struct BlockInfo {
  int32_t state = 0;
  int32_t kind = 0;  // 0 end record, 1 opened by 50000, 2 until DONE, 3 comments, 100 one command
  int64_t first = 0, last = 0;  // positions of the block's commands
  FixedText<25> icon;
  FixedText<25> title;
  char letter = 'A';
  uint8_t unused1 = 0;
  int32_t text_length = 0;
  int32_t unused2 = 0;
  int32_t text_address = 0;  // 0 in the file; the text itself is kept outside
  int64_t position = 0;      // of this record in the block section
  int32_t write_count = 0;
  int32_t text_room = 30000;  // without a meaning: a text has the room that it needs
  uint8_t unused3[16] = {};
};
static_assert(sizeof(BlockInfo) == 120 && offsetof(BlockInfo, text_length) == 76 &&
              offsetof(BlockInfo, position) == 88);

}  // namespace qt7
