#pragma once

#include <cstdint>

#include "world/Forward.h"

// Which sections the scene editor offers, and which one it shows.
namespace gui {

enum class SceneEditorSection : std::int32_t {
  kCamera,
  kEnvironment,
  kGeometry,
  kSketchUp,
  kLights,
  kMaterials,
  kScatter,
  kRender,
  kPostProcessing,
};

struct SceneEditorContext {
  bool internal_build = false;
  bool has_lights = false;
  bool scatter_available = false;
};

// Context value.
struct SceneEditorSelection {
  SceneEditorSection section = SceneEditorSection::kCamera;
};

bool IsSectionVisible(SceneEditorSection section, const SceneEditorContext& context);

// Follows the tab requests of other panels. From a section that isn't visible it returns to the camera.
void UpdateSceneEditorSelection(world::World& world, const SceneEditorContext& context);

}  // namespace gui
