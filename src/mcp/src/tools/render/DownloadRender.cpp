/*
 * Fetches the rendered picture from the GPU without blocking: the request is made at once, and a
 * continuation is polled until the data is there or time runs out. Then `finish` takes over, and
 * later polls go to the call it started.
 */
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
                                std::function<ToolOutcome(const Download&, json status)> finish) {
  // get needs the result to be there, so check HasRender first.
  Download download = postprocessing::RequestRenderResultDownload(world.ctx().get<world::ToneMappedResult>().output);

  return [download, finish, requested = std::optional<std::chrono::duration<double>>(), status = json(),
          rest = std::optional<RunningCall>()](world::World& world,
                                               ToolProgress& progress) mutable -> std::optional<ToolResult> {
    if (rest) return rest->Poll(world, progress);
    if (!requested) {
      requested = progress.elapsed;
      return std::nullopt;
    }
    // The GPU reads the texture at the end of the request's frame, so the picture is that of the second poll.
    if (status.is_null()) status = GetRenderStatus(world);

    // Counted from the first poll, not from the start of the call.
    const bool is_late = progress.elapsed - *requested > kReadbackTimeout;
    if (!download->done && !is_late) return std::nullopt;
    if (!download->done) {
      // A new object stands in for the late one, which is const here and may still complete.
      download = std::make_shared<const graphics::sokol::ImageReadback>(
          graphics::sokol::ImageReadback{.done = true, .failed = true});
    }
    rest.emplace([=](world::World&) { return finish(download, status); });
    return rest->Poll(world, progress);
  };
}

}  // namespace mcp
