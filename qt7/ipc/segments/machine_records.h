// Records that describe hits, probe tips and alignments, alike in files and in shared segments.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/fixed_text.h"

namespace qt7 {

// One touch of the probe, in machine coordinates.
struct SetPoint {
  double xyz[3] = {};
  double ijk[3] = {};  // probing direction
  double table_angle = 0;
  int32_t tip_address = 0;  // the tip's rbyteoffset when the hit was taken; -1 not compensated
  int16_t diameter_selector = 0;
  int16_t unused = 0;
};
static_assert(sizeof(SetPoint) == 64 && offsetof(SetPoint, tip_address) == 56);

inline constexpr int kMaxHits = 360;  // of one feature, and of the hit buffer

// machine point = matrix x part point + origin; column j of matrix is part axis j.
struct AlignRec {
  int32_t state = 0;      // 0: points stay as they are
  int32_t by_scales = 0;  // stored: 1, the origin is where the scales have it, whatever the warmth
  double origin[3] = {};
  double matrix[3][3] = {};
};
static_assert(sizeof(AlignRec) == 104 && offsetof(AlignRec, matrix) == 32);

// A qualified probe tip. Lengths in mm, angles in radians.
struct TipRecord {
  FixedText<28> rname;
  int32_t rbyteoffset;  // in the tip file; of the tip in use: -1 no compensation, 1 not from a file
  int32_t rdated;
  int32_t unused1;
  double xyz[3];       // from the probe's reference point to the ball centre
  double shaftvec[3];  // -999999 when not set
  double wrist[2];     // -1 when not set
  int16_t wristtype;
  int16_t probetype;
  int32_t unused2;
  double prbdia;
  uint8_t vectcomp;
  uint8_t unused3[7];
  double spmat[3][3];
  double vcpole;
  double vctable[3][8];
  double ram[3];
  double qualdir[3];
  double formerr, stddev, mindev, maxdev, meandev;
  int32_t npts, minidx, maxidx;
  int32_t unused4;
  double shaftdiam, shaftoverhang;
  int32_t taper;
  int32_t unused5;
  double angle;  // full cone angle of a tapered tip
  double apex[3];
  double qualrefdia;
  uint8_t reserved[16];
};
static_assert(sizeof(TipRecord) == 584 && offsetof(TipRecord, prbdia) == 112 &&
              offsetof(TipRecord, vctable) == 208 && offsetof(TipRecord, ram) == 400 &&
              offsetof(TipRecord, npts) == 488 && offsetof(TipRecord, shaftdiam) == 504 &&
              offsetof(TipRecord, angle) == 528 && offsetof(TipRecord, qualrefdia) == 560);

// The tip in use with the reference sphere it was qualified on.
struct TipBlock {
  FixedText<25> file_name;
  uint8_t unused1[3];
  int32_t comp;  // 1: the tip's offset is applied to positions
  double refsphdia;
  double refsph[3];
  uint8_t firstqual;  // 1 once the reference sphere has been located
  uint8_t unused2[3];
  FileHead header;
  TipRecord data;
};
static_assert(sizeof(TipBlock) == 664 && offsetof(TipBlock, comp) == 28 &&
              offsetof(TipBlock, header) == 68 && offsetof(TipBlock, data) == 80);

}  // namespace qt7
