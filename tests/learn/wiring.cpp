// Commands are learned, without screens.

#include "qt7/foundation/wiring.h"
#include "qt7/gui/learn/learning_role.h"
#include "tests/support/fake_roles.h"

namespace qt7 {

Learning& the_learning() { return only<test::FakeLearning<CommandBufferLearning>>(); }

}  // namespace qt7
