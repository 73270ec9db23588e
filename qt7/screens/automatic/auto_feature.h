// Learning an automatic feature: the operator shows where it is, if he hasn't typed that, and says
// whether the machine shall measure it now.
#pragma once

namespace qt7 {

int auto_entry();  // for the record of AR. 1, or an error of its arguments

}  // namespace qt7
