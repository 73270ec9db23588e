// Table entries and features of the CAD model. Both are records of the feature database, whose
// names have a small letter in front.
#pragma once
#include <bit>

#include "qt7/foundation/option_codes.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

enum CadPrefix : char {
  kNominalPrefix = 'p',
  kMeasuredPrefix = 'm',
  kCommentPrefix = 'c',
  kLabelPrefix = 'a',
  kAnyPrefix = '?'  // in searches: nominal or measured
};

struct CadTableKind {
  int32_t id, code;
  char prefix;
};
inline constexpr CadTableKind PLOT_TABLE[] = {{kCadLineTable, op::kCadtableLine, 'n'},
                                              {kCadTextTable, op::kCadtableText, 't'},
                                              {kCadDimensionTable, op::kCadtableDimension, 'd'},
                                              {kCadFrameTable, op::kCadtableFrame, 'f'},
                                              {kCadLayerTable, op::kCadtableLayer, 'l'},
                                              {kCadBlockTable, op::kCadtableBlock, 'b'},
                                              {kCadViewTable, op::kCadtableView, 'v'}};

// Of a feature, and without the last of a layer.
enum CadDisplay : uint16_t { kCadHidden, kCadNominals, kCadMeasured, kCadBoth, kCadByLayer };

#pragma pack(push, 4)  // they begin at byte 148
struct CadLineTable {
  enum Symbol : int32_t { kDot, kCross, kPlus, kRing };
  int32_t type, width, symbol;
  int32_t scales;  // symbols follow the zoom
  int32_t unused;
  double size;  // mm: of symbols, and of lines that have no second point
  int32_t shows_direction;
};
struct CadLayerTable {  // dimension and frame tables have the two names only
  FixedText<25> line_table, text_table;
  uint8_t unused[2];
  int32_t colour, display;
};
struct CadBlockTable {
  FixedText<25> layer;
  uint8_t unused[3];
  double base[3];
};
#pragma pack(pop)

struct CadTableRec {
  CadTableRec() : bytes() {}

  FixedText<25> name;
  uint8_t unused1[3] = {};
  int32_t id = 0, time = 0, CommAddr = 0, FeatOffset = -1, comm_opt_num = 0;
  FixedText<100> comment;
  union {
    uint8_t bytes[252];
    CadLineTable line;
    FixedText<80> font;
    CadLayerTable layer;
    CadBlockTable block;
  };
};
static_assert(sizeof(CadTableRec) == 400 && offsetof(CadTableRec, comment) == 48 &&
              offsetof(CadTableRec, line.size) == 168 &&
              offsetof(CadTableRec, layer.colour) == 200 &&
              offsetof(CadTableRec, block.base) == 176);

// Five blocks, each a point, a direction or the name of another feature. Block 0 is the first point
// or centre, block 1 the direction, block 2 the second point.
struct CadShape {
  enum Switch : int16_t { kEmpty, kPoint, kDirection, kReference };
  static constexpr int kBlocks = 5;
  union Block {
    Block() : name() {}
    double xyz[3];
    FixedText<32> name;
  };

  int16_t sw[kBlocks] = {};
  uint8_t unused1[6] = {};
  Block block[kBlocks];
  double D1 = 0;          // diameter, size of a symbol, or the degrees of a cone given by its angle
  double D2 = 0;          // second diameter or length
  double SA = 0, EA = 0;  // degrees in the ring's own frame; equal: all around
  int16_t slot_method = 0;
  int16_t fill = 0;  // -1: not said
  int32_t unused2 = 0;
};
struct CadText {  // also of a name label
  double position[3];
  uint8_t unused[24];
  FixedText<100> text;
  int32_t placed_by_default;
  double nudge;
};
struct CadPolyline {
  enum Unit : int8_t { kNotSaid, kMetric, kInch };  // older records don't say it

  FixedText<25> file;
  FixedText<80> path;
  Unit unit;  // of the coordinates in the file
  uint8_t unused[6];
  AlignRec frame;  // the model's alignment in which they count; older records have none
};

struct CadFeatureRec {
  CadFeatureRec() : shape() {}

  FixedText<25> name;
  uint8_t unused1[3] = {};
  int32_t id = 0, time = 0, CommAddr = 0, FeatOffset = -1;
  int32_t comm_opt_num = 0;  // the command that defines such a geometry
  FixedText<25> measured;    // the feature that it was taken from
  FixedText<25> table;       // line, text, dimension or frame table; empty: the layer's
  FixedText<25> layer, block, view;
  uint8_t unused2 = 0;
  int16_t colour = 0;  // 0: the layer's
  uint16_t display = kCadHidden;
  int16_t unused3[3] = {};
  union {
    CadShape shape;
    CadText text;
    CadPolyline polyline;
    FixedText<100> comment;
  };
};
static_assert(sizeof(CadFeatureRec) == 400 && offsetof(CadFeatureRec, table) == 73 &&
              offsetof(CadFeatureRec, colour) == 174 &&
              offsetof(CadFeatureRec, shape.block) == 200 &&
              offsetof(CadFeatureRec, shape.D1) == 360 &&
              offsetof(CadFeatureRec, shape.fill) == 394 &&
              offsetof(CadFeatureRec, text.text) == 232 &&
              offsetof(CadFeatureRec, text.nudge) == 336 &&
              offsetof(CadFeatureRec, polyline.path) == 209 &&
              offsetof(CadFeatureRec, polyline.unit) == 289 &&
              offsetof(CadFeatureRec, polyline.frame) == 296);

inline CadTableRec as_cad_table(const FeatureRec& record) {
  return std::bit_cast<CadTableRec>(record);
}
inline CadFeatureRec as_cad_feature(const FeatureRec& record) {
  return std::bit_cast<CadFeatureRec>(record);
}

// Numbers of the first switch word of each choice.
enum CadWords {
  kNoYesWords = 250,
  kSymbolWords = 308,
  kLineTypeWords = 315,
  kDisplayWords = 737,
  kColourWords = 5000
};

}  // namespace qt7
