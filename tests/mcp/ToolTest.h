/*
 * Lets tests run tools directly, without a server or a frame loop. Start wraps a tool of the
 * registry into a call, and the test polls it, sets its clock and puts into the world what the
 * systems would provide. The helpers below turn a result into text, JSON or an error. Holds and
 * PrintTo also serve the tests that go through HTTP.
 */
#pragma once

#include <gmock/gmock.h>

#include <stdexcept>

#include "tools/ToolSet.h"
#include "world/World.h"

namespace mcp {

// An agent at the tools, in a world without systems: the test plays their part, and that of the clock.
class ToolTest : public testing::Test {
 protected:
  struct Call {
    world::World& world;
    RunningCall running;
    ToolProgress progress;

    // The time is set, not added: Poll(1) followed by Poll(2) stands at two seconds.
    std::optional<ToolResult> Poll(double elapsed_seconds = 0) {
      progress.elapsed = std::chrono::duration<double>(elapsed_seconds);
      return running.Poll(world, progress);
    }
  };

  // Arguments and the error that they get.
  using Refusals = std::vector<std::pair<std::string, std::string>>;

  Call Start(std::string_view name, const std::string& text = "{}") {
    const Tool& tool = *registry_.Find(name);
    return {world_, RunningCall([this, &tool, arguments = json::parse(text)](world::World& world) {
              return registry_.Run(tool, world, arguments);
            })};
  }

  // A call that is still running makes value() throw, so the test fails with an exception.
  static std::string GetText(const std::optional<ToolResult>& result, std::size_t item = 0) {
    return result.value().content.at(item).at("text");
  }
  static json GetAnswer(const std::optional<ToolResult>& result) {
    if (result.value().is_error) throw std::runtime_error(GetText(result));
    return json::parse(GetText(result));
  }
  // Covers all three outcomes, so a failed comparison shows what happened instead.
  static std::string GetError(const std::optional<ToolResult>& result) {
    return !result ? "still running" : result->is_error ? GetText(result) : "no error: " + GetText(result);
  }

  // For calls that end in their first frame.
  json Ask(std::string_view name, const std::string& arguments = "{}") {
    return GetAnswer(Start(name, arguments).Poll());
  }

  void ExpectRefusals(std::string_view name, const Refusals& refusals) {
    for (const auto& [arguments, error] : refusals) {
      const json before = Ask("get_scene");
      // Marks left by earlier steps are cleared, so any Dirty found afterwards comes from the
      // refused call.
      world_.clear<world::Dirty>();
      EXPECT_THAT(GetError(Start(name, arguments).Poll()), testing::StartsWith(error)) << arguments;
      EXPECT_TRUE(world_.view<world::Dirty>().empty()) << arguments;
      EXPECT_EQ(Ask("get_scene"), before) << arguments;
    }
  }

  template <class T>
  T& Context() {
    return world_.ctx().emplace<T>();
  }

  const ToolRegistry registry_ = CreateLumentideTools();
  world::World world_;
};

// A JSON object that has at least these members.
MATCHER_P(Holds, text, "") {
  const json expected = json::parse(text);
  for (const auto& [name, value] : expected.items()) {
    // Members at the top may be more than expected, but the value of an expected one must be equal
    // in full, nested objects included.
    if (!arg.contains(name) || arg[name] != value) return *result_listener << "differs in " << name, false;
  }
  return true;
}

}  // namespace mcp

namespace nlohmann {
// It stands in the namespace of json because GoogleTest finds it there by argument-dependent
// lookup.
inline void PrintTo(const json& value, std::ostream* stream) { *stream << mcp::ToText(value); }
}  // namespace nlohmann
