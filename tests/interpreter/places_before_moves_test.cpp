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
    for (const CommandPlace& command : commands) places.command_begins(++number, command, awaited);
  }
  int32_t number = 0;
  PlacesBeforeMoves<double> places;
};

TEST_F(Places, AStopBeforeTheMoveChangesNothing) {
  pass({kFirst, kSecond, kMove});
  places.machine_moves(20);
  places.machine_moves({});
  pass({kFirst}, 20);  // the machine comes from 300 and is stopped here
  places.stopped_at(number, kFirst);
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
  const int32_t at_machine = number;
  pass({kBehind, kFirst});  // while the machine still moves
  places.stopped_at(at_machine, kMove);
  EXPECT_EQ(places.before(kBehind), 200);
  EXPECT_EQ(places.before(kFirst), std::nullopt);
}

TEST_F(Places, ALoopThatHasBegunItsNextTurnsIsAsInTheMachinesTurn) {
  int32_t at_machine = 0;
  for (const double turn : {100, 200, 300, 400}) {
    pass({kFirst, kSecond});
    places.machine_moves(turn);
    if (turn == 200) at_machine = number;
    pass({kMove, kBehind});
    places.machine_moves(turn + 50);
  }
  places.stopped_at(at_machine, kSecond);
  for (const CommandPlace& command : {kFirst, kSecond}) EXPECT_EQ(places.before(command), 200);
  for (const CommandPlace& command : {kMove, kBehind}) EXPECT_EQ(places.before(command), 250);
}

}  // namespace
}  // namespace qt7
