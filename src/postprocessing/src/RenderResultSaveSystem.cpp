#include "postprocessing/RenderResultSaveSystem.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <string>

#include "logging/Log.h"
#include "postprocessing/SaveRenderResult.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/rendering/SaveRequests.h"

namespace postprocessing {
namespace {

// A run that was started for this file is over, also when there is none.
void EndRunForFile(world::World& world, int exit_code) {
  if (world.ctx().erase<world::ExitAfterRenderRequest>()) world.ctx().emplace<world::ExitAppRequest>(exit_code);
}

void ReportFailure(world::World& world, const std::string& message, world::SaveState* state = nullptr) {
  if (state) {
    *state = world::SaveState::kFailed;
  } else if (!world.ctx().contains<world::ExitAfterRenderRequest>()) {
    // Who saves from the window reads no log.
    world::DisplayErrorNotification(world, message);
  }
  EndRunForFile(world, world::kNoPictureExitCode);
}

void Report(world::World& world, bool saved, std::string_view format, const util::Path& path,
            world::SaveState* state = nullptr) {
  if (!saved) {
    const std::string message = fmt::format("Failed to save render result as {}: {}", format, path);
    Log::FileOnly()->error(message);  // saving it has logged the cause
    return ReportFailure(world, message, state);
  }
  spdlog::info("Successfully saved render result as {}: {}", format, path);
  if (state) *state = world::SaveState::kSaved;
  EndRunForFile(world, 0);
}

}  // namespace

void RenderResultSaveSystem::OnUpdate(world::World& world) {
  TakeRequests(world);
  SavePngs(world);
}

void RenderResultSaveSystem::OnDestroy(world::World& world) {
  // The window may close right after somebody pressed "save".
  TakeRequests(world);
  if (!pending_.empty()) graphics::sokol::FinishReadbacks();
  SavePngs(world);
}

void RenderResultSaveSystem::TakeRequests(world::World& world) {
  if (const auto request = world::TakeRequest<world::SaveExrResultRequest>(world)) {
    Report(world, SaveRenderResultAsExr(request->path, request->image), "EXR", request->path);
  }

  if (const auto request = world::TakeRequest<world::SavePngResultRequest>(world)) {
    const world::ResultTexture& picture = request->result.output;
    if (picture.texture && picture.size.width >= 1 && picture.size.height >= 1) {
      pending_.push_back({request->path, request->state, RequestRenderResultDownload(picture)});
    } else {
      const std::string message = fmt::format("No LDR render result available to save as PNG: {}", request->path);
      spdlog::error("{}", message);
      ReportFailure(world, message, request->state.get());
    }
  }
}

void RenderResultSaveSystem::SavePngs(world::World& world) {
  std::erase_if(pending_, [&](const PendingPng& png) {
    if (!png.readback->done) return false;
    Report(world, SaveRenderResultAsPng(png.path, *png.readback), "PNG", png.path, png.state.get());
    return true;
  });
}

}  // namespace postprocessing
