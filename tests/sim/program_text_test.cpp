#include "sim/operator/program_text.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "qt7/foundation/error_codes.h"

namespace qt7 {
namespace {

TEST(OutsideText, WhatIsNoTextIsAnError) {
  std::string text;
  EXPECT_EQ(read_outside_text("/nowhere/program.txt", text), kErrFileMissing);
  EXPECT_EQ(read_outside_text(std::filesystem::temp_directory_path(), text), kErrRead);
}

}  // namespace
}  // namespace qt7
