// What the sheet-metal commands have in hand: their settings, and the surface and nominal values of
// the one in progress. Machine coordinates, millimetres.
#pragma once
#include <cstdint>
#include <span>

#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

enum DirectionPosition : int32_t { kNoDirVect = 0, kDirVectHeld = 1, kDirVectFromDatum = 2 };

struct SheetState {
  // SHEET_METAL/SETUP. Its last setting is DevSign, which the reports read too.
  int32_t DefSamplePts = 3;
  double DefOverhang = 0;  // from the ball's centre to where the shaft touches; 0: the ball does
  double DefSampleRadius = 2.54;  // around a surface point
  double DefSampleInc = 2.54;     // outside a hole, stud or slot
  double Thickness = 0;
  int32_t LearnSample = 0;  // surface and edge points are sampled when they are learned

  // The command in progress
  int32_t CmdCode = 0;
  int32_t SampleDoneCode = op::kGeomPlane;  // what is fitted to the samples
  int32_t SamplePts = 0;
  double SampleRadius = 0, SampleInc = 0, Overhang = 0;
  FeatureRec RefFeat;      // the sheet's surface; id 0 while it isn't known
  FeatureRec EdgeRef;      // that an edge point is projected onto
  FeatureRec SavedRef;     // sampled while learning: it becomes the next command's RefFeat
  bool CoHaveIJK = false;  // the command has nominal values
  Vec3 CoXYZ, CoIJK;       // CoIJK points out of the sheet; for an edge, into it
  Vec3 CoOrient;           // along a slot
  int32_t HaveDirVect = kNoDirVect;
  Vec3 DirVect;  // a place on the side from which a hole or slot is probed

  // How older programs name the nominal feature of a measured one
  int32_t DvNameMode = 0;  // the letters stand 0 before, 1 behind its name
  FixedText<4> DvNameText;
};
extern SheetState sm;

void sm_init();
void propose_sheet_settings();  // to the argument screen

bool IsSheetMetalFeature(int32_t code);
// The datum point that the operator is about to give tells the side of the sheet too.
bool CheckForSheetMetalDirVect(int32_t code);

enum SheetContext : int { kSheetLearned = 3, kSheetExecuted = 4 };
// Finds the command's surface, or plans its samples. May ask the operator for the side.
[[nodiscard]] int GetSheetData(Co& co, int context);
// The part of it that needs no arguments: no surface and no samples yet.
void begin_sheet_command(int32_t code);

inline bool surface_known() { return sm.RefFeat.id != 0; }
void set_surface(const Vec3& point, const Vec3& normal);
// RefFeat from sample hits: a plane, or a line along an edge.
[[nodiscard]] int fit_sample(std::span<SetPoint> hits);
// The direction that the command's feature reports. ijk: as it was fitted.
void GetSheetIJK(double ijk[3]);
// Onto the plane through a feature's position, across its direction.
Vec3 onto_plane_of(const FeatureRec& feature, const Vec3& point);

// The current tip's shaft, from the ball to the head. False: the tip has none.
bool shaft_direction(Vec3& shijk);
double shaft_tilt(const Vec3& shijk);  // from the normal of RefFeat, up to a right angle
// The shaft touches, and has a diameter of its own.
bool shaft_touches();
double contact_radius();  // of that shaft, else of the ball
void SetBallShaft();      // marks the next touch as one of that shaft
// Hits by hand and at a desk don't know that it was the shaft.
void mark_shaft_hits(std::span<SetPoint> hits);
// From the sheet to where the ball is while the shaft touches.
Vec3 below_sheet();
// An error for the operator when the tip has no shaft direction.
[[nodiscard]] int require_shaft();

}  // namespace qt7
