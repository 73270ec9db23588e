// The commands that qualify probe tips on the reference sphere.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// As measuring commands: done 0 takes the hits, 1 works out the tip.
int N_38190(Co& co, int done);  // a further tip, or on a sphere that another tip has measured
int N_38191(Co& co, int done);  // the only tip: just the sphere
int N_38192(Co& co, int done);  // where the reference sphere is, with a hollow probe
int N_38193(Co& co, int done);  // a conical tip

// While hits are taken for a qualification they aren't compensated. One that is abandoned leaves
// the tip as it was.
bool qualification_is_open();  // a command waits for its DONE/
void abandon_qualification();

}  // namespace qt7
