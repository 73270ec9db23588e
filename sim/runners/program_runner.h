// Runs the text of a part program without screens.
#pragma once
#include <string>
#include <vector>

namespace qt7 {

struct ProgramError {
  int code = 0;  // 0: the program ran to its end
  std::string file;
  int line = 0;  // of the file; 0 when the error belongs to no line
  std::string line_text;
  std::string message;
};

// The program becomes the part and program of its file's name in the system's tree. Texts of
// subroutines are compiled first, each under its file's name.
// kAtMachine: on a machine, whose message server runs already.
enum RunPlace { kAtDesk, kAtMachine };
ProgramError run_program(const std::string& text_path,
                         const std::vector<std::string>& subroutine_paths,
                         RunPlace place = kAtDesk);

// The first run does it, unless somebody who wants to replace handlers has.
void register_runner_handlers();

RunPlace run_place();

inline bool own_protocol = false;  // the kind of controller, chosen before the run

}  // namespace qt7
