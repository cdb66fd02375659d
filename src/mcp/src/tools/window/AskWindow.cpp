/*
 * Queues a request for the window and returns a continuation that polls it until the window has
 * marked it done, then passes on the request's error or its answer.
 */
#include "tools/window/AskWindow.h"

#include <memory>

#include "world/World.h"

namespace mcp {
namespace {

constexpr std::chrono::seconds kWindowTimeout{30};

}  // namespace

ToolContinuation AskWindow(world::World& world, world::UiAutomationRequest request,
                           std::function<ToolResult(const world::UiAutomationRequest&)> answer) {
  auto* automation = world.ctx().find<world::UiAutomation>();
  if (!automation || !automation->available) Fail("The application UI is unavailable.");

  const auto queued = std::make_shared<world::UiAutomationRequest>(std::move(request));
  automation->requests.push_back(queued);

  return [queued, answer](world::World&, ToolProgress& progress) -> std::optional<ToolResult> {
    // Looked at before the time limit, so a request found done at 31 seconds still gives its
    // answer.
    if (queued->done) {
      if (!queued->error.empty()) Fail("{}", queued->error);
      return answer(*queued);
    }
    if (progress.elapsed > kWindowTimeout) {
      Fail("UI request timed out. The window may be minimized or busy with user input.");
    }
    return std::nullopt;
  };
}

}  // namespace mcp
