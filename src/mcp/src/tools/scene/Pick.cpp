#include "tools/scene/Pick.h"

#include <algorithm>

#include "tools/render/RenderStatus.h"
#include "world/Find.h"
#include "world/scene/Camera.h"

namespace mcp {
namespace {

using Pixel = cgmath::Tuple2<int>;

constexpr std::chrono::seconds kPickTimeout{10};
[[noreturn]] void FailWithoutRender(const world::World& world) {
  RequireLoadedFile(world);
  Fail("There's nothing to pick in yet, start the render with render_control.");
}

// The world has a place for one request and its result, at which parallel picks take turns.
class PickWait {
 public:
  PickWait(Pixel pixel, cgmath::Size<int> picture_size) : pixel_(pixel), picture_size_(picture_size) {}

  // Null until the engine has answered.
  const world::ProbePickResult* Poll(world::World& world, const ToolProgress& progress) {
    const auto* result = world.ctx().find<world::ProbePickResult>();
    const bool fits = result && result->pixel == pixel_;
    if (fits && asked_pixel_ == pixel_) return result;
    if (fits) world.ctx().erase<world::ProbePickResult>();  // of an earlier pick, maybe in another scene

    // Waiting in line doesn't count against the engine as long as the line moves.
    const Pixel asked = world.ctx().emplace<world::ProbePickRequest>(pixel_, picture_size_).pixel;
    if (asked_pixel_ != asked) asked_at_ = progress.elapsed;
    asked_pixel_ = asked;
    if (progress.elapsed - asked_at_ > kPickTimeout) {
      Fail("The render engine didn't pick, maybe it's still loading the scene.");
    }
    return nullptr;
  }

 private:
  Pixel pixel_;
  cgmath::Size<int> picture_size_;
  std::optional<Pixel> asked_pixel_;  // what the engine was asked for at the last poll, by whichever call
  std::chrono::duration<double> asked_at_{};
};

}  // namespace

ToolContinuation Pick(const world::World& world, double x, double y,
                      std::function<ToolResult(world::World&, const world::PickingResult&)> answer) {
  const auto* camera = world::FindNewest<world::Camera>(world);
  if (!camera) {
    RequireLoadedFile(world);
    Fail("There's no camera, so nothing to pick.");
  }
  const cgmath::Size<int> size = camera->resolution;
  const auto [width, height] = size;
  if (width < 1 || height < 1) FailWithoutRender(world);

  const Pixel pixel{std::min(static_cast<int>(width * x), width - 1),
                    std::min(static_cast<int>(height * y), height - 1)};
  return [wait = PickWait(pixel, size), answer](world::World& world,
                                                ToolProgress& progress) mutable -> std::optional<ToolResult> {
    const world::ProbePickResult* pick = wait.Poll(world, progress);
    if (!pick) return std::nullopt;
    if (!pick->result) FailWithoutRender(world);
    return answer(world, *pick->result);
  };
}

}  // namespace mcp
