#pragma once

#include "world/Forward.h"

// The pages of the scene editor. Each fills what is left of the current window, edits components in place and marks
// the entities that the user changed. Of several cameras, environments or settings, it shows the one in use.
namespace gui {

void DrawCameraEditor(world::World& world);
void DrawEnvironmentEditor(world::World& world);
void DrawLightEditor(world::World& world);
void DrawMaterialEditor(world::World& world);
void DrawScatterEditor(world::World& world);
void DrawRenderMethodEditor(world::World& world);
void DrawPostProcessEditor(world::World& world);

// For developers.
void DrawGeometryEditor(world::World& world);
void DrawSketchUpViewer(world::World& world);

}  // namespace gui
