/*
 * Drives an animation from OnUpdate, one step per update, with everything about the run in
 * running_. Start notes the present camera, samples and sun in AnimationRenderMode before
 * ApplyFrame overwrites them. Advance then waits for a picture that is new enough, requests its
 * file and has ApplyFrame set up the next frame. Finish puts the noted values back and removes the
 * animation's data from the context. Requests to start, stop or dismiss arrive through the world's
 * context and are used up when read.
 */
#include "animation/AnimationSystem.h"

#include <spdlog/spdlog.h>

#include <utility>

#include "cgmath/Affine3d.h"
#include "world/Find.h"
#include "world/app/Notifications.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/FinishedPicture.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/RenderMethod.h"
#include "world/rendering/RenderRequests.h"
#include "world/scene/Light.h"

namespace application {
namespace {

double GetSecondsSince(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

std::optional<cgmath::Vector3f> GetSunDirection(const world::World& world) {
  for (const entt::entity id : world.view<world::Light, world::SketchUpSun, world::LightToWorld>()) {
    // The light's z axis holds the direction, the counterpart of RotationFromZ in SetSunDirection.
    return Column(world.get<world::LightToWorld>(id).transform.m, 2);
  }
  return std::nullopt;
}

AnimationStart GetStart(const world::World& world) {
  AnimationStart start;
  if (const auto* camera = world::FindNewest<world::Camera>(world)) start.look_at = camera->look_at;
  if (const auto* shadows = world.ctx().find<world::SketchUpShadows>()) start.shadows = *shadows;
  return start;
}

void SetSunDirection(world::World& world, const cgmath::Vector3f& direction) {
  for (const entt::entity id : world.view<world::Light, world::SketchUpSun>()) {
    const world::Entity sun = world.GetEntity(id);
    // A sun without a transform gets one here, which is why the view doesn't ask for it.
    sun.GetOrEmplace<world::LightToWorld>().transform = cgmath::RotationFromZ(direction);
    sun.MarkDirty();
  }
}

// The newest of its kind, which then counts as changed. Null when there is none.
template <class Component>
Component* Edit(world::World& world) {
  const auto entity = world::FindNewestEntity<Component>(world);
  if (!entity) return nullptr;
  entity->MarkDirty();
  return &entity->template Get<Component>();
}

}  // namespace

void AnimationSystem::OnUpdate(world::World& world) {
  // The camera was moved in the frame before this one, so by now the path tracer has it.
  if (running_ && !running_->camera_level) {
    // This must come before ApplyFrame can run in this update, since that clears the level for the
    // next camera position.
    const auto* submitted = world.ctx().find<world::SubmittedSceneUpdateLevel>();
    running_->camera_level = submitted ? submitted->level : 0;
  }

  if (world.ctx().erase<world::StartAnimationRequest>()) Start(world);
  // Handled after the start, so when both requests come in one update the animation begins and
  // ends at once, with the scene put back.
  if (world.ctx().erase<world::StopAnimationRequest>()) Finish(world, false);
  if (world.ctx().erase<world::DismissAnimationCompletedRequest>()) world.ctx().erase<world::AnimationCompleted>();
  if (!running_) return;
  // The dialog covers the button that would end a pause.
  world.ctx().emplace<world::ResumeRenderingRequest>();
  // Setting the frame again also clears the camera level, so a picture of the altered scene isn't
  // taken for this frame.
  if (IsFrameChanged(world)) ApplyFrame(world);
  Advance(world);
}

void AnimationSystem::OnDestroy(world::World& world) { Finish(world, false); }

void AnimationSystem::Start(world::World& world) {
  if (running_) return spdlog::warn("Can't start animation, another animation is already running.");

  const auto* scenes = world.ctx().find<world::SketchUpScenes>();
  const auto* settings = world.ctx().find<world::SketchUpAnimation>();
  if (!scenes || !settings) return spdlog::error("Missing animation settings or scenes");

  // The plan is made before anything is changed: on the early returns the scene and running_ are
  // left as they were.
  AnimationPlan plan = PlanAnimation(*scenes, *settings, GetStart(world));
  if (plan.frame_count == 0) return spdlog::error("No animation frames to render");

  running_.emplace(Running{.settings = *settings, .plan = std::move(plan), .start = std::chrono::steady_clock::now()});
  world.ctx().insert_or_assign(world::AnimationProgress{.total_frames = running_->plan.frame_count});
  // Finish reads its values from here, so they have to be noted before ApplyOverrides and
  // ApplyFrame below change anything.
  auto& before = world.ctx().emplace<world::AnimationRenderMode>();
  // Noted only if the shadows move. Otherwise it stays empty, and Finish leaves the sun alone.
  if (running_->plan.animate_shadows) before.sun_direction = GetSunDirection(world);
  if (const auto* camera = world::FindNewest<world::Camera>(world)) {
    before.look_at = camera->look_at;
    before.resolution = camera->resolution;
    // A copy of the whole camera. ApplyFrame replaces just its view, so its other settings stay
    // the same through all frames.
    running_->camera = *camera;
  }
  if (const auto* render = world::FindNewest<world::RenderMethodData>(world)) {
    before.samples_per_pixel = running_->samples_per_pixel = render->samples_per_pixel;
  }
  ApplyOverrides(world);
  ApplyFrame(world);
}

void AnimationSystem::ApplyOverrides(world::World& world) {
  // Overrides that are already in the context are kept by emplace; only without them are the
  // defaults put there.
  const auto& overrides = world.ctx().emplace<world::AnimationSettingsOverrides>();
  auto& progress = world.ctx().get<world::AnimationProgress>();

  if (overrides.override_resolution) {
    progress.resolution_override = {overrides.width, overrides.height};
    // Changes the running copy alone; the world's camera follows in ApplyFrame, and the old
    // resolution is already noted.
    running_->camera.resolution = *progress.resolution_override;
  }
  if (overrides.override_samples) {
    progress.samples_override = running_->samples_per_pixel = overrides.samples_per_pixel;
  }
}

void AnimationSystem::ApplyFrame(world::World& world) {
  const AnimationPlan& plan = running_->plan;
  const AnimationView view = GetAnimationView(plan, plan.first_frame + running_->rendered_frames);
  running_->camera.look_at = view.look_at;
  // The whole camera is written, since IsFrameChanged compares the whole camera with this copy.
  if (auto* camera = Edit<world::Camera>(world)) *camera = running_->camera;
  if (auto* render = Edit<world::RenderMethodData>(world)) render->samples_per_pixel = running_->samples_per_pixel;
  if (plan.animate_shadows) SetSunDirection(world, view.sun_direction);
  // Without a level Advance takes no picture. OnUpdate sets it again in the next update, so a
  // picture from before the move can't be saved as this frame.
  running_->camera_level.reset();
}

// Agents may go on with the scene while a frame is being rendered.
bool AnimationSystem::IsFrameChanged(const world::World& world) const {
  const auto* camera = world::FindNewest<world::Camera>(world);
  const auto* render = world::FindNewest<world::RenderMethodData>(world);
  return (camera && *camera != running_->camera) ||
         (render && render->samples_per_pixel != running_->samples_per_pixel);
}

void AnimationSystem::Advance(world::World& world) {
  const int rendered = running_->rendered_frames;
  const int total = running_->plan.frame_count;
  auto& progress = world.ctx().get<world::AnimationProgress>();
  progress.frame_number = running_->plan.first_frame + rendered;
  progress.fraction = float(rendered) / float(total);
  progress.elapsed_seconds = GetSecondsSince(running_->start);
  // The mean time per frame so far, times those left: 3 of 10 frames in 30 seconds leave 10 * 7 =
  // 70 seconds. Before the first frame is done there is no mean, so it is 0.
  progress.remaining_seconds = rendered > 0 ? progress.elapsed_seconds / rendered * (total - rendered) : 0.0;

  // A frame is written while the next one is being rendered.
  using State = world::SaveProgress::State;
  // Before the first save nothing is pending, which counts as saved so that the first frame isn't
  // held up.
  const State last_save = running_->last_save ? running_->last_save->state : State::kSaved;
  if (last_save == State::kFailed) {
    world::DisplayErrorNotification(world, fmt::format("The animation ended early: {} can't be written ({}).",
                                                       progress.output_file, running_->last_save->error));
    // Finish erases the progress, so the message above has to read the file name first.
    return Finish(world, false);
  }
  // The count reaches the total when the last file is requested, not when it is written. The
  // animation is complete only once that save is reported as done.
  if (last_save == State::kSaved && rendered == total) return Finish(world, true);

  const auto* picture = FindFinishedPicture(world);
  // Levels grow with the updates of the scene, so a picture of this level or a later one already
  // has the camera in its place.
  const bool shows_camera =
      picture && running_->camera_level && picture->stats.scene_update_level >= *running_->camera_level;
  // There is room for one request: a save that the user asked for goes first.
  if (last_save == State::kWaiting || !shows_camera || world.ctx().contains<world::SavePngResultRequest>()) {
    return;
  }

  progress.output_file = world::GetFramePath(running_->settings, progress.frame_number);
  // Shared with the request: its state is read through last_save in later updates, to learn
  // whether the file was written.
  const auto save = std::make_shared<world::SaveProgress>();
  world.ctx().emplace<world::SavePngResultRequest>(progress.output_file, *picture, save);
  running_->last_save = save;

  // After the last frame the camera stays where it is, and the following updates just wait for the
  // file.
  if (++running_->rendered_frames < total) ApplyFrame(world);
}

void AnimationSystem::Finish(world::World& world, bool completed) {
  if (!running_) return;

  // Emptying running_ first makes a further call return at once, such as the one from OnDestroy
  // after a normal end.
  const Running animation = *std::exchange(running_, std::nullopt);
  if (completed) {
    world.ctx().insert_or_assign(world::AnimationCompleted{.total_frames = animation.plan.frame_count,
                                                           .total_seconds = GetSecondsSince(animation.start),
                                                           .output_directory = animation.settings.output_directory});
  }

  // A reference into the context, so the erasing of AnimationRenderMode below must stay after the
  // last use of it.
  const auto& before = world.ctx().get<world::AnimationRenderMode>();
  if (auto* camera = Edit<world::Camera>(world)) {
    // Where nothing was noted, because there was no camera at the start, the present value stays.
    camera->look_at = before.look_at.value_or(camera->look_at);
    camera->resolution = before.resolution.value_or(camera->resolution);
  }
  if (auto* render = Edit<world::RenderMethodData>(world)) {
    render->samples_per_pixel = before.samples_per_pixel.value_or(render->samples_per_pixel);
  }
  if (before.sun_direction) SetSunDirection(world, *before.sun_direction);

  world.ctx().erase<world::AnimationSettingsOverrides>();
  world.ctx().erase<world::AnimationProgress>();
  world.ctx().erase<world::AnimationRenderMode>();
}

}  // namespace application
