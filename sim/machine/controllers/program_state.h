// What a simulated machine must know and its line doesn't tell. It is read from the segments of the
// tree's measuring program, which neither knows of that nor is changed by it.
#pragma once
#include <string_view>

namespace qt7::sim {

double program_ball();  // diameter of the tip in use; 0 while no program runs

// Whether this probing line, sent a moment ago, takes the ball's centre to the surface itself. It
// then names a point one radius below the surface.
bool line_aims_at_surface(std::string_view line);

}  // namespace qt7::sim
