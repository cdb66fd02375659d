/*
 * Joins the path tracer to the world: each update turns requests and scene changes in the world's
 * context into calls on the engine, and writes the engine's state and newest picture back. The
 * engine reports to status_ from its own threads, and the system reads that status on the world's
 * thread. OnInit builds the engine without starting it; a start request, or a device change that
 * needs a restart, does that. Within an update, devices come first, then engine requests, picks,
 * the scene and last the result, so that later steps see what earlier ones changed.
 */
#include "pathtracing/PathTracingSystem.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "EngineStatus.h"
#include "RenderEngine.h"
#include "SceneSnapshot.h"
#include "config/AppSettings.h"
#include "pathtracing/RenderDevices.h"
#include "world/Find.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/rendering/PathTraceOutput.h"
#include "world/rendering/Picking.h"
#include "world/rendering/RenderRequests.h"
#include "world/scene/PinholeCamera.h"

namespace engine {

namespace {

// Folds over the types with ||, so it stops at the first request found. It only looks and takes
// nothing out of the context.
template <class... Requests>
bool IsAnyWaiting(const world::World& world) {
  return (world.ctx().contains<Requests>() || ...);
}

// Goes by the settings alone. The fallback to the CPU bypasses this function, so the user's GPU
// choice stays as it is.
std::set<RenderDevice> ChooseDevices(const config::AppSettings& settings) {
  return CreateActiveDeviceSet(settings.enabled_gpu_device_ids, settings.use_gpu_rendering,
                               settings.number_of_render_threads);
}

bool HasGpu(const std::set<RenderDevice>& devices) {
  return std::ranges::any_of(devices, [](const auto& device) { return device.type == RenderDeviceType::kGpu; });
}

// Sets a distance of the scene's camera to that of a picked point.
void SetCameraDistance(world::World& world, const world::PickingResult& pick, float world::Camera::*distance) {
  const auto entity = world::FindNewestEntity<world::Camera>(world);
  // Without a camera there is nothing to set, and the pick is dropped.
  if (!entity) return;
  auto& camera = entity->Get<world::Camera>();
  camera.*distance = world::GetViewDistance(camera, pick.position);
  // The camera was changed in place through a reference, so the change has to be announced by
  // hand.
  entity->MarkDirty();
}

// A pixel's place in a picture of another size.
cgmath::Tuple2<int> Scale(const cgmath::Tuple2<int>& pixel, cgmath::Size<int> from, cgmath::Size<int> to) {
  const auto scale = [](int place, int from, int to) {
    // Maps the pixel's centre, not its corner: place 10 of 100 becomes 21 * 50 / 200 = 5 in a
    // width of 50, and the last place, 99 of 100, becomes 199 * 200 / 200 = 199 in a width of 200,
    // still inside. The 64-bit product keeps large sizes from overflowing. With no source size the
    // place is returned unchanged, which avoids a division by zero.
    return from < 1 ? place : static_cast<int>((2 * std::int64_t{place} + 1) * to / (2 * std::int64_t{from}));
  };
  return {scale(pixel.x, from.width, to.width), scale(pixel.y, from.height, to.height)};
}

}  // namespace

PathTracingSystem::PathTracingSystem(const PathTracingSystemOptions& options)
    : interactive_(options.interactive),
      status_(std::make_unique<EngineStatus>()),
      snapshot_(std::make_unique<SceneSnapshot>()) {
  // Has to come before any session is made, because making its parameters checks that the library
  // was initialized.
  InitRendering(options.resources_dir);
}

PathTracingSystem::~PathTracingSystem() = default;

void PathTracingSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::PickMode>(world::PickMode::None);
  world.ctx().emplace<world::EngineState>();
  world.ctx().emplace<world::PathTraceOutput>();

  auto& settings = world.ctx().get<config::AppSettings>();
  const std::set<RenderDevice> gpus = GetGpuDevices();
  // Comes before ChooseDevices, which reads the same settings. A system that isn't interactive
  // leaves the settings alone.
  if (interactive_ && world::SelectGpusForRendering(settings, gpus)) {
    spdlog::info("Selected {} GPU(s) for rendering", gpus.size());
    world.ctx().emplace<world::SaveAppSettingsRequest>();
  }

  const std::set<RenderDevice> active = ChooseDevices(settings);
  engine_ = std::make_unique<RenderEngine>(active);
  // Observers may only be added while the engine is stopped, and nothing has started it yet.
  engine_->AddObserver(*status_);

  available_devices_ = {.cpu_device = GetFirstCpuDevice(), .gpu_devices = gpus, .gpu_active = HasGpu(active)};
  // The context holds a reference, not a copy, so a later change of gpu_active is seen there
  // without another emplace.
  world.ctx().emplace<const world::AvailableRenderDevices&>(available_devices_);
}

void PathTracingSystem::OnUpdate(world::World& world) {
  HandleDeviceRequest(world);
  FallBackToCpu(world);
  HandleEngineRequests(world);
  HandlePicks(world);
  HandleSceneUpdate(world);
  UpdatePathTracingResult(world);
}

void PathTracingSystem::OnDestroy(world::World& world) {
  // Stopping joins the render thread and ends its session. Only then may the observer be removed,
  // as no engine thread can be going through the set any more.
  engine_->Stop();
  engine_->RemoveObserver(*status_);
  world.ctx().erase<const world::AvailableRenderDevices>();  // it refers to this system
}

// Uses status_ alone and touches neither the world nor the engine.
RenderCompletion PathTracingSystem::WaitForRenderCompletion(std::chrono::milliseconds time_out, std::stop_token stop) {
  return status_->Wait(time_out, std::move(stop));
}

void PathTracingSystem::HandleDeviceRequest(world::World& world) {
  if (!world::TakeRequest<world::UpdateRenderDevicesRequest>(world)) return;
  // The user has chosen anew, so a GPU that fails from now on may cause a fallback again.
  fell_back_to_cpu_ = false;
  // A new session knows nothing of the scene.
  if (SetActiveDevices(ChooseDevices(world.ctx().get<config::AppSettings>()))) SubmitSnapshot(world);
}

void PathTracingSystem::FallBackToCpu(world::World& world) {
  // The failed state may still stem from before the last device change. It counts against the GPU
  // only once the pre-processing count has moved on from the value noted at that change.
  const bool gpu_failed = available_devices_.gpu_active && status_->GetPreProcessingCount() != device_change_count_ &&
                          status_->GetRenderState() == world::RenderState::kFailed;
  // The fallback happens at most once until the next device request. Without interaction the
  // failure simply stands.
  if (!interactive_ || fell_back_to_cpu_ || !gpu_failed) return;

  // Copied before the devices change, since the status may move on with the restart while the
  // notification below still needs the text.
  const std::string error = status_->Get().error;
  spdlog::warn("The render failed on the GPU, rendering on the CPU instead: {}", error);
  fell_back_to_cpu_ = true;

  const int threads = world.ctx().get<config::AppSettings>().number_of_render_threads;
  // No enabled ids and no GPU use leave the CPU as the only outcome.
  SetActiveDevices(CreateActiveDeviceSet(std::nullopt, false, threads));
  SubmitSnapshot(world);

  world::DisplayNotification(
      world,
      {.severity = world::NotificationSeverity::kWarning,
       .message = fmt::format("The render failed on the GPU, so Lumentide renders on the CPU until you restart it. "
                              "The GPU reported: {}",
                              error),
       .action = std::nullopt});
}

void PathTracingSystem::HandleEngineRequests(world::World& world) {
  using world::RenderState;
  if (world::TakeRequest<world::StartRenderingRequest>(world)) engine_->Start();
  // The request is taken before the state is looked at, so a pause that comes while nothing
  // renders is used up and doesn't strike later. Resuming works the same way.
  if (world::TakeRequest<world::PauseRenderingRequest>(world) && status_->GetRenderState() == RenderState::kRendering) {
    engine_->Pause();
  }
  if (world::TakeRequest<world::ResumeRenderingRequest>(world) && status_->GetRenderState() == RenderState::kPaused) {
    engine_->Resume();
  }
  if (const auto request = world::TakeRequest<world::DumpShaderGraphsInDotFormatRequest>(world)) {
    engine_->WriteShaderGraphsInDotFormat(request->path);
  }
}

void PathTracingSystem::HandlePicks(world::World& world) {
  // In a large scene the first pick waits some frames in the context, so that the window and the host go on.
  if (!IsAnyWaiting<world::DofPickRequest, world::InfoPickRequest, world::ProbePickRequest, world::MaterialPickRequest,
                    world::NearClipPickRequest>(world) ||
      !engine_->GetReadyToPick()) {
    return;
  }

  if (const auto request = world::TakeRequest<world::DofPickRequest>(world)) {
    // An empty pick means a stopped engine, one without a hit that the pixel shows no surface.
    // Neither gives a distance, so the camera keeps its own.
    const auto pick = engine_->Pick(request->pixel);
    if (pick && pick->hit) SetCameraDistance(world, *pick, &world::Camera::perspective_focal_distance);
  }
  if (const auto request = world::TakeRequest<world::InfoPickRequest>(world)) {
    // A pick without a hit is stored too, so that the reader learns there is nothing at the pixel.
    // Only an empty one leaves the previous result in place.
    if (const auto pick = engine_->Pick(request->pixel)) world.ctx().insert_or_assign(*pick);
  }
  if (const auto request = world::TakeRequest<world::ProbePickRequest>(world)) {
    // The probe counts pixels in its own picture, which may differ in size from the engine's. The
    // result carries the pixel as it was asked for, so that the asker can match it.
    const cgmath::Tuple2<int> pixel = Scale(request->pixel, request->picture_size, engine_->GetPictureSize());
    // Stored even if the pick is empty, so each probe request that is taken gets an answer.
    world.ctx().insert_or_assign(world::ProbePickResult{request->pixel, engine_->Pick(pixel)});
  }
  if (const auto request = world::TakeRequest<world::MaterialPickRequest>(world)) {
    const auto pick = engine_->Pick(request->pixel);
    if (pick && pick->hit) world::SelectMaterial(world, pick->material);
  }
  if (const auto request = world::TakeRequest<world::NearClipPickRequest>(world)) {
    const auto pick = engine_->Pick(request->pixel);
    if (pick && pick->hit) SetCameraDistance(world, *pick, &world::Camera::near_clip_depth);
  }
}

void PathTracingSystem::HandleSceneUpdate(world::World& world) {
  // Runs after the picks, so a camera they changed can go out in this same update.
  if (snapshot_->Capture(world)) SubmitSnapshot(world);
}

void PathTracingSystem::UpdatePathTracingResult(world::World& world) {
  const auto& state = world.ctx().insert_or_assign(status_->Get());
  auto& output = world.ctx().get<world::PathTraceOutput>();

  // While edits keep coming, each frame is overtaken before it is seen. It is shown under its own level, and not as
  // done.
  const auto overtaken = status_->TakeOvertakenFrame();
  // Used only if the current level has no frame yet and this one is newer than what was last
  // shown. With level 4 shown and the engine at 7, a frame of 5 passes; a second one of 5 doesn't.
  if (overtaken && !state.frame.image && overtaken->update_level < state.update_level &&
      overtaken->update_level > shown_level_) {
    shown_level_ = overtaken->update_level;
    // Held below the target so that it never looks complete: 64 of 64 samples are shown as 63.
    const auto samples = static_cast<std::uint64_t>(std::min(overtaken->samples, overtaken->target_samples - 1));
    output = {.image = overtaken->image,
              .stats = {.scene_update_level = shown_level_,
                        .samples = samples,
                        .target_samples = static_cast<std::uint64_t>(overtaken->target_samples),
                        .gpu = output.stats.gpu},
              .size = overtaken->size};
    // The output now bears an older level than the state, so the first update without such a frame
    // goes into the reset below.
    return;
  }

  // A frame of an older scene is never shown as the new one. The engine's reports are all of the level it is at.
  if (output.stats.scene_update_level < state.update_level) {
    // Drops the old image with its counts, so the output has no picture until a frame of the new
    // level arrives. Until then the settings stand in for the device that will render.
    output = {};
    output.stats.scene_update_level = state.update_level;
    output.stats.gpu = world.ctx().get<config::AppSettings>().use_gpu_rendering;
  }
  if (!state.frame.image) return;

  shown_level_ = state.update_level;
  output.image = state.frame.image;
  output.size = state.frame.size;
  output.stats.samples = state.frame.samples;
  output.stats.target_samples = state.frame.target_samples;
  output.stats.gpu = state.pre_processing.gpu;
  output.stats.render_time_ms = status_->GetRenderTimeMs();
  if (state.state == world::RenderState::kFinished) {
    // Equal numbers mark the picture as complete, whatever count the last frame carried.
    output.stats.samples = output.stats.target_samples = state.render_done.samples;
  }
}

bool PathTracingSystem::SetActiveDevices(const std::set<RenderDevice>& devices) {
  const bool restarted = engine_->SetActiveDevices(devices);
  // Noted after the change, so that FallBackToCpu can tell a failure on these devices from one
  // left over from the previous ones.
  device_change_count_ = status_->GetPreProcessingCount();
  available_devices_.gpu_active = HasGpu(devices);
  return restarted;
}

void PathTracingSystem::SubmitSnapshot(world::World& world) {
  engine_->Update(snapshot_->Get());
  // The level is read after Update, which raises it, so the world learns the number of this very
  // snapshot: 1 for the first.
  world.ctx().insert_or_assign(world::SubmittedSceneUpdateLevel{engine_->GetUpdateLevel()});
}

}  // namespace engine
