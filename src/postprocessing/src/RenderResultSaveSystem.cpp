/*
 * Saves finished pictures as EXR or PNG files without holding up the window. TakeRequests turns
 * requests into entries of a queue, and OnUpdate works on the front one: it waits for the GPU
 * download if there is one, writes the file on another thread and reports the outcome. OnDestroy
 * finishes what is left, this time waiting for it.
 */
#include "postprocessing/RenderResultSaveSystem.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <chrono>
#include <string_view>
#include <utility>

#include "logging/Log.h"
#include "postprocessing/SaveRenderResult.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"

namespace postprocessing {
namespace {

// A run that was started for this file is over, also when there is none.
void EndRunForFile(world::World& world, int exit_code) {
  // Erasing tells whether there was such a request, so the program is asked to exit only in a run
  // for a file, and only once.
  if (world.ctx().erase<world::ExitAfterRenderRequest>()) world.ctx().emplace<world::ExitAppRequest>(exit_code);
}

void ReportFailure(world::World& world, const std::string& message, const std::string& reason,
                   world::SaveProgress* progress) {
  if (progress) {
    *progress = {world::SaveProgress::State::kFailed, reason};
  } else if (!world.ctx().contains<world::ExitAfterRenderRequest>()) {
    // Who saves from the window reads no log.
    world::DisplayErrorNotification(world, message);
  }
  // Comes last, because it erases the request that the check above looks for.
  EndRunForFile(world, world::kNoPictureExitCode);
}

void Report(world::World& world, const imaging::WriteResult& result, std::string_view format, const util::Path& path,
            world::SaveProgress* progress) {
  if (!result) {
    const std::string message = fmt::format("Failed to save render result as {}: {} ({})", format, path, result.error);
    Log::FileOnly()->error(message);  // saving it has logged the cause
    return ReportFailure(world, message, result.error, progress);
  }
  spdlog::info("Successfully saved render result as {}: {}", format, path);
  if (progress) progress->state = world::SaveProgress::State::kSaved;
  EndRunForFile(world, 0);
}

}  // namespace

void RenderResultSaveSystem::OnUpdate(world::World& world) {
  TakeRequests(world);
  while (!saves_.empty()) {
    Save& save = saves_.front();
    // Returns and doesn't look further, so files are written and reported in the order in which
    // they were queued.
    if (save.readback && !save.readback->done) return;
    // The future is valid once the writing has started, so later updates don't start it again.
    if (!save.result.valid()) save.result = std::async(std::launch::async, save.write);
    // A wait of zero seconds only asks for the state and doesn't block the frame.
    if (save.result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    Report(world, save.result.get(), save.format, save.path, save.progress.get());
    saves_.pop_front();
  }
}

void RenderResultSaveSystem::OnDestroy(world::World& world) {
  // The window may close right after somebody pressed "save".
  TakeRequests(world);
  // Has to come before the writing below, since SaveRenderResultAsPng refuses a download that
  // isn't done.
  if (!saves_.empty()) graphics::sokol::FinishReadbacks();
  for (Save& save : std::exchange(saves_, {})) {
    // A save that is already running is waited for; any other is written right here.
    Report(world, save.result.valid() ? save.result.get() : save.write(), save.format, save.path, save.progress.get());
  }
}

void RenderResultSaveSystem::TakeRequests(world::World& world) {
  if (const auto request = world::TakeRequest<world::SaveExrResultRequest>(world)) {
    // Needs no readback, as the image is in main memory. The captured request keeps it alive for
    // the thread.
    saves_.push_back({.format = "EXR", .path = request->path, .write = [request] {
                        return SaveRenderResultAsExr(request->path, request->image);
                      }});
  }

  if (const auto request = world::TakeRequest<world::SavePngResultRequest>(world)) {
    const world::ResultTexture& picture = request->result.output;
    if (picture.texture && picture.size.width >= 1 && picture.size.height >= 1) {
      // The queue and the writing function share this object: OnUpdate watches it for done, and
      // the function then reads its pixels.
      const auto readback = RequestRenderResultDownload(picture);
      saves_.push_back({.format = "PNG",
                        .path = request->path,
                        .progress = request->progress,
                        .readback = readback,
                        .write = [path = request->path, readback] { return SaveRenderResultAsPng(path, *readback); }});
    } else {
      const std::string message = fmt::format("No LDR render result available to save as PNG: {}", request->path);
      spdlog::error("{}", message);
      ReportFailure(world, message, "There is no picture yet", request->progress.get());
    }
  }
}

}  // namespace postprocessing
