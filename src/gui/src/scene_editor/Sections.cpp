/*
 * Decides which sections the scene editor offers and which one is selected. The selection lives in
 * the world's context; tab requests overwrite it, and the visibility check has the last word.
 */
#include "scene_editor/Sections.h"

#include "main_window/PanelRequests.h"
#include "world/Find.h"
#include "world/materials/Material.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scene/LightSelection.h"

namespace gui {

using enum SceneEditorSection;

bool IsSectionVisible(SceneEditorSection section, const SceneEditorContext& context) {
  if (section == kGeometry || section == kSketchUp) return context.internal_build;
  if (section == kLights) return context.has_lights;
  if (section == kScatter) return context.scatter_available;
  return true;
}

void UpdateSceneEditorSelection(world::World& world, const SceneEditorContext& context) {
  SceneEditorSection& section = world.ctx().emplace<SceneEditorSelection>().section;
  // The requests are checked without else, so the last one found wins: scatter beats materials.
  if (world::TakeRequest<SelectCameraTabRequest>(world)) section = kCamera;
  if (world::TakeRequest<SelectEnvironmentTabRequest>(world)) section = kEnvironment;
  if (world::TakeRequest<world::SelectLightTabRequest>(world)) section = kLights;
  if (world::TakeRequest<world::SelectMaterialTabRequest>(world)) section = kMaterials;
  if (world::TakeRequest<world::SelectScatterTabRequest>(world)) section = kScatter;
  // Comes last, so that a request for lights in a world without any ends at the camera.
  if (!IsSectionVisible(section, context)) section = kCamera;
}

}  // namespace gui
