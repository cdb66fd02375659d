/*
 * Turns the host's scenes into a plan of segments and a range of frames, and answers what any one
 * frame shows. PlanAnimation fills the gaps of the included scenes and fits the wanted range to
 * the frames there are. GetAnimationView finds the segment of a frame and mixes its two scenes.
 * The plan holds copies, so a frame's view depends on nothing but the plan and the number.
 */
#include "animation/AnimationPlan.h"

#include <algorithm>
#include <cmath>

namespace application {
namespace {

constexpr double kSecondsPerDay = 86400.0;

cgmath::Vector3f Mix(const cgmath::Vector3f& from, const cgmath::Vector3f& to, float t) {
  return (1.0f - t) * from + t * to;
}

cgmath::Point3f Mix(const cgmath::Point3f& from, const cgmath::Point3f& to, float t) {
  const cgmath::Vector3f mixed = Mix(ToVector(from), ToVector(to), t);
  return {mixed.x, mixed.y, mixed.z};
}

double GetTimeOfDay(const world::SketchUpShadowInfo& info) {
  const double time = std::fmod(static_cast<double>(info.time), kSecondsPerDay);
  // fmod keeps the sign of its input: -3600 seconds stays -3600 and becomes 82800, an hour before
  // midnight.
  return time < 0.0 ? time + kSecondsPerDay : time;
}

// The sun moves through the day and the year, not straight from one place to the other.
cgmath::Vector3f MixSunDirections(const world::SketchUpShadowInfo& from, const world::SketchUpShadowInfo& to, float t) {
  const double time_of_day = std::lerp(GetTimeOfDay(from), GetTimeOfDay(to), double(t));
  const double day = std::lerp(double(from.day_of_year), double(to.day_of_year), double(t));

  world::SketchUpShadowInfo info = from;
  info.day_of_year = static_cast<int>(std::lround(std::clamp(day, 1.0, 365.0)));
  // The time carries the day too, so it is rebuilt from the rounded day: day 2 at 3600 seconds
  // gives 1 * 86400 + 3600 = 90000.
  info.time = std::llround((info.day_of_year - 1) * kSecondsPerDay + time_of_day);
  return world::CalculateSunDirection(info);
}

// What a scene doesn't store, the host reports as zeros.
std::vector<world::SketchUpScene> CompleteScenes(const world::SketchUpScenes& scenes, AnimationStart before) {
  // Scenes that aren't included are copied as well, so that the indices in the segments still fit.
  std::vector<world::SketchUpScene> completed = scenes.scenes;
  for (const std::size_t index : world::GetIncludedSceneIndices(scenes)) {
    world::SketchUpScene& scene = completed[index];
    const bool has_shadows = scene.shadows.info.day_of_year != 0 || scene.shadows.sun_direction != cgmath::Vector3f{};
    if (scene.camera.look_at == cgmath::LookAt{}) scene.camera.look_at = before.look_at;
    if (!has_shadows) scene.shadows = before.shadows;
    // The completed scene is carried on, so several scenes in a row without a view all take the
    // last one known.
    before = {scene.camera.look_at, scene.shadows};
  }
  return completed;
}

}  // namespace

AnimationPlan PlanAnimation(const world::SketchUpScenes& scenes, const world::SketchUpAnimation& settings,
                            const AnimationStart& start) {
  AnimationPlan plan{.scenes = CompleteScenes(scenes, start),
                     .segments = GetAnimationSegments(scenes, settings.frames_per_second),
                     .animate_shadows = settings.animate_shadows};
  const int total = CalculateTotalFrames(scenes, settings.frames_per_second);
  if (total == 0) return plan;

  const auto [first, last] = settings.frame_range.value_or(std::pair(0, total - 1));
  plan.first_frame = std::clamp(first, 0, total - 1);
  // Both ends of the range count. With 15 frames, 10 to 19 becomes 10 to 14, so 5 frames; an end
  // before the start leaves one frame.
  plan.frame_count = std::clamp(last, plan.first_frame, total - 1) - plan.first_frame + 1;
  return plan;
}

// Needs a plan with at least one segment. With segments of 3 and 5 frames, frame 4 is number 1 of
// the second, so t = 1 / 4. Numbers past the end stay in the last segment, at t = 1.
AnimationView GetAnimationView(const AnimationPlan& plan, int frame_number) {
  auto segment = plan.segments.begin();
  while (frame_number >= segment->frames && segment + 1 != plan.segments.end()) {
    frame_number -= segment->frames;
    ++segment;
  }

  const world::SketchUpScene& from = plan.scenes[segment->from];
  if (segment->from == segment->to) return {from.camera.look_at, world::GetSunDirection(from.shadows)};

  const world::SketchUpScene& to = plan.scenes[segment->to];
  const float t = std::clamp(float(frame_number) / float(segment->frames - 1), 0.0f, 1.0f);
  const cgmath::LookAt& start = from.camera.look_at;
  const cgmath::LookAt& end = to.camera.look_at;
  return {{Mix(start.position, end.position, t), Mix(start.target, end.target, t),
           cgmath::Normalize(Mix(start.up, end.up, t))},
          MixSunDirections(from.shadows.info, to.shadows.info, t)};
}

}  // namespace application
