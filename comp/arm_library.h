// What the two builds of the arm library have in common: one machine, and the trace of its calls.
#pragma once
#include <cstdio>

#include "comp/arm_files.h"
#include "comp/arm_model.h"

namespace qt7::comp {

class ArmLibrary {
 public:
  // mode_trace: the format with which a mode is traced.
  ArmLibrary(const RecordLayout& layout, const char* mode_trace)
      : layout_(layout), mode_trace_(mode_trace) {}
  ~ArmLibrary() { close_trace(); }
  ArmLibrary(const ArmLibrary&) = delete;

  // The results are those of armdefl.h.
  int load(const char* file, int arm);
  int set_mode(int mode);
  void correct(int type, const double extension[3], double point[3]);

  void open_trace(const char* open_mode);  // when it is switched on, and can be opened
  void close_trace();
  void trace(const char* format, ...) __attribute__((format(printf, 2, 3)));

 private:
  int change_mode(int mode);
  bool load_bending_tables();
  bool load_long_axis();

  const RecordLayout layout_;
  const char* const mode_trace_;
  ArmMachine machine_;
  BendingShapes shapes_ = kUsualShapes;
  FILE* trace_ = nullptr;
};

}  // namespace qt7::comp
