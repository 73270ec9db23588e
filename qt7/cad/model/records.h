// The model's records in the feature database: found, visited, begun and stored.
#pragma once
#include <functional>
#include <map>
#include <vector>

#include "qt7/cad/model/kinds.h"
#include "qt7/cad/model/state.h"
#include "qt7/foundation/error_codes.h"

namespace qt7::cad {

inline constexpr std::size_t kLongestName = 23;  // without its letter
inline constexpr int kNotDefinedYet = -kErrNoFeature;

inline std::string_view without_prefix(std::string_view name) {
  return name.substr(name.empty() ? 0 : 1);
}
inline std::string with_prefix(char prefix, std::string_view name) {
  return std::string(1, prefix).append(name);
}
inline char prefix_of(const CadFeatureRec& record) { return *record.name.c_str(); }
char table_prefix(int32_t id);

// By the name with its letter.
[[nodiscard]] int load(std::string_view name, CadFeatureRec& record);
[[nodiscard]] int load(std::string_view name, CadTableRec& record);
[[nodiscard]] int store(CadFeatureRec& record);
[[nodiscard]] int store(CadTableRec& record);

// A name may begin with ' or ` for the nominal or the measured record, and before that with - to
// reverse the directions. need: one of these, or a type word.
enum Need : int32_t { kAnyKind, kWithDirection, kWithPoint };
[[nodiscard]] int FindCadFeature(std::string_view name, int32_t need, CadFeatureRec& record);
// Gives the name with its letter. Lines, fonts and layers may be defined later: kNotDefinedYet.
[[nodiscard]] int FindCadTableName(std::string_view name, int32_t id, FixedText<25>& stored_name);

// Newest first, else by name.
using KindTest = std::function<bool(int32_t id)>;
std::vector<std::string> names_in_time_order(const KindTest& wanted);
bool is_model_feature(int32_t id);  // neither comment nor label

// Lets the operator stop a long loop at every twentieth item.
[[nodiscard]] int poll(std::size_t item);

// Ends at a stop, an unreadable record, or a visit that doesn't answer 0.
template <typename Record, typename Visit>
[[nodiscard]] int visit_records(const std::vector<std::string>& names, Visit visit) {
  for (std::size_t i = 0; i < names.size(); ++i) {
    Record record;
    if (const int stop = poll(i)) return stop;
    if (const int error = load(names[i], record)) return error;
    if (const int result = visit(record)) return result;
  }
  return kOk;
}
template <typename Visit>
[[nodiscard]] int visit_features(Visit visit) {
  return visit_records<CadFeatureRec>(names_in_time_order(is_model_feature), visit);
}
template <typename Visit>
[[nodiscard]] int visit_tables(int32_t kind, Visit visit) {
  return visit_records<CadTableRec>(names_in_time_order([&](int32_t id) { return id == kind; }),
                                    visit);
}

// Layers and tables, each read once. It lives for one piece of work, and so is never out of date.
class Tables {
 public:
  // Null where there is none.
  const CadLayerTable* layer_of(const CadFeatureRec& record);
  const CadLineTable* line_table_of(const CadFeatureRec& record);  // its own, else its layer's
  int colour_of(const CadFeatureRec& record);                      // 0: none
  std::string font_of(const CadFeatureRec& record);                // empty: none
  bool IsCadFeatureDisplayed(const CadFeatureRec& record);

 private:
  const CadTableRec* find(std::string_view name, int32_t id);
  std::string font_named(std::string_view table);

  std::map<std::string, std::optional<CadTableRec>, std::less<>> known_;
};

// The beginning of a feature, without geometry. One of that name and kind keeps its layer, tables,
// colour and block unless `anew`. refused: the argument to blame, counted from the display's.
struct NewFeature {
  std::string name;  // without its letter
  char prefix;
  int32_t id, code;
  Appearance appearance;
  bool anew = false;
};
[[nodiscard]] int InitCadFeature(const NewFeature& wanted, CadFeatureRec& record, int& refused);
CadDisplay display_mode(int display, char prefix);

}  // namespace qt7::cad
