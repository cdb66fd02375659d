/*
 * Gives a test an empty folder that is deleted with its contents at the end of the scope.
 */
#pragma once

#include <gtest/gtest.h>

#include "util/Files.h"

// A folder of its own for each test.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    // Null outside of a running test, so create this only within one.
    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    path_ = util::CreateTempFile(std::string(test->test_suite_name()) + "_" + test->name(), "");
    // The file only reserved a unique name.
    util::DeleteFile(path_);
    util::CreateDirectories(path_);
  }
  ~TemporaryFolder() { util::DeleteDirectories(path_); }

  util::Path operator/(const util::Path& name) const { return path_ / name; }
  operator const util::Path&() const { return path_; }

 private:
  util::Path path_;
};
