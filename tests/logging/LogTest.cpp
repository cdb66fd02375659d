/*
 * Runs the logger against real files and reads back what has arrived there. Log::Init opens the
 * file and moves older ones aside, Drain waits until the lines are written, and Shutdown ends the
 * logger. The logger is shared by the whole process, so a test has to shut it down before it
 * starts it again. Two tests use a second process, one to keep a log in use and one to die from a
 * failed check.
 */
#include "logging/Log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <spdlog/spdlog.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "TemporaryFolder.h"
#include "logging/Check.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

std::string Read(const std::filesystem::path& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

class LogTest : public testing::Test {
 protected:
  // Also runs after tests that have shut the log down themselves or never started it here, so
  // Shutdown must bear that.
  void TearDown() override { Log::Shutdown(); }

  TemporaryFolder folder_;
  // Built from folder_, which therefore has to be declared first.
  std::filesystem::path file_ = folder_ / "program.log";
};

}  // namespace

TEST_F(LogTest, KeepsThreeOlderFiles) {
  const auto older = [&](int number) { return file_.native() + "." + std::to_string(number); };
  for (const char* run : {"first", "second", "third", "fourth", "fifth"}) {
    Log::Init(file_, false, false);
    spdlog::info("the {} run", run);
    Log::Shutdown();
  }

  EXPECT_THAT(Read(file_), HasSubstr("the fifth run"));
  EXPECT_THAT(Read(older(1)), HasSubstr("the fourth run"));
  EXPECT_THAT(Read(older(2)), HasSubstr("the third run"));
  EXPECT_THAT(Read(older(3)), HasSubstr("the second run"));
  EXPECT_FALSE(std::filesystem::exists(older(4)));
}

TEST_F(LogTest, KeepsTheFilesOfLivingProcesses) {
  int ready[2];
  ASSERT_EQ(pipe(ready), 0);
  const pid_t living = fork();
  if (living == 0) {
    Log::Init(file_, false, false);
    spdlog::info("long work");
    Log::Drain();
    // The byte tells the parent that the line is in the file. Then the child stays alive until it
    // is killed.
    if (write(ready[1], "!", 1) == 1) pause();
    _exit(1);
  }
  char byte = 0;
  // Blocks until the child has written its line. Without this the starts below could come before
  // it.
  ASSERT_EQ(read(ready[0], &byte, 1), 1);
  // Looks through all files, as the child's log may have been renamed.
  const auto is_kept = [&] {
    for (const auto& file : std::filesystem::directory_iterator(folder_.GetPath())) {
      if (Read(file.path()).find("long work") != std::string::npos) return true;
    }
    return false;
  };
  // Five starts are more than the three older files that are kept, so an unused log would be gone.
  const auto start_five_times = [&] {
    for (int i = 0; i < 5; ++i) {
      Log::Init(file_, false, false);
      Log::Shutdown();
    }
  };

  start_five_times();
  EXPECT_TRUE(is_kept());

  kill(living, SIGKILL);
  // Until it is waited for, a killed process still has an entry and could pass for living.
  waitpid(living, nullptr, 0);
  start_five_times();
  EXPECT_FALSE(is_kept());
}

TEST_F(LogTest, WritesDebugLinesOnlyWhenAsked) {
  Log::Init(file_, false, false);
  spdlog::debug("hidden");
  spdlog::warn("shown");
  Log::Drain();
  EXPECT_THAT(Read(file_), Not(HasSubstr("hidden")));
  EXPECT_THAT(Read(file_), ContainsRegex(R"(^\[[-0-9]+ [:0-9]+\.[0-9]+\] \[warning\] \[[0-9]+\] shown)"));
  Log::Shutdown();

  Log::Init(file_, true, false);
  spdlog::debug("visible");
  Log::Drain();
  EXPECT_THAT(Read(file_), HasSubstr("visible"));
}

TEST_F(LogTest, TakesLinesFromThreadsThatOutliveIt) {
  Log::Init(file_, false, false);
  std::atomic<bool> stop = false;
  std::jthread thread([&] {
    while (!stop) spdlog::info("still here");
  });
  Log::Shutdown();
  spdlog::error("too late");
  // Has to come before the join, as the thread loops until then.
  stop = true;
  thread.join();

  EXPECT_THAT(Read(file_), HasSubstr("Shutting down the application logger."));
  EXPECT_THAT(Read(file_), Not(HasSubstr("too late")));
}

TEST_F(LogTest, HoldsTheReasonOfAFailedCheck) {
  const int x = 0;

  // The block runs in a process of its own, which the check aborts. The thousand lines before it
  // show that waiting lines are still written out.
  EXPECT_EXIT(
      {
        Log::Init(file_, false, false);
        for (int i = 0; i < 1000; ++i) spdlog::info("line {}", i);
        CHECK(x > 0, "bad {}", 3);
      },
      testing::KilledBySignal(SIGABRT), "");

  EXPECT_THAT(Read(file_), HasSubstr("line 999"));
  EXPECT_THAT(Read(file_), ContainsRegex(R"(CHECK FAILED: x > 0  \[.*/LogTest.cpp:[0-9]+\] bad 3)"));
}
