#pragma once

#include <string_view>

#include "scene_editor/lights/LightSettings.h"
#include "world/scene/IesLightPreview.h"

namespace gui {

// The gallery of built-in profiles, the user's own one, and a picture of the light.
void DrawIesPanel(LightPage& page, world::SpotLight& spot);

std::string_view GetIesLightPreviewStatusMessage(world::IesLightPreviewStatus status);

}  // namespace gui
