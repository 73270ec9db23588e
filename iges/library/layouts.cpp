#include "iges/library/layouts.h"

#include <algorithm>
#include <array>

namespace qt7::iges {
namespace {

struct Row {
  int32_t type;
  std::string_view layout;
};

// Sorted by type.
constexpr Row kTypes[] = {
    {0, ""},
    {100, "R P2 P2 P2"},
    {102, "I:n D[n]"},
    {104, "F[6] R P2 P2"},
    {106, "I:p I:n (R P2[n])[p=1] (P3[n])[p=2] ((P3 V)[n])[p=3]"},
    {108, "F[4] D P3 R"},
    {110, "P3 P3"},
    {112, "I I I I:n F[n+1] (C F F F)[3*(n+1)]"},
    {114, "I I I:m I:n F[m+1] F[n+1] (C F F F)[12*(m+1)*(n+1)]"},
    {116, "P3 D"},
    {118, "D D I I"},
    {120, "D D F F"},
    {122, "D P3"},
    {123, "V"},
    {124, "V R V R V R"},
    {125, "P2 R R F D"},
    {126, "I:k I:m I[4] F[k+m+2] F[k+1] V[k+1] F F V"},
    {128, "I:k I:l I:m I:n I[5] F[k+m+2] F[l+n+2] F[(k+1)*(l+1)] V[(k+1)*(l+1)] F[4]"},
    {130, "D I D I I F[4] V F F"},
    {132, "P3 D I I T D T D I I I D"},
    {134, "P3 D"},
    {136, "I I:n D[n] T"},
    {138, ""},
    {140, "P3 R D"},
    {141, "I I D I:n (D I I:k D[k])[n]"},
    {142, "I D D D I"},
    {143, "I D I:n D[n]"},
    {144, "D I I:n D D[n]"},
    {146, ""},
    {148, ""},
    {150, "V P3 V V"},
    {152, "V F P3 V V"},
    {154, "R R P3 V"},
    {156, "F F F P3 V"},
    {158, "F P3"},
    {160, "F F P3 V"},
    {162, "D F P3 V"},
    {164, "D F V"},
    {168, "V P3 V V"},
    {180, "I:n N[n]"},
    {182, "D P3"},
    {184, "I:n D[n] D[n]"},
    {186, "D I I:n (D I)[n]"},
    {190, "D D D[f=1]"},
    {192, "D D R D[f=1]"},
    {194, "D D R F D[f=1]"},
    {196, "D R (D D)[f=1]"},
    {198, "D D R R D[f=1]"},
    {202, "D D D P2 F D D"},
    {204, "D[7]"},
    {206, "D D D P2"},
    {208, "P3 R D I:n D[n]"},
    {210, "D I:n D[n]"},
    {212, "I:n (I R R N F F I I P3 T)[n]"},
    {213, "R R I P3 F P3 R I:n (I R R R R I F T I R R N F F I I P3 T)[n]"},
    {214, "I:n R R R P2 P2[n]"},
    {216, "D[5]"},
    {218, "D D D[f=1]"},
    {220, "D D D"},
    {222, "D D P2 D[f=1]"},
    {228, "D I:n D[n] I:m D[m]"},
    {230, "D I P3 F F I:n D[n]"},
    {302, "I:k (I I I:n I[n])[k]"},
    {304, "I:m F[m] T"},
    {306, ""},
    {308, "I T I:n D[n]"},
    {310, ""},
    {312, "R R N F F I I P3"},
    {314, "F F F T"},
    {316, "I:n (T T R)[n]"},
    {320, "I T I:n D[n] I T D I:m D[m]"},
    {322, "T I I:n (I I:t I:c X[c*(f=1)] (X D)[c*(f=2)])[n]"},
    {402, "I:n U[n]"},
    {404, "I:n (D P2 F[f=1])[n] I:m D[m]"},
    {406, "I:n U[n]"},
    {408, "D P3 F"},
    {410, "I F V P3 P3 V R[5] I F F"},
    {412, "D R P3 I I R R R I:n I I[n]"},
    {414, "D I P3 R R R I:n I I[n]"},
    {416, "T T[(f=0)+(f=2)+(f=4)]"},
    {418, "I:n I D D[n]"},
    {420, "D P3 V I T D I:n D[n]"},
    {422, "A"},
    {430, "D"},
    {502, "I:n P3[n]"},
    {504, "I:n (D D I D I)[n]"},
    {508, "I:n (I D I I I:k (I D)[k])[n]"},
    {510, "D I:n I D[n]"},
    {514, "I:n (D I)[n]"},
};
static_assert(std::size(kTypes) == 89 && std::ranges::is_sorted(kTypes, {}, &Row::type));

// Forms whose parameters differ from their type's row above.
const struct {
  int32_t type;
  std::vector<int32_t> forms;
  std::string_view layout;
} kForms[] = {
    {304, {1}, "I D F F"},
    {402, {1, 7, 14, 15}, "I:n D[n]"},
    {402, {2, 12}, "I:n (T D)[n]"},
    {402, {3}, "I:n I:m D[n] D[m]"},
    {402, {4}, "I:n I:m (D I D N I)[n] D[m]"},
    {402, {5}, "I:n (D P3 D I D)[n]"},
    {402, {9, 13, 16}, "I I:m D D[m]"},
    {402, {18}, "I I:a I:b I:c I:k I:m I:n I I D[a] D[b] D[c] T[k] D[m] D[n]"},
    {402, {19}, "I:n (D F I N N I)[n]"},
    {402, {20}, "I I:a I:b I:c I:k I:m I:n I D[a] D[b] D[c] T[k] D[m] D[n]"},
    {402, {21}, "I I:m D I F (D I P3)[m]"},
    {406, {1, 9212}, "I:n I[n]"},
    {406, {2, 5558}, "I I I I"},
    {406, {3, 17, 23, 33, 9211}, "I I T"},
    {406, {4, 9203}, "I I I"},
    {406, {5}, "I F I I I F"},
    {406, {6}, "I F F I I I"},
    {406, {7, 8, 15, 5555, 9216}, "I T"},
    {406, {9}, "I T[4]"},
    {406, {10}, "I I[6]"},
    {406, {11}, "I I I:m I:n I[n] I[n] F[m] F[m]"},
    {406, {12, 14}, "I:n T[n]"},
    {406, {13}, "I F T T"},
    {406, {16}, "I R R"},
    {406, {18, 5556}, "I F"},
    {406, {19, 20, 21}, "I I"},
    {406, {22}, "I I[3] R[4] I I"},
    {406, {24}, "I I:n (I T I T)[n]"},
    {406, {25}, "I T I:n I[n]"},
    {406, {26}, "I F F I"},
    {406, {27}, "I T I:n (I:t X)[n]"},
    {406, {28}, "I I[3] T I I"},
    {406, {29}, "I I[3] F F I[3]"},
    {406, {30}, "I I[3] T I F I[4] F I:n (I I I)[n]"},
    {406, {31}, "I P2[4]"},
    {406, {32}, "I T T T"},
    {406, {34, 35}, "I I:n (I I I)[n]"},
    {406, {36}, "I:n I I[n=2]"},
    {406, {5557}, "I P2 P2"},
    {406, {5559}, "I I F[15]"},
    {406, {7901}, "I T T"},
    {406, {9201}, "I D I I"},
    {406, {9202}, "I R R R"},
    {406, {9204}, "I T I R R R I R T T"},
    {406, {9208, 9213}, "I"},
    {406, {9209}, "I T[4] P3 P3 R[4] I[5]"},
    {406, {9210}, "I T I I"},
    {410, {0}, "I F D[6]"},
    {422, {1}, "I:n A[n]"},
};

const Row* find_type(int32_t type) {
  const Row* row = std::ranges::lower_bound(kTypes, type, {}, &Row::type);
  return row != std::end(kTypes) && row->type == type ? row : nullptr;
}

bool take(std::string_view& text, char wanted) {
  if (!text.starts_with(wanted)) return false;
  text.remove_prefix(1);
  return true;
}

// The letters or the bracketed group that the text begins with.
std::string_view take_item(std::string_view& text) {
  std::size_t length = text[0] == 'P' ? 2 : 1;
  for (int depth = text[0] == '('; depth > 0; ++length)
    depth += (text[length] == '(') - (text[length] == ')');
  const std::string_view item = text.substr(0, length);
  text.remove_prefix(length);
  return item;
}

Slot slot_of_data(int32_t data_type) {
  switch (data_type) {
    case kRealData:
      return Slot::kCoefficient;
    case kTextData:
      return Slot::kText;
    case kPointerData:
      return Slot::kPointer;
    default:
      return Slot::kInteger;
  }
}

class Walk {
 public:
  Walk(const IgesEntity& entity, std::size_t most, const SlotVisitor& visit)
      : entity_(entity), most_(most), visit_(visit) {
    named('f') = entity.form.value;
  }

  bool items(std::string_view layout) {
    while (!layout.empty()) {
      const std::string_view item = take_item(layout);
      double count = 1;
      if (take(layout, '[')) {
        count = comparison(layout);
        take(layout, ']');
      }
      if (!repeat(count, [&] { return one(item); })) return false;
      if (take(layout, ':')) named(take_item(layout)[0]) = entity_.integer(index_ - 1);
      take(layout, ' ');
    }
    return true;
  }

 private:
  int32_t& named(char name) { return names_[static_cast<std::size_t>(name - 'a')]; }

  // Counts are reals, so that no product of a file's numbers overflows.
  double comparison(std::string_view& text) {
    const double left = sum(text);
    return take(text, '=') ? left == sum(text) : left;
  }
  double sum(std::string_view& text) {
    const double left = product(text);
    return take(text, '+') ? left + sum(text) : left;
  }
  double product(std::string_view& text) {
    const double left = factor(text);
    return take(text, '*') ? left * product(text) : left;
  }
  double factor(std::string_view& text) {
    double value = 0;
    if (take(text, '(')) {
      value = comparison(text);
      take(text, ')');
    } else if (text[0] >= 'a') {
      value = named(take_item(text)[0]);
    } else {
      while (text[0] >= '0' && text[0] <= '9') value = 10 * value + (take_item(text)[0] - '0');
    }
    return value;
  }

  template <typename Step>
  bool repeat(double count, Step step) {
    if (count < 0 || count > static_cast<double>(most_)) return false;
    for (auto left = static_cast<std::size_t>(count); left > 0; --left)
      if (!step()) return false;
    return true;
  }

  bool slots(Slot slot, double count = 1) {
    return repeat(count, [&] { return index_ < most_ && visit_(slot, index_++); });
  }

  bool one(std::string_view item) {
    switch (item[0]) {
      case '(':
        return items(item.substr(1, item.size() - 2));
      case 'P':
        return slots(Slot::kCoordinate, item[1] - '0');
      case 'V':
        return slots(Slot::kCoefficient, 3);
      case 'X':
        return slots(slot_of_data(named('t')));
      case 'A':
        return std::ranges::all_of(entity_.attributes, [&](const Attribute& attribute) {
          return slots(slot_of_data(attribute.data_type), attribute.count);
        });
      default:
        return slots(static_cast<Slot>(item[0]));
    }
  }

  const IgesEntity& entity_;
  const std::size_t most_;
  const SlotVisitor& visit_;
  std::size_t index_ = 0;
  std::array<int32_t, 26> names_{};
};

}  // namespace

bool is_known_type(int32_t type) { return find_type(type) != nullptr; }

std::string_view layout_of(int32_t type, int32_t form) {
  for (const auto& row : kForms)
    if (row.type == type && std::ranges::count(row.forms, form)) return row.layout;
  const Row* row = find_type(type);
  return row ? row->layout : "";
}

bool walk_layout(const IgesEntity& entity, std::size_t most, const SlotVisitor& visit) {
  return Walk(entity, most, visit).items(layout_of(entity.type, entity.form.value));
}

}  // namespace qt7::iges
