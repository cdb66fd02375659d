/*
 * Hands a change of a light over to SketchUp and waits for it in two stages. The continuation
 * first polls for SketchUp's reply, then looks for the light by its persistent id until the scene
 * agrees with the request.
 */
#include "tools/lights/AskSketchUp.h"

#include "tools/HostRequests.h"
#include "world/World.h"
#include "world/sketchup/SketchUpIds.h"

namespace mcp {
namespace {

using Kind = world::SketchUpLightRequest::Kind;

// By the values of Kind.
constexpr const char* kProgressTexts[] = {"placing a light in SketchUp", "moving a light in SketchUp",
                                          "removing a light in SketchUp"};

// Empty as long as the scene has no light of this id, be it not there yet or already gone.
std::optional<world::Entity> FindSketchUpLight(world::World& world, std::int64_t persistent_id) {
  for (const auto id : world.view<world::Light, world::SketchUpPersistentInstanceId>()) {
    if (world.get<world::SketchUpPersistentInstanceId>(id).Value() == persistent_id) return world.GetEntity(id);
  }
  return std::nullopt;
}

}  // namespace

ToolContinuation AskSketchUp(world::World& world, world::SketchUpLightRequest request,
                             std::function<ToolResult(world::World&, std::optional<world::Entity> light)> answer) {
  // Read before the request is moved from.
  const Kind kind = request.kind;
  const std::uint64_t id = AddRequest(world.ctx().get<world::SketchUpLightRequests>(), std::move(request));

  // The lambda is mutable so that the reply survives from one call to the next, since the scene
  // may show the change later than SketchUp answers.
  return [kind, id, answer, reply = std::optional<world::SketchUpLightAnswer>()](
             world::World& world, ToolProgress& progress) mutable -> std::optional<ToolResult> {
    progress.text = kProgressTexts[static_cast<int>(kind)];
    if (!reply) reply = TakeAnswer(world.ctx().get<world::SketchUpLightRequests>(), id, progress);
    if (!reply) return std::nullopt;
    if (!reply->error.empty()) Fail("SketchUp couldn't do it: {}", reply->error);

    const auto light = FindSketchUpLight(world, reply->persistent_id);
    // A removal is done when no light has the id, the other kinds when one has it.
    if (light.has_value() == (kind != Kind::kRemove)) return answer(world, light);
    if (progress.elapsed > kSketchUpTimeout) Fail("SketchUp made the change, but the light didn't reach Lumentide.");
    return std::nullopt;
  };
}

}  // namespace mcp
