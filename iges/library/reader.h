// An IGES file that is open for reading. Entities are read on demand, in any order.
#pragma once
#include <string_view>

#include "iges/library/global_section.h"

namespace qt7::iges {

struct SectionSizes {  // in records
  int32_t term_s = 0, term_g = 0, term_d = 0, term_p = 0;
};

class IgesReader {
 public:
  // Gives last_de, or a Status; kCannotOpen also for a file without entities. A name without a
  // point is tried again with ".igs".
  [[nodiscard]] int openiges(const std::string& name);

  // Both answer 0 or kDamaged. Types without a layout come with their directory entry only.
  [[nodiscard]] int get_de(int32_t de, IgesEntity& entity);
  [[nodiscard]] int getent(int32_t de, IgesEntity& entity);

  const std::string& iges_ifn() const { return name_; }
  const IgesGlobal& global() const { return global_; }
  const SectionSizes& sizes() const { return sizes_; }
  int32_t last_de() const { return sizes_.term_d - 1; }  // entries are 1, 3, 5, ...
  bool holds_entry(int64_t de) const { return de >= 1 && (de | 1) <= last_de(); }
  int32_t type_of(int32_t de) const;  // kNull when there is no such entry

  // Why the last call gave kDamaged; names the entry or the line.
  const std::string& problem() const { return problem_; }
  // For callers that find fault with what they read. Gives kDamaged.
  int refuse(int32_t de, const std::string& fault);

 private:
  std::string_view readiges(int64_t index) const;  // the 80 columns of a record, counted from 0
  int64_t de_off() const { return int64_t{sizes_.term_s} + sizes_.term_g - 1; }
  int read_terminate_section();
  int getglobal();
  void find_parameter_lists();
  std::string_view parameter_text(int32_t pd) const;
  int get_attributes(IgesEntity& instance);
  int get_parameters(IgesEntity& entity);
  int refuse_line(int64_t index, const std::string& fault);

  std::string name_, bytes_, problem_;
  std::size_t rlen_ = 0;  // of a record with its line end
  SectionSizes sizes_;
  IgesGlobal global_;
  std::string parameters_;             // the data columns of all parameter records, joined
  std::vector<std::size_t> list_end_;  // by number of the parameter record: the one behind its list
};

}  // namespace qt7::iges
