/*
 * Takes preview requests from lights through a debounce, a cache lookup and, if need be, a
 * background render. OnUpdate feeds the scheduler and takes at most one due job, and finished or
 * cached pictures collect in completed_ until PreUpdate publishes them. A job carries the light's
 * UUID and the request's version, not the entity, so each later step looks the light up again and
 * drops the answer if it has moved on. The scheduler stays blocked from TakeReady until Complete,
 * which every path of a job has to reach.
 */
#include "materialpreview/IesLightPreviewSystem.h"

#include <fmt/format.h>

#include <memory>
#include <optional>
#include <stdexcept>
#include <utility>

#include "PreviewThumbnail.h"
#include "materialpreview/IesLightPreview.h"
#include "world/World.h"
#include "world/scene/IesLightPreview.h"
#include "world/systems/TaskHandles.h"
#include "world/systems/TaskSystem.h"

namespace materialpreview {

namespace {

using Request = world::IesLightPreviewRequest;
using State = world::IesLightPreviewState;
using Status = world::IesLightPreviewStatus;

// The job's light, as long as it still asks for that very preview.
std::optional<world::Entity> FindAskingLight(world::World& world, const IesPreviewJob& job) {
  const auto light = world.GetByUUID(job.uuid);
  const bool asks = light && light->Has<world::Light, Request>() && light->Get<Request>().version == job.version &&
                    IsRenderableIesLight(light->Get<world::Light>());
  return asks ? light : std::nullopt;
}

// Records which version the status belongs to; OnUpdate compares it with the request. The old
// error is cleared, so callers set a new one through the returned reference afterwards.
State& SetStatus(world::Entity light, Status status, const IesPreviewJob& job) {
  auto& state = light.GetOrEmplace<State>();
  state.status = status;
  state.version = job.version;
  state.error.clear();
  return state;
}

}  // namespace

void IesLightPreviewSystem::PreUpdate(world::World& world) {
  for (const auto& [job, cache_key, image] : std::exchange(completed_, {})) {
    // Cached even if the light has changed meanwhile, so that going back to these settings needs
    // no new render.
    image_cache_.Put(cache_key, image);
    const auto light = FindAskingLight(world, job);
    // The version alone isn't enough: the settings may have been edited without a new request, and
    // the key shows that.
    if (!light || MakeIesLightPreviewCacheKey(light->Get<world::Light>()) != cache_key) continue;
    SetPreviewThumbnail(world, *light, "_ies_light_preview", image);
    SetStatus(*light, Status::kReady, job).cache_key = cache_key;
  }
}

void IesLightPreviewSystem::OnUpdate(world::World& world) {
  const auto now = IesPreviewScheduler::Clock::now();
  for (const auto& [id, light, request] : world.view<world::Light, Request>().each()) {
    if (!IsRenderableIesLight(light)) continue;
    // The light itself knows what has been answered: one that comes back under an old UUID counts from 1 again.
    auto& state = world.get_or_emplace<State>(id);
    // Ready, rendering and failed all count as answered, so a failed preview isn't tried again
    // until the request's version changes. A pending one must go on, even if its version equals
    // that of an older answer.
    if (state.version == request.version && state.status != Status::kPending) continue;

    // Repeated in every frame while the light waits. The scheduler ignores a version it already
    // holds, so the delay isn't prolonged.
    scheduler_.Request({world.get<util::UUID>(id), request.version}, now);
    // An older version is still being rendered. The new one waits in the scheduler, and the status
    // stays until its own turn comes.
    if (state.status == Status::kRendering) continue;
    state.status = Status::kPending;
    state.error.clear();
  }
  if (const auto job = scheduler_.TakeReady(now)) Answer(world, *job);
}

void IesLightPreviewSystem::Answer(world::World& world, const IesPreviewJob& job) {
  if (const auto light = FindAskingLight(world, job)) {
    const std::string cache_key = MakeIesLightPreviewCacheKey(light->Get<world::Light>());
    PreviewImage image = image_cache_.Find(cache_key);
    // Leaves without Complete, as the job goes on in the background and FinishTask completes it.
    if (!image) return StartRender(world, *light, job, cache_key);
    completed_.push_back({job, cache_key, std::move(image)});
  }
  // Reached for a cached picture and for a light that no longer asks. Neither occupies the
  // renderer, so the next job may start.
  scheduler_.Complete();
}

void IesLightPreviewSystem::StartRender(world::World& world, world::Entity light, const IesPreviewJob& job,
                                        const std::string& cache_key) {
  SetStatus(light, Status::kRendering, job);

  // Shared by the work, which fills it, and the success callback, which reads it.
  const auto image = std::make_shared<PreviewImage>();
  world::TaskSpec spec;
  spec.name = fmt::format("IES light preview for '{}'", light.Get<world::EntityName>().name);
  // The light and the options are copied, so the work never touches the user's world while that
  // changes.
  spec.cancellable_work = [image, shown = light.Get<world::Light>(),
                           options =
                               MakePreviewRenderOptions(world, kIesLightPreviewSize, samples_)](std::stop_token stop) {
    *image = RenderIesLightPreviewBlocking(shown, options, stop);
    if (!*image && !stop.stop_requested()) throw std::runtime_error("IES light preview renderer returned no image");
  };
  // Both callbacks keep this system and the world by reference, so the two have to outlive the
  // task. Both begin with FinishTask, without which no further job would be handed out.
  spec.on_success = [this, &world, job, cache_key, image] {
    FinishTask(world, job);
    completed_.push_back({job, cache_key, *image});
  };
  spec.on_failure = [this, &world, job](const std::string& error) {
    FinishTask(world, job);
    if (const auto asking = FindAskingLight(world, job)) SetStatus(*asking, Status::kFailed, job).error = error;
  };
  world::SetTaskHandle(light, world::kIesLightPreviewTask, world.ctx().get<world::TaskSystemRef>().SubmitTask(spec));
}

void IesLightPreviewSystem::FinishTask(world::World& world, const IesPreviewJob& job) {
  scheduler_.Complete();
  // The light may have been deleted during the render, but the scheduler had to be released all
  // the same.
  const auto light = world.GetByUUID(job.uuid);
  auto* tasks = light ? light->TryGet<world::TaskHandlesComponent>() : nullptr;
  if (tasks) tasks->handles.erase(std::string(world::kIesLightPreviewTask));
}

}  // namespace materialpreview
