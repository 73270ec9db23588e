// An IGES file that is being put together in memory, from new entities or copies of another file's.
#pragma once
#include <optional>
#include <unordered_map>

#include "iges/library/reader.h"

namespace qt7::iges {

class IgesWriter {
 public:
  IgesWriter() = default;
  // For copies: with the source's global section, delimiters and precision.
  explicit IgesWriter(const IgesGlobal& source);

  void set_sysres(double resolution);    // decides the decimals of coordinates
  void set_sysmag(int digits);           // decimals of other reals
  void set_tidy() { tidy_ = true; }      // only standard patterns and colours
  void set_nodims() { nodims_ = true; }  // annotation is left out

  // These three give the entity's number in the output, 0 for none, or a Status.
  [[nodiscard]] int putent(IgesEntity entity);
  // Once for each key. Pointers of the directory entry and the two lists are earlier keys.
  [[nodiscard]] int AddEnt(int32_t key, IgesEntity entity);
  // Copies an entity, once, after all that it points to. A pointer that closes a ring becomes 0.
  [[nodiscard]] int addent(IgesReader& source, int32_t de);
  void rst_de() { delist_.clear(); }  // forgets the keys and what was copied

  // Writes the file, with the largest coordinate raised to that of the entities. 0 or kCannotWrite;
  // then an old file stays.
  [[nodiscard]] int outfclose(const std::string& path);

  void set_start(std::string line) { start_ = std::move(line); }  // for people; up to 72 letters
  // May be changed until outfclose; the delimiters only before the first entity.
  IgesGlobal& global() { return global_; }
  int32_t entities() const { return de_records_ / 2; }
  const std::string& problem() const { return problem_; }

 private:
  struct Override {
    IgesDeField IgesEntity::*field;
    int32_t value;
  };
  static std::vector<Override> overrides_of_environment();
  bool is_left_out(const IgesEntity& entity) const;
  int put_parameters(const IgesEntity& entity);
  void make_tidy(IgesEntity& entity) const;
  void put_directory_entry(const IgesEntity& entity);
  std::string putglobal() const;
  int refuse(int status, std::string problem);

  std::string start_;
  IgesGlobal global_;
  int sysres_ = 6, sysmag_ = 6;
  bool tidy_ = false, nodims_ = false;
  std::vector<Override> overrides_ = overrides_of_environment();

  std::string directory_, parameters_;  // the two sections so far
  int32_t de_records_ = 0, pd_records_ = 0;
  double maxcoord_ = 0;
  std::unordered_map<int32_t, int32_t> delist_;           // key or source entry -> output entry
  std::unordered_map<int32_t, int32_t> standard_colors_;  // of the colour definitions written
  std::string problem_;
};

// Colour 1, pattern 1 and weight 1; the other fields 0.
IgesEntity dflt_de(int32_t type);

}  // namespace qt7::iges
