// The model as a text of part-program statements, in the part's CAD directory. The translators of
// drawings write the same statements.
#pragma once
#include "qt7/store/records.h"

namespace qt7::cad {

int N_1900(Co& co, int done);  // CAD/READ
int N_1913(Co& co, int done);  // CADMAN/WRITE

}  // namespace qt7::cad
