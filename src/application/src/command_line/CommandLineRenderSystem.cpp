/*
 * Watches a render that was started from the command line, update by update. When the run is to
 * end by itself, it shows progress, logs notifications and looks for failures before it thinks of
 * saving. The output is requested once, from a finished picture that matches the present scene;
 * after a failure it isn't requested any more.
 */
#include "command_line/CommandLineRenderSystem.h"

#include <spdlog/spdlog.h>

#include <utility>

#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/FinishedPicture.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/SaveRequests.h"
#include "world/scene/Camera.h"

namespace application {
namespace {

void ExitWithFailure(world::World& world) {
  // Replaces an exit request that is already there, where emplace would keep the old one and its
  // exit code.
  world.ctx().insert_or_assign(world::ExitAppRequest{world::kNoPictureExitCode});
}

// Without a window nobody else shows them. Tells whether there was an error among them.
bool LogNotifications(world::World& world) {
  auto* requests = world.ctx().find<world::DisplayNotificationRequests>();
  if (!requests) return false;

  bool has_error = false;
  // Takes the messages out of the world, so each is logged once.
  for (const world::Notification& notification : std::exchange(requests->notifications, {})) {
    switch (notification.severity) {
      case world::NotificationSeverity::kInformation:
        spdlog::info("{}", notification.message);
        break;
      case world::NotificationSeverity::kWarning:
        spdlog::warn("{}", notification.message);
        break;
      case world::NotificationSeverity::kError:
        spdlog::error("{}", notification.message);
        has_error = true;
        break;
    }
  }
  return has_error;
}

}  // namespace

CommandLineRenderSystem::CommandLineRenderSystem(std::optional<util::Path> output, bool exit_after_render)
    : output_(std::move(output)), exit_after_render_(exit_after_render) {}

void CommandLineRenderSystem::OnInit(world::World& world) {
  if (!exit_after_render_) return;
  world.ctx().emplace<world::ExitAfterRenderRequest>();
  // OnUpdate uses the progress line without a check, under the same condition that creates it
  // here.
  progress_.emplace();
}

void CommandLineRenderSystem::OnUpdate(world::World& world) {
  if (exit_after_render_) {
    progress_->Update(world);
    MaybeExitOnFailure(world);
  }
  if (!has_failed_) MaybeSaveOutput(world);
}

void CommandLineRenderSystem::MaybeSaveOutput(world::World& world) {
  if (output_requested_ || !output_) return;

  const auto* picture = FindFinishedPicture(world);
  // A finished picture can still belong to an earlier state of the scene; then a later one is
  // awaited.
  if (!picture || !IsUpToDate(world, picture->stats)) return;

  // Set whether or not the request succeeds, so it isn't tried again. A refusal ends the run only
  // if the run exists for this file.
  output_requested_ = true;
  if (!world::RequestSaveResult(world, *output_) && exit_after_render_) ExitWithFailure(world);
}

// Better no picture than one without what was asked for, such as the scene or its sky.
void CommandLineRenderSystem::MaybeExitOnFailure(world::World& world) {
  // Called before the return below, so messages are still logged after a failure.
  const bool has_error = LogNotifications(world);
  if (has_failed_) return;

  const auto* engine = world.ctx().find<world::EngineState>();
  if (has_error) {
    has_failed_ = true;
  } else if (engine && engine->state == world::RenderState::kFailed) {
    spdlog::error("The render failed, exiting: {}", engine->error);
    has_failed_ = true;
  } else if (!IsImporting(world) && world.view<world::Camera>().empty()) {
    // The lack of a camera counts only when no import is running, as a scene may still be on its
    // way until then.
    spdlog::error("There is no scene to render, exiting.");
    has_failed_ = true;
  }
  if (has_failed_) ExitWithFailure(world);
}

}  // namespace application
