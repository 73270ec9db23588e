// What the CAD model knows beside its records, and its three systems of coordinates:
//   stored      as in the records, in mm
//   displayed   in which commands give values: through CadAlign, in the program's unit
//   view        displayed, then turned by CadView; x and y are drawn, z is depth
#pragma once
#include <array>
#include <optional>
#include <string>
#include <utility>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/features/cad_records.h"

namespace qt7::cad {

inline constexpr AlignRec kNoAlignment = {0, 0, {}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

// How a command wants a feature to look. What is missing comes from the defaults.
struct Appearance {
  enum Display { kHidden, kShown, kByLayer };
  std::optional<int> display;
  std::string layer, table;  // without their letters
  std::optional<int> colour;
};

struct PickColours {
  int highlight = 31, selected = 4;
};

struct Defaults {
  Appearance appearance = {Appearance::kByLayer, "", "", {}};
  PickColours pick;
  int measuring = 3, measured = 5;  // colours of a nominal
};

struct View {
  AlignRec CadView = kNoAlignment;
  // Stored: this point of the model stays in the window's middle while the view turns.
  std::optional<Vec3> CadLastOrig;
};

// How the model lies in the window since it was last fitted into it.
struct Fit {
  double CadMinScale = 1;
  double front = 0;  // greatest z
  Vec3 middle;       // of the window, before any pan
  Vec3 CadPan;       // since then
  double CadZoom = 1;
  bool inch = false;
};

struct Labels {
  std::string CadNameTEXT;
  int colour = 1;
  PickColours pick;
  double CadNameRandom = 0;  // mm
  int CadNameRandomSign = 1;
  unsigned short generator[3] = {0x330e, 1958, 0};
};

struct State {
  bool CadIsActive = false;  // a record was defined
  int CadNomAct = kCadBoth;  // which features commands address
  Defaults CadNomActCo[2];   // of nominals, of measured copies
  struct {
    bool measured = false, constructed = false, trim = false, labels = false;
  } CadDefaultCreate;
  std::string CadTransComment;       // waits for the next new record
  bool CadUnits = false;             // inches
  std::optional<bool> CadPolyUnits;  // the same of point files, where CADMAN/UNITS has said it
  AlignRec CadAlign = kNoAlignment;

  View view;
  std::optional<Fit> fit;  // none: the next redraw fits the model
  bool window_shows_model = false;
  int CadBackgroundColor = 7;
  bool CadHiLiName = false;
  std::optional<std::array<CadFeatureRec, 6>> AlignSymbol;
  Labels labels;

  int CadFPDelay = 100;              // ms; 0: no marker
  std::optional<Vec3> CadLastFPxyz;  // as the link gave it
  std::optional<Vec3> CadLastFP;     // displayed
};
State& state();
void InitCadData();

// These outlast the plot window.
struct Activity {
  bool InQT7FeatToCad = false;
  bool EndingAngleFlag = false;           // the feature is measured all around
  bool DisplayOfFeatureOverride = false;  // a model text is being read: nothing is drawn
  bool has_plot = false;                  // this run has drawn the model into its plot file
};
Activity& activity();

char WhichCadPrefix();
Defaults& defaults_of(char prefix);

enum Quantity : bool { kAsDirection = false, kAsPoint = true };

Vec3 into(const AlignRec& alignment, const Vec3& outer, Quantity quantity);
Vec3 out_of(const AlignRec& alignment, const Vec3& inner, Quantity quantity);

// Between stored and displayed, both in mm.
Vec3 MapToDisplayed(const Vec3& stored, Quantity quantity);
Vec3 MapFromDisplayed(const Vec3& displayed, Quantity quantity);
// Axes such as XY-Z make a left-handed system. What runs around counter-clockwise in one of the two
// runs clockwise in the other then.
bool displayed_is_mirrored();
// The same in the program's unit.
double CadStored2Display1(double length_mm);
double CadDisplayed2Store1(double length);
Vec3 CadStored2Display3(const Vec3& stored, Quantity quantity);
Vec3 CadDisplayed2Store3(const Vec3& displayed, Quantity quantity);

Vec3 MapToView(const Vec3& displayed, Quantity quantity);
Vec3 MapFromView(const Vec3& in_view, Quantity quantity);
Vec3 stored_to_view(const Vec3& stored, Quantity quantity = kAsPoint);

// Part coordinates are taken as displayed ones.
Vec3 machine_to_stored(const Vec3& machine, Quantity quantity);
Vec3 stored_to_machine(const Vec3& stored, Quantity quantity);

// Gives a variable another value until the scope ends.
template <typename Value>
class Changed {
 public:
  Changed(Value& variable, std::type_identity_t<Value> value)
      : variable_(variable), before_(std::exchange(variable, value)) {}
  ~Changed() { variable_ = before_; }
  Changed(const Changed&) = delete;

 private:
  Value& variable_;
  Value before_;
};

}  // namespace qt7::cad
