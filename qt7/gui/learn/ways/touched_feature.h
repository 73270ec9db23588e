// A feature as its touches show it, in machine coordinates: which way its faces lie, and where it
// can be left.
#pragma once
#include <optional>
#include <span>
#include <vector>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/records.h"

namespace qt7 {

struct MbNode;

using Places = std::vector<Vec3>;

struct Touch {
  MbNode* node = nullptr;
  Vec3 ball = {}, direction = {};
  Vec3 into_face = {};         // no hand pushes quite that way
  Vec3 to_axis = {};           // from the ball, at a boss, shaft or ball: the face ends all round
  Vec3 axis = {};              // there; a ball has none
  bool follows = false;        // the touch before it, directly
  bool passed_beside = false;  // by the hand: nobody knows how high the face is

  Vec3 begin() const { return ball - vtalk.prehit * direction; }
  Vec3 end() const { return ball - vtalk.retract * direction; }
  double depth(const Vec3& place) const { return dot(place - ball, into_face); }
  bool is_crossed(const Vec3& from, const Vec3& to) const;  // by the straight way
};

class TouchedFeature {
 public:
  FeatureRec feature;
  std::vector<Touch> touches;
  std::vector<Touch> walls = {};  // the touches; of a hole that was left along its axis also those
                                  // opposite, since it is closed all round, and its bottom

  Vec3 from_axis(const Vec3& place) const;
  double radius_at(const Touch& touch) const;
  bool stands_up() const;  // a boss, shaft or ball
  void find_faces();
  double room() const;  // for the ball, between opposite walls; none: endless

  // way: the hand's places from there on, perhaps close to a wall. Afterwards it begins away from
  // the touches: where the hand has left a hole along its axis (true), straight in front of from.
  bool leave(const Vec3& from, Places& way);

 private:
  bool leave_along_axis(const Vec3& from, Places& way);
  bool is_passed_beside(const Vec3& from, const Places& way) const;
  double room_behind(const Touch& touch) const;
  bool has_size() const;
  bool is_round() const;
  bool is_touched_from_inside() const;
};

TouchedFeature last_feature(const PlaceInRun& place);

// Whether the straight way leads through a face that was touched from the side where it begins.
// Well above all touches the faces have ended; who goes round them keeps about their height.
bool leaves_through(std::span<const Touch> touches, const Vec3& from, const Vec3& to);

}  // namespace qt7
