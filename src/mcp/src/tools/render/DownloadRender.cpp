#include "tools/render/DownloadRender.h"

#include "postprocessing/SaveRenderResult.h"
#include "tools/render/RenderStatus.h"
#include "world/World.h"
#include "world/rendering/PostProcessingResults.h"

namespace mcp {
namespace {

constexpr std::chrono::seconds kReadbackTimeout{30};

}  // namespace

bool HasRender(const world::World& world) {
  const auto* picture = world.ctx().find<world::ToneMappedResult>();
  return picture && picture->output.texture;
}

ToolContinuation DownloadRender(const world::World& world,
                                std::function<ToolResult(const graphics::sokol::ImageReadback&, json status)> finish) {
  auto readback = postprocessing::RequestRenderResultDownload(world.ctx().get<world::ToneMappedResult>().output);

  return [readback, finish, requested = std::optional<std::chrono::duration<double>>(), status = json()](
             world::World& world, ToolProgress& progress) mutable -> std::optional<ToolResult> {
    if (!requested) {
      requested = progress.elapsed;
      return std::nullopt;
    }
    // The GPU reads the texture at the end of the request's frame, so the picture is that of the second poll.
    if (status.is_null()) status = GetRenderStatus(world);

    if (readback->done) return finish(*readback, std::move(status));
    if (progress.elapsed - *requested > kReadbackTimeout) return finish({.done = true, .failed = true}, status);
    return std::nullopt;
  };
}

}  // namespace mcp
