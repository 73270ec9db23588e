// Slips in a program's text that the language allows, though they change a result: a decimal comma
// in a call, a lost comma between two numbers, a loop without its end, an axis or a device that
// doesn't exist.
#pragma once
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "qt7/store/program/libraries.h"
#include "qt7/store/records.h"

namespace qt7 {

struct Slip {
  Co co;
  std::string line;
  int line_number = 0;     // in the program's text
  std::string subroutine;  // in which it stands; empty: in the program itself
  int code = 0;
  std::string subject;  // what is wrong in an argument
  std::string explanation;
};

class SlipSearch {
 public:
  // Each command in its order. line: as it was written.
  void look_at(const Co& co, const std::string& line, int line_number);
  // Behind the last one. Looks through the subroutines that the program calls, too.
  std::vector<Slip> finish();

 private:
  struct Subroutine {
    bool is_known = false, takes_any_number = false;
    int arguments = 0;
  };
  // A command that leads on elsewhere, or to which others lead.
  struct Step {
    int32_t option = 0;
    std::string label, line;
    int line_number = 0;
    std::vector<std::size_t> targets;
  };

  void add(Slip slip, int code, std::string explanation);
  void add_argument(Slip slip, int slot, int code, std::string subject);
  void look_at_axes(const Slip& here);
  void look_at_devices(const Slip& here);
  void close_loops();
  void find_targets();
  bool may_end(const Slip& loop) const;
  void judge_calls();
  void judge_devices();
  const Subroutine& look_through(const std::string& name);

  std::vector<Slip> found_;
  std::vector<Slip> open_loops_;
  std::vector<Step> steps_;  // of the program or subroutine that is looked at
  std::vector<Slip> calls_;
  std::vector<Co> opened_libraries_;
  std::vector<Library> libraries_;
  std::vector<std::pair<Slip, int>> devices_set_;  // with the slot that names the device
  std::set<std::string> opened_;
  bool opens_others_ = false;
  std::map<std::string, Subroutine> subroutines_;
  std::string within_;  // the subroutine that is looked through
};

// How many loops of a program's text have no end.
int count_open_loops(const std::string& text);

}  // namespace qt7
