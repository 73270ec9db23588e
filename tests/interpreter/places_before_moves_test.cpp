// Which place each command needs for the moves by a distance that follow it, when the operator
// stops the program and has it go on elsewhere.
#include "qt7/interpreter/run/places_before_moves.h"

#include <gtest/gtest.h>

namespace qt7 {
namespace {

constexpr CommandPlace kFirst{0, 10}, kSecond{0, 20}, kMove{0, 30}, kBehind{0, 40};

class Places : public testing::Test {
 protected:
  void pass(std::initializer_list<CommandPlace> commands, std::optional<double> awaited = {}) {
    for (const CommandPlace& command : commands) places.command_begins(command, awaited);
  }
  PlacesBeforeMoves<double> places;
};

TEST_F(Places, AStopBeforeTheMoveChangesNothing) {
  pass({kFirst, kSecond, kMove});
  places.machine_moves(20);
  places.machine_moves({});
  pass({kFirst}, 20);  // the machine comes from 300 and is stopped here
  places.stopped_at(kFirst);
  EXPECT_EQ(places.before(kFirst), 20);
  pass({kSecond, kMove}, 20);
  places.machine_moves(300);
  for (const CommandPlace& command : {kFirst, kSecond, kMove})
    EXPECT_EQ(places.before(command), 20);
}

TEST_F(Places, CommandsBeforeAJumpKeepTheirOwnPlace) {
  pass({kBehind});  // at 200, where the operator jumps back
  pass({kMove}, 20);
  places.machine_moves(200);
  EXPECT_EQ(places.before(kBehind), 200);
  EXPECT_EQ(places.before(kMove), 20);
}

TEST_F(Places, WhatTheMachineHadNotReachedIsAsBefore) {
  pass({kBehind});
  places.machine_moves(200);
  pass({kMove});
  places.machine_moves(20);
  pass({kBehind, kFirst});  // while the machine still moves
  places.stopped_at(kMove);
  EXPECT_EQ(places.before(kBehind), 200);
  EXPECT_EQ(places.before(kFirst), std::nullopt);
}

}  // namespace
}  // namespace qt7
