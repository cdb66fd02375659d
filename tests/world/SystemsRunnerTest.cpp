/*
 * Checks in which order a SystemsRunner calls its systems and which sets of systems it refuses.
 * Each Recorder appends its phase and name to a list shared with the fixture, so a test adds
 * systems, runs phases and compares the list. Dependencies may be named before they are added,
 * because they are resolved when the order is worked out.
 */
#include "world/systems/SystemsRunner.h"

#include <gmock/gmock.h>

#include <stdexcept>
#include <string>

#include "world/World.h"

namespace world {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Throws;
using testing::ThrowsMessage;

// Writes down what was called.
struct Recorder : ISystem {
  Recorder(std::string name, std::vector<std::string>& calls) : name(std::move(name)), calls(calls) {}

  void OnInit(World&) override { calls.push_back("init " + name); }
  void PreUpdate(World&) override { calls.push_back("pre " + name); }
  void OnUpdate(World&) override { calls.push_back("update " + name); }
  void PostUpdate(World&) override { calls.push_back("post " + name); }
  void OnDestroy(World&) override { calls.push_back("destroy " + name); }

  std::string name;
  std::vector<std::string>& calls;
};

struct SystemsRunnerTest : testing::Test {
  std::vector<std::string> calls;
  World world;
  // Declared last and so destroyed first, while the list that its recorders refer to still exists.
  SystemsRunner runner;

  void Add(SystemId id, const std::vector<SystemId>& dependencies) {
    runner.AddSystem(id, std::make_unique<Recorder>(std::to_string(id), calls), dependencies);
  }
  // Empties the list as well, so the next expectation sees just the calls made since.
  std::vector<std::string> Take() { return std::exchange(calls, {}); }
};

TEST_F(SystemsRunnerTest, RunsWhatWasAddedFirstAsSoonAsItsDependenciesStand) {
  Add(0, {});
  Add(1, {0});
  // Added third, but it needs 3, which needs 2, so it comes last.
  Add(16, {1, 3});
  Add(2, {1});
  Add(3, {2});
  EXPECT_THAT(runner.TopologicalSort(), ElementsAre(0, 1, 2, 3, 16));
}

TEST_F(SystemsRunnerTest, RunsALateDependencyBeforeTheRestOfTheList) {
  Add(10, {12});
  Add(11, {});
  Add(12, {});
  Add(13, {});
  // 10 has to wait, so 11 goes first. As soon as 12 has run, 10 is free and comes before 13,
  // because it was added earlier.
  EXPECT_THAT(runner.TopologicalSort(), ElementsAre(11, 12, 10, 13));
}

TEST_F(SystemsRunnerTest, RunsThePhasesAndTheLastTwoInReverse) {
  Recorder elsewhere("2", calls);
  // The runner doesn't own this one; it must live as long as the runner calls it.
  runner.AddReference(2, {1}, elsewhere);
  Add(1, {});

  runner.OnInit(world);
  EXPECT_THAT(Take(), ElementsAre("init 1", "init 2"));
  runner.PreUpdate(world);
  runner.OnUpdate(world);
  runner.PostUpdate(world);
  EXPECT_THAT(Take(), ElementsAre("pre 1", "pre 2", "update 1", "update 2", "post 2", "post 1"));

  // A system added after OnInit is started by the next call, which leaves the two running ones
  // alone.
  Add(3, {});
  runner.OnInit(world);
  EXPECT_THAT(Take(), ElementsAre("init 3"));

  runner.OnDestroy(world);
  EXPECT_THAT(Take(), ElementsAre("destroy 3", "destroy 2", "destroy 1"));
  // Destroyed systems aren't destroyed twice.
  runner.OnDestroy(world);
  EXPECT_THAT(Take(), IsEmpty());
}

TEST_F(SystemsRunnerTest, RefusesWhatCantBeOrdered) {
  Add(1, {});
  EXPECT_THAT([&] { Add(1, {}); }, ThrowsMessage<std::runtime_error>("System with id 1 already exists"));

  Add(2, {9});
  EXPECT_THAT([&] { runner.OnInit(world); }, ThrowsMessage<std::runtime_error>("System 2 depends on unknown system 9"));

  // This supplies the unknown system but closes the circle 2, 9, 2.
  Add(9, {2});
  EXPECT_THAT([&] { runner.OnInit(world); },
              ThrowsMessage<std::runtime_error>("Cyclic dependencies detected in system graph"));
  EXPECT_THAT([&] { runner.TopologicalSort(); },
              ThrowsMessage<std::runtime_error>("Cyclic dependency detected involving system 2"));
  EXPECT_TRUE(runner.HasCyclicDependency());
  // Even system 1, which depends on nothing, wasn't started, so the order is checked before the
  // first call.
  EXPECT_THAT(Take(), IsEmpty());

  EXPECT_EQ(runner.GetSystem(5), nullptr);
  EXPECT_THAT([&] { runner.GetDependencies(5); }, Throws<std::out_of_range>());
}

}  // namespace
}  // namespace world
