// Takes the locale from the environment, as the X toolkit does when it starts. The tests run a
// second time in one that writes decimal commas, and must not notice.
#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>

namespace {

class LocaleEnvironment : public testing::Environment {
  void SetUp() override {
    const char* wanted = std::getenv("LC_ALL");
    if (!std::setlocale(LC_ALL, ""))
      ADD_FAILURE() << "The locale " << (wanted ? wanted : "") << " is not installed";
  }
};

const auto* const environment = testing::AddGlobalTestEnvironment(new LocaleEnvironment);

}  // namespace
