#include "qt7/interpreter/commands/feature_sort.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"

namespace qt7 {
namespace {

constexpr int kMostKeys = 3;
constexpr std::size_t kLongestName = 24, kLongestKeyText = 100;

enum Slot { kBase, kArrayForm, kKeepOrder, kNewBase, kFirst, kEnd, kStep, kOrder, kFirstKey };
enum Order { kUp, kDown, kUpWithoutCase, kDownWithoutCase };

struct Names {
  std::string base;
  bool array;
  std::string operator()(int number) const {
    return base + (array ? "[" : "") + std::to_string(number) + (array ? "]" : "");
  }
};

struct Item {
  FeatureRec feature;
  int old_number = 0, new_number = 0;
  std::array<double, kMostKeys> numbers = {};
  std::array<std::string, kMostKeys> texts;
};

// -1, 0 or 1. What isn't a number comes before every number.
int compare(double a, double b) {
  if (std::isnan(a) || std::isnan(b)) return int{std::isnan(b)} - int{std::isnan(a)};
  return a < b ? -1 : a > b;
}

int mark(Co& co, std::initializer_list<int> slots, int error) {
  for (const int slot : slots) co.ar[slot].ArgError = static_cast<int16_t>(error);
  return error;
}

class Sorting {
 public:
  explicit Sorting(Co& co) : co_(co), by_numbers_(co.comm_opt_num == op::kSortNumeric) {}

  int run() {
    if (const int error = StartCurFeat(co_, false, 0)) return error;
    const FeatureRec result = CurFeat;
    if (const int error = take_arguments()) return error;
    if (const int error = collect()) return error;
    if (const int error = evaluate_keys()) return error;
    sort();
    if (const int error = check_names(result.name.view())) return error;
    if (renumbers_)
      if (const int error = store_features()) return error;
    if (keeps_order_)
      if (const int error = store_order(result)) return error;
    return store_result(result);
  }

 private:
  int take_number(int slot, int default_value, int& value) {
    value = default_value;
    return given(co_, slot) ? GetIntNull(co_, slot, default_value, value) : 0;
  }

  int take_arguments() {
    int array = 0, keep = 0;
    if (const int error = take_number(kArrayForm, 0, array)) return error;
    if (const int error = take_number(kKeepOrder, 0, keep)) return error;
    if (const int error = take_number(kFirst, 1, first_)) return error;
    if (const int error = take_number(kEnd, 0, end_)) return error;
    if (const int error = take_number(kStep, 1, step_)) return error;
    if (const int error = take_number(kOrder, kUp, order_)) return error;
    names_ = {co_.ar[kBase].arg.str(), array != 0};
    new_names_ = names_;
    renumbers_ = given(co_, kNewBase) && !co_.ar[kNewBase].arg.empty();
    if (renumbers_) new_names_.base = co_.ar[kNewBase].arg.str();
    for (const int slot : {kBase, kNewBase})
      if (co_.ar[slot].arg.view().find('.') != std::string_view::npos)
        return mark(co_, {slot}, kErrExtension);
    keeps_order_ = keep == 1;
    if (step_ == 0) step_ = 1;
    has_end_ = given(co_, kEnd);
    if (has_end_ && step_ > 0 && first_ > end_)
      return mark(co_, {kStep, kEnd, kFirst}, kErrStartAboveEnd);
    if (has_end_ && step_ < 0 && first_ < end_)
      return mark(co_, {kStep, kEnd, kFirst}, kErrStartBelowEnd);
    for (int i = 0; i < kMostKeys; ++i) {
      if (i > 0 && !given(co_, kFirstKey + i)) break;
      std::string key;
      if (const int error = GetStringArg(co_, kFirstKey + i, key, kPlainText))
        return mark(co_, {kFirstKey + i}, error);
      keys_.push_back(upper(key));
    }
    return 0;
  }

  // The features from the first number up to the end, which isn't one of them, or to the first gap.
  int collect() {
    for (int64_t number = first_; std::abs(number) <= INT32_MAX; number += step_) {
      if (has_end_ && (step_ > 0 ? number >= end_ : number <= end_)) break;
      Item item;
      item.old_number = static_cast<int>(number);
      // A longer name would be cut, and find the same feature for every number.
      const std::string name = names_(item.old_number);
      const int error =
          name.size() > kLongestName ? kErrNoFeature : FindFeature(name, item.feature);
      if (error == kErrNoFeature && !has_end_) break;
      if (error) return error;
      items_.push_back(std::move(item));
    }
    return items_.size() < 2 ? mark(co_, {kEnd, kFirst}, kErrTooFewToSort) : 0;
  }

  int evaluate_keys() {
    for (Item& item : items_) {
      for (std::size_t i = 0; i < keys_.size(); ++i) {
        std::string key;
        for (const char c : keys_[i]) {
          if (c == '?')
            key += item.feature.name.view();
          else
            key += c;
        }
        if (by_numbers_) {
          if (const int error = expr(key, item.numbers[i])) return error;
          continue;
        }
        const auto [name, extension] = split_name(key);
        std::string& text = item.texts[i];
        if (const int error =
                FindStringFeature(name, extension, text, key, kNameFound | kPlainText))
          return error;
        text = text.substr(0, kLongestKeyText);
        if (order_ >= kUpWithoutCase) text = upper(text);
      }
    }
    return 0;
  }

  void sort() {
    const int direction = order_ == kUp || order_ == kUpWithoutCase ? 1 : -1;
    std::stable_sort(items_.begin(), items_.end(), [&](const Item& a, const Item& b) {
      for (std::size_t i = 0; i < keys_.size(); ++i) {
        const int order =
            by_numbers_ ? compare(a.numbers[i], b.numbers[i]) : a.texts[i].compare(b.texts[i]);
        if (order) return direction * order < 0;
      }
      return false;
    });
    for (std::size_t i = 0; i < items_.size(); ++i)
      items_[i].new_number = static_cast<int>(first_ + static_cast<int64_t>(i) * step_);
  }

  // Whatever would stop the storing is found before the first record is replaced.
  int check_names(std::string_view label) const {
    const std::size_t index = keeps_order_ ? std::to_string(items_.size()).size() + 2 : 0;
    if (label.size() + index > kLongestName) return kErrTooLong;
    if (!renumbers_) return 0;
    for (const Item& item : items_) {
      const std::string name = new_names_(item.new_number);
      if (name.size() > kLongestName) return kErrTooLong;
      FeatureRec old;
      if (in_memory_only(item.feature.id) || FindFeatureId(name, old)) continue;
      if (old.id == kNumericVariable) return kErrIsVariable;
    }
    return 0;
  }

  int store_features() {
    const bool in_place = new_names_.base == names_.base;
    for (const Item& item : items_) {
      if (in_place && item.new_number == item.old_number) continue;
      FeatureRec feature = item.feature;
      feature.name = new_names_(item.new_number);
      if (const int error = UpdateFeatureFile(feature)) return error;
    }
    return 0;
  }

  int store_order(const FeatureRec& result) {
    int position = 0;
    for (const Item& item : items_) {
      FeatureRec record = result;
      record.name = result.name.str() + "[" + std::to_string(++position) + "]";
      record.id = by_numbers_ ? kNumericSortArray : kTextSortArray;
      if (by_numbers_)
        std::copy(item.numbers.begin(), item.numbers.end(), record.xyz);
      else
        put_text_field(record, offsetof(FeatureRec, sdev), item.texts[0]);
      record.minpt = item.old_number;
      record.maxpt = item.new_number;
      put_text_field(record, offsetof(FeatureRec, ijk), names_(item.old_number));
      put_text_field(record, offsetof(FeatureRec, refplane), new_names_(item.new_number));
      if (const int error = UpdateFeatureFile(record)) return error;
    }
    return 0;
  }

  int store_result(const FeatureRec& started) {
    const Item &first = items_.front(), &last = items_.back();
    CurFeat = started;
    CurFeat.id = by_numbers_ ? kNumericSortResult : kTextSortResult;
    CurFeat.scn[0] = static_cast<double>(items_.size());
    CurFeat.minpt = first.old_number;
    CurFeat.maxpt = last.old_number;
    if (by_numbers_) {
      std::copy(first.numbers.begin(), first.numbers.end(), CurFeat.xyz);
      std::copy(last.numbers.begin(), last.numbers.end(), CurFeat.ijk);
      CurFeat.dmin = first.numbers[0];
      CurFeat.dmax = last.numbers[0];
      CurFeat.form = last.numbers[0] - first.numbers[0];
      double sum = 0;
      for (const Item& item : items_) sum += item.numbers[0];
      CurFeat.dmean = sum / static_cast<double>(items_.size());
    } else {
      put_text_field(CurFeat, offsetof(FeatureRec, xyz), first.texts[0]);
      put_text_field(CurFeat, offsetof(FeatureRec, refplane), last.texts[0]);
    }
    return UpdateFeatureFile(CurFeat);
  }

  Co& co_;
  const bool by_numbers_;
  Names names_, new_names_;
  bool renumbers_ = false, keeps_order_ = false, has_end_ = false;
  int first_ = 1, end_ = 0, step_ = 1, order_ = kUp;
  std::vector<std::string> keys_;
  std::vector<Item> items_;
};

// SORT/NUMERIC and SORT/STRING
int N_35100(Co& co, int) { return Sorting(co).run(); }

}  // namespace

void register_sort_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kSortNumeric, N_35100}, {op::kSortString, N_35100}};
  add_handlers(kRows);
}

}  // namespace qt7
