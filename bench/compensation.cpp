// Points through the compensation libraries, loaded as a host loads them.
#include <dlfcn.h>

#include <cstdlib>
#include <vector>

#include "bench/timed.h"
#include "comp/armdefl.h"
#include "comp/volcorr.h"
#include "tests/support/build_tree.h"

#define EXPORTED(library, name)      \
  reinterpret_cast<decltype(&name)>( \
      dlsym(dlopen(qt7::test::built_program(library).c_str(), RTLD_NOW), #name))

namespace {

void write_doubles(const char* path, const std::vector<double>& values) {
  std::ofstream(path).write(reinterpret_cast<const char*>(values.data()),
                            std::ssize(values) * sizeof(double));
}

template <typename Correct>
void three_million(const char* what, Correct correct) {
  qt7::bench::timed(what, 1, [&] {
    for (int i = 0; i < 3'000'000; ++i) {
      double point[3] = {i % 490 * 1., i % 311 * 1., i % 97 * -1.};
      correct(point);
    }
  });
}

}  // namespace

int main() {
  char directory[] = "/tmp/compXXXXXX";
  std::filesystem::current_path(mkdtemp(directory));
  const double probe[3] = {10, 20, -50};

  std::vector<double> map = {3, 0, 0, -100, 10, 10, 10, 0, 0, 0};
  map.resize(map.size() + 29 * 50 + 1, 1e-5);
  write_doubles("comp.dat", map);
  if (EXPORTED("volcorr.so", Trevam_Initialize_Volcomp)() == 0)
    three_million("3 million points, volcorr",
                  [&, correct = EXPORTED("volcorr.so", Trevam_CompensateFromCMM)](double* p) {
                    correct(p, probe, p);
                  });

  std::vector<double> axes(3 * 314, 1);
  for (int axis = 0; axis < 3; ++axis) axes[314 * axis + 4] = 500, axes[314 * axis + 312] = 20;
  write_doubles("arm", axes);
  for (const char* table : {"Rcxfile.txt", "Fzyfile.txt", "Rmxfile.txt"})
    std::ofstream(table) << "1 1\n2 2\n3 3\n4 4\n5 5\n";
  if (EXPORTED("armdefl32_2.so", InitCompens)("arm", 1) == 2 &&
      EXPORTED("armdefl32_2.so", SetCompensMode)(0) == 1)
    three_million(
        "3 million points, armdefl32_2 with bending",
        [&, correct = EXPORTED("armdefl32_2.so", COMPENSA)](double* p) { correct(0, probe, p); });
  std::filesystem::remove_all(directory);
}
