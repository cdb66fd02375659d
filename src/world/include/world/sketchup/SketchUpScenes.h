#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpShadows.h"
#include "world/sketchup/SketchUpView.h"

// The host's scenes, also called pages, and how long an animation through them takes.
namespace world {

struct SketchUpScene {
  SketchUpSceneId id;
  std::string name;
  std::string description;
  double delay_time = -1.0;       // seconds; negative means the model's
  double transition_time = -1.0;  // seconds, into this scene; negative means the model's
  bool use_camera = false;
  bool include_in_animation = false;
  bool use_shadow_info = false;
  bool use_rendering_options = false;
  bool use_axes = false;
  bool use_hidden = false;
  bool use_hidden_geometry = false;
  bool use_hidden_objects = false;
  bool use_hidden_layers = false;
  bool use_layer_visibility = false;
  bool use_section_planes = false;
  std::uint32_t flags = 0;  // as the host reports them
  SketchUpCamera camera;
  SketchUpShadows shadows;
};

struct PageOptions {
  bool show_transition = false;
  double transition_time = 0.0;  // seconds
  double slide_time = 0.0;       // seconds
};

// Context value.
struct SketchUpScenes {
  std::vector<SketchUpScene> scenes;
  std::optional<SketchUpSceneId> active_scene_id;
  PageOptions page_options;
};

double GetSceneDelayTimeInSeconds(const SketchUpScene& scene, const PageOptions& options);
double GetSceneTransitionTimeInSeconds(const SketchUpScene& scene, const PageOptions& options);

// The scenes that take part in an animation.
std::vector<std::size_t> GetIncludedSceneIndices(const SketchUpScenes& scenes);

// The rest at a scene, or the move from one to the next.
struct AnimationSegment {
  std::size_t from = 0;  // indices of scenes, equal for a rest
  std::size_t to = 0;
  double seconds = 0.0;
  int frames = 0;
};

// What an animation renders, at 1 to 120 frames per second. A move that is too short for a frame is left out.
std::vector<AnimationSegment> GetAnimationSegments(const SketchUpScenes& scenes, int frames_per_second);
int CalculateTotalFrames(const SketchUpScenes& scenes, int frames_per_second);

}  // namespace world
