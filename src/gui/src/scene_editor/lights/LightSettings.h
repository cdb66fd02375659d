#pragma once

#include <vector>

#include "scene_editor/lights/LightEdit.h"
#include "widgets/SceneEditorLayout.h"
#include "world/Entity.h"

namespace gui {

// What the rows of the light page work on.
struct LightPage {
  world::World& world;
  world::Entity displayed;
  std::vector<world::Entity> targets;  // the selected lights and the displayed one
  SceneEditorLayout layout;
  LightEdit edit;
};

// The rows that belong to the type of the displayed light.
void DrawLightTypeSettings(LightPage& page);

}  // namespace gui
